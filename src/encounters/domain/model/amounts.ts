import type { DiscountType } from '@/finance/model/charge.ts';
import { roundTo } from '@/lib/values.ts';

/** Text is no amount here: which separator it was typed with is no longer known. */
export function numberOrZero(value: unknown): number {
  return typeof value === 'number' ? value : 0;
}

/** Plain rounding, not the money rule of charges: 1.005 is 1.00, as in the totals that are already stored. */
export function roundToTwoDecimals(value: number): number {
  return roundTo(value, 2);
}

/**
 * Four decimals of a quantity times two of a price. What adding leaves behind them hangs on the order of the lines:
 * 2,35 kg of food came to half a cent less on the screen than in the store, and the visit could never be closed.
 */
export function sumLineTotals(totals: readonly number[]): number {
  return roundTo(
    totals.reduce((sum, total) => sum + total, 0),
    6,
  );
}

export interface EncounterTotals {
  discountApplied: number;
  kmCharge: number;
  total: number;
}

/** A discount may exceed the subtotal; it never takes anything off the kilometres. */
export function computeEncounterTotals(
  subtotal: number,
  discount: number,
  discountType: DiscountType,
  kmRidden: number,
  kmRate: number,
): EncounterTotals {
  const discountApplied = roundToTwoDecimals(
    Math.max(0, discountType === 'percent' ? (subtotal * discount) / 100 : discount),
  );
  // From the subtotal as it is shown: half a cent beside it, and the bill wouldn't add up.
  const goods = roundToTwoDecimals(Math.max(0, roundToTwoDecimals(subtotal) - discountApplied));
  const kmCharge = roundToTwoDecimals(Math.max(0, kmRidden) * Math.max(0, kmRate));
  return { discountApplied, kmCharge, total: roundToTwoDecimals(goods + kmCharge) };
}
