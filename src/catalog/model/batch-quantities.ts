/*
 * Answers how much of a product is there, reserved and free, for the whole product or for one lot,
 * and whether a status holds a lot back. Lots come first: the product's own total counts only when
 * it has none. Physical stock may be negative, available stock never is.
 */
import type { Product } from './product-record.ts';
import { roundQuantity, sumQuantities } from './quantity.ts';
import type { ProductBatch } from './stock-types.ts';

type Stocked = Pick<Product, 'batches' | 'stockQuantity'>;

/** Statuses that take a lot out of use until somebody changes them, whatever its expiry date says. */
const BLOCKING_STATUSES = ['blocked', 'discarded', 'returned'] as const;
export type BlockingStatus = (typeof BLOCKING_STATUSES)[number];

export function getPhysicalStock(product: Stocked): number {
  if (product.batches.length === 0) return roundQuantity(product.stockQuantity);
  return sumQuantities(product.batches.map((batch) => batch.quantity));
}

export function getReservedStock(product: Pick<Product, 'batches'>): number {
  return sumQuantities(product.batches.map((batch) => batch.reservedQuantity));
}

export function getAvailableStock(product: Stocked): number {
  // Netted over the whole product: lots of 10 and -6 leave 4, while the lots asked singly would
  // offer 10 and 0.
  return roundQuantity(Math.max(0, getPhysicalStock(product) - getReservedStock(product)));
}

export function getBatchAvailableQuantity(
  batch: Pick<ProductBatch, 'quantity' | 'reservedQuantity'>,
): number {
  return roundQuantity(Math.max(0, batch.quantity - batch.reservedQuantity));
}

/** The lots that somebody can choose, each once: a part of one may lie in the truck. */
export function sumLotsByNumber(batches: readonly ProductBatch[]): ProductBatch[] {
  const lots = new Map<string, ProductBatch>();
  for (const batch of batches) {
    const known = lots.get(batch.batchNumber);
    const quantity = roundQuantity(batch.quantity + (known?.quantity ?? 0));
    // The first lot of a number lends its other fields, its reservation included, and only the
    // quantity is summed: 10 and 4 of lot B become one B with 14. Lots without a number can't be
    // chosen and are dropped.
    if (batch.batchNumber) lots.set(batch.batchNumber, { ...(known ?? batch), quantity });
  }
  return [...lots.values()];
}

export const getBatchAllocatableQuantity = getBatchAvailableQuantity;

export function getBatchBlockingStatus(batch: Pick<ProductBatch, 'status'>): BlockingStatus | null {
  return BLOCKING_STATUSES.find((status) => status === batch.status) ?? null;
}

export function isBatchBlocked(batch: Pick<ProductBatch, 'status'>): boolean {
  return getBatchBlockingStatus(batch) !== null;
}
