import { isFiniteNumber } from '@/lib/values.ts';
import type { Product } from './product-record.ts';
import { roundQuantity } from './quantity.ts';
import type { InventoryMovement } from './stock-types.ts';

type Consumption = Pick<
  InventoryMovement,
  'movementType' | 'sourceType' | 'quantity' | 'idempotencyKey' | 'deletedAt'
>;

/** What a movement says of how much the clinic uses: what was used counts up, what came back counts down. */
export function movementConsumption(movement: Consumption): number {
  const { movementType, sourceType, quantity, idempotencyKey, deletedAt } = movement;
  // A corrected history is dated today, and would pass for years of use in one day.
  if (deletedAt || idempotencyKey.startsWith('correction-')) return 0;
  if (movementType === 'OUT') return sourceType === 'transfer' ? 0 : Math.abs(quantity);
  if (movementType !== 'REVERSAL') return 0;
  // A purchase that was taken back was never used.
  return sourceType === 'xml_import' || sourceType === 'purchase_manual' ? 0 : -Math.abs(quantity);
}

export function positiveOr(value: unknown, fallback = 0): number {
  return isFiniteNumber(value) && value > 0 ? value : fallback;
}

/** What can be ordered for a needed quantity: at least the minimum, in whole packages. Nobody sells 6.7194 bandages. */
export function applyPurchaseQuantityRules(
  quantity: number,
  product: Pick<Product, 'minimumPurchaseQuantity' | 'purchaseMultiple'>,
): number {
  const least = Math.max(quantity, positiveOr(product.minimumPurchaseQuantity));
  const multiple = positiveOr(product.purchaseMultiple, 1);
  // 0.3 / 0.1 is a little more than 3: without the rounding, a fourth package would be ordered.
  return roundQuantity(Math.ceil(roundQuantity(least / multiple)) * multiple);
}

export function computeExpectedStockoutAt(
  asOf: string,
  usableStock: number,
  averageDailyDemand: number,
): string | null {
  if (averageDailyDemand <= 0 || usableStock <= 0) return null;
  return addDaysToIso(asOf, usableStock / averageDailyDemand);
}

/** Whole calendar days later, at the same time of day; empty for what is no time. */
export function addDaysToIso(time: string, days: number): string {
  const date = new Date(time);
  date.setDate(date.getDate() + Math.max(0, Math.trunc(days)));
  return Number.isNaN(date.getTime()) ? '' : date.toISOString();
}

export function parseTimeOrZero(time: string): number {
  return Date.parse(time) || 0;
}
