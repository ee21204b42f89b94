import { compareCodeUnits } from '@/lib/sorting.ts';
import { listOf, numberOr, presentFields, textOr, textOrAbsent } from '@/lib/stored-values.ts';
import { roundTo, storedFields } from '@/lib/values.ts';
import type { Product, SaleUnit } from './product-record.ts';
import { positiveDecimal6Or, positiveOrZero } from './quantity.ts';
import type { GoodsCost } from './stock-types.ts';

/** What a sale unit takes over from its product where it says nothing itself. */
export type SaleUnitDefaults = Pick<
  Product,
  'id' | 'name' | 'code' | 'unit' | 'stockUnit' | 'salePrice' | 'markupPercent' | 'createdAt' | 'updatedAt'
>;

type ProductCosts = Pick<Product, 'batches' | 'realCost' | 'avgCost' | 'lastCost' | 'baseCost'>;

export function normalizePricingPolicy(value: unknown): SaleUnit['pricingPolicy'] {
  return value === 'fractional_premium' ? value : 'standard';
}

export function normalizeSaleUnit(
  value: unknown,
  product: SaleUnitDefaults,
  fallbackTime: string,
): SaleUnit | null {
  const stored = storedFields<SaleUnit>(value);
  const id = textOr(stored.id).trim();
  const saleUnit = textOr(stored.saleUnit, unitCodeOf(product)).trim().toUpperCase();
  if (!id || !saleUnit) return null;
  const markupPercent = amountOr(stored.markupPercent, product.markupPercent);
  const createdAt = textOrAbsent(stored.createdAt) || fallbackTime;
  return {
    id,
    code: textOr(stored.code, product.code).trim(),
    displayName: textOr(stored.displayName, product.name).trim(),
    saleUnit,
    conversionFactorToBase: positiveDecimal6Or(stored.conversionFactorToBase),
    price: amountOr(stored.price, product.salePrice),
    markupPercent,
    minMarkupPercent: amountOr(stored.minMarkupPercent, markupPercent),
    pricingPolicy: normalizePricingPolicy(stored.pricingPolicy),
    isDefault: Boolean(stored.isDefault),
    active: stored.active !== false,
    createdAt,
    updatedAt: textOrAbsent(stored.updatedAt) || createdAt,
  };
}

/** Inactive units are dropped. What is left is never empty, and at least one unit is the default. */
export function normalizeSaleUnits(values: unknown, product: SaleUnitDefaults): SaleUnit[] {
  const fallbackTime = lastChangeOf(product);
  const [first, ...others] = listOf(values, (value) => normalizeSaleUnit(value, product, fallbackTime))
    .filter((unit) => unit !== null)
    .filter((unit) => unit.active);
  if (!first) return [buildLegacyDefaultSaleUnit(product)];
  return [{ ...first, isDefault: first.isDefault || !others.some((unit) => unit.isDefault) }, ...others];
}

export function normalizeProductSaleUnits(
  product: SaleUnitDefaults & Pick<Product, 'saleUnits'>,
): SaleUnit[] {
  return normalizeSaleUnits(product.saleUnits, product);
}

/** The one way of selling a product that names none. */
export function buildLegacyDefaultSaleUnit(product: SaleUnitDefaults): SaleUnit {
  const markupPercent = amountOr(product.markupPercent, 0);
  const updatedAt = lastChangeOf(product);
  return {
    id: `legacy:${product.id || 'new'}:default`,
    code: product.code.trim(),
    displayName: product.name.trim() || 'Forma de venda padrão',
    saleUnit: unitCodeOf(product).toUpperCase(),
    conversionFactorToBase: 1,
    price: amountOr(product.salePrice, 0),
    markupPercent,
    minMarkupPercent: markupPercent,
    pricingPolicy: 'standard',
    isDefault: true,
    active: true,
    createdAt: product.createdAt || updatedAt,
    updatedAt,
  };
}

export function stockUnitLabel(product: Pick<Product, 'stockUnit' | 'unit'>): string {
  return product.stockUnit || product.unit || 'unidade base';
}

/**
 * What one sale takes from the shelf. The factor of a box of twelve can only be written nearly, as 0,083: taken at its
 * word, each box would take a bit of the next bottle along. A whole number is meant where its share, rounded or cut off,
 * is written so: 0,17 is a box of six, but 0,099 no bag of ten kilos. It is one of 10,1 kg.
 */
