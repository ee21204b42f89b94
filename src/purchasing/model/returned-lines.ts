/*
 * Takes the goods of one invoice out of its products' lots and builds the movements that record
 * it, handing both back to the caller. Lines are handled in order: the lot number is looked up,
 * the lot is checked for enough goods, then its quantity and cost are reduced to what other
 * invoices brought. Goods that had been used before the invoice was entered are not taken from the
 * lot but booked as a deficit again. Once the lines are through, codes, costs and prices that the
 * invoice left on the products are withdrawn.
 */
import { ensureLegacyBaselineBatch, normalizeProductBatch } from '@/catalog/model/batches.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { roundQuantity, STOCK_QUANTITY_EPSILON, sumQuantities } from '@/catalog/model/quantity.ts';
import type { InventoryMovement, ProductBatch } from '@/catalog/model/stock-types.ts';
import { formatNumberInput } from '@/lib/money-input.ts';
import { refuse } from '@/lib/refusal.ts';
import { numberOr } from '@/lib/stored-values.ts';
import { withdrawRaisedPrices } from './approved-prices.ts';
import type { PurchaseDocument } from './document.ts';
import type { PurchaseDocumentItem } from './document-item.ts';
import { forgetCosts } from './learned-terms.ts';
import { findLots, listOthersIn } from './line-correction.ts';
import { invoiceLineNumber } from './lot-lines.ts';
import { buildPurchaseReversalMovement, costOfEntries, purchaseMovementKey } from './purchase-movements.ts';
import { forgetLinkedCodes } from './purchase-packaging.ts';
import { buildPurchaseBatch, withLots } from './received-lots.ts';

interface PurchaseReversal {
  document: PurchaseDocument;
  products: ReadonlyMap<string, Product>;
  /** Those that this invoice has made. */
  movements: readonly InventoryMovement[];
  /** What other invoices brought of its products. */
  others: readonly InventoryMovement[];
  now: string;
}

/** Takes the invoice's goods out of stock again. Refuses when some were used, moved or mixed with others since. */
export function returnPurchaseLines(reversal: PurchaseReversal) {
  const { document, now } = reversal;
  const products = new Map<string, Product>();
  const movements: InventoryMovement[] = [];
  // The entry movement knows which lot the goods really went into, so its number goes first. The
  // number built from the line serves only where no entry or no number is found.
  const lotOf = (item: PurchaseDocumentItem) => {
    const key = purchaseMovementKey(document, item, item.productId);
    const entry = reversal.movements.find(({ idempotencyKey }) => idempotencyKey === key);
    return entry?.batchNumber ?? buildPurchaseBatch(document, item, now).batchNumber;
  };
  for (const [place, item] of document.items.entries()) {
    const stored = products.get(item.productId) ?? reversal.products.get(item.productId);
    // Written as a negated comparison so that NaN is skipped too. A skipped line gets no movement
    // either.
    if (!stored || !(item.quantityStock > 0)) continue;
    const batchNumber = lotOf(item);
    // Starts at the current line, since earlier ones have already left the lot. With lines of 6
    // and 4 in a lot of 10, the first asks for 10 and the second for the remaining 4; a lot of 8
    // is refused at the first line, before anything is taken.
    const ofLot = document.items
      .slice(place)
      .filter((other) => other.productId === item.productId && lotOf(other) === batchNumber);
    const others = reversal.others.filter(
      (movement) => movement.productId === stored.id && movement.batchNumber === batchNumber,
    );
    const product = ensureLegacyBaselineBatch(stored, now, 'purchase-document');
    // Kept for the next line of the same product, which must start from the reduced stock and not
    // from the stored one. The movement below still gets the product as it was before this line.
    products.set(product.id, takeBack(product, { document, item, ofLot, batchNumber, others, now }));
    movements.push(buildPurchaseReversalMovement({ document, item, product, batchNumber, now }));
  }
  // Price reviews are gathered from the revisions' items, so one made for an earlier state of a
  // line is withdrawn as well.
  const reviewed = document.revisions.flatMap(({ items }) => items);
  const returned = [...products.values()].map((product) => {
    const isOfProduct = ({ productId }: { productId: string }) => productId === product.id;
    const items = document.items.filter(isOfProduct);
    const untaught = forgetLinkedCodes(product, document, items);
    return withdrawRaisedPrices(
      forgetCosts(untaught, items, reversal.others.filter(isOfProduct)),
      reviewed.filter(isOfProduct).flatMap(({ priceReviewSaleUnits }) => priceReviewSaleUnits),
      now,
    );
  });
  return { products: returned, movements };
}

