/*
 * Collects what is needed to create a product from an invoice line: name, category, barcode,
 * units, sale price and, on request, sale by fractions. The form starts from the line's item. Most
 * fields write straight to the form, but the factor, the prices that hang on it and the stock unit
 * pass through model functions that see the item and all that is typed so far. Confirming doesn't
 * save a product here; it gives the caller a function that describes the creation for a lot.
 */
import { useMemo } from 'react';
import { BarcodeField } from '@/app/fields/barcode-field.tsx';
import { CheckboxField } from '@/app/fields/checkbox-field.tsx';
import { SuggestingInput } from '@/app/fields/suggesting-input.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { UnitField } from '@/app/fields/unit-field.tsx';
import { FormDialog } from '@/app/form-dialog.tsx';
import { useRecordForm } from '@/app/record-form.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { compareAlphaNumeric } from '@/lib/sorting.ts';
import {
  type CreatedProductForm,
  changeCreation,
  createdProductToForm,
  describeCreation,
} from '@/purchasing/model/created-product-form.ts';
import type { PurchaseDocumentItem } from '@/purchasing/model/document-item.ts';
import { changeStockUnit } from '@/purchasing/model/item-link.ts';
import { MoneyField } from '@/ui/index.ts';
import type { DescribeLot } from './entry-work.ts';
import { UnitFields } from './unit-fields.tsx';

interface ProductCreationDialogProps {
  item: PurchaseDocumentItem;
  products: readonly Product[];
  mayConvert: boolean;
  onCreate: (describe: DescribeLot) => void;
  onClose: () => void;
}

/** The product itself comes into being with the invoice's finalization. */
export function ProductCreationDialog(props: ProductCreationDialogProps) {
  const { item, products, mayConvert, onCreate, onClose } = props;
  const form = useRecordForm<CreatedProductForm>({ createForm: () => createdProductToForm(item) });
  // Suggests the categories already in use, each once and sorted. They are trimmed before the Set
  // sees them, so "Soro " and "Soro" become one entry, and blank ones drop out.
  const categories = useMemo(
    () =>
      [...new Set(products.map(({ category }) => category.trim()).filter(Boolean))].sort(compareAlphaNumeric),
    [products],
  );
  // For these three a change is more than one field: changeCreation gets the item, the current
  // form and the typed text, and returns the patch to store. If the field reports a problem, it is
  // stored as the error under the same name.
  const priced = (name: 'conversionFactor' | 'salePrice' | 'fractionsPerStock') => ({
    ...form.field(name),
    // Must come after the spread, since it replaces the plain onChange from form.field and keeps
    // the rest of the binding.
    onChange: (text: string, wrong?: string) =>
      form.update(
        (typed) => changeCreation(item, typed, { [name]: text }),
        wrong ? { [name]: wrong } : undefined,
      ),
  });
  // A new stock unit takes two steps. changeStockUnit first turns it into a set of changes, and
  // changeCreation then takes these just as it takes a typed price or factor. Both work on the
  // same current form.
  const stockUnit = {
    ...form.field('stockUnit'),
    onChange: (text: string) =>
      form.update((typed) => changeCreation(item, typed, changeStockUnit(item, typed, text))),
  };
  // UnitFields asks for its fields by name and needn't know that the stock unit and the factor
  // have handlers of their own. Only the purchase unit is bound plainly.
  const unitField = (name: 'purchaseUnit' | 'stockUnit' | 'conversionFactor') => {
    if (name === 'stockUnit') return stockUnit;
    return name === 'conversionFactor' ? priced(name) : form.field(name);
  };
  // Saving hands over a function rather than a finished description, because the lot is known only
  // to the caller, who passes it in. The other half, the form's values, is supplied here.
  return (
    <FormDialog
      form={form}
      title="Criação assistida de produto"
      saveLabel="Confirmar criação"
      onSave={() => onCreate((lot) => describeCreation(lot, form.form))}
      onClose={onClose}
    >
      <TextField
        {...form.proposed('name')}
        // Opened again, it has the name that somebody gave it.
        {...(item.resolutionStatus === 'CRIADO_DO_DOCUMENTO' && { isReplaced: false })}
        className="c12"
        label="Nome"
      />
      <SuggestingInput
        {...form.field('category')}
        className="c8"
        label="DCB / categoria"
        placeholder="Selecione ou digite a categoria"
        suggestions={categories}
      />
      <BarcodeField {...form.field('ean')} className="c4" label="EAN" inputMode="numeric" />
      <UnitFields field={unitField} mayConvert={mayConvert} />
      <MoneyField {...priced('salePrice')} className="c4" label="Preço de venda (R$)" />
      <CheckboxField {...form.field('isFractional')} className="c12">
        Venda fracionada (vender também por fração, ex.: ml)
      </CheckboxField>
      {form.form.isFractional && (
        <>
          <UnitField
            {...form.field('fractionUnit')}
            className="c4"
            label="Unidade fracionada"
            placeholder="Ex.: ML"
          />
          <TextField
            {...priced('fractionsPerStock')}
            className="c8"
            label="Frações por unidade de estoque"
            placeholder="Ex.: 100"
            inputMode="decimal"
          />
          <MoneyField
            {...form.field('fractionPrice')}
            className="c12"
            label="Preço de venda por fração (R$)"
            placeholder="Ex.: 11,70"
            helper="Preço de VENDA por fração (caixa ÷ nº de frações). Não é custo."
          />
        </>
      )}
    </FormDialog>
  );
}
