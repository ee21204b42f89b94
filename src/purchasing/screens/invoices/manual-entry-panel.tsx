import { Plus } from 'lucide-react';
import { memo } from 'react';
import { useLiveRecords } from '@/app/live-records.ts';
import type { RecordForm } from '@/app/record-form.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import {
  createManualEntryItem,
  createManualInstallment,
  type ManualEntryForm,
  type ManualEntryItemInput,
} from '@/purchasing/model/manual-entry-form.ts';
import {
  applyProductToManualItem,
  findProductByAnyKey,
  findProductBySupplierCode,
  productCodeCandidates,
  productOptionLabel,
  withoutOthersEan,
} from '@/purchasing/model/product-lookup.ts';
import { fillSupplier, findSupplier, supplierOptionLabel } from '@/purchasing/model/supplier-lookup.ts';
import { digitsOnly } from '@/purchasing/model/values.ts';
import { SUPPLIERS } from '@/purchasing/widgets/live-suppliers.ts';
import { Button, DateField, FormSection, Input, MoneyField } from '@/ui/index.ts';
import { ManualInstallments } from './manual-installments.tsx';

interface ManualEntryPanelProps {
  form: RecordForm<ManualEntryForm>;
  products: readonly Product[];
  isPreparing: boolean;
  onPrepare: () => void;
}

/** An invoice on paper, typed from top to bottom. Suppliers and products that are known fill what is known of them. */
export function ManualEntryPanel({ form, products, isPreparing, onPrepare }: ManualEntryPanelProps) {
  const { records: suppliers = [] } = useLiveRecords(SUPPLIERS);
  const { items, supplierPayload } = form.form;
  const text = (name: 'internalDocumentNumber' | 'invoiceNumber') => ({
    value: form.form[name],
    onChange: ({ target }: { target: { value: string } }) => form.update({ [name]: target.value }),
  });

  function typeSupplier(supplierLegalName: string) {
    const supplier = findSupplier(suppliers, supplierLegalName);
    form.update(supplier ? fillSupplier(supplier) : { supplierLegalName });
  }

  function typeDocument(supplierDocument: string) {
    const supplier = findSupplier(suppliers, supplierDocument);
    const documentDigits = digitsOnly(supplierDocument);
    form.update(
      supplier
        ? fillSupplier(supplier)
        : {
            supplierDocument,
            supplierPayload: supplierPayload && {
              ...supplierPayload,
              document: supplierDocument,
              documentDigits,
            },
          },
    );
  }

  function changeItem(changed: ManualEntryItemInput) {
    form.update({ items: items.map((item) => (item.id === changed.id ? changed : item)) });
  }

  return (
    <div className="manual-entry">
      <h2 className="sr">Entrada manual</h2>
      <Suggestions
        id="entry-suppliers"
        options={suppliers.map((each) => ({ text: supplierOptionLabel(each) }))}
      />
      <Suggestions
        id="entry-documents"
        options={suppliers
          .filter(({ document }) => document)
          .map((each) => ({ text: each.document, owner: supplierOptionLabel(each) }))}
      />
      <ProductSuggestions products={products} />
      <FormSection title="Documento">
        <Input className="c3" label="Número interno" {...text('internalDocumentNumber')} />
        <Input
          className="c6"
          label="Fornecedor"
          list="entry-suppliers"
          autoComplete="off"
          value={form.form.supplierLegalName}
          onChange={({ target }) => typeSupplier(target.value)}
        />
        <Input
          className="c3"
          label="CNPJ/CPF"
          list="entry-documents"
          autoComplete="off"
          value={form.form.supplierDocument}
          onChange={({ target }) => typeDocument(target.value)}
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
        onChange={(installments) => form.update({ installments })}
        onAdd={() =>
          form.update(({ installments }) => ({
            installments: [...installments, createManualInstallment(installments.length + 1)],
          }))
        }
      />
      <Button tone="primary" loading={isPreparing} disabled={isPreparing} onClick={onPrepare}>
        {isPreparing ? 'Preparando...' : 'Preparar entrada manual'}
      </Button>
    </div>
  );
}

interface ManualItemRowProps {
  item: ManualEntryItemInput;
  place: number;
  products: readonly Product[];
  onChange: (item: ManualEntryItemInput) => void;
}

function ManualItemRow({ item, place, products, onChange }: ManualItemRowProps) {
  const text = (name: 'ean' | 'quantity' | 'purchaseUnit' | 'unitCost') => ({
    value: item[name],
    onChange: ({ target }: { target: { value: string } }) => onChange({ ...item, [name]: target.value }),
  });
  const line = place + 1;

  function fill(product: Product, typedCode?: string) {
    onChange(applyProductToManualItem(withoutOthersEan(item, product, products), product, typedCode));
  }

  function typeCode(supplierItemCode: string) {
    const product =
      findProductBySupplierCode(products, supplierItemCode) ??
      findProductByAnyKey(products, supplierItemCode);
    if (product) fill(product, supplierItemCode);
    else onChange({ ...item, supplierItemCode });
  }

  function typeDescription(description: string) {
    const product = findProductByAnyKey(products, description);
    if (product) fill(product);
    else onChange({ ...item, description });
  }

  return (
    <div className="manual-item">
      <Input
        label="Código do fornecedor"
        list="entry-codes"
        autoComplete="off"
        value={item.supplierItemCode}
        onChange={({ target }) => typeCode(target.value)}
      />
      <Input
        label="Descrição"
        aria-label={`Descrição do item ${line}`}
        list="entry-products"
        autoComplete="off"
        value={item.description}
        onChange={({ target }) => typeDescription(target.value)}
      />
      <Input label="EAN" inputMode="numeric" {...text('ean')} />
      <Input label="Quantidade" inputMode="decimal" {...text('quantity')} />
      <Input label="Unidade" {...text('purchaseUnit')} />
      <Input label="Custo unitário" inputMode="decimal" {...text('unitCost')} />
    </div>
  );
}

const ProductSuggestions = memo(function ProductSuggestions({ products }: { products: readonly Product[] }) {
  return (
    <>
      <Suggestions
        id="entry-products"
        options={products.map((each) => ({ text: productOptionLabel(each) }))}
      />
      <Suggestions
        id="entry-codes"
        options={products.flatMap((each) =>
          productCodeCandidates(each).map((text) => ({ text, owner: productOptionLabel(each) })),
        )}
      />
    </>
  );
});

interface SuggestionsProps {
  id: string;
  /** Each text is offered once; a code or number also says whose it is. */
  options: readonly { text: string; owner?: string }[];
}

/** One list for all rows: each with a catalog of its own would hold up the page. */
function Suggestions({ id, options }: SuggestionsProps) {
  const owners = new Map<string, string | undefined>();
  // Of several that bear a code, the first is the one that typing it finds.
  for (const { text, owner } of options) if (!owners.has(text)) owners.set(text, owner);
  return (
    <datalist id={id}>
      {[...owners].map(([text, owner]) => (
        <option key={text} value={text} label={owner} />
      ))}
    </datalist>
  );
}
