import { isFiniteNumber } from '@/lib/values.ts';

/** Not `roundMoney`: figures that were handed to accountants round 10.075 down, and must not change. */
export function roundCents(amount: unknown): number {
  if (!isFiniteNumber(amount)) return 0;
  // Adding 0 turns -0 into 0: the screen would write "-R$ 0,00".
  return Math.round((amount + Number.EPSILON) * 100) / 100 + 0;
}

export function sumAmounts(amounts: readonly number[]): number {
  return roundCents(amounts.reduce((total, amount) => total + amount, 0));
}

export function percentOf(part: number, whole: number): number {
  return whole > 0 ? roundCents((part / whole) * 100) : 0;
}
