import { ensureLegacyBaselineBatch } from '@/catalog/model/batches.ts';
import { findLastMover } from '@/catalog/model/last-mover.ts';
import { resolveBatchLocationId } from '@/catalog/model/locations.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { STOCK_QUANTITY_EPSILON, sumQuantities } from '@/catalog/model/quantity.ts';
import { weightedAverageCost } from '@/catalog/model/sale-units.ts';
import type { InventoryMovement, ProductBatch } from '@/catalog/model/stock-types.ts';
import { roundTo } from '@/lib/values.ts';
import type { PurchaseDocument } from './document.ts';
import { createEmptyPurchaseDocumentItem, type PurchaseDocumentItem } from './document-item.ts';
import { findLots, listOthersIn, moveGoods } from './line-correction.ts';
import {
  buildPurchaseCorrectionMovement,
  costOfEntries,
  countEntered,
  listMovementsOfLine,
} from './purchase-movements.ts';
import { buildPurchaseBatch, withLots } from './received-lots.ts';

interface MovedInvoice {
  document: PurchaseDocument;
  products: ReadonlyMap<string, Product>;
  /** All that this invoice has moved. */
  movements: readonly InventoryMovement[];
  /** What other invoices brought of its products. */
  others: readonly InventoryMovement[];
  deviceId: string;
  now: string;
}

/**
 * Brings the stock to what the invoice says, where several devices moved its goods without knowing of each other.
 */
export function settlePurchaseLines(invoice: MovedInvoice) {
  const { document, products, movements, others, deviceId, now } = invoice;
  const changed = new Map<string, Product>();
  const moved: InventoryMovement[] = [];
  const entered = movements.filter(({ movementType }) => movementType === 'IN');
  for (const entry of new Map(entered.map((each) => [each.idempotencyKey, each])).values()) {
    const { productId, sourceItemId } = entry;
    const lineNumber = Number(sourceItemId.slice(document.documentKey.length + 1));
    const ofLine = listMovementsOfLine(movements, document, { lineNumber }, productId);
    const stored = changed.get(productId) ?? products.get(productId);
    if (!stored || findLastMover(ofLine) !== deviceId || !isCountable(ofLine)) continue;
    const item =
      document.items.find((each) => each.lineNumber === lineNumber) ?? createEmptyPurchaseDocumentItem();
    const isInForce = document.downstreamImpact.inventoryApplied && item.productId === productId;
    const quantity = (isInForce ? item.quantityStock : 0) - countEntered(ofLine);
    const { batchNumber: ownLot } = buildPurchaseBatch(document, item, now);
    const lots = ofLine.map(({ batchNumber }) => batchNumber);
    const batchNumber = lots.find((lot) => (lot === ownLot) === quantity > 0) ?? entry.batchNumber;
    const base = ensureLegacyBaselineBatch(stored, now, 'purchase-document');
    const isMoved = Math.abs(quantity) >= STOCK_QUANTITY_EPSILON;
    const line = { document, item, now, batchNumber };
    const counted = isMoved ? moveGoods(base, line, quantity).product : base;
    const joined = joinLots(counted, { ...line, isInForce }, lots);
    const repriced = isInForce ? repriceEntries(ofLine, item) : [];
    const beside = [...movements, ...others].filter((each) => !ofLine.includes(each));
    const isCorrected = isMoved || repriced.length > 0;
    const product = isInForce
      ? priceLots(joined, { ...line, beside, isCorrected }, [ownLot, ...lots])
      : joined;
    if (product !== base) changed.set(productId, product);
    moved.push(...repriced);
    if (isMoved) moved.push(buildPurchaseCorrectionMovement({ ...line, product, quantity }));
  }
  return { products: [...changed.values()], movements: moved };
}

interface SettledLine {
  document: PurchaseDocument;
  item: PurchaseDocumentItem;
  now: string;
}

