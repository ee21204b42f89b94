import {
  getAvailableStock,
  getBatchAvailableQuantity,
  getPhysicalStock,
} from '@/catalog/model/batch-quantities.ts';
import { normalizeProductBatch } from '@/catalog/model/batches.ts';
import { compareBatchesFefo } from '@/catalog/model/fefo.ts';
import { resolveBatchLocationId } from '@/catalog/model/locations.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { roundQuantity, sumQuantities } from '@/catalog/model/quantity.ts';
import { costOfLot, getProductUnitCost } from '@/catalog/model/sale-units.ts';
import type { GoodsCost, ProductBatch } from '@/catalog/model/stock-types.ts';
import { localDateOf } from '@/lib/dates.ts';
import { presentFields } from '@/lib/stored-values.ts';
import { roundTo } from '@/lib/values.ts';
import type { ItemBatchAllocation } from './item.ts';

export const NEGATIVE_STOCK_LOT_PREFIX = 'NEGATIVE';

export interface StockReservation {
  product: Product;
  /** They add up to the quantity asked for, whatever the lots held. */
  allocations: ItemBatchAllocation[];
  availableQuantity: number;
  deficit: number;
}

/**
 * Holds a quantity on the lots that expire first. What they lack is held all the same, on the first of them: a
 * treated animal was treated, whatever the records say about the shelf.
 */
export function reserveStockFefo(
  product: Product,
  requested: number,
  now: string,
  locationId?: string,
): StockReservation {
  const today = localDateOf(now);
  const candidates = product.batches
    .filter((lot) => !locationId || resolveBatchLocationId(lot) === locationId)
    .sort((a, b) => compareBatchesFefo(a, b, today));
  const availableQuantity = locationId
    ? sumQuantities(candidates.map(getBatchAvailableQuantity))
    : getAvailableStock(product);
  let missing = Math.min(requested, availableQuantity);
  let allocations: ItemBatchAllocation[] = [];
  for (const lot of candidates) {
    const quantity = Math.min(getBatchAvailableQuantity(lot), missing);
    if (quantity <= 0) continue;
    allocations = mergeAllocations(allocations, [allocationOn(lot, quantity)]);
    missing = roundQuantity(missing - quantity);
  }
  const deficit = roundQuantity(requested - sumQuantities(allocations.map(({ quantity }) => quantity)));
  const placeholder = {
    batchNumber: `${NEGATIVE_STOCK_LOT_PREFIX}-${product.id}`,
    ...presentFields({ locationId }),
  };
  const [first = allocationOn(candidates[0] ?? placeholder, 0)] = allocations;
  const reserved =
    deficit > 0 ? mergeAllocations(allocations, [{ ...first, quantity: deficit }]) : allocations;
  return {
    product: changeLots(
      product,
      reserved,
      now,
      (lot, quantity) => ({ reservedQuantity: lot.reservedQuantity + quantity }),
      { roomIn: getBatchAvailableQuantity },
    ),
    allocations: reserved,
    availableQuantity,
    deficit,
  };
}

export function releaseReservedStock(
  product: Product,
  allocations: readonly ItemBatchAllocation[],
  now: string,
): Product {
  return changeLots(
    product,
    allocations,
    now,
    (lot, quantity) => ({ reservedQuantity: lot.reservedQuantity - quantity }),
    { roomIn: ({ reservedQuantity }) => reservedQuantity },
  );
}

/** Takes reserved stock out of its lots, below zero if need be. */
export function consumeStock(
  product: Product,
  allocations: readonly ItemBatchAllocation[],
  now: string,
): Product {
  return changeLots(
    product,
    allocations,
    now,
    (lot, quantity) => ({
      reservedQuantity: lot.reservedQuantity - quantity,
      quantity: lot.quantity - quantity,
    }),
    TAKEN,
  );
}

export function reverseConsumedStock(
  product: Product,
  allocations: readonly ItemBatchAllocation[],
  now: string,
): Product {
  return changeLots(
    product,
    allocations,
    now,
    (lot, quantity) => ({ quantity: lot.quantity + quantity }),
    RETURNED,
  );
}

/** Gives back a quantity from the lot that was taken from last. */
export function returnAllocationsLifo(
  allocations: readonly ItemBatchAllocation[],
  quantity: number,
): { remaining: ItemBatchAllocation[]; restored: ItemBatchAllocation[] } {
  let left = quantity;
  const remaining: ItemBatchAllocation[] = [];
  const restored: ItemBatchAllocation[] = [];
  for (const allocation of allocations.toReversed()) {
    const returned = Math.min(allocation.quantity, left);
    const kept = roundQuantity(allocation.quantity - returned);
    left = roundQuantity(left - returned);
    if (returned > 0) restored.push({ ...allocation, quantity: returned });
    if (kept > 0) remaining.unshift({ ...allocation, quantity: kept });
  }
  return { remaining, restored };
}

