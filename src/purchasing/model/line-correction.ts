import { ensureLegacyBaselineBatch } from '@/catalog/model/batches.ts';
import { coverLotsBelowZero } from '@/catalog/model/lots-below-zero.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { roundQuantity, STOCK_QUANTITY_EPSILON } from '@/catalog/model/quantity.ts';
import type { InventoryMovement, ProductBatch } from '@/catalog/model/stock-types.ts';
import { pickFields, roundTo } from '@/lib/values.ts';
import type { PurchaseDocument } from './document.ts';
import type { PurchaseDocumentItem } from './document-item.ts';
import { buildPurchaseBatch, putInLot, withLots } from './received-lots.ts';

interface PostedLine {
  document: PurchaseDocument;
  item: PurchaseDocumentItem;
  product: Product;
  /** As the line's goods came in. */
  movement: InventoryMovement;
  /** How many they are by now. */
  entered: number;
  /** Another line of the invoice brought goods of the same lot. */
  sharesLot: boolean;
  now: string;
}

type MovedGoods = Pick<PostedLine, 'document' | 'item' | 'now'> & { batchNumber: string };

export interface LineCorrection {
  product: Product;
  /** With the line's lot and cost. */
  movement: InventoryMovement;
  /** What came in beyond the goods that were there, or went back. */
  difference: number;
  coveredDeficit: number;
}

/**
 * What changes in stock when an invoice that already brought its goods is finalized again. Only the difference moves:
 * what was used meanwhile stays used. Null when the line says what it said before.
 */
export function correctPostedLine(line: PostedLine): LineCorrection | null {
  const { document, item, movement, now } = line;
  const base = ensureLegacyBaselineBatch(line.product, now, 'purchase-document');
  const ownLots = base.batches.filter((lot) => isOwnLot(lot, document, movement.batchNumber));
  const isInOthersLot =
    ownLots.length === 0 && base.batches.some(({ batchNumber }) => batchNumber === movement.batchNumber);
  const typedNumber = item.lotNumber.trim();
  const batchNumber = isInOthersLot || !typedNumber ? movement.batchNumber : typedNumber;
  const difference = roundQuantity(item.quantityStock - line.entered);
  const isMoved = batchNumber !== movement.batchNumber;
  const isRecounted = Math.abs(difference) >= STOCK_QUANTITY_EPSILON;
  const isRepriced = Math.abs(movement.unitCost - item.realUnitCost) >= STOCK_QUANTITY_EPSILON;
  const isRedated = !line.sharesLot && ownLots.some((lot) => !hasDatesOf(lot, item));
  if (!isMoved && !isRecounted && !isRepriced && !isRedated) return null;

  const described = line.sharesLot
    ? separate(base.batches, line, batchNumber)
    : base.batches.map((lot) => (ownLots.includes(lot) ? describeLot(lot, line, batchNumber) : lot));
  return {
    ...moveGoods(withLots(base, described), { ...line, batchNumber }, difference),
    difference: isRecounted ? difference : 0,
    movement: isMoved || isRepriced ? correctMovement(line, batchNumber) : movement,
  };
}

/** Puts goods of a line into stock, or takes them out where `difference` is below zero. */
export function moveGoods(product: Product, line: MovedGoods, difference: number) {
  const { batches } = product;
  const covered = coverLotsBelowZero({ batches, quantity: difference, occurredAt: line.now });
  const rest = difference > 0 ? covered.remaining : difference;
  return {
    product: withLots(product, addToLot(covered.batches, line, rest)),
    coveredDeficit: roundQuantity(difference - rest),
  };
}

export function isOwnLot(
  lot: ProductBatch,
  { documentKey }: Pick<PurchaseDocument, 'documentKey'>,
  batchNumber: string,
): boolean {
  return lot.batchNumber === batchNumber && lot.sourceReferenceId === documentKey;
}

/** Of a lot that lies at several places, the part that holds enough. */
export function chooseLot(lots: readonly ProductBatch[], taken: number): ProductBatch | undefined {
  return lots.find(({ quantity }) => quantity + STOCK_QUANTITY_EPSILON >= taken) ?? lots[0];
}

function hasDatesOf(lot: ProductBatch, { manufacturingDate, expiryDate }: PurchaseDocumentItem): boolean {
  return (
    (!manufacturingDate || lot.manufacturingDate === manufacturingDate) &&
    (!expiryDate || lot.expiryDate === expiryDate)
  );
}

function describeLot(
  lot: ProductBatch,
  { document, item, now }: PostedLine,
  batchNumber: string,
): ProductBatch {
  return {
    ...lot,
    // With a number of its own by now, it is a lot that the next invoice may name too.
    ...pickFields(buildPurchaseBatch(document, item, now), ['batchSource']),
    batchNumber,
    manufacturingDate: item.manufacturingDate || lot.manufacturingDate,
    expiryDate: item.expiryDate || lot.expiryDate,
    unitCost: roundTo(item.realUnitCost, 4),
    updatedAt: now,
  };
}

/** Takes the line's goods out of the lot that it shared: the other line's keep their number. */
function separate(
  batches: readonly ProductBatch[],
  { document, item, movement, entered, now }: PostedLine,
  batchNumber: string,
): ProductBatch[] {
  const shared = chooseLot(
    batches.filter((lot) => isOwnLot(lot, document, movement.batchNumber)),
    entered,
  );
  if (!shared || batchNumber === movement.batchNumber) return [...batches];
  const quantity = Math.min(shared.quantity, entered);
  const left = { ...shared, quantity: roundQuantity(shared.quantity - quantity), updatedAt: now };
  const taken = { ...buildPurchaseBatch(document, item, now), quantity };
  return putInLot(
    batches.map((lot) => (lot === shared ? left : lot)),
    taken,
    now,
  );
}

function addToLot(
  batches: readonly ProductBatch[],
  { document, item, now, batchNumber }: MovedGoods,
  quantity: number,
): ProductBatch[] {
  if (Math.abs(quantity) < STOCK_QUANTITY_EPSILON) return [...batches];
  const sameNumber = batches.filter((lot) => lot.batchNumber === batchNumber);
  const own = sameNumber.filter((lot) => isOwnLot(lot, document, batchNumber));
  const lot = chooseLot(own.length > 0 ? own : sameNumber, -quantity);
  if (!lot) return [...batches, { ...buildPurchaseBatch(document, item, now), batchNumber, quantity }];
  const changed = { ...lot, quantity: roundQuantity(lot.quantity + quantity), updatedAt: now };
  return batches.map((other) => (other === lot ? changed : other));
}

function correctMovement({ item, movement }: PostedLine, batchNumber: string): InventoryMovement {
  const unitCost = roundTo(item.realUnitCost, 4);
  const expiry = item.expiryDate && `, validade ${item.expiryDate}`;
  return {
    ...movement,
    batchNumber,
    unitCost,
    note: [
      movement.note,
      batchNumber !== movement.batchNumber && `Rastreabilidade NF-e aplicada: lote ${batchNumber}${expiry}.`,
      movement.unitCost !== unitCost && `Custo unitário corrigido: ${unitCost}.`,
    ]
      .filter(Boolean)
      .join(' '),
  };
}
