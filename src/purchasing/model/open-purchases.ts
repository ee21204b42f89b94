import { roundQuantity } from '@/catalog/model/quantity.ts';
import type { PurchaseOrder } from './order.ts';

/** How much of each product is still to arrive. */
export function sumOpenPurchases(openOrders: readonly PurchaseOrder[]): ReadonlyMap<string, number> {
  const quantities = new Map<string, number>();
  for (const { productId, status, quantityOrdered, quantityReceived } of openOrders.flatMap(
    ({ items }) => items,
  )) {
    if (status === 'cancelled') continue;
    const expected = Math.max(0, quantityOrdered - quantityReceived);
    quantities.set(productId, roundQuantity((quantities.get(productId) ?? 0) + expected));
  }
  return quantities;
}
