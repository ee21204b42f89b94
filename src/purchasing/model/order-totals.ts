/*
 * Computes the amounts of a line and of an order, and books received quantities on the lines. A
 * receipt sets the quantity and status of the lines it changes, rolls these up into the order's
 * status and ends in the same recalculation that serves any other order. The order passed in stays
 * as it was; callers get a new one.
 */
import { nonNegativeDecimal4Or, roundQuantity } from '@/catalog/model/quantity.ts';
import { roundTo } from '@/lib/values.ts';
import type { PurchaseOrder, PurchaseOrderItem } from './order.ts';
import {
  PURCHASE_RECEIPT_TOLERANCE,
  resolvePurchaseItemReceiptStatus,
  rollUpPurchaseOrderStatus,
} from './order-status.ts';

/** The order with its lines' figures put in order and every total computed anew: stored totals aren't trusted. */
export function recalculatePurchaseOrderTotals(order: PurchaseOrder): PurchaseOrder {
  // Comes before the sums, which thereby read cleaned figures instead of negative or overlong
  // ones.
  const items = order.items.map(withLineTotal);
  const sum = (amountOf: (item: PurchaseOrderItem) => number) =>
    roundTo(
      items.reduce((total, item) => total + amountOf(item), 0),
      2,
    );
  // The total adds up the line totals and isn't subtotal less discount: one line of 20 with a
  // discount of 25 gives 0, not -5. Goods beyond the order add no value: 12 received of 10 at 3,00
  // are worth 30.
  return {
    ...order,
    items,
    subtotalAmount: sum((item) => item.quantityOrdered * item.unitCost),
    discountAmount: sum((item) => item.discountAmount),
    totalAmount: sum((item) => item.totalAmount),
    receivedAmount: sum((item) => Math.min(item.quantityReceived, item.quantityOrdered) * item.unitCost),
  };
}

export function withLineTotal(item: PurchaseOrderItem): PurchaseOrderItem {
  const quantityOrdered = nonNegativeDecimal4Or(item.quantityOrdered);
  const quantityReceived = nonNegativeDecimal4Or(item.quantityReceived);
  const unitCost = nonNegativeDecimal4Or(item.unitCost);
  const discountAmount = nonNegativeDecimal4Or(item.discountAmount);
  const totalAmount = roundTo(Math.max(0, quantityOrdered * unitCost - discountAmount), 2);
  return { ...item, quantityOrdered, quantityReceived, unitCost, discountAmount, totalAmount };
}

export interface PurchaseReceipt {
  itemId: string;
  /** All that has arrived of the line so far, not what arrived today. */
  receivedQuantity: number;
}

export interface PurchaseReceiptOutcome {
  order: PurchaseOrder;
  hasDivergence: boolean;
  changedItemIds: string[];
}

export function applyPurchaseReceipts(
  order: PurchaseOrder,
  receipts: readonly PurchaseReceipt[],
  now: string,
  tolerance = PURCHASE_RECEIPT_TOLERANCE,
): PurchaseReceiptOutcome {
  // If an item is named twice, its last receipt counts. Receipts for items that the order doesn't
  // have are never looked up.
  const receivedByItem = new Map(
    receipts.map((receipt) => [receipt.itemId, nonNegativeDecimal4Or(receipt.receivedQuantity)]),
  );
  const changedItemIds: string[] = [];
  const items = order.items.map((item) => {
    const quantityReceived = receivedByItem.get(item.id);
    if (quantityReceived === undefined || item.status === 'cancelled') return item;
    // Compared at four decimals, so 4.00001 after 4 is no change, and the line keeps its
    // `updatedAt`.
    if (quantityReceived === roundQuantity(item.quantityReceived)) return item;
    changedItemIds.push(item.id);
    const status = resolvePurchaseItemReceiptStatus(item.quantityOrdered, quantityReceived, tolerance);
    return { ...item, quantityReceived, status, updatedAt: now };
  });
  // Needs the new lines but the old status, which stays where the lines don't decide.
  const status = rollUpPurchaseOrderStatus(items, order.status);
  return {
    order: recalculatePurchaseOrderTotals({ ...order, items, status, updatedAt: now }),
    hasDivergence: items.some((item) => item.status === 'divergent'),
    changedItemIds,
  };
}
