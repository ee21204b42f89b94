import { localDateOf } from '@/lib/dates.ts';
import { refuse } from '@/lib/refusal.ts';
import { getBatchAvailableQuantity } from './batch-quantities.ts';
import { ensureLegacyBaselineBatch, normalizeProductBatch } from './batches.ts';
import {
  allocateStockDecreaseFefo,
  allocationOf,
  compareBatchesFefo,
  type FefoAllocation,
  isExpired,
  LOT_NOT_FOUND,
} from './fefo.ts';
import { resolveBatchLocationId } from './locations.ts';
import { coverLotsBelowZero } from './lots-below-zero.ts';
import type { Product } from './product-record.ts';
import { positiveOrZero, roundQuantity, STOCK_QUANTITY_EPSILON, sumQuantities } from './quantity.ts';
import { isCostKnown } from './sale-units.ts';
import type { InventoryMovement, ProductBatch } from './stock-types.ts';

export interface AdjustedStock {
  product: Product;
  allocations: FefoAllocation[];
}

export interface ManualStockDecrease {
  product: Product;
  quantityToDecrease: number;
  requestedBatchNumber?: string | undefined;
  expiredFirst?: boolean | undefined;
  occurredAt: string;
  /** What the goods cost that no lot accounts for. */
  unitCost: number;
}

/** The first lot of a new product. */
export function openStock(
  product: Product,
  quantity: number,
  occurredAt: string,
  unitCost: number,
): AdjustedStock {
  const isBelowZero = quantity < 0;
  const lot = normalizeProductBatch(
    {
      batchNumber: isBelowZero ? `NEGATIVE-${product.id}` : `CAD-${lotSuffix(product.id)}`,
      quantity,
      unitCost,
      source: isBelowZero ? 'adjustment' : 'manual',
      sourceReferenceId: product.id,
    },
    occurredAt,
  );
  return withLots(product, [lot], [allocationOf(lot, 0)]);
}

/** Brings the stock to what somebody counted. `moved` is what earlier counts, and losses, have moved. */
export function applyManualStockAdjustment(
  product: Product,
  targetQuantity: number,
  occurredAt: string,
  unitCost: number,
  requestedBatchNumber = '',
  moved: readonly InventoryMovement[] = [],
): AdjustedStock {
  const counts = listLastMoved(moved);
  const base = ensureLegacyBaselineBatch(product, occurredAt, 'catalog-manual-adjustment');
  const change = roundQuantity(targetQuantity - base.stockQuantity);
  const foundLot = `ADJ-${lotSuffix(product.id)}`;
  if (change > STOCK_QUANTITY_EPSILON) {
    const covered = coverLotsBelowZero({ batches: base.batches, quantity: change, occurredAt });
    const returned = requestedBatchNumber.trim()
      ? { ...covered, allocations: [] }
      : returnCountedAway({ ...covered, quantity: covered.remaining, counts, occurredAt });
    const added = addToLot(returned.batches, {
      batchNumber: requestedBatchNumber.trim() || foundLot,
      change: returned.remaining,
      productId: product.id,
      unitCost,
      occurredAt,
    });
    return withLots(base, added.batches, [
      ...covered.allocations,
      ...returned.allocations,
      ...added.allocations,
    ]);
  }
  if (change >= -STOCK_QUANTITY_EPSILON) return { product: base, allocations: [] };
  // What one count found and the next one doesn't was never there: the others keep their lots and their dates.
  const isFound = base.batches.some((lot) => lot.batchNumber === foundLot && findLastCount(lot, moved));
  return applyStockDecrease({
    product: base,
    quantityToDecrease: -change,
    requestedBatchNumber: requestedBatchNumber.trim() || (isFound ? foundLot : ''),
    occurredAt,
    unitCost,
  });
}

/**
 * Only the last count can have been mistyped. What an earlier one missed is gone for good: back in its lot, it would lend its
 * date to goods of another.
 */
function listLastMoved(moved: readonly InventoryMovement[]): InventoryMovement[] {
  const last = moved
    .map(({ occurredAt }) => occurredAt)
    .sort()
    .at(-1);
  return moved.filter(({ occurredAt }) => occurredAt === last);
}

/** What somebody counted of the lot, or wrote off, if nothing else has changed it since. */
function findLastCount(lot: ProductBatch, counts: readonly InventoryMovement[]) {
  return counts.find(
    (count) =>
      count.batchNumber === lot.batchNumber &&
      count.occurredAt === lot.updatedAt &&
      resolveBatchLocationId(count) === resolveBatchLocationId(lot),
  );
}

