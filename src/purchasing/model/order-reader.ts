/*
 * Turns stored values of unknown shape into complete purchase orders, lines, recommendation
 * snapshots and audit entries. Bad fields don't cause a rejection here; they get a fallback or are
 * left out. The order's own times are settled first, because they stand in for missing times in
 * its lines and trail. Stored amounts aren't trusted to be current: lines and order go in with
 * zeros and pass through the functions of order-totals.
 */
import { nonNegativeDecimal4Or, roundQuantity } from '@/catalog/model/quantity.ts';
import { createId, withIds } from '@/lib/ids.ts';
import { convertedNumberOr, listOf, presentFields, readRecords, textOrAbsent } from '@/lib/stored-values.ts';
import {
  isFiniteNumber,
  isOneOf,
  isPlainObject,
  optionalString,
  type PlainObject,
  storedFields,
} from '@/lib/values.ts';
import { isRecordSyncStatus } from '@/sync/model/record-sync-status.ts';
import type {
  AuditScalar,
  PurchaseOrder,
  PurchaseOrderAuditEntry,
  PurchaseOrderItem,
  ReplenishmentSnapshot,
} from './order.ts';
import { isPurchaseOrderItemStatus, isPurchaseOrderStatus } from './order-status.ts';
import { recalculatePurchaseOrderTotals, withLineTotal } from './order-totals.ts';

/**
 * Reading the same incomplete value twice can give different results, as a missing creation time
 * becomes the present moment and a missing correlation id is newly made. Lines and trail entries
 * pass through withIds, but an order without an id keeps an empty one.
 */
export function normalizePurchaseOrder(value: unknown): PurchaseOrder {
  const stored = storedFields<PurchaseOrder>(value);
  // purchaseOrderText gives an empty string for missing text, so the fallbacks here need || and
  // would never apply with ??.
  const createdAt = purchaseOrderText(stored.createdAt) || new Date().toISOString();
  const updatedAt = purchaseOrderText(stored.updatedAt) || createdAt;
  // Unknown states fall back to the plainest value: status to 'draft', source to 'manual',
  // syncStatus to 'synced'. Payment days are cut, not rounded, so 30.9 becomes 30. The deletedAt
  // key is present only when there is something to store in it.
  return recalculatePurchaseOrderTotals({
    id: purchaseOrderText(stored.id),
    schemaVersion: convertedNumberOr(stored.schemaVersion, 1),
    number: purchaseOrderText(stored.number),
    status: isPurchaseOrderStatus(stored.status) ? stored.status : 'draft',
    source: isOneOf(['replenishment', 'critical_replenishment'], stored.source) ? stored.source : 'manual',
    supplierId: purchaseOrderText(stored.supplierId),
    supplierName: purchaseOrderText(stored.supplierName),
    supplierDocumentDigits: purchaseOrderText(stored.supplierDocumentDigits),
    expectedDeliveryDate: purchaseOrderText(stored.expectedDeliveryDate),
    paymentTermDays: Math.trunc(nonNegativeDecimal4Or(stored.paymentTermDays)),
    notes: purchaseOrderText(stored.notes),
    internalNotes: purchaseOrderText(stored.internalNotes),
    items: withIds(
      listOf(stored.items, (item) => normalizePurchaseOrderItem(item, updatedAt)),
      'po-item',
    ),
    subtotalAmount: 0,
    discountAmount: 0,
    totalAmount: 0,
    receivedAmount: 0,
    approvedByUserId: purchaseOrderText(stored.approvedByUserId),
    approvedAt: purchaseOrderText(stored.approvedAt),
    cancelledByUserId: purchaseOrderText(stored.cancelledByUserId),
    cancelledAt: purchaseOrderText(stored.cancelledAt),
    cancellationReason: purchaseOrderText(stored.cancellationReason),
    closedAt: purchaseOrderText(stored.closedAt),
    correlationId: purchaseOrderText(stored.correlationId) || createId('po-corr'),
    idempotencyKey: purchaseOrderText(stored.idempotencyKey),
    auditTrail: withIds(
      readRecords(stored.auditTrail, (entry) => readAuditEntry(entry, updatedAt)),
      'po-audit',
    ),
    syncStatus: isRecordSyncStatus(stored.syncStatus) ? stored.syncStatus : 'synced',
    ...presentFields({ deletedAt: textOrAbsent(stored.deletedAt) }),
    createdAt,
    updatedAt,
  });
}

/**
 * The fallback time fills a missing creation time, which in turn fills a missing update time. When
 * a whole order is read, that is the order's updatedAt.
 */
