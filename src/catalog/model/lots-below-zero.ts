import { allocationOf, type FefoAllocation } from './fefo.ts';
import { resolveBatchLocationId } from './locations.ts';
import { roundQuantity, STOCK_QUANTITY_EPSILON } from './quantity.ts';
import type { ProductBatch } from './stock-types.ts';

export interface StockIncrease {
  batches: readonly ProductBatch[];
  quantity: number;
  /** Where the goods were brought; without it the lots of all places count. */
  locationId?: string;
  occurredAt: string;
}

/**
 * Goods that came in are first those that were used before they were recorded: they bring the lots below zero
 * back to 0. Put into a new lot beside a −3, ten counted bottles would count as thirteen. `remaining` is what
 * is left for the lot that the goods came in with.
 */
export function coverLotsBelowZero(increase: StockIncrease): {
  batches: ProductBatch[];
  allocations: FefoAllocation[];
  remaining: number;
} {
  let remaining = roundQuantity(increase.quantity);
  const allocations: FefoAllocation[] = [];
  const batches = increase.batches.map((batch) => {
    const isElsewhere =
      increase.locationId !== undefined && resolveBatchLocationId(batch) !== increase.locationId;
    const quantity = roundQuantity(Math.min(-batch.quantity, remaining));
    if (isElsewhere || quantity < STOCK_QUANTITY_EPSILON) return { ...batch };
    remaining = roundQuantity(remaining - quantity);
    const covered = {
      ...batch,
      quantity: roundQuantity(batch.quantity + quantity),
      updatedAt: increase.occurredAt,
    };
    allocations.push(allocationOf(covered, batch.quantity));
    return covered;
  });
  return { batches, allocations, remaining };
}
