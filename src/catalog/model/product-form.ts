import { createId } from '@/lib/ids.ts';
import { formatCostInput, formatMoneyInput, formatNumberInput, parseFormNumber } from '@/lib/money-input.ts';
import { readFields } from '@/lib/stored-values.ts';
import { isOneOf, pickFields } from '@/lib/values.ts';
import { createEmptyProduct } from './new-product.ts';
import type { Posology, Product, ProductAsset } from './product-record.ts';
import { type SaleUnitForm, saleUnitToForm } from './sale-unit-form.ts';
import { buildLegacyDefaultSaleUnit } from './sale-units.ts';

export const PRODUCT_FORM_TEXTS = [
  'name',
  'code',
  'category',
  'manufacturer',
  'ean',
  'ncm',
  'cest',
  'cfop',
  'anvisa',
  'principioAtivo',
  'concentracao',
  'formaFarmaceutica',
  'viaAdministracao',
  'classeTerapeutica',
  'tarja',
  'especie',
  'storageConditions',
  'supplierName',
  'procurementNotes',
  'xmlComplement',
  'notes',
] as const satisfies readonly (keyof Product)[];

export const PRODUCT_FORM_UNITS = [
  'unit',
  'purchaseUnit',
  'stockUnit',
] as const satisfies readonly (keyof Product)[];

export const PRODUCT_FORM_CHOICES = [
  'controlado',
  'requiresPrescription',
  'allowsFraction',
  'autoReplenishmentEnabled',
  'requiresLot',
  'requiresExpirationDate',
  'abcClass',
  'clinicalCriticality',
] as const satisfies readonly (keyof Product)[];

const COSTS = ['baseCost', 'realCost', 'avgCost', 'lastCost'] as const satisfies readonly (keyof Product)[];

const WHOLE_NUMBERS = [
  'validityMonths',
  'leadTimeDays',
  'targetCoverageDays',
  'alertDaysBeforeExpiry',
  'criticalDaysBeforeExpiry',
  'removalDaysBeforeExpiry',
  'minimumShelfLifeAtReceiptDays',
  'minimumShelfLifeAtUseDays',
  'maxCoverageDays',
] as const satisfies readonly (keyof Product)[];

const NUMBERS = [
  ...COSTS,
  ...WHOLE_NUMBERS,
  'salePrice',
  'markupPercent',
  'conversionFactor',
  'safetyStockQuantity',
  'minimumPurchaseQuantity',
  'purchaseMultiple',
  'minimumStock',
  'reorderPoint',
] as const satisfies readonly (keyof Product)[];

type FormNumber = (typeof NUMBERS)[number];
type FormText = (typeof PRODUCT_FORM_TEXTS)[number] | (typeof PRODUCT_FORM_UNITS)[number];

/** A product as its page edits it: numbers as typed. */
export interface ProductForm
  extends Record<FormText | FormNumber, string>,
    Pick<Product, (typeof PRODUCT_FORM_CHOICES)[number]> {
  id: string;
  eanAliasesText: string;
  posologies: readonly Posology[];
  saleUnits: readonly SaleUnitForm[];
  assets: readonly ProductAsset[];
  /** What somebody counted. Untouched, it changes no stock. */
  stockQuantity: string;
  stockAdjustmentBatchNumber: string;
  stockAdjustmentReason: string;
}

/**
 * Yesterday's count is not today's stock: the form of a known product, left behind, comes back without it. A new one
 * keeps its opening stock, which nobody can have sold meanwhile.
 */
export const STOCK_COUNT_FIELDS = [
  'stockQuantity',
  'stockAdjustmentBatchNumber',
  'stockAdjustmentReason',
] as const satisfies readonly (keyof ProductForm)[];

export function productToForm(stored?: Product): ProductForm {
  const product = stored ?? { ...createEmptyProduct(), id: createId('product') };
  const units = stored?.saleUnits.length ? stored.saleUnits : [buildLegacyDefaultSaleUnit(product)];
  return {
    ...readFields(product, [...PRODUCT_FORM_TEXTS, ...PRODUCT_FORM_UNITS], String),
    ...pickFields(product, PRODUCT_FORM_CHOICES),
    ...mapNumbers((field) => writeNumber(field, product[field])),
    id: product.id,
    eanAliasesText: product.eanAliases.map(({ code }) => code).join(', '),
    posologies: product.posologies,
    // The generated unit of a new product takes the name that will be typed.
    saleUnits: units.map(saleUnitToForm).map((unit) => (stored ? unit : { ...unit, displayName: '' })),
    assets: product.assets,
    stockQuantity: formatNumberInput(product.stockQuantity),
    stockAdjustmentBatchNumber: '',
    stockAdjustmentReason: '',
  };
}

/** The form's numbers. One that nobody changed stays as stored, with the decimals that the form doesn't show. */
export function readFormNumbers(form: ProductForm, stored: Product): Record<FormNumber, number> {
  return mapNumbers((field) => {
    if (form[field] === writeNumber(field, stored[field])) return stored[field];
    const typed = Math.max(0, parseFormNumber(form[field], stored[field]));
    return isOneOf(WHOLE_NUMBERS, field) ? Math.trunc(typed) : typed;
  });
}

function writeNumber(field: FormNumber, value: number): string {
  if (field === 'salePrice') return formatMoneyInput(value);
  if (isOneOf(COSTS, field)) return formatCostInput(value);
  // Of a product that costs more than its price, nobody could save what they typed: a markup below 0 reads as no number.
  return field === 'validityMonths' && value === 0 ? '' : formatNumberInput(Math.max(0, value));
}

function mapNumbers<Value>(read: (field: FormNumber) => Value): Record<FormNumber, Value> {
  const values = {} as Record<FormNumber, Value>; // complete once every field has been read
  for (const field of NUMBERS) values[field] = read(field);
  return values;
}
