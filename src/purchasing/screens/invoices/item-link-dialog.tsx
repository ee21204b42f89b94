import { SuggestingInput } from '@/app/fields/suggesting-input.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { useRecordForm } from '@/app/record-form.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { formatNumberInput } from '@/lib/money-input.ts';
import type { PurchaseDocumentItem } from '@/purchasing/model/document-item.ts';
import { isConversionActive, type PurchaseItemEdit } from '@/purchasing/model/item-edit.ts';
import { resolveOperationalProfile } from '@/purchasing/model/operational-profile.ts';
import { findProductByLookup, productOptionLabel } from '@/purchasing/model/product-lookup.ts';
import { resolveEditedConversionFactor, trimmedOr } from '@/purchasing/model/values.ts';
import { DialogForm } from '@/ui/index.ts';
import { UnitFields } from './unit-fields.tsx';

interface ItemLinkDialogProps {
  item: PurchaseDocumentItem;
  products: readonly Product[];
  mayConvert: boolean;
  onLink: (edit: PurchaseItemEdit) => void;
  onClose: () => void;
}

export function ItemLinkDialog({ item, products, mayConvert, onLink, onClose }: ItemLinkDialogProps) {
  const form = useRecordForm({
    createForm: () => {
      const proposed = products.find(({ id }) => id === (item.suggestionProductId || item.productId));
      return {
        lookup: proposed ? productOptionLabel(proposed) : '',
        ean: item.ean,
        ...unitsOf(item),
      };
    },
  });
  const { lookup, ean, ...units } = form.form;
  const product = findProductByLookup(products, lookup);

  /** Ten bottles must not join a stock that is counted in millilitres. */
  function choose(typed: string) {
    const chosen = findProductByLookup(products, typed);
    form.update({ lookup: typed, ...(chosen && unitsOf(resolveOperationalProfile(item, chosen))) });
  }

  function link() {
    if (!product) return;
    const counted = {
      purchaseUnit: trimmedOr(units.purchaseUnit, product.purchaseUnit),
      stockUnit: trimmedOr(units.stockUnit, product.stockUnit),
      conversionFactor: resolveEditedConversionFactor(units, 1),
    };
    onLink({
      ...counted,
      conversionEnabled: isConversionActive(counted),
      productId: product.id,
      selectedProductName: product.name,
      canonicalProductId: product.canonicalProductId || product.id,
      canonicalProductName: product.canonicalName || product.name,
      suggestionProductId: '',
      suggestionProductName: '',
      ean: ean.trim() || item.ean,
      resolutionStatus: 'VINCULO_MANUAL',
      resolutionStrategy: 'manual',
    });
  }

  return (
    <DialogForm
      open
      title="Vincular item ao catálogo"
      description={item.description}
      saveLabel="Confirmar vínculo"
      saveDisabled={!product}
      onSave={link}
      onClose={onClose}
    >
      <SuggestingInput
        className="c12"
        label="Produto"
        helper="Digite para pesquisar por nome, nome canônico, fabricante, EAN ou código."
        placeholder="Pesquisar produto do catálogo"
        suggestions={products.map(productOptionLabel)}
        value={lookup}
        onChange={choose}
      />
      <UnitFields field={form.field} mayConvert={mayConvert} />
      <TextField {...form.field('ean')} className="c4" label="EAN adicional" inputMode="numeric" />
    </DialogForm>
  );
}

function unitsOf({
  purchaseUnit,
  stockUnit,
  conversionFactor,
}: Pick<PurchaseDocumentItem, 'purchaseUnit' | 'stockUnit' | 'conversionFactor'>) {
  return { purchaseUnit, stockUnit, conversionFactor: formatNumberInput(conversionFactor) };
}
