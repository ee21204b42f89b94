import { keepEveryEntry, listCrossedTexts, type RecordParts } from '@/sync/model/record-parts.ts';
import { stampJoinedPart } from '@/sync/model/version-stamps.ts';
import type { PurchaseOrder, PurchaseOrderItem } from './order.ts';
import { resolvePurchaseItemReceiptStatus, rollUpPurchaseOrderStatus } from './order-status.ts';
import { recalculatePurchaseOrderTotals } from './order-totals.ts';

/** Goods may arrive in the stable while the office writes to the supplier. */
export const ORDER_PARTS: RecordParts = {
  entries: ['items', 'auditTrail'],
  lines: ['items'],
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

interface OrderVersions {
  own: PurchaseOrder;
  servers: PurchaseOrder;
}

/** Totals and the state of the delivery follow from the lines, which may have come from either. */
export function addUpLines(joined: PurchaseOrder, versions: OrderVersions): PurchaseOrder {
  const merged = keepDeliveries(joined, versions);
  const isCancelled = merged.status === 'cancelled' && !merged.items.every(isReceived);
  const items = merged.items.map((item) => withStatus(item, isCancelled));
  const isEnded = isCancelled || merged.status === 'closed';
  return {
    ...recalculatePurchaseOrderTotals({ ...merged, items }),
    status: isEnded ? merged.status : rollUpPurchaseOrderStatus(items, merged.status),
    auditTrail: keepEveryEntry(merged.auditTrail, versions.servers.auditTrail, versions.own.auditTrail),
  };
}

/** What arrived has arrived, though somebody else counted less without knowing of it. */
function keepDeliveries(merged: PurchaseOrder, { own, servers }: OrderVersions): PurchaseOrder {
  const crossed = listCrossedTexts(own, servers, { ...ORDER_PARTS, texts: ['items'] });
  let fieldHlc = merged.fieldHlc ?? {};
  const items = merged.items.map((item) => {
    const part = `items.${item.id}.quantityReceived`;
    if (!crossed.includes(part)) return item;
    const versions = [...own.items, ...servers.items].filter(({ id }) => id === item.id);
    fieldHlc = stampJoinedPart(fieldHlc, part);
    return { ...item, quantityReceived: Math.max(...versions.map((version) => version.quantityReceived)) };
  });
  return { ...merged, items, fieldHlc };
}

function isReceived({ quantityOrdered, quantityReceived }: PurchaseOrderItem): boolean {
  return resolvePurchaseItemReceiptStatus(quantityOrdered, quantityReceived) === 'received';
}

/** As a cancellation leaves the lines; those of an order that goes on can be received. */
function withStatus(item: PurchaseOrderItem, isCancelled: boolean): PurchaseOrderItem {
  if (isCancelled) return { ...item, status: isReceived(item) ? 'received' : 'cancelled' };
  return {
    ...item,
    status: resolvePurchaseItemReceiptStatus(item.quantityOrdered, item.quantityReceived),
  };
}
