/*
 * Renders the form on which an invoice is typed by hand: supplier and document data, item rows,
 * installments, and the button that calls onPrepare. The typed values live in the record form that
 * the caller passes in, and each edit goes back there as a patch. Keystrokes store the text alone,
 * while suppliers and products are looked up when a field reports through onDone that its text is
 * finished. A row gets its item and gives back a whole changed item, which the panel swaps into
 * the list by id.
 */
import { Plus } from 'lucide-react';
import { useMemo } from 'react';
import { BarcodeField } from '@/app/fields/barcode-field.tsx';
import { SuggestingInput } from '@/app/fields/suggesting-input.tsx';
import { UnitField } from '@/app/fields/unit-field.tsx';
import { useLiveRecords } from '@/app/live-records.ts';
import type { RecordForm } from '@/app/record-form.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { joinPresent } from '@/lib/formats.ts';
import {
  createManualEntryItem,
  createManualInstallment,
  type ManualEntryForm,
  type ManualEntryItemInput,
  type SupplierField,
} from '@/purchasing/model/manual-entry-form.ts';
import {
  applyProductToManualItem,
  changeManualUnit,
  findProductByAnyKey,
  findProductBySupplierCode,
  forgetProduct,
  mayBeOf,
  offerProduct,
  productCodeCandidates,
  withoutOthersCodes,
} from '@/purchasing/model/product-lookup.ts';
import {
  fillSupplier,
  findSupplier,
  forgetSupplier,
  supplierDisplayName,
  supplierOptionLabel,
} from '@/purchasing/model/supplier-lookup.ts';
import { SUPPLIERS } from '@/purchasing/widgets/live-suppliers.ts';
import {
  Button,
  DateField,
  FormErrorSummary,
  FormSection,
  Input,
  MoneyField,
  NumberField,
  type Offer,
} from '@/ui/index.ts';
import { takeInstallments } from './entry-work.ts';
import { ManualInstallments } from './manual-installments.tsx';

interface ManualEntryPanelProps {
  form: RecordForm<ManualEntryForm>;
  products: readonly Product[];
  isPreparing: boolean;
  onPrepare: () => void;
}

/** An invoice on paper, typed from top to bottom. Suppliers and products that are known fill what is known of them. */
export function ManualEntryPanel({ form, products, isPreparing, onPrepare }: ManualEntryPanelProps) {
  // While the records are undefined the list is empty, so the supplier fields offer nothing.
  const { records: suppliers = [] } = useLiveRecords(SUPPLIERS);
  const { items } = form.form;
  // Each keystroke renders the panel again, and building the offers walks the whole catalogue.
  // They are therefore kept until products changes, and built once for all rows.
  const offers = useMemo(() => offerProducts(products), [products]);
  // These two plain inputs hand over a change event rather than the value itself, so they need a
  // binding that takes the text from target.
  const text = (name: 'internalDocumentNumber' | 'invoiceNumber') => ({
    value: form.form[name],
    error: form.errors[name],
    onChange: ({ target }: { target: { value: string } }) => form.update({ [name]: target.value }),
  });

  // Shared by the name and the document field. The lookup waits for onDone, so that a half-typed
  // name or number doesn't fill in a supplier.
  const supplierField = (name: SupplierField) => ({
    value: form.form[name],
    error: form.errors[name],
    onChange: (typed: string) => form.update({ [name]: typed }),
    onDone: (typed: string) => {
      const supplier = findSupplier(suppliers, typed);
      // The name argument tells either helper which of the two fields was typed in. A miss changes
      // the form too, by way of forgetSupplier.
      form.update(supplier ? fillSupplier(supplier, name) : forgetSupplier(form.form, name));
    },
  });

  // Puts the changed item in the place of the one with the same id. The order stays, the other
  // items keep their identity, and an id that is not in the list changes nothing.
  function changeItem(changed: ManualEntryItemInput) {
    form.update({ items: items.map((item) => (item.id === changed.id ? changed : item)) });
  }

  return (
    <div className="manual-entry" data-form-root>
      <h2 className="sr">Entrada manual</h2>
      <FormSection title="Documento">
        <Input className="c3" label="Número interno" {...text('internalDocumentNumber')} />
        <SuggestingInput
          className="c6"
          label="Fornecedor"
          required
          suggestions={suppliers.map((each) => ({
            value: supplierOptionLabel(each),
            name: supplierDisplayName(each),
            detail: joinPresent([each.document, each.city]),
          }))}
          {...supplierField('supplierLegalName')}
        />
        <SuggestingInput
          className="c3"
          label="CNPJ/CPF"
          required
          isReplaced
          suggestions={suppliers
            .filter(({ document }) => document)
            .map((each) => ({
              value: each.document,
              name: each.document,
              detail: supplierDisplayName(each),
            }))}
          {...supplierField('supplierDocument')}
        />
        <Input className="c3" label="Número do documento" {...text('invoiceNumber')} />
        <DateField className="c3" label="Emissão" {...form.field('issuedAt')} />
        <MoneyField className="c2" label="Frete" {...form.field('freightAmount')} />
        <MoneyField className="c2" label="Desconto" {...form.field('discountAmount')} />
        <MoneyField className="c2" label="Outras despesas" {...form.field('otherAmount')} />
      </FormSection>
      <FormSection title="Itens manuais">
        <div className="c12 manual-rows">
          {items.map((item, place) => (
            <ManualItemRow
              key={item.id}
              item={item}
              place={place}
              products={products}
              offers={offers}
              onChange={changeItem}
            />
          ))}
          <Button
            size="sm"
            tone="ghost"
            icon={<Plus className="icon" />}
            onClick={() => form.update({ items: [...items, createManualEntryItem()] })}
          >
            Adicionar item
          </Button>
        </div>
      </FormSection>
      <ManualInstallments
        installments={form.form.installments}
        onChange={(installments) => {
          // An edited installment goes both to the form and, as the same list, to
          // takeInstallments. Adding one updates the form alone and numbers it by count: after two
          // installments the next is created with 3.
          form.update({ installments });
          takeInstallments(installments);
        }}
        onAdd={() =>
          form.update(({ installments }) => ({
            installments: [...installments, createManualInstallment(installments.length + 1)],
          }))
        }
      />
      <FormErrorSummary title="A entrada ainda não pode ser preparada" errors={form.errors} />
      <Button tone="primary" loading={isPreparing} disabled={isPreparing} onClick={onPrepare}>
        {isPreparing ? 'Preparando...' : 'Preparar entrada manual'}
      </Button>
    </div>
  );
}

