/*
 * Works out how much of one product to order, and gathers the figures that explain it. The last
 * purchase still standing opens the window in which consumption is counted; without one, the
 * window is the usual replenishment period. Daily use in that window and the product's purchase
 * targets give a target stock, and what is available or already ordered is taken off it. Two small
 * helpers find the unit cost and the unit for the order. The time comes in as asOf, not from the
 * clock.
 */
import { getAvailableStock } from '@/catalog/model/batch-quantities.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { roundQuantity, sumQuantities } from '@/catalog/model/quantity.ts';
import {
  applyPurchaseQuantityRules,
  movementConsumption,
  parseTimeOrZero,
  positiveOr,
} from '@/catalog/model/replenishment.ts';
import type { InventoryMovement } from '@/catalog/model/stock-types.ts';
import { firstNonBlankText, isOneOf } from '@/lib/values.ts';
import { REPLENISHMENT_PERIOD_DAYS, readPurchaseTargets } from './replenishment.ts';

const MS_PER_DAY = 86_400_000;

/** What speaks for buying a product, for whoever adds it to an order. Unlike a recommendation, every product has one. */
export interface PurchaseSuggestion {
  productId: string;
  /** 0 when enough is here or on its way. */
  suggestedQuantity: number;
  consumptionWindowLabel: string;
  lastPurchaseAt: string | null;
  lastPurchaseQuantity: number;
  /**
   * Net of the window, and never below 0.
   */
  consumedQuantity: number;
  averageMonthlyConsumption: number;
  availableStock: number;
  openPurchaseQuantity: number;
}

interface PurchaseHistory {
  /** All of the product. */
  movements: readonly InventoryMovement[];
  /**
   * Has to be in stock units, as it is added to the available stock.
   */
  openPurchaseQuantity: number;
  asOf: string;
}

export function computePurchaseSuggestion(
  product: Product,
  { movements, openPurchaseQuantity, asOf }: PurchaseHistory,
): PurchaseSuggestion {
  const round = roundQuantity;
  const lastPurchase = findLastPurchase(movements);
  const end = parseTimeOrZero(asOf);
  const start = lastPurchase ? parseTimeOrZero(lastPurchase.occurredAt) : beginOfPeriod(asOf);
  const used = movements.filter(({ occurredAt }) => {
    const time = parseTimeOrZero(occurredAt);
    // Both ends belong to the window, and movements later than asOf are left out.
    return time >= start && time <= end;
  });
  const consumedQuantity = Math.max(0, sumQuantities(used.map(movementConsumption)));
  // Started days count as whole ones, and there is at least one: 10 pieces used in the six hours
  // since a purchase are 10 a day, not 40.
  const dailyConsumption = consumedQuantity / Math.max(1, Math.ceil((end - start) / MS_PER_DAY));
  const availableStock = round(getAvailableStock(product));
  const { safetyStockQuantity, targetCoverageDays } = readPurchaseTargets(product);
  // With 60 used in 30 days, 30 days to cover and a safety stock of 10, the target is 2 × 30 + 10
  // = 70, unless reorder point or minimum stock is higher. With 20 available and 15 ordered, 35
  // are short.
  const target = Math.max(
    positiveOr(product.reorderPoint),
    positiveOr(product.minimumStock),
    dailyConsumption * targetCoverageDays + safetyStockQuantity,
  );
  const shortfall = Math.max(0, target - (availableStock + openPurchaseQuantity));
  return {
    productId: product.id,
    suggestedQuantity: shortfall > 0 ? applyPurchaseQuantityRules(shortfall, product) : 0,
    consumptionWindowLabel: lastPurchase
      ? 'Desde a última compra'
      : `Últimos ${REPLENISHMENT_PERIOD_DAYS} dias`,
    lastPurchaseAt: lastPurchase?.occurredAt ?? null,
    lastPurchaseQuantity: round(lastPurchase?.quantity ?? 0),
    consumedQuantity,
    averageMonthlyConsumption: round(dailyConsumption * 30),
    availableStock,
    openPurchaseQuantity,
  };
}

/** Other costs serve where no invoice has told one yet. In stock units. */
export function resolveSuggestedUnitCost({
  lastCost,
  realCost,
  baseCost,
  avgCost,
}: Pick<Product, 'lastCost' | 'realCost' | 'baseCost' | 'avgCost'>): number {
  // The first cost above zero wins, in this order: a last cost of 0 and a real cost of 4.20 give
  // 4.20.
  return positiveOr([lastCost, realCost, baseCost, avgCost].find((cost) => positiveOr(cost) > 0));
}

/** Orders count as the stock does: 36 missing pieces would otherwise be ordered as 36 boxes. */
export function orderUnitOf({ stockUnit, unit }: Pick<Product, 'stockUnit' | 'unit'>): string {
  return firstNonBlankText(stockUnit, unit, 'UN');
}

/**
 * The movement returned stands for the whole invoice: its date is that of the latest entry, its
 * quantity the sum of all that came with it.
 */
function findLastPurchase(movements: readonly InventoryMovement[]): InventoryMovement | undefined {
  // A movement whose date cannot be read would open the window at the beginning of time and thin
  // out the daily use.
  const bought = movements.filter(
    ({ sourceType, occurredAt, deletedAt }) =>
      !deletedAt && isOneOf(['purchase_manual', 'xml_import'], sourceType) && parseTimeOrZero(occurredAt) > 0,
  );
  // What was taken back was never bought: the goods used before it would count as none.
  const returned = bought
    .filter(({ movementType }) => movementType === 'REVERSAL')
    .map(({ sourceId }) => sourceId);
  // Of two entries at the same instant, the one earlier in the list stays.
  const last = bought
    .filter(({ movementType, sourceId }) => movementType === 'IN' && !returned.includes(sourceId))
    .reduce<InventoryMovement | undefined>(
      (latest, movement) =>
        latest && parseTimeOrZero(latest.occurredAt) >= parseTimeOrZero(movement.occurredAt)
          ? latest
          : movement,
      undefined,
    );
  if (!last?.sourceId) return last;
  // With all its lots, and with what was corrected since.
  const ofInvoice = bought.filter(
    ({ sourceId, movementType }) => sourceId === last.sourceId && movementType !== 'REVERSAL',
  );
  // Two lots of 10 and 20 from one invoice are two movements, and make a last purchase of 30.
  return { ...last, quantity: sumQuantities(ofInvoice.map(({ quantity }) => quantity)) };
}

function beginOfPeriod(asOf: string): number {
  // Counts back in local calendar days, and setDate returns the result in milliseconds, ready to
  // be compared with parsed times.
  const date = new Date(asOf);
  return date.setDate(date.getDate() - REPLENISHMENT_PERIOD_DAYS);
}
