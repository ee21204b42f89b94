import { isFiniteNumber } from '@/lib/values.ts';

/** Shares an amount by weights, both in reais, to the last cent: the last share takes what is left over. */
export function spreadCents(amount: number, weights: readonly number[]): number[] {
  const total = centsOf(amount);
  // In whole cents: 1.10 over 0.30 and 0.80 would else be 0.29 and 0.81.
  const parts = weights.map((weight) => Math.max(0, centsOf(weight)));
  const whole = parts.reduce((sum, part) => sum + part, 0);
  if (total === 0 || whole === 0) return weights.map(() => 0);
  let left = total;
  return parts.map((part, index) => {
    const share = index === parts.length - 1 ? left : Math.trunc((total * part) / whole);
    left -= share;
    return share / 100;
  });
}

function centsOf(amount: number): number {
  return isFiniteNumber(amount) ? Math.round(amount * 100) : 0;
}
