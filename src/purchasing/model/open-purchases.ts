import type { Product } from '@/catalog/model/product-record.ts';
import { roundQuantity } from '@/catalog/model/quantity.ts';
import type { PurchaseOrder } from './order.ts';
import { isMeasure, isPiece, isStockUnit, meansSameUnit } from './purchase-units.ts';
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
    const expected = Math.max(0, quantityOrdered - quantityReceived) * (stockedPer(unit, product) ?? 1);
    quantities.set(productId, roundQuantity((quantities.get(productId) ?? 0) + expected));
  }
  return quantities;
}

/** Ten boxes of a hundred, counted as ten, would be ordered a second time. Nothing where nobody has counted a box yet. */
export function stockedPer(
  unit: string,
  { stockUnit, purchaseUnit, conversionFactor, packagings }: Product,
): number | undefined {
  if (isStockUnit(unit, stockUnit)) return 1;
  // What is stocked by the millilitre is ordered by the bottle, also as "UN".
  const isBoughtSo = meansSameUnit(unit, purchaseUnit) || (isPiece(unit) && isMeasure(stockUnit));
  // A product has a 1 before anybody says how much its box holds.
  if (isBoughtSo && conversionFactor > 1) return conversionFactor;
  const packaging = packagings.find(({ packagingUnit }) => meansSameUnit(packagingUnit, unit));
  return packaging && countedFactor(packaging.conversionFactorToBase);
}
