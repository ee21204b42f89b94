import { ensureLegacyBaselineBatch } from '@/catalog/model/batches.ts';
import { coverLotsBelowZero } from '@/catalog/model/lots-below-zero.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { roundQuantity, STOCK_QUANTITY_EPSILON, sumQuantities } from '@/catalog/model/quantity.ts';
import { computeLotWeightedUnitCost, weightedAverageCost } from '@/catalog/model/sale-units.ts';
import type { InventoryMovement, ProductBatch } from '@/catalog/model/stock-types.ts';
import { presentFields } from '@/lib/stored-values.ts';
import { pickFields, roundTo } from '@/lib/values.ts';
import type { PurchaseDocument } from './document.ts';
import type { PurchaseDocumentItem } from './document-item.ts';
import { costOfEntries, countEntered, listEnteredSince } from './purchase-movements.ts';
import { isCountedOtherwise } from './purchase-units.ts';
import { buildPurchaseBatch, putInLot, withLots } from './received-lots.ts';

const DATES = ['manufacturingDate', 'expiryDate'] as const;

interface PostedLine {
  document: PurchaseDocument;
  item: PurchaseDocumentItem;
  /** As it was when its goods came in. */
  posted: PurchaseDocumentItem | undefined;
  product: Product;
  /** As the line's goods came in. */
  movement: InventoryMovement;
  /** How many they are by now. */
  entered: number;
  /** Those of other lines and invoices, whose goods are of the same lot. */
  others: readonly InventoryMovement[];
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
  const { document, item, posted, movement, now } = line;
  const base = ensureLegacyBaselineBatch(line.product, now, 'purchase-document');
  const batchNumber = item.lotNumber.trim() || movement.batchNumber;
  const difference = roundQuantity(item.quantityStock - line.entered);
  const isMoved = batchNumber !== movement.batchNumber;
  const isRecounted = Math.abs(difference) >= STOCK_QUANTITY_EPSILON;
  const isRepriced = Math.abs(movement.unitCost - item.realUnitCost) >= STOCK_QUANTITY_EPSILON;
  // Taken for another lot, the goods lay there under the earlier expiry of both.
  const isRedated = isMoved || DATES.some((date) => posted?.[date] !== item[date]);
  const isValued = isMoved || isRecounted || isRepriced;
  if (!isValued && !isRedated) return null;

