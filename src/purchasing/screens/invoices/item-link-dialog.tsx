/*
 * Asks which catalogue product a line of the invoice is and in what units it is stocked. The form
 * starts from the suggested or linked product, and the product in force is looked up again from
 * the search text on every drawing. Saving hands `onLink` a function that describes a lot with
 * that product and the typed units; the caller decides which line it is for.
 */
import { useMemo } from 'react';
import { BarcodeField } from '@/app/fields/barcode-field.tsx';
import { SuggestingInput } from '@/app/fields/suggesting-input.tsx';
import { FormDialog } from '@/app/form-dialog.tsx';
import { useRecordForm } from '@/app/record-form.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import type { PurchaseDocumentItem } from '@/purchasing/model/document-item.ts';
import {
  changeStockUnit,
  describeLink,
  describeMissingFactor,
  proposeUnits,
  readUnits,
} from '@/purchasing/model/item-link.ts';
import { findProductByLookup, offerProduct, productOptionLabel } from '@/purchasing/model/product-lookup.ts';
import type { DescribeLot } from './entry-work.ts';
import { UnitFields } from './unit-fields.tsx';

interface ItemLinkDialogProps {
  item: PurchaseDocumentItem;
  products: readonly Product[];
  mayConvert: boolean;
  onLink: (describe: DescribeLot) => void;
  onClose: () => void;
}

export function ItemLinkDialog({ item, products, mayConvert, onLink, onClose }: ItemLinkDialogProps) {
  const form = useRecordForm({
    createForm: () => {
      // A suggestion goes before the product already linked. If neither is in the list, the search
      // starts empty and `readUnits` works from the item alone.
      const proposed = products.find(({ id }) => id === (item.suggestionProductId || item.productId));
      return {
        lookup: proposed ? productOptionLabel(proposed) : '',
        ean: item.ean,
        ...readUnits(item, proposed),
      };
    },
  });
  // `typed` is all but the search text: the EAN and the units, as `describeLink` wants them.
  const { lookup, ...typed } = form.form;
  const product = findProductByLookup(products, lookup);
  const offers = useMemo(() => products.map(offerProduct), [products]);

  function choose(typed: string) {
    const chosen = findProductByLookup(products, typed);
    // `product` is still the one from before this keystroke. Picking the same product again keeps
    // a factor corrected by hand, while another brings its own proposal. Text that matches nothing
    // leaves the units alone, but from there even the former product counts as another.
    const isOther = chosen && chosen.id !== product?.id;
    form.update({ lookup: typed, ...(isOther && proposeUnits(item, chosen)) });
  }

  // Asked just of those who may convert: anyone else couldn't fill in the factor, and saving would
  // stay blocked for them.
  const missing = product && mayConvert ? describeMissingFactor(typed, product) : undefined;
  const [stockUnit, factor] = [form.field('stockUnit'), form.field('conversionFactor')];
  // The unit's change goes through `changeStockUnit`, whose answer is merged into the form, and
  // the factor shows its own error before the missing one.
  const counted = {
    stockUnit: {
      ...stockUnit,
      onChange: (text: string) => form.update(changeStockUnit(item, typed, text)),
    },
    conversionFactor: { ...factor, error: factor.error ?? missing },
  };

  return (
    <FormDialog
      form={form}
      title="Vincular item ao catálogo"
      description={item.description}
      saveLabel="Confirmar vínculo"
      saveDisabled={!product || missing !== undefined}
      onSave={() => product && onLink((lot) => describeLink(lot, product, typed))}
      onClose={onClose}
    >
      <SuggestingInput
        className="c12"
        label="Produto"
        helper="Digite para pesquisar por nome, nome canônico, fabricante, EAN ou código."
        placeholder="Pesquisar produto do catálogo"
        suggestions={offers}
        value={lookup}
        onChange={choose}
      />
      <UnitFields
        field={(name) => (name === 'purchaseUnit' ? form.field(name) : counted[name])}
        mayConvert={mayConvert}
      />
      <BarcodeField {...form.field('ean')} className="c4" label="EAN adicional" inputMode="numeric" />
    </FormDialog>
  );
}
