import { keepEveryEntry, type RecordParts } from '@/sync/model/record-parts.ts';
import type { PurchaseOrder } from './order.ts';
import { rollUpPurchaseOrderStatus } from './order-status.ts';
import { recalculatePurchaseOrderTotals } from './order-totals.ts';

/** Goods may arrive in the stable while the office writes to the supplier. */
export const ORDER_PARTS: RecordParts = {
  entries: ['items', 'auditTrail'],
  texts: ['notes', 'internalNotes'],
  together: [
    ['supplierId', 'supplierName', 'supplierDocumentDigits'],
    [
      'status',
      'approvedByUserId',
      'approvedAt',
      'cancelledByUserId',
      'cancelledAt',
      'cancellationReason',
      'closedAt',
    ],
  ],
};

/** Totals and the state of the delivery follow from the lines, which may have come from either. */
export function addUpLines(
  merged: PurchaseOrder,
  { own, servers }: { own: PurchaseOrder; servers: PurchaseOrder },
): PurchaseOrder {
  const isEnded = merged.status === 'cancelled' || merged.status === 'closed';
  return {
    ...recalculatePurchaseOrderTotals(merged),
    status: isEnded ? merged.status : rollUpPurchaseOrderStatus(merged.items, merged.status),
    auditTrail: keepEveryEntry(merged.auditTrail, servers.auditTrail, own.auditTrail),
  };
}