interface ReturnedLine {
  document: PurchaseDocument;
  item: PurchaseDocumentItem;
  /** With those that are still to be taken back of the same lot: asked for line by line, its goods are never enough. */
  ofLot: readonly PurchaseDocumentItem[];
  batchNumber: string;
  /** Of the same lot. */
  others: readonly InventoryMovement[];
  now: string;
}

function takeBack(product: Product, line: ReturnedLine): Product {
  const { document, item, batchNumber, now } = line;
  const covered = coveredBy(item);
  // A line of 10 of which 3 were covered takes 7 from the lots; the other 3 go to the deficit.
  const quantity = roundQuantity(item.quantityStock - covered);
  const lots = findLots(product.batches, document, batchNumber);
  // Must come before the loop, which takes what it finds and would leave a shortage unreported.
  requireGoods(product, line, lots);
  // Undefined when no other invoice brought goods to these lots; an emptied lot is then dropped
  // instead of kept.
  const restCost = costOfEntries(listOthersIn(lots, product.batches, line.others));
  let missing = quantity;
  const kept = product.batches.flatMap((lot) => {
    if (!lots.includes(lot)) return [lot];
    // A lot below zero gives nothing; without the zero floor it would raise what is missing. For 7
    // out of lots of 5 and 4, the first gives 5 and the second 2, which leaves it 2.
    const taken = Math.min(Math.max(0, lot.quantity), missing);
    missing = roundQuantity(missing - taken);
    const left = {
      ...lot,
      quantity: roundQuantity(lot.quantity - taken),
      unitCost: restCost ?? lot.unitCost,
      updatedAt: now,
    };
    // A visit may still give back what others brought: it has its date and its cost.
    const isEmpty = Math.abs(left.quantity) <= STOCK_QUANTITY_EPSILON;
    return isEmpty && restCost === undefined ? [] : [left];
  });
  return withLots(product, covered === 0 ? kept : reopenDeficit(product, kept, covered, now));
}

/** How much of a line's goods had been used before it was entered. Corrected since, it may have brought less than that. */
function coveredBy({ rawPayload, quantityStock }: PurchaseDocumentItem): number {
  // A line entered with 10, 4 of them covered, and later corrected to 3 counts 3 as covered, so
  // nothing is taken from its lot.
  return Math.min(numberOr(rawPayload['coveredDeficit'], 0), quantityStock);
}

function requireGoods(
  { name, stockUnit }: Product,
  { item, ofLot, batchNumber }: ReturnedLine,
  lots: readonly ProductBatch[],
): void {
  const quantity = sumQuantities(ofLot.map((line) => line.quantityStock - coveredBy(line)));
  // Goods that were wholly used beforehand need no lot, so a lot that is gone is no reason to
  // refuse.
  if (quantity <= STOCK_QUANTITY_EPSILON) return;
  const refused = `Não foi possível estornar o item ${invoiceLineNumber(item)}:`;
  if (lots.length === 0) refuse(`${refused} lote de origem não encontrado no produto "${name}".`);
  const held = sumQuantities(lots.map((lot) => lot.quantity));
  // The tolerance keeps a mere rounding difference from blocking the reversal. Short of it, with
  // 10 wanted and 7.5 held, the text asks for 2.5 to be added.
  if (held + STOCK_QUANTITY_EPSILON >= quantity) return;
  const missing = formatNumberInput(roundQuantity(quantity - held));
  refuse(
    `${refused} o lote "${batchNumber}" possui saldo ${held.toFixed(4)}, menor que a quantidade de entrada ${quantity.toFixed(4)}. Há consumo posterior e é necessário estorno compensatório específico. Edite o produto "${name}", acrescente ${missing} ${stockUnit} ao saldo desse lote e estorne de novo. Se depois lançar a nota outra vez, retire essa quantidade do lote: ela já foi usada.`,
  );
}

/** What had been used before it was entered is missing again. */
function reopenDeficit(
  { id }: Product,
  batches: readonly ProductBatch[],
  covered: number,
  now: string,
): ProductBatch[] {
  // One deficit lot per product, found by this number: 3 reopened makes a new lot of -3, or turns
  // one of -2 into -5.
  const batchNumber = `NEGATIVE-${id}`;
  const lot = batches.find((other) => other.batchNumber === batchNumber);
  if (!lot) {
    const missing = { batchNumber, quantity: -covered, source: 'adjustment', sourceReferenceId: id } as const;
    return [...batches, normalizeProductBatch(missing, now)];
  }
  const reopened = { ...lot, quantity: roundQuantity(lot.quantity - covered), updatedAt: now };
  return batches.map((other) => (other === lot ? reopened : other));
}
