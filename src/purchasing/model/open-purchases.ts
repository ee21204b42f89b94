import type { Product } from '@/catalog/model/product-record.ts';
import { roundQuantity } from '@/catalog/model/quantity.ts';
import type { PurchaseOrder } from './order.ts';
import { isStockUnit, meansSameUnit } from './purchase-units.ts';
import { countedFactor } from './values.ts';

/** How much of each product is still to arrive, counted as its stock is. */
export function sumOpenPurchases(
  openOrders: readonly PurchaseOrder[],
  products: readonly Product[],
): ReadonlyMap<string, number> {
  const productsById = new Map(products.map((product) => [product.id, product]));
  const quantities = new Map<string, number>();
  for (const { productId, status, unit, quantityOrdered, quantityReceived } of openOrders.flatMap(
    ({ items }) => items,
  )) {
    const product = productsById.get(productId);
    if (status === 'cancelled' || !product) continue;
    const expected = Math.max(0, quantityOrdered - quantityReceived) * stockedPer(unit, product);
    quantities.set(productId, roundQuantity((quantities.get(productId) ?? 0) + expected));
  }
  return quantities;
}

/** Ten boxes of a hundred, counted as ten, would be ordered a second time. */
function stockedPer(
  unit: string,
  { stockUnit, purchaseUnit, conversionFactor, packagings }: Product,
): number {
  if (isStockUnit(unit, stockUnit)) return 1;
  if (meansSameUnit(unit, purchaseUnit)) return countedFactor(conversionFactor);
  const packaging = packagings.find(({ packagingUnit }) => meansSameUnit(packagingUnit, unit));
  return countedFactor(packaging?.conversionFactorToBase ?? 1);
}
