/*
 * Names the statuses of an order and of its lines, and derives them from the quantities that have
 * arrived. Receiving takes two steps: a line's status comes from its own quantities, then the
 * order's status from those of its lines. The second step reads the statuses that the first one
 * wrote, so the order of the two matters.
 */
import { nonNegativeDecimal4Or } from '@/catalog/model/quantity.ts';
import { isOneOf } from '@/lib/values.ts';
import type { PurchaseOrder, PurchaseOrderItem } from './order.ts';

export const PURCHASE_ORDER_STATUS_LABELS = {
  draft: 'Rascunho',
  suggested: 'Sugerido',
  approved: 'Aprovado',
  sent: 'Enviado',
  partially_received: 'Recebido parcial',
  received: 'Recebido',
  divergent: 'Divergente',
  cancelled: 'Cancelado',
  closed: 'Fechado',
} as const;
export type PurchaseOrderStatus = keyof typeof PURCHASE_ORDER_STATUS_LABELS;

/**
 * Listed in the order of the labels. The filter drops nothing; it only narrows the plain strings
 * of `Object.keys` to the type.
 */
export const PURCHASE_ORDER_STATUSES: readonly PurchaseOrderStatus[] = Object.keys(
  PURCHASE_ORDER_STATUS_LABELS,
).filter(isPurchaseOrderStatus);

export const EDITABLE_PURCHASE_ORDER_STATUSES = [
  'draft',
  'suggested',
] as const satisfies readonly PurchaseOrderStatus[];

export const PURCHASE_ORDER_ITEM_STATUSES = [
  'open',
  'partially_received',
  'received',
  'cancelled',
  'divergent',
] as const;
export type PurchaseOrderItemStatus = (typeof PURCHASE_ORDER_ITEM_STATUSES)[number];

/** Any quantity beyond the order is a divergence that somebody has to look at. */
export const PURCHASE_RECEIPT_TOLERANCE = 0;

export function isPurchaseOrderStatus(value: unknown): value is PurchaseOrderStatus {
  // `Object.hasOwn` rather than `in`, which would also accept inherited names such as "toString".
  return typeof value === 'string' && Object.hasOwn(PURCHASE_ORDER_STATUS_LABELS, value);
}

export function isPurchaseOrderItemStatus(value: unknown): value is PurchaseOrderItemStatus {
  return isOneOf(PURCHASE_ORDER_ITEM_STATUSES, value);
}

export function isPurchaseOrderEditable(order: Pick<PurchaseOrder, 'status' | 'deletedAt'>): boolean {
  // A missing and an empty `deletedAt` both mean that the order isn't deleted.
  return !order.deletedAt && isOneOf(EDITABLE_PURCHASE_ORDER_STATUSES, order.status);
}

export function resolvePurchaseItemReceiptStatus(
  quantityOrdered: number,
  quantityReceived: number,
  tolerance = PURCHASE_RECEIPT_TOLERANCE,
): PurchaseOrderItemStatus {
  // Both are brought to four decimals first: with no tolerance, a received 0.1 + 0.2 would
  // otherwise exceed an ordered 0.3.
  const ordered = nonNegativeDecimal4Or(quantityOrdered);
  const received = nonNegativeDecimal4Or(quantityReceived);
  // Stands before the comparisons, or a line with nothing ordered and nothing received would count
  // as received.
  if (received === 0) return 'open';
  if (received > ordered + tolerance) return 'divergent';
  // With 10 ordered and no tolerance, 4 is partial, 10 is received, and 12 was already caught
  // above as divergent.
  return received >= ordered - tolerance ? 'received' : 'partially_received';
}

/** The status that the lines give the order; where they say nothing, the current one stays. */
export function rollUpPurchaseOrderStatus(
  items: readonly Pick<PurchaseOrderItem, 'status' | 'quantityReceived'>[],
  current: PurchaseOrderStatus,
): PurchaseOrderStatus {
  const expected = items.filter((item) => item.status !== 'cancelled');
  // `every` is true of an empty list, so without this an order whose lines are all cancelled would
  // become received.
  if (expected.length === 0) return current;
  if (expected.some((item) => item.status === 'divergent')) return 'divergent';
  if (expected.every((item) => item.status === 'received')) return 'received';
  // Looks at quantities, not statuses: one line complete and another still open also make a
  // partial receipt.
  return expected.some((item) => item.quantityReceived > 0) ? 'partially_received' : current;
}
