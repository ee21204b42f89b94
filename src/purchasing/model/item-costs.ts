import { roundTo } from '@/lib/values.ts';
import type { PurchaseDocument, PurchaseTotals } from './document.ts';
import type { PurchaseDocumentItem } from './document-item.ts';
import {
  applyMarkup,
  computeMarkupPercent,
  computeRealUnitCost,
  computeStockQuantity,
  countedFactor,
} from './values.ts';

/** Spreads freight, charges and discount over the lines by their value: what a bottle cost includes its way here. */
export function allocatePurchaseCosts(
  items: readonly PurchaseDocumentItem[],
  totals: PurchaseTotals,
): PurchaseDocumentItem[] {
  const base = items.reduce((sum, { grossTotal }) => sum + grossTotal, 0) || 1;
  const charges = totals.freightAmount + totals.otherAmount + totals.insuranceAmount + totals.taxAmount;
  return items.map((item) => {
    const share = item.grossTotal / base;
    const charged = {
      ...item,
      allocatedExtra: roundTo(charges * share, 2),
      allocatedDiscount: roundTo(totals.discountAmount * share, 2),
    };
    const realUnitCost = computeRealUnitCost(charged, item.conversionFactor);
    return {
      ...charged,
      quantityStock: computeStockQuantity(item.quantityPurchase, item.conversionFactor),
      realUnitCost,
      salePriceSuggestion:
        item.salePriceSuggestion > 0
          ? item.salePriceSuggestion
          : applyMarkup(realUnitCost, item.markupSuggestion),
    };
  });
}

/**
 * What the supplier asked for one stock unit, before freight and discount. Beside the other costs of a piece, a box's
 * would pass for one that was stored ten times too high.
 */
export function invoicedUnitCost(
  item: Pick<PurchaseDocumentItem, 'xmlUnitCost' | 'conversionFactor'>,
): number {
  return roundTo(item.xmlUnitCost / countedFactor(item.conversionFactor), 4);
}

/** Gives the same line where nothing is different. */
export function recomputePurchaseItemCosts(item: PurchaseDocumentItem): PurchaseDocumentItem {
  const quantityStock = computeStockQuantity(item.quantityPurchase, item.conversionFactor);
  const realUnitCost = computeRealUnitCost(item, item.conversionFactor);
  if (quantityStock === item.quantityStock && realUnitCost === item.realUnitCost) return item;
  const recomputed = { ...item, quantityStock, realUnitCost };
  if (item.priceReviewApproved || !(item.salePriceSuggestion > 0)) return recomputed;
  const salePriceSuggestion = applyMarkup(realUnitCost, item.markupSuggestion);
  return {
    ...recomputed,
    salePriceSuggestion,
    markupSuggestion: computeMarkupPercent(realUnitCost, salePriceSuggestion),
  };
}

/** Gives the same document where nothing is different. */
export function recomputePurchaseDocumentItems(document: PurchaseDocument): PurchaseDocument {
  const items = document.items.map(recomputePurchaseItemCosts);
  return items.every((item, place) => item === document.items[place]) ? document : { ...document, items };
}
