import type { Product } from '@/catalog/model/product-record.ts';
import { positiveOrZero, roundQuantity } from '@/catalog/model/quantity.ts';
import {
  computeLotWeightedUnitCost,
  isCostKnown,
  nextLotCostOf,
  stockUnitsPerSale,
} from '@/catalog/model/sale-units.ts';
import type { InventoryMovement } from '@/catalog/model/stock-types.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import { normalizeBatchAllocations } from '@/encounters/domain/model/item-stock-state.ts';
import { roundCents } from './amounts.ts';
import { catalogCostOf } from './canonical-products.ts';

/** What a line took from the stock and was not put back. It counts stock units: bottles, not their millilitres. */
export interface InventoryCostTrace {
  quantity: number;
  totalCost: number;
  unitCost: number;
}

/** Where a cost comes from: the goods themselves, the line as it was entered, today's catalog, or nowhere. */
export type CostSource = 'inventory' | 'snapshot' | 'catalog' | 'none';

export interface ItemCostResolution {
  /** Of one sale unit, the unit in which the line counts. */
  amount: number;
  source: CostSource;
}

export type InventoryCostTraces = ReadonlyMap<string, InventoryCostTrace>;

const MOVEMENT_SIGNS: Readonly<Record<string, number>> = { OUT: 1, REVERSAL: -1 };

export function buildInventoryCostTraces(
  movements: readonly InventoryMovement[],
  products: ReadonlyMap<string, Product>,
): InventoryCostTraces {
  const taken = sumCosts(
    movements.filter(({ movementType }) => movementType === 'OUT'),
    (movement) => movementCostOf(movement, products.get(movement.productId)),
  );
  // What comes back takes along what it had cost, not what its lot costs by now.
  return sumCosts(movements, (movement) => taken.get(lotKeyOf(movement))?.unitCost);
}

/** By line, by the product in it, and by lot. */
function sumCosts(
  movements: readonly InventoryMovement[],
  costOf: (movement: InventoryMovement) => number | undefined,
): InventoryCostTraces {
  const sums = new Map<string, { quantity: number; totalCost: number }>();
  for (const movement of movements) {
    const { deletedAt, sourceType, sourceItemId, productId, movementType } = movement;
    const sign = deletedAt || sourceType !== 'encounter' ? 0 : (MOVEMENT_SIGNS[movementType] ?? 0);
    const quantity = positiveOrZero(movement.quantity) * sign;
    const unitCost = costOf(movement);
    if (quantity === 0 || !sourceItemId || !productId || unitCost === undefined) continue;
    const lineKey = traceKey(movement.encounterId || movement.sourceId, sourceItemId);
    for (const key of [lineKey, traceKey(lineKey, productId), lotKeyOf(movement)]) {
      const sum = sums.get(key) ?? { quantity: 0, totalCost: 0 };
      sums.set(key, {
        quantity: roundQuantity(sum.quantity + quantity),
        totalCost: roundQuantity(sum.totalCost + quantity * unitCost),
      });
    }
  }
  const held = [...sums].filter(([, { quantity, totalCost }]) => quantity > 0 && totalCost >= 0);
  return new Map(
    held.map(([key, sum]) => [key, { ...sum, unitCost: roundQuantity(sum.totalCost / sum.quantity) }]),
  );
}

function lotKeyOf({ sourceItemId, productId, batchNumber, ...movement }: InventoryMovement): string {
  return traceKey(movement.encounterId || movement.sourceId, sourceItemId, productId, batchNumber);
}

function traceKey(...parts: readonly string[]): string {
  return parts.join('::');
}

/**
 * What the goods cost when they were taken: the next delivery of their lot changes no past month. On movements of earlier
 * versions the lot knows best; one stamped with the average cost gives way to what the product really cost.
 */
function movementCostOf(movement: InventoryMovement, product: Product | undefined): number | undefined {
  if (movement.deviceId && isCostKnown(movement)) return movement.unitCost;
  const lotCost = lotCostOf(product, movement.batchNumber);
  if (lotCost !== undefined) return lotCost;
  const [stamped, real, average] = [movement.unitCost, product?.realCost, product?.avgCost].map(
    positiveOrZero,
  );
  const isAverage = stamped && average && isSameCost(stamped, average);
  return isAverage && real && !isSameCost(real, average) ? real : stamped || undefined;
}

function lotCostOf(product: Product | undefined, batchNumber: string): number | undefined {
  const lot = product?.batches.find((batch) => batch.batchNumber === batchNumber);
  return lot && isCostKnown(lot) ? lot.unitCost : undefined;
}

/** Sale units in one stock unit. */
export function saleUnitsPerStockUnit(item: EncounterItem): number {
  return 1 / stockUnitsPerSale(positiveOrZero(item.saleUnitConversionFactorToBase) || 1);
}

