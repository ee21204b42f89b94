import type { Product, SaleUnit } from '@/catalog/model/product-record.ts';
import { normalizeProductSaleUnits } from '@/catalog/model/sale-units.ts';
import { roundTo } from '@/lib/values.ts';
import type { PriceReviewSaleUnit, PurchaseDocumentItem } from './document-item.ts';

/** The prices that the reviewer approved with the line. Without any the product's own stay. */
export function applyApprovedPrices(product: Product, item: PurchaseDocumentItem, now: string): Product {
  const approved = item.priceReviewSaleUnits.filter((entry) => entry.approved);
  if (approved.length > 0) return applyToSaleUnits(product, approved, now);
  if (!item.priceReviewApproved || !(item.salePriceSuggestion > 0)) return product;
  const markupPercent = item.markupSuggestion > 0 ? item.markupSuggestion : product.markupPercent;
  return { ...product, salePrice: item.salePriceSuggestion, markupPercent };
}

/**
 * What was raised for a cost that left with its invoice: nobody is asked when the next one is cheaper, and a bottle of
 * R$ 41,50 that was once entered at R$ 415 would be sold for R$ 622,50.
 */
export function withdrawRaisedPrices(
  product: Product,
  returned: readonly PurchaseDocumentItem[],
  now: string,
): Product {
  const prices = new Map(normalizeProductSaleUnits(product).map(({ id, price }) => [id, price]));
  const raised = returned
    .flatMap(({ priceReviewSaleUnits }) => priceReviewSaleUnits)
    .filter(
      ({ approved, saleUnitId, previousPrice, selectedPrice, newBaseUnitCost }) =>
        approved &&
        previousPrice < selectedPrice &&
        newBaseUnitCost > product.lastCost &&
        prices.get(saleUnitId) === roundTo(selectedPrice, 2),
    )
    .map((entry) => ({
      ...entry,
      selectedPrice: entry.previousPrice,
      selectedMarkupPercent: entry.previousMarkupPercent,
    }));
  return raised.length > 0 ? applyToSaleUnits(product, raised, now) : product;
}

function applyToSaleUnits(product: Product, approved: readonly PriceReviewSaleUnit[], now: string): Product {
  const saleUnits = normalizeProductSaleUnits(product).map((unit) => {
    const entry = approved.find(({ saleUnitId }) => saleUnitId === unit.id);
    return entry ? priceUnit(unit, entry, now) : unit;
  });
  // The product itself sells by its default unit: the price of a dose is not that of the bottle.
  const byDefault = saleUnits.find(({ isDefault }) => isDefault) ?? saleUnits[0];
  return {
    ...product,
    saleUnits,
    salePrice: byDefault?.price ?? product.salePrice,
    markupPercent: byDefault?.markupPercent ?? product.markupPercent,
  };
}

function priceUnit(unit: SaleUnit, entry: PriceReviewSaleUnit, now: string): SaleUnit {
  const decided = (value: number, own: number) => (value > 0 ? roundTo(value, 2) : own);
  return {
    ...unit,
    price: decided(entry.selectedPrice, unit.price),
    markupPercent: decided(entry.selectedMarkupPercent, unit.markupPercent),
    minMarkupPercent: decided(entry.minMarkupPercent, unit.minMarkupPercent),
    updatedAt: now,
  };
}
