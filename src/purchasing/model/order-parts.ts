import { keepEveryEntry, type RecordParts } from '@/sync/model/record-parts.ts';
import type { PurchaseOrder } from './order.ts';
import { resolvePurchaseItemReceiptStatus, rollUpPurchaseOrderStatus } from './order-status.ts';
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
  const items = merged.items.map((item) => {
    if (item.status !== 'cancelled') return item;
    const versions = [...own.items, ...servers.items].filter(({ id }) => id === item.id);
    // What arrived has arrived, though somebody cancelled the order without knowing of it.
    const quantityReceived = Math.max(...versions.map((version) => version.quantityReceived));
    if (merged.status === 'cancelled' && quantityReceived === item.quantityReceived) return item;
    return {
      ...item,
      quantityReceived,
      status: resolvePurchaseItemReceiptStatus(item.quantityOrdered, quantityReceived),
    };
  });
  const isReceived = merged.status === 'cancelled' && items.every(({ status }) => status === 'received');
  const isEnded = (merged.status === 'cancelled' && !isReceived) || merged.status === 'closed';
  return {
    ...recalculatePurchaseOrderTotals({ ...merged, items }),
    status: isEnded ? merged.status : rollUpPurchaseOrderStatus(items, merged.status),
    auditTrail: keepEveryEntry(merged.auditTrail, servers.auditTrail, own.auditTrail),
  };
}
