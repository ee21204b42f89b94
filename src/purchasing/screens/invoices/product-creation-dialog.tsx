import { useMemo } from 'react';
import { CheckboxField } from '@/app/fields/checkbox-field.tsx';
import { SuggestingInput } from '@/app/fields/suggesting-input.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { FormDialog } from '@/app/form-dialog.tsx';
import type { FormErrors } from '@/app/form-draft.ts';
import { useRecordForm } from '@/app/record-form.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { compareAlphaNumeric } from '@/lib/sorting.ts';
import {
  type CreatedProductForm,
  changeFraction,
  createdProductToForm,
  describeCreation,
} from '@/purchasing/model/created-product-form.ts';
import type { PurchaseDocumentItem } from '@/purchasing/model/document-item.ts';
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
  const categories = useMemo(
    () =>
      [...new Set(products.map(({ category }) => category.trim()).filter(Boolean))].sort(compareAlphaNumeric),
    [products],
  );
  const update = (edit: Partial<CreatedProductForm>, unreadable?: FormErrors<CreatedProductForm>) =>
    form.update((typed) => changeFraction(typed, edit), unreadable);
  return (
    <FormDialog
      form={form}
      title="Criação assistida de produto"
      saveLabel="Confirmar criação"
      onSave={() => onCreate((lot) => describeCreation(lot, form.form))}
      onClose={onClose}
    >
      <TextField {...form.field('name')} className="c12" label="Nome" />
      <SuggestingInput
        {...form.field('category')}
        className="c8"
        label="DCB / categoria"
        placeholder="Selecione ou digite a categoria"
        suggestions={categories}
      />
      <TextField {...form.field('ean')} className="c4" label="EAN" inputMode="numeric" />
      <UnitFields field={form.field} mayConvert={mayConvert} />
      <MoneyField
        {...form.field('salePrice')}
        className="c4"
        label="Preço de venda (R$)"
        onChange={(salePrice, wrong) => update({ salePrice }, wrong ? { salePrice: wrong } : undefined)}
      />
      <CheckboxField {...form.field('isFractional')} className="c12">
        Venda fracionada (vender também por fração, ex.: ml)
      </CheckboxField>
      {form.form.isFractional && (
        <>
          <TextField
            {...form.field('fractionUnit')}
            className="c4"
            label="Unidade fracionada"
            placeholder="Ex.: ML"
          />
          <TextField
            {...form.field('fractionsPerStock')}
            className="c8"
            label="Frações por unidade de estoque"
            placeholder="Ex.: 100"
            inputMode="decimal"
            onChange={(fractionsPerStock, wrong) =>
              update({ fractionsPerStock }, wrong ? { fractionsPerStock: wrong } : undefined)
            }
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
