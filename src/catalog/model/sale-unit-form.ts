import { createId } from '@/lib/ids.ts';
import { formatMoneyInput, formatNumberInput, parseFormNumber, parseMoneyInput } from '@/lib/money-input.ts';
import { roundTo } from '@/lib/values.ts';
import { toPlainCode } from './plain-code.ts';
import type { SaleUnit } from './product-record.ts';
import { positiveDecimal6Or } from './quantity.ts';
import { stockUnitsPerSale } from './sale-units.ts';

/** A way of selling a product, as its form edits it: numbers as typed. */
export interface SaleUnitForm {
  id: string;
  code: string;
  displayName: string;
  saleUnit: string;
  conversionFactorToBase: string;
  price: string;
  /** As it was stored. What counts follows from cost and price: see `deriveSaleUnitMarkup`. */
  markupPercent: string;
  minMarkupPercent: string;
  pricingPolicy: SaleUnit['pricingPolicy'];
  isDefault: boolean;
}

/** What a unit takes over from the form of its product. */
export interface SaleUnitProduct {
  name: string;
  code: string;
  unit: string;
  stockUnit: string;
  salePrice: string;
  markupPercent: string;
}

interface FormCosts {
  baseCost: string;
  realCost: string;
  avgCost: string;
  lastCost: string;
}

export function saleUnitToForm(unit: SaleUnit): SaleUnitForm {
  const { id, code, displayName, saleUnit, pricingPolicy, isDefault } = unit;
  return {
    id,
    code,
    displayName,
    saleUnit,
    conversionFactorToBase: formatNumberInput(unit.conversionFactorToBase),
    price: formatMoneyInput(unit.price),
    markupPercent: formatNumberInput(unit.markupPercent),
    minMarkupPercent: formatNumberInput(unit.minMarkupPercent),
    pricingPolicy,
    isDefault,
  };
}

export function createSaleUnitForm(product: SaleUnitProduct, isDefault: boolean): SaleUnitForm {
  return {
    id: createId('product-sale-unit'),
    code: product.code,
    displayName: product.name,
    saleUnit: unitOf(product),
    conversionFactorToBase: '1',
    price: product.salePrice,
    markupPercent: product.markupPercent,
    minMarkupPercent: product.markupPercent,
    pricingPolicy: 'standard',
    isDefault,
  };
}

/** What one stock unit cost, going by the form. */
export function productFormUnitCost({ baseCost, ...costs }: FormCosts): number {
  const recorded = [costs.realCost, costs.avgCost, costs.lastCost].map(parseMoneyInput);
  return recorded.find((cost) => cost > 0) ?? parseMoneyInput(baseCost);
}

/** What the price adds to the cost, in percent; as stored where either is missing. */
export function deriveSaleUnitMarkup(unit: SaleUnitForm, unitCost: number): number {
  const price = parseMoneyInput(unit.price);
  const costPerSaleUnit = unitCost * stockUnitsPerSale(readFactor(unit));
  if (price <= 0 || costPerSaleUnit <= 0) return parseMoneyInput(unit.markupPercent);
  return roundTo((price / costPerSaleUnit - 1) * 100 + Number.EPSILON, 2);
}

/** Whether the product's own price is still one of those that visits charge: its row may have gone. */
export function isProductPriceCharged({
  salePrice,
  saleUnits,
}: {
  salePrice: string;
  saleUnits: readonly Pick<SaleUnitForm, 'price'>[];
}): boolean {
  const price = parseMoneyInput(salePrice);
  return saleUnits.length === 0 || saleUnits.some((unit) => parseMoneyInput(unit.price) === price);
}

/** How many of the unit make one stock unit. A 0 would take a million bottles for one sale. */
export function readFactor({ conversionFactorToBase }: Pick<SaleUnitForm, 'conversionFactorToBase'>): number {
  return positiveDecimal6Or(roundTo(parseMoneyInput(conversionFactorToBase), 6));
}

export function readSaleUnitPrice(unit: SaleUnitForm): Pick<SaleUnit, 'price' | 'conversionFactorToBase'> {
  return { price: parseMoneyInput(unit.price), conversionFactorToBase: readFactor(unit) };
}