interface FoundGoods {
  batches: readonly ProductBatch[];
  quantity: number;
  counts: readonly InventoryMovement[];
  occurredAt: string;
}

/**
 * Goods that a count missed, or that were written off by mistake, are back in their lots: of ten vaccines that somebody
 * had typed as one, nine would otherwise lose their lot and their date.
 */
function returnCountedAway({ batches, quantity, counts, occurredAt }: FoundGoods) {
  const returned = new Map<ProductBatch, ProductBatch>();
  const today = localDateOf(occurredAt);
  let remaining = quantity;
  for (const lot of batches.toSorted((a, b) => compareBatchesFefo(b, a, today))) {
    const count = findLastCount(lot, counts);
    // Thrown away, expired goods are gone: what turns up later is no part of them.
    const isGone = count?.reasonCode === 'expiry' && isExpired(lot.expiryDate, today);
    const back = isGone ? 0 : Math.min(count?.quantity ?? 0, remaining);
    if (back <= STOCK_QUANTITY_EPSILON) continue;
    remaining = roundQuantity(remaining - back);
    returned.set(lot, { ...lot, quantity: roundQuantity(lot.quantity + back), updatedAt: occurredAt });
  }
  return {
    batches: batches.map((lot) => returned.get(lot) ?? lot),
    allocations: [...returned].map(([lot, changed]) => allocationOf(changed, lot.quantity)),
    remaining,
  };
}

/** Takes stock out of the lots, and what they don't hold out of a lot that goes below zero. */
export function applyStockDecrease(decrease: ManualStockDecrease): AdjustedStock {
  const { product, occurredAt, unitCost, requestedBatchNumber = '' } = decrease;
  const requested = roundQuantity(positiveOrZero(decrease.quantityToDecrease));
  const free = sumQuantities(product.batches.map(getBatchAvailableQuantity));
  const batchNumbers = product.batches.map((batch) => batch.batchNumber);
  if (requestedBatchNumber.trim() && !batchNumbers.includes(requestedBatchNumber.trim())) {
    refuse(LOT_NOT_FOUND);
  }
  const fromLots = Math.min(requested, free);
  const taken = allocateStockDecreaseFefo({
    ...decrease,
    batches: product.batches,
    quantityToDecrease: fromLots,
  });
  const below = addToLot(taken.batches, {
    batchNumber: `NEGATIVE-${product.id}`,
    change: roundQuantity(fromLots - requested),
    productId: product.id,
    unitCost,
    occurredAt,
  });
  return withLots(product, below.batches, [...taken.allocations, ...below.allocations]);
}

/** The end of a product's id, as the numbers of lots show it that the system made up. */
function lotSuffix(productId: string): string {
  return productId.slice(-8).toUpperCase();
}

interface LotChange {
  batchNumber: string;
  change: number;
  productId: string;
  unitCost: number;
  occurredAt: string;
}

function addToLot(
  batches: readonly ProductBatch[],
  { batchNumber, change, productId, unitCost, occurredAt }: LotChange,
): { batches: readonly ProductBatch[]; allocations: FefoAllocation[] } {
  if (Math.abs(change) <= STOCK_QUANTITY_EPSILON) return { batches, allocations: [] };
  const ofNumber = batches.filter((batch) => batch.batchNumber === batchNumber);
  // Of an invoice that was reversed and entered again, the first lot lies empty beside the second.
  const lot = ofNumber.find(({ quantity }) => quantity > STOCK_QUANTITY_EPSILON) ?? ofNumber.at(-1);
  const held = lot?.quantity ?? 0;
  // One bottle that turns up must not reprice the hundred that lie beside it.
  const keepsCost = held > STOCK_QUANTITY_EPSILON && lot !== undefined && isCostKnown(lot);
  const changed: ProductBatch = {
    ...(lot ??
      normalizeProductBatch(
        { batchNumber, quantity: change, source: 'adjustment', sourceReferenceId: productId },
        occurredAt,
      )),
    quantity: roundQuantity(held + change),
    unitCost: keepsCost ? lot.unitCost : unitCost,
    updatedAt: occurredAt,
  };
  return {
    batches: lot ? batches.map((batch) => (batch === lot ? changed : batch)) : [...batches, changed],
    allocations: [allocationOf(changed, held)],
  };
}

function withLots(
  product: Product,
  batches: readonly ProductBatch[],
  allocations: FefoAllocation[],
): AdjustedStock {
  const stockQuantity = sumQuantities(batches.map((batch) => batch.quantity));
  return { product: { ...product, batches: [...batches], stockQuantity }, allocations };
}