export function normalizePurchaseOrderItem(value: unknown, fallbackTime: string): PurchaseOrderItem {
  const stored = storedFields<PurchaseOrderItem>(value);
  const createdAt = purchaseOrderText(stored.createdAt) || fallbackTime;
  // Undefined when nothing usable was stored; the key is then left out of the line altogether.
  const recommendationSnapshot = normalizeRecommendationSnapshot(stored.recommendationSnapshot);
  // The total goes in as 0 whatever was stored, so withLineTotal works from the quantities, cost
  // and discount just read.
  return withLineTotal({
    id: purchaseOrderText(stored.id),
    productId: purchaseOrderText(stored.productId),
    productName: purchaseOrderText(stored.productName),
    productCode: purchaseOrderText(stored.productCode),
    supplierItemCode: purchaseOrderText(stored.supplierItemCode),
    unit: purchaseOrderText(stored.unit) || 'UN',
    quantityOrdered: nonNegativeDecimal4Or(stored.quantityOrdered),
    quantityReceived: nonNegativeDecimal4Or(stored.quantityReceived),
    unitCost: nonNegativeDecimal4Or(stored.unitCost),
    discountAmount: nonNegativeDecimal4Or(stored.discountAmount),
    totalAmount: 0,
    expectedDeliveryDate: purchaseOrderText(stored.expectedDeliveryDate),
    requiresBatch: Boolean(stored.requiresBatch),
    requiresExpiry: Boolean(stored.requiresExpiry),
    status: isPurchaseOrderItemStatus(stored.status) ? stored.status : 'open',
    ...(recommendationSnapshot && { recommendationSnapshot }),
    notes: purchaseOrderText(stored.notes),
    createdAt,
    updatedAt: purchaseOrderText(stored.updatedAt) || createdAt,
  });
}

/**
 * Keeps the figures as they were recorded and recalculates none of them. A figure that isn't a
 * finite number becomes 0, while expectedStockoutAt may stay undefined, since there may be no such
 * date.
 */
export function normalizeRecommendationSnapshot(value: unknown): ReplenishmentSnapshot | undefined {
  // Without this check, a line that never had a recommendation would get one full of zeros.
  if (!isPlainObject(value)) return undefined;
  const stored = storedFields<ReplenishmentSnapshot>(value);
  return {
    productId: purchaseOrderText(stored.productId),
    productName: purchaseOrderText(stored.productName),
    calculatedAt: purchaseOrderText(stored.calculatedAt),
    periodDays: roundedFiniteOr(stored.periodDays),
    availableStock: roundedFiniteOr(stored.availableStock),
    physicalStock: roundedFiniteOr(stored.physicalStock),
    reservedStock: roundedFiniteOr(stored.reservedStock),
    openPurchaseQuantity: roundedFiniteOr(stored.openPurchaseQuantity),
    averageDailyDemand: roundedFiniteOr(stored.averageDailyDemand),
    leadTimeDays: roundedFiniteOr(stored.leadTimeDays),
    safetyStockQuantity: roundedFiniteOr(stored.safetyStockQuantity),
    reorderPoint: roundedFiniteOr(stored.reorderPoint),
    targetCoverageDays: roundedFiniteOr(stored.targetCoverageDays),
    targetStockQuantity: roundedFiniteOr(stored.targetStockQuantity),
    suggestedQuantity: roundedFiniteOr(stored.suggestedQuantity),
    expectedStockoutAt: optionalString(stored.expectedStockoutAt),
    reason: purchaseOrderText(stored.reason),
  };
}

function readAuditEntry(entry: PlainObject, fallbackTime: string): PurchaseOrderAuditEntry {
  const stored = storedFields<PurchaseOrderAuditEntry>(entry);
  // Read before the entry is built, because undefined (nothing to show) and null (an empty field)
  // must be told apart when the keys are added.
  const beforeValue = toAuditScalar(stored.beforeValue);
  const afterValue = toAuditScalar(stored.afterValue);
  // An entry without a time takes the fallback, so that it can still be sorted by occurredAt. The
  // optional texts get no empty string; their keys are missing instead.
  return {
    id: purchaseOrderText(stored.id),
    eventType: purchaseOrderText(stored.eventType),
    actorId: purchaseOrderText(stored.actorId),
    occurredAt: purchaseOrderText(stored.occurredAt) || fallbackTime,
    ...presentFields({
      actorLogin: textOrAbsent(stored.actorLogin),
      reason: textOrAbsent(stored.reason),
      field: textOrAbsent(stored.field),
      itemId: textOrAbsent(stored.itemId),
    }),
    // Null is a value here: the field was empty before, or is now.
    ...(beforeValue !== undefined && { beforeValue }),
    ...(afterValue !== undefined && { afterValue }),
  };
}

/**
 * Numbers held as text aren't converted: '12' gives the fallback, as do NaN and Infinity. The
 * fallback is returned as passed, without rounding.
 */
export function roundedFiniteOr(value: unknown, fallback = 0): number {
  return isFiniteNumber(value) ? roundQuantity(value) : fallback;
}

export function purchaseOrderText(value: unknown): string {
  return optionalString(value) ?? '';
}

/** What an audit entry can show; anything else is left out of it. */
export function toAuditScalar(value: unknown): AuditScalar | undefined {
  // Null, false and an empty string come back as they are, so callers must compare the result with
  // undefined and not test whether it is truthy.
  if (value === null || typeof value === 'string' || typeof value === 'boolean') return value;
  // NaN and the infinities are dropped, since JSON would write them as null, which here means an
  // empty field.
  return isFiniteNumber(value) ? value : undefined;
}