/** What the allocated lots cost, spread over the line: units that no lot covers lower it. */
export function computeAllocationCost(
  item: EncounterItem,
  product: Product | undefined,
): { quantity: number; totalCost: number; unitCost: number } | undefined {
  if (!product || item.type !== 'product') return undefined;
  const lots = normalizeBatchAllocations(item.inventoryBatchAllocations).flatMap(
    ({ batchNumber, quantity }) => {
      const unitCost = lotCostOf(product, batchNumber);
      return unitCost === undefined ? [] : [{ quantity, unitCost }];
    },
  );
  if (lots.length === 0) return undefined;
  const quantity = lots.reduce((sum, lot) => sum + lot.quantity, 0);
  const totalCost = lots.reduce((sum, lot) => sum + lot.quantity * lot.unitCost, 0);
  const unitCost = totalCost / (positiveOrZero(item.quantity) || quantity);
  return {
    quantity: roundCents(quantity),
    totalCost: roundCents(totalCost),
    unitCost: roundQuantity(unitCost),
  };
}

export interface CostEvidence {
  item: EncounterItem;
  /** The product under which the line counts. */
  product: Product | undefined;
  inventoryCostTraces: InventoryCostTraces;
  products: ReadonlyMap<string, Product>;
  exams: ReadonlyMap<string, { baseCost: number }>;
}

export function resolveItemUnitCost(evidence: CostEvidence): ItemCostResolution {
  const { item, exams } = evidence;
  if (item.type === 'product') return costOfGoods(evidence) ?? costByRecords(evidence);
  const snapshot = positiveOrZero(item.referenceCost);
  if (snapshot > 0) return { amount: snapshot, source: 'snapshot' };
  const examCost = item.type === 'exam' ? positiveOrZero(exams.get(item.catalogItemId)?.baseCost) : 0;
  return examCost > 0 ? { amount: examCost, source: 'catalog' } : { amount: 0, source: 'none' };
}

/** By what left the stock for the line. */
function costOfGoods(evidence: CostEvidence): ItemCostResolution | undefined {
  const { item, product, inventoryCostTraces, products } = evidence;
  const factor = saleUnitsPerStockUnit(item);
  const productIds = [...new Set([item.catalogItemId, product?.id ?? ''])].filter(Boolean);
  const trace = [
    ...productIds.map((id) => traceKey(item.encounterId, item.id, id)),
    traceKey(item.encounterId, item.id),
  ]
    .map((key) => inventoryCostTraces.get(key))
    .find((each) => each !== undefined);
  // Not to the cent: 100 needles of R$ 0,034 cost R$ 3,40.
  const amount = trace
    ? roundQuantity(trace.unitCost / factor)
    : (computeAllocationCost(item, products.get(item.catalogItemId)) ?? computeAllocationCost(item, product))
        ?.unitCost;
  return amount === undefined ? undefined : { amount, source: 'inventory' };
}

/** By what the line and the catalog say; a line that was entered with the average cost gives way to better ones. */
function costByRecords({ item, products, ...evidence }: CostEvidence): ItemCostResolution {
  const product = evidence.product ?? products.get(item.catalogItemId);
  const factor = saleUnitsPerStockUnit(item);
  const perSaleUnit = (cost: number) => roundQuantity(cost / factor);
  const entered = positiveOrZero(item.referenceCost);
  const ofLots = perSaleUnit(product ? computeLotWeightedUnitCost(product) : 0);
  const real = perSaleUnit(positiveOrZero(product?.realCost));
  const average = perSaleUnit(positiveOrZero(product?.avgCost));
  const isAverage = entered > 0 && average > 0 && isSameCost(entered, average, factor);
  if (isAverage && ofLots > 0 && !isSameCost(entered, ofLots, factor))
    return { amount: ofLots, source: 'inventory' };
  if (isAverage && real > 0 && !isSameCost(entered, real, factor)) return { amount: real, source: 'catalog' };
  if (entered > 0) return { amount: entered, source: 'snapshot' };
  const ofNextLot = perSaleUnit(product ? nextLotCostOf(product, item.createdAt) : 0);
  if (ofNextLot > 0 || ofLots > 0) return { amount: ofNextLot || ofLots, source: 'inventory' };
  const listed = perSaleUnit(catalogCostOf(product));
  return listed > 0 ? { amount: listed, source: 'catalog' } : { amount: 0, source: 'none' };
}

/** To the last place that is kept, give or take one. */
function isSameCost(a: number, b: number, factor = 1): boolean {
  const places = factor === 1 ? 100 : 10_000;
  return Math.abs(Math.round(a * places) - Math.round(b * places)) <= 1;
}
