import type { PurchaseDocumentItem } from './document-item.ts';
import { keepInvoiced, keepTypedUnits } from './invoiced-line.ts';
import { recountFactor } from './operational-profile.ts';
import { describeFactor } from './purchase-units.ts';
import {
  computeMarkupPercent,
  computeRealUnitCost,
  computeStockQuantity,
  proposePrice,
  resolveEditedConversionFactor,
} from './values.ts';

/** What the reviewer changed of a line; the factor as it was typed. */
export interface PurchaseItemEdit extends Omit<Partial<PurchaseDocumentItem>, 'conversionFactor'> {
  conversionFactor?: string | number;
}

export function applyPurchaseItemEdit(
  item: PurchaseDocumentItem,
  edit: PurchaseItemEdit,
): PurchaseDocumentItem {
  const typed = {
    ...item,
    ...edit,
    conversionFactor: resolveEditedConversionFactor(edit, item.conversionFactor),
  };
  const isRecounted = edit.conversionFactor === undefined && typed.stockUnit !== item.stockUnit;
  const edited = isRecounted ? { ...typed, conversionFactor: recountFactor(typed) } : typed;
  const { conversionFactor } = edited;
  // Also as it was proposed: somebody has confirmed it.
  const isConvertedByHand =
    edit.conversionFactor !== undefined ||
    edited.purchaseUnit !== item.purchaseUnit ||
    edited.stockUnit !== item.stockUnit;
  const realUnitCost = computeRealUnitCost(item, conversionFactor);
  // Nobody typed it: of a box that turns out to hold ten, each would be sold at the price of all.
  const isProposed = item.salePriceSuggestion === proposePrice(item.realUnitCost);
  const salePriceSuggestion =
    edit.salePriceSuggestion ?? (isProposed ? proposePrice(realUnitCost) : item.salePriceSuggestion);
  const result: PurchaseDocumentItem = {
    ...edited,
    quantityStock: computeStockQuantity(item.quantityPurchase, conversionFactor),
    realUnitCost,
    salePriceSuggestion,
    rotationPolicy: edit.rotationPolicy ?? (edited.requiresExpiryTracking ? 'FEFO' : item.rotationPolicy),
    markupSuggestion:
      edit.markupSuggestion ??
      (salePriceSuggestion > 0
        ? computeMarkupPercent(realUnitCost, salePriceSuggestion)
        : item.markupSuggestion),
    ...(isConvertedByHand && {
      conversionFactorSource: 'MANUAL_OVERRIDE',
      conversionFactorValidationStatus: 'VALIDADO',
      conversionFactorNotes: `Fator operacional ajustado manualmente na revisão do documento: ${describeFactor(edited, conversionFactor)}.`,
    }),
    // Whoever empties its field and leaves has counted nothing: fifty doses came in as fifty boxes, and so did all later ones.
    ...(edit.conversionFactor === '' && {
      conversionFactorSource: 'PRODUCT_DEFAULT',
      conversionFactorValidationStatus: 'PENDENTE_CONFIRMACAO',
      conversionFactorNotes: '',
    }),
  };
  if (edit.resolutionStatus) return { ...result, rawPayload: keepInvoiced(item) };
  return isConvertedByHand ? { ...result, rawPayload: keepTypedUnits(result) } : result;
}
