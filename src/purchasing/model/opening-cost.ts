import type { Product } from '@/catalog/model/product-record.ts';
import { computeLotWeightedUnitCost, stockUnitsPerSale } from '@/catalog/model/sale-units.ts';
import type { PurchaseDocumentItem } from './document-item.ts';

/**
 * Gloves of R$ 0,50 that were entered at R$ 30, the price of their box, cost what the invoice tells. The product's page shows
 * that cost from now on: nobody could correct the old one there, and no visit that used a glove could be closed.
 */
export function correctOpeningCost(product: Product, { realUnitCost }: PurchaseDocumentItem): Product {
  const prices = product.saleUnits.map(
    ({ price, conversionFactorToBase }) => price / stockUnitsPerSale(conversionFactorToBase),
  );
  const dearest = Math.max(0, ...prices);
  if (realUnitCost <= 0 || realUnitCost > dearest) return product;
  const isMistyped = ({ sourceReferenceId, unitCost }: Product['batches'][number]) =>
    sourceReferenceId === product.id && unitCost > dearest && unitCost >= 2 * realUnitCost;
  if (!product.batches.some(isMistyped)) return product;
  const batches = product.batches.map((lot) => (isMistyped(lot) ? { ...lot, unitCost: realUnitCost } : lot));
  return { ...product, batches, avgCost: computeLotWeightedUnitCost({ batches }) || realUnitCost };
}
