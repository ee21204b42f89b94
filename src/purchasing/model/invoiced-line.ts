import { asPlainObject, isPlainObject, type PlainObject, pickFields } from '@/lib/values.ts';
import { createEmptyPurchaseDocumentItem, type PurchaseDocumentItem } from './document-item.ts';
import { computeRealUnitCost, computeStockQuantity } from './values.ts';

const UNITS = [
  'purchaseUnit',
  'stockUnit',
  'conversionFactor',
  'conversionFactorSource',
  'conversionFactorValidationStatus',
  'conversionFactorNotes',
] as const;

const TERMS = [
  ...UNITS,
  'packagingId',
  'packagingDescription',
  'packagingGtin',
  'salePriceSuggestion',
  'markupSuggestion',
  'requiresLotTracking',
  'requiresExpiryTracking',
  'rotationPolicy',
] as const;

/**
 * The line as its invoice has it. Ten bottles that were once taken for a product of 50 ml would otherwise stay 500 ml,
 * at that product's price, whatever else they turn out to be.
 */
export function asInvoiced(item: PurchaseDocumentItem): PurchaseDocumentItem {
  const kept = item.rawPayload['invoiced'];
  if (!isPlainObject(kept)) return item;
  const terms = pickFields(createEmptyPurchaseDocumentItem(kept), TERMS);
  return {
    ...item,
    ...terms,
    quantityStock: computeStockQuantity(item.quantityPurchase, terms.conversionFactor),
    realUnitCost: computeRealUnitCost(item, terms.conversionFactor),
  };
}

/** The line's payload with what its invoice says, for when a product's own terms take the place of that. */
export function keepInvoiced(item: PurchaseDocumentItem): PlainObject {
  return { ...item.rawPayload, invoiced: pickFields(asInvoiced(item), TERMS) };
}

/** Units that somebody typed on the line itself count as the invoice's. */
export function keepTypedUnits(item: PurchaseDocumentItem): PlainObject {
  const { rawPayload } = item;
  if (rawPayload['invoiced'] === undefined) return rawPayload;
  return {
    ...rawPayload,
    invoiced: { ...asPlainObject(rawPayload['invoiced']), ...pickFields(item, UNITS) },
  };
}
