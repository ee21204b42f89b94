import { localDateOf } from '@/lib/dates.ts';
import { refuse } from '@/lib/refusal.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { getBatchAllocatableQuantity } from './batch-quantities.ts';
import { resolveBatchLocationId } from './locations.ts';
import { positiveOrZero, roundQuantity, STOCK_QUANTITY_EPSILON, sumQuantities } from './quantity.ts';
import type { ProductBatch } from './stock-types.ts';

const NO_EXPIRY = '9999-12-31';
export const LOT_NOT_FOUND = 'Lote selecionado para ajuste manual não foi encontrado.';
const NOT_ENOUGH_STOCK = 'Saldo disponível insuficiente para o ajuste manual solicitado.';

/** One lot's share of a change of stock. */
export interface FefoAllocation {
  batchNumber: string;
  /** One lot number may lie in two places. */
  locationId: string;
  quantity: number;
  previousQuantity: number;
  nextQuantity: number;
  reservedQuantity: number;
  source: ProductBatch['source'];
  sourceReferenceId: string;
}

export interface StockDecrease {
  batches: readonly ProductBatch[];
  quantityToDecrease: number;
  /** The lot to take from first. */
  requestedBatchNumber?: string | undefined;
  /** Take from this place alone. */
  locationId?: string | undefined;
  /** To write off what has expired: otherwise it would leave last. */
  expiredFirst?: boolean | undefined;
  occurredAt: string;
}

/** First to expire, first out; then lots without an expiry date, and last those that have expired. */
export function compareBatchesFefo(
  a: Pick<ProductBatch, 'expiryDate' | 'createdAt'>,
  b: Pick<ProductBatch, 'expiryDate' | 'createdAt'>,
  asOfDate: string,
): number {
  return (
    Number(isExpired(a.expiryDate, asOfDate)) - Number(isExpired(b.expiryDate, asOfDate)) ||
    compareCodeUnits(a.expiryDate || NO_EXPIRY, b.expiryDate || NO_EXPIRY) ||
    compareCodeUnits(a.createdAt, b.createdAt)
  );
}

/**
 * Takes a quantity out of the lots and says how much came from which. It never touches reserved stock: asked
 * for more than is free, it fails and changes nothing.
 */
export function allocateStockDecreaseFefo(decrease: StockDecrease): {
  batches: ProductBatch[];
  allocations: FefoAllocation[];
} {
  const requested = roundQuantity(positiveOrZero(decrease.quantityToDecrease));
  const batches = decrease.batches.map((batch) => ({ ...batch }));
  const allocations: FefoAllocation[] = [];
  if (requested <= STOCK_QUANTITY_EPSILON) return { batches, allocations };

  const candidates = orderCandidates(batches, decrease);
  const free = sumQuantities(candidates.map(getBatchAllocatableQuantity));
  if (roundQuantity(requested - free) > STOCK_QUANTITY_EPSILON) refuse(NOT_ENOUGH_STOCK);

  let missing = requested;
  for (const batch of candidates) {
    const quantity = Math.min(getBatchAllocatableQuantity(batch), missing);
    if (quantity <= STOCK_QUANTITY_EPSILON) continue;
    const previousQuantity = batch.quantity;
    batch.quantity = roundQuantity(previousQuantity - quantity);
    batch.updatedAt = decrease.occurredAt;
    missing = roundQuantity(missing - quantity);
    allocations.push(allocationOf(batch, previousQuantity));
  }
  if (missing > STOCK_QUANTITY_EPSILON) refuse(NOT_ENOUGH_STOCK);
  return { batches, allocations };
}

/** A lot's share, told by the lot as it is now and what it held before. */
export function allocationOf(batch: ProductBatch, previousQuantity: number): FefoAllocation {
  return {
    batchNumber: batch.batchNumber,
    locationId: resolveBatchLocationId(batch),
    quantity: roundQuantity(Math.abs(batch.quantity - previousQuantity)),
    previousQuantity: roundQuantity(previousQuantity),
    nextQuantity: batch.quantity,
    reservedQuantity: batch.reservedQuantity,
    source: batch.source,
    sourceReferenceId: batch.sourceReferenceId,
  };
}

function orderCandidates(batches: readonly ProductBatch[], decrease: StockDecrease): ProductBatch[] {
  const locationId = decrease.locationId?.trim();
  const requestedNumber = decrease.requestedBatchNumber?.trim();
  // Before the first date nothing has expired, and the oldest lot stands first.
  const today = decrease.expiredFirst ? '' : localDateOf(decrease.occurredAt);
  const inOrder = batches
    .filter((batch) => !locationId || resolveBatchLocationId(batch) === locationId)
    .sort((a, b) => compareBatchesFefo(a, b, today));
  if (!requestedNumber) return inOrder;

  // A lot may lie in two places: each of its entries has the chosen number.
  const chosen = inOrder.filter((batch) => batch.batchNumber === requestedNumber);
  if (chosen.length === 0) refuse(LOT_NOT_FOUND);
  return [...chosen, ...inOrder.filter((batch) => batch.batchNumber !== requestedNumber)];
}

export function isExpired(expiryDate: string, asOfDate: string): boolean {
  return expiryDate !== '' && expiryDate < asOfDate;
}
