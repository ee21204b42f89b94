import type { Product, SaleUnit } from '@/catalog/model/product-record.ts';
import { positiveOrZero } from '@/catalog/model/quantity.ts';
import type { ProductBatch } from '@/catalog/model/stock-types.ts';
import { roundTo, storedFields } from '@/lib/values.ts';
import { listOr } from '../upgrades/stored-values.ts';
import type { StoredRow } from '../upgrades/transaction.ts';

/*
 * An earlier version read "45,00" as 4500: costs lie 10 to 10,000 times too high. Whether a cost is one of
 * them, only its product's prices and other costs can tell.
 */

type StoredProduct = StoredRow<'products'>;

const PRODUCT_COST_FIELDS = [
  'avgCost',
  'realCost',
  'baseCost',
  'lastCost',
] as const satisfies (keyof Product)[];
type ProductCostField = (typeof PRODUCT_COST_FIELDS)[number];

const SCALES = [10, 100, 1000, 10_000] as const;
/** How far a repaired cost may lie from the product's other costs, relative to them. */
const WIDEST_DISTANCE = 0.35;

export interface CostScaleRepair {
  field: ProductCostField;
  previousValue: number;
  repairedValue: number;
  detectedScale: number;
}

/** Each cost is judged beside the ones already repaired. */
export function repairProductCostFields(product: StoredProduct): {
  product: StoredProduct;
  repairs: CostScaleRepair[];
} {
  const repairs: CostScaleRepair[] = [];
  let repaired = product;
  for (const field of PRODUCT_COST_FIELDS) {
    const repair = detectCostScaleRepair(repaired, field);
    if (repair === null) continue;
    repairs.push(repair);
    repaired = { ...repaired, [field]: repair.repairedValue };
  }
  return { product: repaired, repairs };
}

/** A cost without a price or another cost beside it stays: nothing says that it is wrong. */
function detectCostScaleRepair(product: StoredProduct, field: ProductCostField): CostScaleRepair | null {
  const value = positiveOrZero(product[field]);
  const price = highestPrice(product);
  const references = referenceCostCandidates(product, field, price);
  const highest = Math.max(price, ...references);
  if (highest === 0 || value <= 3 * highest) return null;

  const [best] = SCALES.map((scale) => ({ scale, cost: roundTo(value / scale, 4) }))
    .filter(({ cost }) => cost > 0 && cost <= 1.5 * highest)
    .map((candidate) => ({ ...candidate, distance: minRelativeDistance(candidate.cost, references) }))
    .sort((a, b) => a.distance - b.distance);
  if (best === undefined || best.distance > WIDEST_DISTANCE) return null;
  return { field, previousValue: value, repairedValue: best.cost, detectedScale: best.scale };
}

/** Per stock unit, as costs are: a box sold by the tablet is worth all its tablets. */
function highestPrice(product: StoredProduct): number {
  const unitPrices = listOr(product.saleUnits)
    .map((unit) => storedFields<SaleUnit>(unit))
    .filter((unit) => unit.active !== false)
    .map((unit) => positiveOrZero(unit.price) * (positiveOrZero(unit.conversionFactorToBase) || 1));
  return Math.max(positiveOrZero(product.salePrice), ...unitPrices);
}

function referenceCostCandidates(product: StoredProduct, field: ProductCostField, price: number): number[] {
  const limit = price > 0 ? 1.5 * price : Number.POSITIVE_INFINITY;
  const otherCosts = PRODUCT_COST_FIELDS.filter((other) => other !== field).map((other) => product[other]);
  const lotCosts = listOr(product.batches).map((lot) => storedFields<ProductBatch>(lot).unitCost);
  return [...otherCosts, ...lotCosts]
    .map((cost) => roundTo(positiveOrZero(cost), 4))
    .filter((cost) => cost > 0 && cost <= limit);
}

function minRelativeDistance(value: number, references: readonly number[]): number {
  if (references.length === 0) return 0;
  return Math.min(...references.map((reference) => Math.abs(value - reference) / Math.max(reference, 0.01)));
}

/** Not `getProductUnitCost`: encounter items took their cost from these fields, never from the lots. */
export function primaryProductCost(product: StoredProduct): number {
  const costs = PRODUCT_COST_FIELDS.map((field) => positiveOrZero(product[field]));
  return roundTo(costs.find((cost) => cost > 0) ?? 0, 4);
}

/** The factor by which `stored` lies above `cost`, both to 4 decimals. */
export function findScaleDivisor(stored: number, cost: number): number | undefined {
  return SCALES.find((scale) => roundTo(stored / scale, 4) === cost);
}
