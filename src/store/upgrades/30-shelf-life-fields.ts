/*
 * Rewrites the stored products with rules for lots, expiry and classification. Valid values stay;
 * the rest get defaults, some of them derived from fields that earlier steps filled. The
 * schemaVersion is raised to at least 7 and never lowered.
 */
import { isOneOf } from '@/lib/values.ts';
import { listOr, localeNumberOr, numberOr } from './stored-values.ts';
import type { UpgradeTransaction } from './transaction.ts';

/** Version 30: lot and shelf-life rules, purchase classes and files of a product. */
export async function addShelfLifeFields(transaction: UpgradeTransaction): Promise<void> {
  await transaction.table('products').rewrite((product) => {
    // Controlled products and those with a validity in months need lots and expiry dates, unless
    // the product already says otherwise.
    const needsLots = Boolean(product.controlado) || localeNumberOr(product.validityMonths, 0) > 0;
    return {
      ...product,
      requiresLot: booleanOr(product.requiresLot, needsLots),
      requiresExpirationDate: booleanOr(product.requiresExpirationDate, needsLots),
      alertDaysBeforeExpiry: daysOr(product.alertDaysBeforeExpiry, 30),
      criticalDaysBeforeExpiry: daysOr(product.criticalDaysBeforeExpiry, 7),
      removalDaysBeforeExpiry: daysOr(product.removalDaysBeforeExpiry, 0),
      minimumShelfLifeAtReceiptDays: daysOr(product.minimumShelfLifeAtReceiptDays, 0),
      minimumShelfLifeAtUseDays: daysOr(product.minimumShelfLifeAtUseDays, 0),
      maxCoverageDays: daysOr(product.maxCoverageDays, 0),
      abcClass: isOneOf(['A', 'B', 'C'], product.abcClass) ? product.abcClass : 'NAO_CLASSIFICADO',
      clinicalCriticality: isOneOf(['baixa', 'alta'], product.clinicalCriticality)
        ? product.clinicalCriticality
        : 'media',
      assets: listOr(product.assets),
      schemaVersion: Math.max(localeNumberOr(product.schemaVersion, 0), 7),
    };
  });
}

/**
 * A stored false is an answer and must win over the fallback, which a plain || would not allow.
 */
function booleanOr(value: unknown, fallback: boolean): boolean {
  return typeof value === 'boolean' ? value : fallback;
}

/**
 * The -1 marks a missing number, so that 0 remains a valid setting: 0 stays 0, while -5 or nothing
 * gives the fallback.
 */
function daysOr(value: unknown, fallback: number): number {
  const days = numberOr(value, -1);
  return days >= 0 ? Math.trunc(days) : fallback;
}