/** By name, and by each code that a supplier may have printed. */
function offerProducts(products: readonly Product[]) {
  // A product stands once in products, but in codes once for each candidate code. One with three
  // candidates gives three entries, each with the product's name as detail so that the code can be
  // recognized, and one without candidates is missing there.
  return {
    products: products.map(offerProduct),
    codes: products.flatMap((product) =>
      productCodeCandidates(product).map((code) => ({
        value: code,
        name: code,
        detail: offerProduct(product).name,
      })),
    ),
  };
}

interface ManualItemRowProps {
  item: ManualEntryItemInput;
  place: number;
  products: readonly Product[];
  /**
   * Built by the panel and shared by the rows: codes serves the supplier code field, products the
   * description field.
   */
  offers: Readonly<Record<'products' | 'codes', readonly Offer[]>>;
  onChange: (item: ManualEntryItemInput) => void;
}

/**
 * Keeps no state of its own. Each handler derives a new item from the one it was given and passes
 * it to onChange, so the row shows a change once the panel has stored it.
 */
function ManualItemRow({ item, place, products, offers, onChange }: ManualItemRowProps) {
  const typed = (name: 'supplierItemCode' | 'description' | 'ean' | 'quantity' | 'unitCost') => ({
    value: item[name],
    // Typing strikes the field's name from filled, and knowCode later relies on that to tell a
    // description that was filled in from one typed by hand. If filled holds ean and description,
    // typing an EAN leaves only description. A missing list becomes an empty one.
    onChange: (text: string) =>
      onChange({ ...item, [name]: text, filled: item.filled?.filter((field) => field !== name) ?? [] }),
  });
  // The place counts from 0 and the label from 1, so the first row is read out as "Descrição do
  // item 1".
  const line = place + 1;

  // Both lookups end here on a hit. The item goes through withoutOthersCodes first and the product
  // is applied to the result, so the order of the two calls matters. typedCode is given only when
  // the code field led to the product.
  function fill(product: Product, typedCode?: string) {
    onChange(applyProductToManualItem(withoutOthersCodes(item, product, products), product, typedCode));
  }

  // Codes of the supplier come first, and the wider search by any key is asked only when that
  // finds nothing.
  function knowCode(code: string) {
    const product = findProductBySupplierCode(products, code) ?? findProductByAnyKey(products, code);
    // Chosen from the list, which names the product, it is meant.
    const isChosen = code !== item.supplierItemCode;
    // If the finished code equals the stored text, it was typed and may match a product by chance,
    // so mayBeOf must agree with the rest of the item. With "A1" stored, a finished "A1" is
    // checked this way, while "B7" is taken at once. A product that mayBeOf turns down goes on to
    // the else branch, just like a code that was not found.
    if (product && (isChosen || mayBeOf(product, item, products))) fill(product, code);
    // Picked by its name, a product keeps it under whatever code the supplier printed.
    else if (item.filled?.includes('description')) onChange(forgetProduct(item));
  }

  // A description needs no second check: a hit fills the row. A miss calls forgetProduct in any
  // case, whereas knowCode does so only if the description had been filled in.
  function knowProduct(description: string) {
    const product = findProductByAnyKey(products, description);
    if (product) fill(product);
    else onChange(forgetProduct(item));
  }

  return (
    <div className="manual-item">
      <SuggestingInput
        label="Código do fornecedor"
        suggestions={offers.codes}
        {...typed('supplierItemCode')}
        onDone={knowCode}
      />
      <SuggestingInput
        label="Descrição"
        aria-label={`Descrição do item ${line}`}
        suggestions={offers.products}
        {...typed('description')}
        onDone={knowProduct}
      />
      <BarcodeField label="EAN" inputMode="numeric" {...typed('ean')} />
      <NumberField label="Quantidade" {...typed('quantity')} />
      <UnitField
        label="Unidade"
        value={item.purchaseUnit}
        onChange={(unit) => onChange(changeManualUnit(item, unit, products))}
      />
      <NumberField label="Custo unitário" {...typed('unitCost')} />
    </div>
  );
}
