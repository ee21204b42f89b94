import { formatTwoDecimals } from '@/lib/formats.ts';
import { formatMoneyInput, formatNumberInput, parseMoneyInput } from '@/lib/money-input.ts';
import { foldSearchText } from '@/lib/search-text.ts';
import { pickFields, roundTo } from '@/lib/values.ts';
import type { PurchaseDocumentItem } from './document-item.ts';
import { asInvoiced } from './invoiced-line.ts';
import { invoicedUnitCost } from './item-costs.ts';
import type { PurchaseItemEdit } from './item-edit.ts';
import { computeRealUnitCost, proposePrice, resolveEditedConversionFactor } from './values.ts';

/** The product that an invoice's line is to become, as it is typed. */
export interface CreatedProductForm {
  name: string;
  ean: string;
  category: string;
  purchaseUnit: string;
  stockUnit: string;
  conversionFactor: string;
  salePrice: string;
  isFractional: boolean;
  fractionUnit: string;
  fractionsPerStock: string;
  fractionPrice: string;
}

export function createdProductToForm(line: PurchaseDocumentItem): CreatedProductForm {
  const item = asCreated(line);
  const { fractionalSale, salePriceSuggestion } = item;
  const written = (value: number | undefined) => (value === undefined ? '' : formatNumberInput(value));
  return {
    name: item.description,
    ean: item.ean,
    category: item.category || proposeCategory(item),
    purchaseUnit: item.purchaseUnit,
    stockUnit: item.stockUnit,
    conversionFactor: formatNumberInput(item.conversionFactor),
    salePrice: formatMoneyInput(
      salePriceSuggestion || proposePrice(item.realUnitCost || invoicedUnitCost(item)),
    ),
    isFractional: fractionalSale !== undefined,
    fractionUnit: fractionalSale?.saleUnit ?? '',
    fractionsPerStock: written(fractionalSale?.unitsPerStock),
    fractionPrice: written(fractionalSale?.price),
  };
}

const VETERINARY_VACCINES = '300242';

/** Of a vaccine that isn't filed as one, no horse's history tells, and nobody is reminded of its booster. */
function proposeCategory({ ncm, description }: PurchaseDocumentItem): string {
  const isVaccine = ncm.startsWith(VETERINARY_VACCINES) || foldSearchText(description).startsWith('vacina ');
  return isVaccine ? 'Vacina' : '';
}

/**
 * What a box holds decides what a piece of it costs, and what it is to be sold for, until somebody types another price. So
 * does a bottle for its doses.
 */
export function changeCreation(
  line: PurchaseDocumentItem,
  form: CreatedProductForm,
  edit: Partial<CreatedProductForm>,
): Partial<CreatedProductForm> {
  if (edit.conversionFactor === undefined) return changeFraction(form, edit);
  if (form.salePrice !== proposedPrice(line, form)) return edit;
  return changeFraction(form, { ...edit, salePrice: proposedPrice(line, { ...form, ...edit }) });
}

function proposedPrice(line: PurchaseDocumentItem, form: CreatedProductForm): string {
  const { xmlUnitCost } = line;
  const conversionFactor = resolveEditedConversionFactor(form, 1);
  // What a supplier gave is sold for a price as well.
  const cost =
    computeRealUnitCost(line, conversionFactor) || invoicedUnitCost({ xmlUnitCost, conversionFactor });
  return formatMoneyInput(proposePrice(cost));
}

function changeFraction(
  form: CreatedProductForm,
  edit: Partial<CreatedProductForm>,
): Partial<CreatedProductForm> {
  if (!form.isFractional) return edit;
  const { salePrice, fractionsPerStock } = { ...form, ...edit };
  const [price, count] = [parseMoneyInput(salePrice), parseMoneyInput(fractionsPerStock)];
  const fractionPrice = price > 0 && count > 0 ? formatTwoDecimals(roundTo(price / count, 2)) : '';
  return { ...edit, fractionPrice };
}

/** Unlinks the line from any other product: its goods would go there. */
export function describeCreation(line: PurchaseDocumentItem, form: CreatedProductForm): PurchaseItemEdit {
  const item = asCreated(line);
  const ean = form.ean.trim();
  const name = form.name.trim() || item.description;
  const units = {
    purchaseUnit: form.purchaseUnit.trim() || item.purchaseUnit,
    stockUnit: form.stockUnit.trim() || item.stockUnit,
    conversionFactor: resolveEditedConversionFactor(form, item.conversionFactor),
  };
  const saleUnit = form.fractionUnit.trim().toUpperCase();
  const unitsPerStock = parseMoneyInput(form.fractionsPerStock);
  const isFractional = form.isFractional && saleUnit !== '' && unitsPerStock > 0;
  return {
    ...pickFields(item, ['packagingId', 'packagingDescription', 'packagingGtin']),
    ...pickFields(item, ['requiresLotTracking', 'requiresExpiryTracking', 'rotationPolicy']),
    ...units,
    description: name,
    selectedProductName: name,
    productId: '',
    canonicalProductId: '',
    canonicalProductName: '',
    suggestionProductId: '',
    suggestionProductName: '',
    ean,
    // By the barcode that was wrong, the goods would still go to the product that bears it.
    ...(ean !== item.ean && { eanTributary: '', packagingGtin: ean }),
    category: form.category.trim() || item.category,
    fractionalSale: isFractional
      ? { saleUnit, unitsPerStock, price: parseMoneyInput(form.fractionPrice) }
      : undefined,
    salePriceSuggestion: parseMoneyInput(form.salePrice),
    resolutionStatus: 'CRIADO_DO_DOCUMENTO',
    resolutionStrategy: 'new_product',
  };
}

/** What was typed for a new product before stays; no other product has a say in it. */
function asCreated(item: PurchaseDocumentItem): PurchaseDocumentItem {
  return item.resolutionStatus === 'CRIADO_DO_DOCUMENTO' ? item : asInvoiced(item);
}