/** The sale unit, with the stored one's numbers where nobody typed others. */
export function formSaleUnitToRecord(
  typed: SaleUnitForm,
  { product, productPrice, unitCost, dearestCost, isCostCorrected, stored, now }: SaleUnitContext,
): SaleUnit {
  const opened = stored && saleUnitToForm(stored);
  const form = opened ? keepEmptiedNumbers(typed, opened) : typed;
  const earned = deriveSaleUnitMarkup(form, unitCost);
  // Once bought at half its cost and then counted, a bottle of R$ 66 was proposed at R$ 135, ticked, with the next invoice.
  const usual = Math.max(stored?.markupPercent ?? earned, deriveSaleUnitMarkup(form, dearestCost));
  const markupPercent = Math.min(earned, usual);
  const read = (field: 'price' | 'minMarkupPercent', fallback: number) =>
    stored && form[field] === opened?.[field]
      ? stored[field]
      : Math.max(0, parseFormNumber(form[field], fallback));
  const leastMarkup = read('minMarkupPercent', markupPercent);
  // A new row begins with the product's markup as its least, one of an invoice with what its price earned. Nobody typed that:
  // with the next invoice, a bag sold for less than its kilos was proposed at their price, and a glove whose cost had been a
  // tenth at ten times its own.
  const proposed = opened ?? form;
  const isLeastTyped =
    (stored !== undefined && !isCostCorrected) ||
    [proposed.markupPercent, proposed.minMarkupPercent].some((percent) => percent !== form.minMarkupPercent);
  const unit: SaleUnit = {
    id: form.id,
    code: deriveSaleUnitCode(form, product),
    displayName: form.displayName.trim() || product.name.trim(),
    saleUnit: (form.saleUnit.trim() || unitOf(product)).toUpperCase(),
    conversionFactorToBase: readFactor(form),
    price: read('price', productPrice),
    markupPercent: Math.max(0, markupPercent),
    // Below 0 it is the new cost that was mistyped: the clinic's own markup would be gone once that is mended.
    minMarkupPercent: isLeastTyped || markupPercent < 0 ? leastMarkup : Math.min(leastMarkup, markupPercent),
    pricingPolicy: form.pricingPolicy,
    isDefault: form.isDefault,
    active: true,
    createdAt: stored?.createdAt ?? now,
    updatedAt: stored?.updatedAt ?? now,
  };
  const isUnchanged = stored && JSON.stringify(unit) === JSON.stringify({ ...unit, ...stored });
  return isUnchanged ? stored : { ...unit, updatedAt: now };
}

/** Read as 0, an emptied price would sell for nothing; an emptied factor would take a bottle for each millilitre. */
function keepEmptiedNumbers(typed: SaleUnitForm, opened: SaleUnitForm): SaleUnitForm {
  const keep = (field: 'conversionFactorToBase' | 'price' | 'minMarkupPercent') =>
    /\d/.test(typed[field]) ? typed[field] : opened[field];
  return {
    ...typed,
    conversionFactorToBase: keep('conversionFactorToBase'),
    price: keep('price'),
    minMarkupPercent: keep('minMarkupPercent'),
  };
}

export interface SaleUnitContext {
  product: SaleUnitProduct;
  /** For a new unit without a price. */
  productPrice: number;
  unitCost: number;
  /** Of all that was bought of it. */
  dearestCost: number;
  /** The stored unit's markups were reckoned with a wrong one. */
  isCostCorrected: boolean;
  stored: SaleUnit | undefined;
  now: string;
}

/** "SORO-FISIOLOGICO-500-ML-FR" for a unit without a code. */
export function deriveSaleUnitCode(
  unit: Pick<SaleUnitForm, 'code' | 'saleUnit'>,
  product: SaleUnitProduct,
): string {
  const code = unit.code.trim();
  if (code) return code;
  const named = toPlainCode(product.code.trim() || product.name) || 'PRODUTO';
  return `${named}-${toPlainCode(unit.saleUnit.trim() || unitOf(product)) || 'UN'}`;
}

function unitOf({ unit, stockUnit }: SaleUnitProduct): string {
  return unit.trim() || stockUnit.trim() || 'UN';
}
