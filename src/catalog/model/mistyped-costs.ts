import { roundTo } from '@/lib/values.ts';
import type { Product, SaleUnit } from './product-record.ts';
import {
  computeLotWeightedUnitCost,
  normalizeProductSaleUnits,
  stockUnitsPerSale,
  valuePerSaleUnit,
} from './sale-units.ts';

type SaleUnitPrice = Pick<SaleUnit, 'price' | 'conversionFactorToBase'>;

/**
 * Whether of two amounts for the same goods one was mistyped: it is that of their box, or lacks its comma. From one invoice to
 * the next no supplier asks three times as much, and no promotion a third.
 */
export function isOneMistyped(amount: number, known: number): boolean {
  return amount !== known && (amount >= 3 * known || known >= 3 * amount);
}

/** What people type as the first cost of goods when they don't know it, and suppliers ask for what they give away. */
export const UNKNOWN_COST = 0.01;

/**
 * Puts what the product's page or the next invoice tells in the place of costs that no price covers: with gloves that cost as
 * much as their box, no visit could be closed. Other costs stay, for the mistyped one may be `unitCost`; only a first one of
 * R$ 0,01 gives way.
 */
export function correctMistypedCosts(
  product: Product,
  unitCost: number,
  saleUnits: readonly SaleUnitPrice[] = normalizeProductSaleUnits(product),
): Product {
  const dearest = dearestUnitPrice(saleUnits);
  const isFirst = !isBought(product);
  const isMistyped = (cost: number) =>
    cost > 0 && isOneMistyped(cost, unitCost) && (cost > dearest || (isFirst && cost <= UNKNOWN_COST));
  const correct = (cost: number) => (isMistyped(cost) ? unitCost : cost);
  const { realCost, lastCost } = product;
  const costs = [realCost, lastCost, ...product.batches.map((lot) => lot.unitCost)];
  if (unitCost <= 0 || unitCost > dearest || !costs.some(isMistyped)) return product;
  const batches = product.batches.map((lot) => ({ ...lot, unitCost: correct(lot.unitCost) }));
  return {
    ...product,
    realCost: correct(realCost),
    avgCost: computeLotWeightedUnitCost({ batches }) || unitCost,
    lastCost: correct(lastCost),
    batches,
    saleUnits: product.saleUnits.map((unit) => withMarkup(unit, unitCost)),
  };
}

/** The most that the clinic asks for one in stock, whatever it sells it by. */
export function dearestUnitPrice(saleUnits: readonly SaleUnitPrice[]): number {
  const prices = saleUnits.map((unit) => unit.price / stockUnitsPerSale(unit.conversionFactorToBase));
  return Math.max(0, ...prices);
}

/** With what its price earns. Beside R$ 0,01 that was 150 times as much, and no later invoice could propose another price. */
function withMarkup(unit: SaleUnit, unitCost: number): SaleUnit {
  const earned = roundTo((unit.price / valuePerSaleUnit(unitCost, unit) - 1) * 100, 2);
  const markupPercent = Math.max(0, earned);
  return { ...unit, markupPercent, minMarkupPercent: Math.min(unit.minMarkupPercent, markupPercent) };
}

/** Whether an invoice brought some of what lies there. */
export function isBought({ id, batches }: Product): boolean {
  return batches.some(({ sourceReferenceId, isFree }) => sourceReferenceId !== id || isFree);
}
