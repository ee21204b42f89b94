/*
 * Turns stored lot data of unknown shape into complete lots and brings a product's stock figure
 * into line with them. A raw value passes through normalizeProductBatch, which has its packaging
 * and audit trail read by the two helpers at the end. ensureLegacyBaselineBatch does this for the
 * lots of a product, adds up the results and appends one more lot when the product's own figure is
 * higher. Results are new objects, so a caller must keep what is returned.
 */
import {
  nonBlankOrAbsent,
  numberOr,
  oneOfOr,
  oneOfOrAbsent,
  presentFields,
  textOr,
  textOrAbsent,
} from '@/lib/stored-values.ts';
import { isNonBlankText, isPlainObject, storedFields } from '@/lib/values.ts';
import type { Product } from './product-record.ts';
import {
  nonNegativeDecimal4OrUndefined,
  positiveOrZero,
  roundQuantity,
  STOCK_QUANTITY_EPSILON,
  sumQuantities,
} from './quantity.ts';
import { getProductUnitCost } from './sale-units.ts';
import type { PackagingSnapshot, ProductBatch, ProductBatchAuditEntry } from './stock-types.ts';
import { STOCK_HEALTH_STATUSES } from './stock-vocabulary.ts';

const BATCH_SOURCES = ['manual', 'xml', 'legacy', 'adjustment'] as const;
const BATCH_ORIGINS = ['xml_valid', 'xml_placeholder', 'manual', 'legacy_unknown'] as const;

/**
 * Builds the lot field by field, so a property that is not listed here is dropped: a new field of
 * ProductBatch must be added here too, or it is lost at the next reading.
 */
export function normalizeProductBatch(value: unknown, fallbackTime: string): ProductBatch {
  const stored = storedFields<ProductBatch>(value);
  const quantity = roundQuantity(numberOr(stored.quantity, 0));
  // The reservation is capped by the quantity here and floored at zero in the result. With 5
  // reserved of 3 it becomes 3; with a quantity of -2 the cap gives -2 and the floor 0.
  const reserved = Math.min(numberOr(stored.reservedQuantity, 0), quantity);
  // An empty text falls through as well as a missing one. createdAt must be settled first, because
  // updatedAt falls back to it.
  const createdAt = textOrAbsent(stored.createdAt) || fallbackTime;
  const updatedAt = textOrAbsent(stored.updatedAt) || createdAt;
  return {
    batchNumber: textOr(stored.batchNumber),
    manufacturingDate: textOr(stored.manufacturingDate),
    expiryDate: textOr(stored.expiryDate),
    quantity,
    quantityInitial: nonNegativeDecimal4OrUndefined(stored.quantityInitial) ?? quantity,
    reservedQuantity: roundQuantity(Math.max(0, reserved)),
    unitCost: numberOr(stored.unitCost, 0),
    source: oneOfOr(BATCH_SOURCES, stored.source, 'manual'),
    sourceReferenceId: textOr(stored.sourceReferenceId),
    createdAt,
    updatedAt,
    ...presentFields({
      id: nonBlankOrAbsent(stored.id),
      locationId: nonBlankOrAbsent(stored.locationId),
      supplierLotNumber: textOrAbsent(stored.supplierLotNumber),
      gtin: textOrAbsent(stored.gtin),
      receivedAt: textOrAbsent(stored.receivedAt),
      manufacturedAt: textOrAbsent(stored.manufacturedAt),
      originationDate: textOrAbsent(stored.originationDate),
      bestBeforeAt: textOrAbsent(stored.bestBeforeAt),
      removalAt: textOrAbsent(stored.removalAt),
      alertAt: textOrAbsent(stored.alertAt),
      packagingSnapshot: readPackagingSnapshot(stored.packagingSnapshot),
      isFree: stored.isFree === true || undefined,
      formerNumbers: Array.isArray(stored.formerNumbers)
        ? stored.formerNumbers.filter(isNonBlankText)
        : undefined,
      batchSource: oneOfOrAbsent(BATCH_ORIGINS, stored.batchSource),
      status: oneOfOrAbsent(STOCK_HEALTH_STATUSES, stored.status),
      auditTrail: readAuditTrail(stored.auditTrail, updatedAt),
    }),
  };
}