export function stockUnitsPerSale(conversionFactorToBase: number): number {
  const quantity = 1 / conversionFactorToBase;
  const whole = Math.round(quantity);
  const scale = 10 ** (String(conversionFactorToBase).split('.')[1]?.length ?? 0);
  const written = Math.round(conversionFactorToBase * scale);
  const isWhole = [Math.round(scale / whole), Math.floor(scale / whole)].includes(written);
  // 0,08 is a bag of 12,5 kg.
  return isWhole && Math.abs(quantity - whole) < 0.5 ? whole : quantity;
}

const stockShare = new Intl.NumberFormat('pt-BR', { maximumFractionDigits: 4 });

/** "1 ML baixa 0,02 frasco do estoque" */
export function describeStockShare(
  { saleUnit, conversionFactorToBase }: Pick<SaleUnit, 'saleUnit' | 'conversionFactorToBase'>,
  stockUnit: string,
): string {
  return `1 ${saleUnit} baixa ${stockShare.format(stockUnitsPerSale(conversionFactorToBase))} ${stockUnit} do estoque`;
}

export function isCostKnown({ unitCost, isFree }: GoodsCost): boolean {
  return unitCost > 0 || isFree === true;
}

/** Average unit cost over the lots that hold stock and know their cost; 0 when none does. */
export function computeLotWeightedUnitCost(product: Pick<Product, 'batches'>): number {
  const lots = product.batches.filter((lot) => positiveOrZero(lot.quantity) > 0 && isCostKnown(lot));
  const quantity = lots.reduce((total, lot) => total + lot.quantity, 0);
  const value = lots.reduce((total, lot) => total + lot.quantity * positiveOrZero(lot.unitCost), 0);
  return quantity > 0 ? roundTo(value / quantity, 4) : 0;
}

/**
 * What the first goods cost that came after others whose own cost nobody knew; 0 when none did. By all that lies on the
 * shelf today, each purchase and each sale would change past months.
 */
export function nextLotCostOf({ batches }: Pick<Product, 'batches'>, since: string): number {
  const later = batches.filter((lot) => lot.unitCost > 0 && lot.createdAt >= since);
  const [next] = later.toSorted((a, b) => compareCodeUnits(a.createdAt, b.createdAt));
  return next?.unitCost ?? 0;
}

/** What one stock unit cost the clinic; 0 when nothing tells. */
export function getProductUnitCost(product: ProductCosts): number {
  const recorded = [product.realCost, product.avgCost, product.lastCost, product.baseCost];
  return computeLotWeightedUnitCost(product) || recorded.map(positiveOrZero).find((cost) => cost > 0) || 0;
}

export const resolveProductUnitCost = getProductUnitCost;

/** What goods of this lot cost; what the product does where the lot doesn't tell. */
export function costOfLot(product: ProductCosts, lot: GoodsCost | undefined): GoodsCost {
  if (!lot || !isCostKnown(lot)) return { unitCost: getProductUnitCost(product) };
  return { unitCost: lot.unitCost, ...presentFields({ isFree: lot.isFree }) };
}

/** The value of one sale unit, from the value of one stock unit. */
export function valuePerSaleUnit(value: number, unit: Pick<SaleUnit, 'conversionFactorToBase'>): number {
  const factor = positiveOrZero(unit.conversionFactorToBase);
  return factor > 0 ? roundTo(positiveOrZero(value) * stockUnitsPerSale(factor), 4) : 0;
}

export const pricePerBaseUnit = valuePerSaleUnit;

export function computeSaleUnitPrice(costPerStockUnit: number, unit: SaleUnit): number {
  const markupPercent = Math.max(numberOr(unit.markupPercent, 0), numberOr(unit.minMarkupPercent, 0));
  return roundTo(valuePerSaleUnit(costPerStockUnit, unit) * (1 + markupPercent / 100), 2);
}

/** Stock below zero has no value to average with: counted in, it would make the new cost negative. */
export function weightedAverageCost(
  stockQuantity: number,
  stockCost: number,
  addedQuantity: number,
  addedCost: number,
): number {
  const heldQuantity = Math.max(0, stockQuantity);
  const quantity = heldQuantity + addedQuantity;
  if (quantity <= 0) return addedCost;
  return roundTo((heldQuantity * stockCost + addedQuantity * addedCost) / quantity, 4);
}

function amountOr(value: unknown, fallback: number): number {
  return roundTo(Math.max(0, numberOr(value, fallback)), 2);
}

function unitCodeOf(product: SaleUnitDefaults): string {
  return product.unit.trim() || product.stockUnit.trim() || 'UN';
}

function lastChangeOf(product: SaleUnitDefaults): string {
  return product.updatedAt || product.createdAt || new Date().toISOString();
}