/** By lot and place: the same lot may lie in the clinic and in the vet's car. */
export function mergeAllocations(
  held: readonly ItemBatchAllocation[],
  added: readonly ItemBatchAllocation[],
): ItemBatchAllocation[] {
  const merged = held.map((allocation) => ({ ...allocation }));
  for (const allocation of added) {
    const same = merged.find(
      ({ batchNumber, locationId }) =>
        batchNumber === allocation.batchNumber && locationId === allocation.locationId,
    );
    if (same) same.quantity = roundQuantity(same.quantity + allocation.quantity);
    else merged.push({ ...allocation });
  }
  return merged;
}

export function findAllocationLot(
  batches: readonly ProductBatch[],
  { batchNumber, locationId }: ItemBatchAllocation,
): ProductBatch | undefined {
  const there = batches.filter((lot) => !locationId || resolveBatchLocationId(lot) === locationId);
  const named = there.filter((lot) => lot.batchNumber === batchNumber);
  const isRenamed = ({ formerNumbers }: ProductBatch) => formerNumbers?.includes(batchNumber);
  return named.find(({ quantity }) => quantity !== 0) ?? there.find(isRenamed) ?? named[0];
}

/** How goods of one number are shared among the entries that several invoices made of it. */
interface Sharing {
  roomIn: (lot: ProductBatch) => number;
  isLastFirst?: boolean;
}

const TAKEN: Sharing = { roomIn: ({ quantity }) => quantity };
/** Put to a single entry, what a mistyped line gives back would all cost what that one does, and bear its date. */
const RETURNED: Sharing = {
  roomIn: ({ quantity, quantityInitial = 0 }) => quantityInitial - quantity,
  isLastFirst: true,
};

/**
 * Two invoices typed from paper may have brought one lot, each as an entry of its own: the goods are taken from those that
 * hold them, and given back to those that lack them. What none has room for is of the lot that is found first.
 */
function shareOut(
  product: Product,
  allocation: ItemBatchAllocation,
  now: string,
  { roomIn, isLastFirst = false }: Sharing,
): Map<ProductBatch, number> {
  const { batchNumber } = allocation;
  const home = findAllocationLot(product.batches, allocation) ?? createMissingLot(product, allocation, now);
  const entries = product.batches.filter(
    (lot) =>
      lot.batchNumber === batchNumber &&
      home.batchNumber === batchNumber &&
      resolveBatchLocationId(lot) === resolveBatchLocationId(home),
  );
  const shares = new Map<ProductBatch, number>();
  let left = allocation.quantity;
  for (const lot of isLastFirst ? entries.toReversed() : entries) {
    const part = Math.min(left, Math.max(0, roomIn(lot)));
    if (part > 0) shares.set(lot, part);
    left = roundQuantity(left - part);
  }
  if (left > 0) shares.set(home, roundQuantity((shares.get(home) ?? 0) + left));
  return shares;
}

/** What one piece of it costs. */
export function costOfAllocation(
  product: Product,
  allocation: ItemBatchAllocation,
  now: string,
  isReturned: boolean,
): GoodsCost {
  const shares = [...shareOut(product, allocation, now, isReturned ? RETURNED : TAKEN)];
  const [first] = shares;
  if (!first || shares.length === 1) return costOfLot(product, first?.[0]);
  const amount = shares.reduce(
    (sum, [lot, quantity]) => sum + costOfLot(product, lot).unitCost * quantity,
    0,
  );
  return { unitCost: roundTo(amount / allocation.quantity, 4) };
}

function allocationOn(
  lot: Pick<ProductBatch, 'batchNumber' | 'locationId'>,
  quantity: number,
): ItemBatchAllocation {
  return { batchNumber: lot.batchNumber, quantity, locationId: resolveBatchLocationId(lot) };
}

/** A lot that is no longer among the product's comes back, so that nothing taken from it is lost. */
function changeLots(
  product: Product,
  allocations: readonly ItemBatchAllocation[],
  now: string,
  change: (lot: ProductBatch, quantity: number) => Partial<ProductBatch>,
  sharing: Sharing,
): Product {
  const batches = [...product.batches];
  for (const allocation of allocations) {
    for (const [lot, share] of shareOut({ ...product, batches }, allocation, now, sharing)) {
      const { quantity, reservedQuantity } = { ...lot, ...change(lot, share) };
      const changed = {
        ...lot,
        quantity: roundQuantity(quantity),
        reservedQuantity: roundQuantity(Math.max(0, reservedQuantity)),
        updatedAt: now,
      };
      const place = batches.indexOf(lot);
      batches.splice(place < 0 ? batches.length : place, 1, changed);
    }
  }
  return {
    ...product,
    batches,
    stockQuantity: getPhysicalStock({ batches, stockQuantity: 0 }),
    syncStatus: product.syncStatus === 'pending_create' ? 'pending_create' : 'pending_update',
  };
}

function createMissingLot(product: Product, allocation: ItemBatchAllocation, now: string): ProductBatch {
  const isPlaceholder = allocation.batchNumber.startsWith(`${NEGATIVE_STOCK_LOT_PREFIX}-`);
  const lot = {
    ...allocation,
    quantity: 0,
    unitCost: getProductUnitCost(product),
    source: isPlaceholder ? 'adjustment' : 'legacy',
    sourceReferenceId: product.id,
  } satisfies Partial<ProductBatch>;
  return normalizeProductBatch(lot, now);
}
