import { groupBy } from '@/lib/group-by.ts';
import { roundTo } from '@/lib/values.ts';
import type { PurchaseDocument, PurchaseTotals } from './document.ts';
import { isTypedFromPaper, type PurchaseDocumentItem } from './document-item.ts';
import { invoiceLineNumber } from './lot-lines.ts';
import {
  applyMarkup,
  computeMarkupPercent,
  computeRealUnitCost,
  computeStockQuantity,
  countedFactor,
  digitsOnly,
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
 * By its tax code ("remessa em bonificação", "amostra grátis"): suppliers write a cent for it, or the full price that
 * nobody pays.
 */
export function isGift(item: PurchaseDocumentItem): boolean {
  return !isTypedFromPaper(item) && ['5910', '6910', '5911', '6911'].includes(digitsOnly(item.cfop));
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

/**
 * Quantities and costs anew; a line in which nothing is different stays the same. What one piece cost is told by the whole
 * line of the invoice: its lots' amounts are rounded to the cent, and equal prices would look dearer.
 */
export function recomputePurchaseItems(items: readonly PurchaseDocumentItem[]): PurchaseDocumentItem[] {
  const lines = groupBy(items, (item) => String(invoiceLineNumber(item)));
  return items.map((item) => {
    const lots = lines.get(String(invoiceLineNumber(item))) ?? [item];
    const sum = (field: 'grossTotal' | 'allocatedExtra' | 'allocatedDiscount' | 'quantityPurchase') =>
      lots.reduce((total, lot) => total + lot[field], 0);
    const line = {
      grossTotal: sum('grossTotal'),
      allocatedExtra: sum('allocatedExtra'),
      allocatedDiscount: sum('allocatedDiscount'),
      quantityPurchase: sum('quantityPurchase'),
    };
    return recomputeItem(item, computeRealUnitCost(line, item.conversionFactor));
  });
}

/** Gives the same document where nothing is different. */
export function recomputePurchaseDocumentItems(document: PurchaseDocument): PurchaseDocument {
  const items = recomputePurchaseItems(document.items);
  return items.every((item, place) => item === document.items[place]) ? document : { ...document, items };
}

function recomputeItem(item: PurchaseDocumentItem, realUnitCost: number): PurchaseDocumentItem {
  const quantityStock = computeStockQuantity(item.quantityPurchase, item.conversionFactor);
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
