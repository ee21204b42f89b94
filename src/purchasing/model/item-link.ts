import type { Product } from '@/catalog/model/product-record.ts';
import { formatNumberInput } from '@/lib/money-input.ts';
import { awaitsFactor, type PurchaseDocumentItem } from './document-item.ts';
import { asInvoiced } from './invoiced-line.ts';
import type { PurchaseItemEdit } from './item-edit.ts';
import { countAsProduct } from './item-resolution.ts';
import { describeLooseParts } from './loose-parts.ts';
import { recountFactor, resolveOperationalProfile } from './operational-profile.ts';
import { isPiece } from './purchase-units.ts';
import { countedFactor, describeSmallFactor, resolveEditedConversionFactor, trimmedOr } from './values.ts';

/** How a line is to be counted as the product that it is linked to, as it is typed. */
export interface ItemLinkForm {
  purchaseUnit: string;
  stockUnit: string;
  conversionFactor: string;
  ean: string;
}

type Units = Pick<PurchaseDocumentItem, 'purchaseUnit' | 'stockUnit' | 'conversionFactor'>;

export function unitsToForm({ purchaseUnit, stockUnit, conversionFactor }: Units) {
  return { purchaseUnit, stockUnit, conversionFactor: formatNumberInput(countedFactor(conversionFactor)) };
}

/** What somebody types for the stock unit, with how many of it come in one that was bought. */
export function changeStockUnit(
  item: PurchaseDocumentItem,
  typed: Pick<ItemLinkForm, 'purchaseUnit' | 'conversionFactor'>,
  stockUnit: string,
) {
  const { purchaseUnit } = typed;
  const conversionFactor = resolveEditedConversionFactor(typed, 1);
  const line = { ...item, purchaseUnit, stockUnit, conversionFactor };
  return unitsToForm({ ...line, conversionFactor: recountFactor(line) });
}

/** Ten bottles must not join a stock that is counted in millilitres. */
export function proposeUnits(item: PurchaseDocumentItem, product: Product) {
  const { isAsked, isUnlikely, ...units } = resolveOperationalProfile(asInvoiced(item), product);
  const form = unitsToForm(units);
  // What nobody counted was confirmed with the link: three boxes came in as three gloves of R$ 32, twenty
  // doses as 500, and ten cheap bottles as ten boxes of twelve.
  return isUnlikely || (isAsked && units.conversionFactor === 1) ? { ...form, conversionFactor: '' } : form;
}

/** As the line counts itself when somebody begins to link it to the product that is proposed. */
export function readUnits(item: PurchaseDocumentItem, proposed: Product | undefined) {
  return proposed && awaitsFactor(item) ? proposeUnits(item, proposed) : unitsToForm(item);
}

/** What somebody who links a line still has to count. */
export function describeMissingFactor(
  { purchaseUnit, stockUnit, conversionFactor }: ItemLinkForm,
  product: Product,
) {
  if (conversionFactor.trim() !== '') return describeSmallFactor(conversionFactor);
  // What a supplier calls "UN" may be the box itself, or one of several.
  const looseParts = isPiece(purchaseUnit) ? undefined : describeLooseParts(purchaseUnit, product);
  return looseParts ?? `Informe quantas ${stockUnit} vêm em 1 ${purchaseUnit}.`;
}

export function describeLink(
  item: PurchaseDocumentItem,
  product: Product,
  { ean, ...typed }: ItemLinkForm,
): PurchaseItemEdit {
  const units = {
    purchaseUnit: trimmedOr(typed.purchaseUnit, product.purchaseUnit),
    stockUnit: trimmedOr(typed.stockUnit, product.stockUnit),
    conversionFactor: resolveEditedConversionFactor(typed, 1),
  };
  return {
    ...countAsProduct(asInvoiced(item), product, product),
    ...units,
    // Typed for a product that it was to become, another name would go on standing there, and be learned as this one's.
    description: item.rawDescription || item.description,
    productId: product.id,
    selectedProductName: product.name,
    suggestionProductId: '',
    suggestionProductName: '',
    ean: ean.trim() || item.ean,
    resolutionStatus: 'VINCULO_MANUAL',
    resolutionStrategy: 'manual',
  };
}
