/*
 * Works out a purchase recommendation for each active product that needs one, from its consumption
 * over a period and what is still on order. Products, open orders and movements are read side by
 * side, then the movements are summed per product and joined with the rest by product id. One
 * instant, asOf, ends the period and also goes into each recommendation. Nothing is stored.
 */
import { movementConsumption } from '@/catalog/model/replenishment.ts';
import type { Stores } from '@/store/types.ts';
import { sumOpenPurchases } from '../model/open-purchases.ts';
import {
  compareRecommendations,
  REPLENISHMENT_PERIOD_DAYS,
  type ReplenishmentRecommendation,
  recommendReplenishment,
} from '../model/replenishment.ts';

export interface ReplenishmentInput {
  periodDays?: number;
  /** An instant; now when not given. */
  asOf?: string;
}

/** Tells what the clinic has to buy now, and how much of it. */
export class ReplenishmentRecommendationsUseCase {
  private readonly stores: Pick<Stores, 'products' | 'inventoryMovements' | 'purchaseOrders'>;

  constructor(stores: Pick<Stores, 'products' | 'inventoryMovements' | 'purchaseOrders'>) {
    this.stores = stores;
  }

  async execute(input: ReplenishmentInput = {}): Promise<ReplenishmentRecommendation[]> {
    const { asOf = new Date().toISOString() } = input;
    // Whole days, and at least one: 30.9 becomes 30, while 0.5, 0 and negative numbers become 1.
    const periodDays = Math.max(1, Math.trunc(input.periodDays ?? REPLENISHMENT_PERIOD_DAYS));
    const { products, inventoryMovements, purchaseOrders } = this.stores;
    const [active, openOrders, movements] = await Promise.all([
      products.listActive(),
      purchaseOrders.listOpen(),
      inventoryMovements.listBetweenTimes(daysBefore(asOf, periodDays), asOf),
    ]);
    // Holds only products that moved within the period; the others are read as 0 below. Movements
    // of products that are not active are summed too, but nobody asks for them.
    const consumption = new Map<string, number>();
    for (const movement of movements) {
      const { productId } = movement;
      consumption.set(productId, (consumption.get(productId) ?? 0) + movementConsumption(movement));
    }
    const openPurchases = sumOpenPurchases(openOrders, active);
    return active
      .flatMap((product) => {
        // A product without a recommendation gives an empty list, which flatMap drops, so the sort
        // sees only real ones.
        const recommendation = recommendReplenishment(product, {
          consumption: consumption.get(product.id) ?? 0,
          periodDays,
          openPurchaseQuantity: openPurchases.get(product.id) ?? 0,
          asOf,
        });
        return recommendation ? [recommendation] : [];
      })
      .sort(compareRecommendations);
  }
}

/** The same time of day, on the clinic's calendar. */
function daysBefore(time: string, days: number): string {
  const date = new Date(time);
  // setDate counts in local time and carries over month ends: 3 March less 5 days asks for day -2,
  // which is 26 February in a year of 28 days. Taking off 24 hours per day would shift the hour
  // where the clocks change.
  date.setDate(date.getDate() - days);
  return date.toISOString();
}
