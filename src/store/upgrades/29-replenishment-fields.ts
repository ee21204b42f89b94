/*
 * Rewrites the stored products with lead time, coverage, safety stock and order quantities.
 * Missing safety stock is taken from minimumStock, and schemaVersion is raised to at least 6 but
 * never lowered.
 */
import { roundTo } from '@/lib/values.ts';
import { localeNumberOr, numberOr, textOr } from './stored-values.ts';
import type { UpgradeTransaction } from './transaction.ts';

/** Version 29: what the purchase proposals reckon with. */
export async function addReplenishmentFields(transaction: UpgradeTransaction): Promise<void> {
  await transaction.table('products').rewrite((product) => ({
    ...product,
    leadTimeDays: positiveDaysOr(product.leadTimeDays, 7),
    targetCoverageDays: positiveDaysOr(product.targetCoverageDays, 30),
    safetyStockQuantity: quantityOr(product.safetyStockQuantity, quantityOr(product.minimumStock, 0)),
    minimumPurchaseQuantity: quantityOr(product.minimumPurchaseQuantity, 0),
    purchaseMultiple: quantityOr(product.purchaseMultiple, 0),
    autoReplenishmentEnabled: Boolean(product.autoReplenishmentEnabled),
    procurementNotes: textOr(product.procurementNotes),
    schemaVersion: Math.max(localeNumberOr(product.schemaVersion, 0), 6),
  }));
}

/**
 * Zero, negative or missing days give the fallback; 12.7 is cut to 12.
 */
function positiveDaysOr(value: unknown, fallback: number): number {
  const days = numberOr(value, 0);
  return days > 0 ? Math.trunc(days) : fallback;
}

/**
 * Keeps four decimal places and never goes below zero, so a stored -3 becomes 0, not the fallback.
 */
function quantityOr(value: unknown, fallback: number): number {
  return Math.max(0, roundTo(numberOr(value, fallback), 4));
}
