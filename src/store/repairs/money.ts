import type { Charge } from '@/finance/model/charge.ts';
import type { Stored } from '@/lib/values.ts';
import { localeNumberOr } from '../upgrades/stored-values.ts';

/** Plain rounding, unlike `toCents`: 1.005 is 100 here. An amount typed with a comma counts. */
export function toCentsLoose(amount: unknown): number {
  return Math.round(localeNumberOr(amount, 0) * 100);
}

export function fromCentsRounded(cents: number): number {
  return Math.round(cents) / 100;
}

/** Nothing owed and nothing paid is "pending" here and "paid" for `deriveChargeStatus`. */
export function chargeStatusFromAmounts(total: number, paid: number): 'paid' | 'partial' | 'pending' {
  return settledPart(total, paid) ?? 'pending';
}

export function installmentStatusFromAmounts(total: number, paid: number): 'paid' | 'partial' | 'open' {
  return settledPart(total, paid) ?? 'open';
}

/** Compares the stored figures as they are, not their cents. */
export function chargeStatusFromRecord(charge: Stored<Charge>): 'paid' | 'partial' | 'pending' {
  return chargeStatusFromAmounts(localeNumberOr(charge.totalAmount, 0), localeNumberOr(charge.paidAmount, 0));
}

function settledPart(total: number, paid: number): 'paid' | 'partial' | null {
  if (total > 0 && paid >= total) return 'paid';
  return paid > 0 ? 'partial' : null;
}
