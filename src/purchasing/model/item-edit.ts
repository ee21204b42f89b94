import type { PurchaseDocumentItem } from './document-item.ts';
import { keepInvoiced, keepTypedUnits } from './invoiced-line.ts';
import { describeFactor, isSameUnit } from './purchase-units.ts';
import {
  computeMarkupPercent,
  computeRealUnitCost,
  computeStockQuantity,
  resolveEditedConversionFactor,
} from './values.ts';

/** What the reviewer changed of a line; the factor as it was typed. */
export interface PurchaseItemEdit extends Omit<Partial<PurchaseDocumentItem>, 'conversionFactor'> {
  conversionFactor?: string | number;
  /** The reviewer confirms the units as they stand. */
  conversionEnabled?: boolean;
}

export function applyPurchaseItemEdit(
  item: PurchaseDocumentItem,
  { conversionEnabled = false, ...edit }: PurchaseItemEdit,
): PurchaseDocumentItem {
  const edited = {
    ...item,
    ...edit,
    conversionFactor: resolveEditedConversionFactor(edit, item.conversionFactor),
  };
  const { conversionFactor } = edited;
  const isConvertedByHand =
    conversionEnabled ||
    edited.purchaseUnit !== item.purchaseUnit ||
    edited.stockUnit !== item.stockUnit ||
    conversionFactor !== item.conversionFactor;
  const realUnitCost = computeRealUnitCost(item, conversionFactor);
  const result: PurchaseDocumentItem = {
    ...edited,
    quantityStock: computeStockQuantity(item.quantityPurchase, conversionFactor),
    realUnitCost,
    rotationPolicy: edit.rotationPolicy ?? (edited.requiresExpiryTracking ? 'FEFO' : item.rotationPolicy),
    markupSuggestion:
      edit.markupSuggestion ??
      (edited.salePriceSuggestion > 0
        ? computeMarkupPercent(realUnitCost, edited.salePriceSuggestion)
        : item.markupSuggestion),
    ...(isConvertedByHand && {
      conversionFactorSource: 'MANUAL_OVERRIDE',
      conversionFactorValidationStatus: 'VALIDADO',
      conversionFactorNotes: `Fator operacional ajustado manualmente na revisão do documento: ${describeFactor(edited, conversionFactor)}.`,
    }),
  };
  if (edit.resolutionStatus) return { ...result, rawPayload: keepInvoiced(item) };
  return isConvertedByHand ? { ...result, rawPayload: keepTypedUnits(result) } : result;
}

/** Whether one purchase unit is something else in stock. */
export function isConversionActive(
  units: Pick<PurchaseDocumentItem, 'conversionFactor' | 'purchaseUnit' | 'stockUnit'>,
): boolean {
  return (
    Math.abs((units.conversionFactor || 1) - 1) > 1e-6 || !isSameUnit(units.purchaseUnit, units.stockUnit)
  );
}