/** Where nobody knew the lot, the system made a number up: a certificate must not name what no maker ever had. */
export function isMakersLotNumber(batchNumber: string): boolean {
  // A prefix counts only together with its hyphen: "CAD-12" is a made-up number, "CADMUS-12" is
  // not.
  return batchNumber.trim() !== '' && !/^(?:NEGATIVE|LEGACY|CAD|ADJ|DOC|SEM-LOTE-NFE)-/.test(batchNumber);
}

/**
 * The product with its lots read and their sum as its stock. Stock that was recorded on the product but on no
 * lot gets a lot of its own, so that it can be used, moved and counted. `tag` tells who added it.
 */
export function ensureLegacyBaselineBatch(product: Product, time: string, tag = 'legacy-baseline'): Product {
  // Lots that lack dates take the product's own time before `time`, so reading an old product does
  // not make its lots look new.
  const fallbackTime = product.updatedAt || product.createdAt || time;
  const batches = product.batches.map((batch) => normalizeProductBatch(batch, fallbackTime));
  const stockInLots = sumQuantities(batches.map((batch) => batch.quantity));
  // With 16 on the product and 10 in lots, 6 have no lot. With 20 in lots the result is -4, the
  // branch below returns, and the lots win: the stock becomes 20.
  const withoutLot = roundQuantity(numberOr(product.stockQuantity, 0) - stockInLots);
  if (withoutLot <= STOCK_QUANTITY_EPSILON) return { ...product, batches, stockQuantity: stockInLots };

  // The LEGACY prefix is what makes isMakersLotNumber refuse this number. The cost is worked out
  // from the lots already read, not from the stored ones.
  const baseline = {
    batchNumber: `LEGACY-${tag}-${(product.code || product.id || 'SEM-CODIGO').slice(0, 18)}`,
    quantity: withoutLot,
    unitCost: getProductUnitCost({ ...product, batches }),
    source: 'legacy',
    sourceReferenceId: product.id,
  } satisfies Partial<ProductBatch>;
  // An existing updatedAt is kept, so gaining this lot does not count as an edit of the product.
  return {
    ...product,
    batches: [...batches, normalizeProductBatch(baseline, time)],
    stockQuantity: roundQuantity(stockInLots + withoutLot),
    updatedAt: product.updatedAt || time,
  };
}

/**
 * Without a plain object there is no snapshot at all, whereas an object with gaps is filled up. A
 * conversion factor of 0 becomes 1.
 */
function readPackagingSnapshot(value: unknown): PackagingSnapshot | undefined {
  if (!isPlainObject(value)) return undefined;
  const stored = storedFields<PackagingSnapshot>(value);
  return {
    unit: textOr(stored.unit),
    purchaseUnit: textOr(stored.purchaseUnit),
    stockUnit: textOr(stored.stockUnit),
    conversionFactor: positiveOrZero(stored.conversionFactor) || 1,
    ...presentFields({
      packagingId: textOrAbsent(stored.packagingId),
      packagingDescription: textOrAbsent(stored.packagingDescription),
    }),
  };
}

/**
 * Entries that are not plain objects are dropped; an entry without a time takes the updatedAt of
 * its lot.
 */
function readAuditTrail(value: unknown, fallbackTime: string): ProductBatchAuditEntry[] | undefined {
  if (!Array.isArray(value)) return undefined;
  return value.filter(isPlainObject).map((entry) => {
    const stored = storedFields<ProductBatchAuditEntry>(entry);
    return {
      actorId: textOr(stored.actorId),
      reason: textOr(stored.reason),
      occurredAt: textOrAbsent(stored.occurredAt) ?? fallbackTime,
      ...presentFields({ actorLogin: textOrAbsent(stored.actorLogin) }),
    };
  });
}
