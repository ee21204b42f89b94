import { ensureLegacyBaselineBatch, normalizeProductBatch } from '@/catalog/model/batches.ts';
import { resolveBatchLocationId } from '@/catalog/model/locations.ts';
import { coverLotsBelowZero } from '@/catalog/model/lots-below-zero.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { roundQuantity, sumQuantities } from '@/catalog/model/quantity.ts';
import { costOfLot, weightedAverageCost } from '@/catalog/model/sale-units.ts';
import type { ProductBatch } from '@/catalog/model/stock-types.ts';
import { pickFields } from '@/lib/values.ts';
import type { PurchaseDocument } from './document.ts';
import type { PurchaseDocumentItem } from './document-item.ts';

export interface ReceivedGoods {
  product: Product;
  /** How much of the goods had been used before they were entered. */
  coveredDeficit: number;
}

/** The lot that a line's goods come in with. Without a number of its own it bears the invoice's. */
export function buildPurchaseBatch(
  document: PurchaseDocument,
  item: PurchaseDocumentItem,
  now: string,
): ProductBatch {
  // Typed from paper without any price, an invoice tells nothing of what its goods cost.
  const isPriced = document.origin !== 'manual' || document.totals.productsAmount > 0;
  const lot: Partial<ProductBatch> = {
    batchNumber: item.lotNumber.trim() || buildDocumentLotNumber(document, item),
    manufacturingDate: item.manufacturingDate,
    expiryDate: item.expiryDate,
    quantity: item.quantityStock,
    unitCost: item.realUnitCost,
    ...(isPriced && item.realUnitCost === 0 && { isFree: true }),
    source: document.origin === 'manual' ? 'manual' : 'xml',
    sourceReferenceId: document.documentKey,
    batchSource: resolvePurchaseBatchSource(document, item),
  };
  return normalizeProductBatch(lot, now);
}

/** Puts goods into stock: first into lots below zero, and what is left into the lot they came with. */
export function receiveGoods(product: Product, lot: ProductBatch, now: string): ReceivedGoods {
  const base = ensureLegacyBaselineBatch(product, now, 'purchase-document');
  const { batches, remaining } = coverLotsBelowZero({
    batches: base.batches,
    quantity: lot.quantity,
    occurredAt: now,
  });
  const coveredDeficit = roundQuantity(lot.quantity - remaining);
  // What was used without a lot was of this one: should a visit give it back, it has its date and its cost.
  const known = batches.map((covered) =>
    coveredDeficit > 0 && covered.batchNumber === `NEGATIVE-${product.id}`
      ? { ...covered, ...pickFields(lot, ['manufacturingDate', 'expiryDate']), ...costOfLot(product, lot) }
      : covered,
  );
  return {
    product: withLots(base, putInLot(known, { ...lot, quantity: remaining }, now)),
    coveredDeficit,
  };
}

export function withLots(product: Product, batches: ProductBatch[]): Product {
  return { ...product, batches, stockQuantity: sumQuantities(batches.map(({ quantity }) => quantity)) };
}

/** Goods of one lot lie together, whether two lines brought them or two invoices. */
export function putInLot(batches: readonly ProductBatch[], lot: ProductBatch, now: string): ProductBatch[] {
  const beside = batches.filter(
    (other) =>
      other.batchNumber === lot.batchNumber && resolveBatchLocationId(other) === resolveBatchLocationId(lot),
  );
  const home =
    beside.find(({ sourceReferenceId }) => sourceReferenceId === lot.sourceReferenceId) ??
    beside.find((other) => isSameManufacture(other, lot));
  if (!home) return [...batches, lot];
  const joined = {
    ...home,
    quantity: roundQuantity(home.quantity + lot.quantity),
    unitCost:
      lot.quantity > 0
        ? weightedAverageCost(home.quantity, home.unitCost, lot.quantity, lot.unitCost)
        : home.unitCost,
    ...(lot.isFree && { isFree: true }),
    ...(lot.formerNumbers && { formerNumbers: [...(home.formerNumbers ?? []), ...lot.formerNumbers] }),
    expiryDate: [home.expiryDate, lot.expiryDate].filter(Boolean).sort()[0] ?? '',
    updatedAt: now,
  };
  return batches.map((batch) => (batch === home ? joined : batch));
}

/** Only suppliers' files name lots so that two invoices surely mean the same one. */
function isSameManufacture(a: ProductBatch, b: ProductBatch): boolean {
  const [made, other] = [a.manufacturingDate, b.manufacturingDate];
  return (
    a.batchSource === 'xml_valid' && b.batchSource === 'xml_valid' && (!made || !other || made === other)
  );
}

function buildDocumentLotNumber(document: PurchaseDocument, { lineNumber }: PurchaseDocumentItem): string {
  const invoice = document.invoiceNumber || document.documentKey.slice(-8);
  return `DOC-${invoice}-${String(lineNumber).padStart(3, '0')}`;
}

/** Two suppliers' invoices may have one number: goods that only bear that are of no lot in common. */
function resolvePurchaseBatchSource(
  { origin }: PurchaseDocument,
  { lotNumber, rawPayload }: PurchaseDocumentItem,
) {
  if (origin === 'manual') return 'manual';
  return !lotNumber.trim() || rawPayload['rastroIsPlaceholder'] === true ? 'xml_placeholder' : 'xml_valid';
}
