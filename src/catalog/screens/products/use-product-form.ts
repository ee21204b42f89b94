/*
 * Binds the open product's draft to the inputs of its form and adds the edits that touch more than
 * one value. Changes go through draft.update, which receives a function of the current form, so
 * that edits in quick succession build on each other. Price and stock fields are also locked by
 * the user's permissions.
 */
import type { BoundField } from '@/app/record-form.ts';
import type { ProductForm } from '@/catalog/model/product-form.ts';
import {
  createSaleUnitForm,
  deriveSaleUnitMarkup,
  isProductPriceCharged,
  productFormUnitCost,
  type SaleUnitForm,
} from '@/catalog/model/sale-unit-form.ts';
import { changeProductFields, changeSaleUnit } from '@/catalog/model/shared-sale-unit.ts';
import { formatNumberInput } from '@/lib/money-input.ts';
import { LOCKED_BY_PROFILE } from './product-texts.ts';
import type { CatalogScreenState } from './use-catalog-state.ts';

/** The fields of the open product, and what else changes with them. */
export function useProductForm({ open, canEditPrices, canAdjustStock }: CatalogScreenState) {
  const { form: draft, mode } = open;
  const { opened, form: typed } = draft;
  const readOnly = mode === 'view' || draft.saving;

  function field<Name extends keyof ProductForm>(name: Name): BoundField<ProductForm[Name]> {
    return {
      ...draft.field(name),
      // The value passes through changeProductFields with both the opened and the typed form,
      // because one field may change others. Text that can't be read is reported as an error under
      // this field's own name; otherwise no errors are handed over.
      onChange(value, unreadable) {
        const wrong: { [Field in keyof ProductForm]?: string | undefined } = {};
        wrong[name] = unreadable;
        draft.update(
          (form) => changeProductFields({ opened, typed: form }, { [name]: value }),
          unreadable ? wrong : undefined,
        );
      },
    };
  }

  // In view mode the field is returned as it is, without the note about the profile, since there
  // the permission is not what prevents editing.
  function lockedUnless<Name extends keyof ProductForm>(isAllowed: boolean, name: Name, helper?: string) {
    const bound = field(name);
    if (mode === 'view') return bound;
    return isAllowed ? { ...bound, helper } : { ...bound, readOnly: true, helper: LOCKED_BY_PROFILE };
  }

  const unitCost = productFormUnitCost(typed);
  return {
    form: typed,
    mode,
    errors: draft.errors,
    readOnly,
    update: draft.update,
    field,
    isPriceCharged: isProductPriceCharged(typed),
    priceField: (name: keyof ProductForm & ('salePrice' | 'markupPercent' | 'realCost' | 'baseCost')) =>
      lockedUnless(canEditPrices, name),
    stockField: (
      name: 'stockQuantity' | 'stockAdjustmentBatchNumber' | 'stockAdjustmentReason',
      helper: string,
    ) => lockedUnless(canAdjustStock, name, helper),
    canEditPrices: canEditPrices && !readOnly,
    markupOf: (unit: SaleUnitForm) => formatNumberInput(deriveSaleUnitMarkup(unit, unitCost)),
    changeUnit: (id: string, changes: Partial<SaleUnitForm>) =>
      draft.update((form) => changeSaleUnit({ opened, typed: form }, id, changes)),
    // The flag handed to createSaleUnitForm is true just when the list was empty before.
    addUnit: () =>
      draft.update((form) => ({
        saleUnits: [...form.saleUnits, createSaleUnitForm(form, form.saleUnits.length === 0)],
      })),
    removeUnit: (id: string) =>
      draft.update((form) => ({ saleUnits: form.saleUnits.filter((unit) => unit.id !== id) })),
    // Rewrites the flag on the whole list, so the former default loses it in the same update.
    makeDefaultUnit: (id: string) =>
      draft.update((form) => ({
        saleUnits: form.saleUnits.map((unit) => ({ ...unit, isDefault: unit.id === id })),
      })),
  };
}

export type ProductFormState = ReturnType<typeof useProductForm>;
