import { oneOfOr } from '@/lib/stored-values.ts';
import type { Stored } from '@/lib/values.ts';
import { nonNegativeIntOr } from './quantity.ts';

export const DEFAULT_ALERT_DAYS_BEFORE_EXPIRY = 30;
export const DEFAULT_CRITICAL_DAYS_BEFORE_EXPIRY = 7;
export const DEFAULT_REMOVAL_DAYS_BEFORE_EXPIRY = 0;

const ABC_CLASSES = ['A', 'B', 'C', 'NAO_CLASSIFICADO'] as const;
const CLINICAL_CRITICALITIES = ['baixa', 'media', 'alta'] as const;

/** What a product demands of its lots and their expiry dates. */
export interface LotPolicy {
  /** A purchase must give a lot number. */
  requiresLot: boolean;
  requiresExpirationDate: boolean;
  alertDaysBeforeExpiry: number;
  criticalDaysBeforeExpiry: number;
  removalDaysBeforeExpiry: number;
  minimumShelfLifeAtReceiptDays: number;
  minimumShelfLifeAtUseDays: number;
  /** The most days of consumption that stock should cover; 0 sets no limit. */
  maxCoverageDays: number;
  abcClass: (typeof ABC_CLASSES)[number];
  clinicalCriticality: (typeof CLINICAL_CRITICALITIES)[number];
}

/**
 * Reads the policy off any product, also one straight from storage. Where the two flags are missing they are
 * false here; reading the whole product derives them from what kind of product it is.
 */
export function resolveLotPolicy(stored: Stored<LotPolicy>): LotPolicy {
  return {
    requiresLot: Boolean(stored.requiresLot),
    requiresExpirationDate: Boolean(stored.requiresExpirationDate),
    alertDaysBeforeExpiry: nonNegativeIntOr(stored.alertDaysBeforeExpiry, DEFAULT_ALERT_DAYS_BEFORE_EXPIRY),
    criticalDaysBeforeExpiry: nonNegativeIntOr(
      stored.criticalDaysBeforeExpiry,
      DEFAULT_CRITICAL_DAYS_BEFORE_EXPIRY,
    ),
    removalDaysBeforeExpiry: nonNegativeIntOr(
      stored.removalDaysBeforeExpiry,
      DEFAULT_REMOVAL_DAYS_BEFORE_EXPIRY,
    ),
    minimumShelfLifeAtReceiptDays: nonNegativeIntOr(stored.minimumShelfLifeAtReceiptDays, 0),
    minimumShelfLifeAtUseDays: nonNegativeIntOr(stored.minimumShelfLifeAtUseDays, 0),
    maxCoverageDays: nonNegativeIntOr(stored.maxCoverageDays, 0),
    abcClass: oneOfOr(ABC_CLASSES, stored.abcClass, 'NAO_CLASSIFICADO'),
    clinicalCriticality: oneOfOr(CLINICAL_CRITICALITIES, stored.clinicalCriticality, 'media'),
  };
}
