import { fromCents, toCents } from '@/lib/money.ts';
import { isNonBlankText, roundTo } from '@/lib/values.ts';
import type { OwnerShare } from './animal.ts';

/** How far the percentages of an animal's owners may miss 100 in sum. */
export const OWNER_SPLIT_PERCENT_TOLERANCE = 0.01;

export type OwnerSplitValidation = { valid: true } | { valid: false; error: string };

export function validateOwnerSplit(shares: readonly OwnerShare[]): OwnerSplitValidation {
  const error = shares.length === 0 ? 'Informe ao menos um proprietário.' : findSplitError(shares);
  return error === null ? { valid: true } : { valid: false, error };
}

function findSplitError(shares: readonly OwnerShare[]): string | null {
  const seen = new Set<string>();
  for (const { clientId, percent } of shares) {
    if (!isNonBlankText(clientId)) return 'Proprietário sem identificação.';
    if (seen.has(clientId)) return 'Proprietário repetido na divisão.';
    // Also refuses what is no number.
    if (!(percent > 0)) return 'Cada proprietário deve ter percentual maior que zero.';
    seen.add(clientId);
  }
  const total = sumOwnerPercents(shares);
  return isWholeSplit(total) ? null : `A soma dos percentuais deve ser 100% (atual: ${roundTo(total, 2)}%).`;
}

export function sumOwnerPercents(shares: readonly Pick<OwnerShare, 'percent'>[]): number {
  return shares.reduce((sum, { percent }) => sum + percent, 0);
}

/**
 * Compares the plain floating-point sum: three times 33.33 misses 100 by a hair more than the tolerance, and
 * the user has to say who pays the odd cent.
 */
export function isWholeSplit(total: number): boolean {
  return Math.abs(total - 100) <= OWNER_SPLIT_PERCENT_TOLERANCE;
}

export interface OwnerAmountShare extends OwnerShare {
  amount: number;
}

/** Whatever the percentages add up to, all of the amount is divided. Odd cents go to the largest share. */
export function splitAmountByOwners(amount: number, shares: readonly OwnerShare[]): OwnerAmountShare[] {
  const total = toCents(amount);
  const base = sumOwnerPercents(shares) || 1;
  const cents = shares.map(({ percent }) => Math.floor((total * percent) / base));
  const largest = cents.indexOf(Math.max(...cents));
  const odd = total - cents.reduce((sum, share) => sum + share, 0);
  return shares.map((share, index) => ({
    ...share,
    amount: fromCents((cents[index] ?? 0) + (index === largest ? odd : 0)),
  }));
}
