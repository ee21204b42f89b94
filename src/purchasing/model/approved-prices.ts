import type { Product, SaleUnit } from '@/catalog/model/product-record.ts';
import { normalizeProductSaleUnits } from '@/catalog/model/sale-units.ts';
import { pickFields, roundTo } from '@/lib/values.ts';
import type { PriceReviewSaleUnit, PurchaseDocumentItem } from './document-item.ts';

/** The prices that the reviewer approved with the line. Without any the product's own stay. */
export function applyApprovedPrices(product: Product, item: PurchaseDocumentItem, now: string): Product {
  const approved = item.priceReviewSaleUnits.filter((entry) => entry.approved);
  if (approved.length > 0) {
    return changeSaleUnits(product, (unit) => {
      const entry = approved.find(({ saleUnitId }) => saleUnitId === unit.id);
      return entry ? priceUnit(unit, entry, now) : unit;
    });
  }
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
  decided: readonly PriceReviewSaleUnit[],
  now: string,
): Product {
  return changeSaleUnits(product, (unit) => {
    const before = findPriceBefore(unit, decided);
    const isOutdated = decided.some(
      (entry) => isDecided(unit, entry) && entry.newBaseUnitCost > product.lastCost,
    );
    return isOutdated && before.price < unit.price ? { ...unit, ...before, updatedAt: now } : unit;
  });
}

/** What it was sold for until an invoice's decisions, one after the other. What somebody changed in between stays. */
export function findPriceBefore(unit: SaleUnit, decided: readonly PriceReviewSaleUnit[]) {
  let before = pickFields(unit, ['id', 'price', 'markupPercent']);
  for (const entry of decided.toReversed()) {
    if (!isDecided(before, entry)) continue;
    before = { id: unit.id, price: entry.previousPrice, markupPercent: entry.previousMarkupPercent };
  }
  return before;
}

function isDecided({ id, price }: Pick<SaleUnit, 'id' | 'price'>, entry: PriceReviewSaleUnit): boolean {
  return entry.approved && entry.saleUnitId === id && roundTo(entry.selectedPrice, 2) === price;
}

function changeSaleUnits(product: Product, change: (unit: SaleUnit) => SaleUnit): Product {
  const units = normalizeProductSaleUnits(product);
  const saleUnits = units.map(change);
  if (saleUnits.every((unit, place) => unit === units[place])) return product;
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