  const described = withLots(
    base,
    describeGoods(base.batches, { ...line, batchNumber, difference, isValued, isRedated }),
  );
  const correct = posted && isCountedOtherwise(item, posted) ? recountGoods : moveGoods;
  return {
    ...correct(described, { document, item, now, batchNumber }, difference),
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

/** By another unit they are more or fewer at each place: a box that is in the car is a hundred gloves there. */
function recountGoods(product: Product, line: MovedGoods, difference: number) {
  const { batches } = product;
  const lots = findLots(batches, line.document, line.batchNumber);
  const held = sumQuantities(lots.map(({ quantity }) => quantity));
  if (held <= 0) return moveGoods(product, line, difference);
  const recounted = batches.map((lot) => {
    const quantity = roundQuantity((lot.quantity * (held + difference)) / held);
    return lots.includes(lot) ? { ...lot, quantity, updatedAt: line.now } : lot;
  });
  const counted = withLots(product, recounted);
  return moveGoods(counted, line, roundQuantity(product.stockQuantity + difference - counted.stockQuantity));
}

/** Where a line's goods lie: in a lot of their own, or with those of an earlier invoice that named the same one. */
export function findLots(
  batches: readonly ProductBatch[],
  { documentKey }: Pick<PurchaseDocument, 'documentKey'>,
  batchNumber: string,
): ProductBatch[] {
  const sameNumber = batches.filter((lot) => lot.batchNumber === batchNumber);
  const own = sameNumber.filter(({ sourceReferenceId }) => sourceReferenceId === documentKey);
  return own.length > 0 ? own : sameNumber.filter(({ batchSource }) => batchSource === 'xml_valid');
}

/** Of a lot that lies at several places, the part that holds enough. */
export function chooseLot(lots: readonly ProductBatch[], taken: number): ProductBatch | undefined {
  return lots.find(({ quantity }) => quantity + STOCK_QUANTITY_EPSILON >= taken) ?? lots[0];
}

interface CorrectedGoods extends PostedLine {
  /** The lot's number by now. */
  batchNumber: string;
  difference: number;
  /** Whether what they cost may be another. */
  isValued: boolean;
  isRedated: boolean;
}

/** The lots with the line's goods as it tells of them now. What others brought keeps its number and its cost. */
function describeGoods(batches: readonly ProductBatch[], line: CorrectedGoods): ProductBatch[] {
  const { document, item, movement, batchNumber, now } = line;
  const lots = findLots(batches, document, movement.batchNumber);
  if (!line.isValued)
    return batches.map((lot) => (lots.includes(lot) ? describeLot(lot, line, lot.unitCost) : lot));
  const held = sumQuantities(lots.map(({ quantity }) => quantity));
  const others = listOthersIn(lots, batches, line.others);
  // What came first is used first: of what is missing, nothing is of the last delivery.
  const later = countEntered(listEnteredSince(others, movement.occurredAt));
  const own = countEntered(others) > 0 ? Math.min(line.entered, Math.max(0, held - later)) : held;
  const rest = roundQuantity(held - own);
  const restCost = costOfEntries(others) ?? computeLotWeightedUnitCost({ batches: lots });
  if (rest === 0 || batchNumber === movement.batchNumber) {
    const unitCost = weightedAverageCost(rest, restCost, own + line.difference, item.realUnitCost);
    const described = new Map(lots.map((lot) => [lot, describeLot(lot, line, unitCost)]));
    return joinLots(
      batches.map((lot) => described.get(lot) ?? lot),
      [...described.values()],
      now,
    );
  }
  const home = chooseLot(lots, own);
  const taken = Math.max(0, Math.min(home?.quantity ?? 0, own));
  const left = batches.map((lot) => {
    const quantity = roundQuantity(lot.quantity - (lot === home ? taken : 0));
    return lots.includes(lot) ? { ...lot, quantity, unitCost: restCost, updatedAt: now } : lot;
  });
  const place = presentFields({ locationId: home?.locationId });
  const named = { ...buildPurchaseBatch(document, item, now), ...place, quantity: taken };
  return taken > 0 ? putInLot(left, named, now) : left;
}

/** Under their right number, goods lie together with those that another invoice brought of that lot. */
function joinLots(batches: ProductBatch[], described: readonly ProductBatch[], now: string): ProductBatch[] {
  return described.reduce((all, lot) => {
    const beside = all.filter((other) => other !== lot);
    const joined = putInLot(beside, lot, now);
    return joined.length > beside.length ? all : joined;
  }, batches);
}

/**
 * What others brought into these lots. Goods of the same number that have a lot of their own lie apart; what was taken
 * along in the car is still of this one.
 */
export function listOthersIn(
  lots: readonly ProductBatch[],
  batches: readonly ProductBatch[],
  others: readonly InventoryMovement[],
): InventoryMovement[] {
  const own = lots.map(({ sourceReferenceId }) => sourceReferenceId);
  const sources = batches
    .filter(({ batchNumber }) => batchNumber === lots[0]?.batchNumber)
    .map(({ sourceReferenceId }) => sourceReferenceId);
  return others.filter(({ sourceId }) => own.includes(sourceId) || !sources.includes(sourceId));
}

function describeLot(
  lot: ProductBatch,
  { document, item, now, batchNumber, isRedated }: CorrectedGoods,
  unitCost: number,
): ProductBatch {
  return {
    ...lot,
    // With a number of its own by now, it is a lot that the next invoice may name too.
    ...pickFields(buildPurchaseBatch(document, item, now), ['batchSource']),
    batchNumber,
    ...(batchNumber !== lot.batchNumber && {
      formerNumbers: [...(lot.formerNumbers ?? []), lot.batchNumber],
    }),
    ...(isRedated && {
      manufacturingDate: item.manufacturingDate || lot.manufacturingDate,
      expiryDate: item.expiryDate || lot.expiryDate,
    }),
    unitCost,
    updatedAt: now,
  };
}

function addToLot(
  batches: readonly ProductBatch[],
  { document, item, now, batchNumber }: MovedGoods,
  quantity: number,
): ProductBatch[] {
  if (Math.abs(quantity) < STOCK_QUANTITY_EPSILON) return [...batches];
  const lot = chooseLot(findLots(batches, document, batchNumber), -quantity);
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