/** One device gave the lot another number, the other did too or took goods out: what one lot lacks lies in another. */
function joinLots(
  product: Product,
  { document, item, now, isInForce }: SettledLine & { isInForce: boolean },
  moved: readonly string[],
): Product {
  const numberOf = (line: PurchaseDocumentItem) => buildPurchaseBatch(document, line, now).batchNumber;
  const earlier = listVersions(document, item).map(numberOf);
  const named = buildPurchaseBatch(document, item, now);
  const own = [named.batchNumber, ...earlier];
  const others = document.items
    .filter(({ lineNumber }) => lineNumber !== item.lineNumber)
    .flatMap((line) => [
      numberOf(line),
      // What was used of the next box, before that got its right number, is missing there.
      ...listVersions(document, line)
        .map(numberOf)
        .filter((number) => !own.includes(number)),
    ]);
  // Reversed while somebody loaded them on the truck, goods are missing in the clinic that are no more on the truck either.
  const besides = product.batches.filter(
    (lot) => !isInForce || resolveBatchLocationId(lot) === resolveBatchLocationId(named),
  );
  const lots = besides.filter(
    ({ batchNumber, quantity, sourceReferenceId }) =>
      (quantity < 0 && [...earlier, ...moved].includes(batchNumber)) ||
      (sourceReferenceId === document.documentKey && !others.includes(batchNumber)),
  );
  const quantity = sumQuantities(lots.map((lot) => lot.quantity));
  if (lots.length < 2 || lots.every((lot) => lot.quantity >= 0)) return product;
  const home = { ...(lots.find(({ batchNumber }) => batchNumber === named.batchNumber) ?? named), quantity };
  const rest = product.batches.filter((lot) => !lots.includes(lot));
  return withLots(product, quantity === 0 ? rest : [...rest, { ...home, updatedAt: now }]);
}

/** The line as the invoice has told it so far. */
function listVersions(document: PurchaseDocument, { lineNumber }: PurchaseDocumentItem) {
  return document.revisions.flatMap(({ items }) => items.filter((line) => line.lineNumber === lineNumber));
}

/** The goods as they came in, where another device had them at another cost. */
function repriceEntries(
  movements: readonly InventoryMovement[],
  { realUnitCost }: PurchaseDocumentItem,
): InventoryMovement[] {
  return movements
    .filter(({ movementType, unitCost }) => movementType === 'IN' && !isSameCost(unitCost, realUnitCost))
    .map((entry) => ({ ...entry, unitCost: roundTo(realUnitCost, 4) }));
}

interface PricedLine extends SettledLine {
  /** What else came in of its product. */
  beside: readonly InventoryMovement[];
  isCorrected: boolean;
}

/** Boxes that one device had counted as pieces would go on lying there at the price of a box each. */
function priceLots(product: Product, line: PricedLine, numbers: readonly string[]): Product {
  const { document, item, beside, isCorrected, now } = line;
  const own = numbers.flatMap((number) => findLots(product.batches, document, number));
  const told = listVersions(document, item).map(({ realUnitCost }) => realUnitCost);
  const isRenamed = ({ sourceReferenceId, formerNumbers = [] }: ProductBatch) =>
    sourceReferenceId === document.documentKey && formerNumbers.some((number) => numbers.includes(number));
  const batches = product.batches.map((lot) => {
    if (!own.includes(lot) && !isRenamed(lot)) return lot;
    const others = listOthersIn(
      [lot],
      product.batches,
      beside.filter((each) => each.productId === product.id && each.batchNumber === lot.batchNumber),
    );
    const theirs = countEntered(others);
    // Nothing crossed: they have the average that they were given when they came together, or, at a cost that no invoice
    // told, what somebody typed on the product's page.
    const isKept = theirs > 0 || !told.some((cost) => isSameCost(lot.unitCost, cost));
    if (isKept && !isCorrected) return lot;
    const unitCost = weightedAverageCost(
      theirs,
      costOfEntries(others) ?? 0,
      item.quantityStock,
      item.realUnitCost,
    );
    return isSameCost(lot.unitCost, unitCost) ? lot : { ...lot, unitCost, updatedAt: now };
  });
  return batches.every((lot, place) => lot === product.batches[place]) ? product : withLots(product, batches);
}

const isSameCost = (a: number, b: number) => Math.abs(a - b) < STOCK_QUANTITY_EPSILON;

/** An earlier program that enters an NF-e once more doesn't always bring its goods once more. */
function isCountable(movements: readonly InventoryMovement[]): boolean {
  const entries = movements.filter(({ movementType }) => movementType === 'IN');
  return entries.length === 1 || entries.every(({ deviceId }) => deviceId);
}
