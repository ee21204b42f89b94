import { isFiniteNumber } from '@/lib/values.ts';

/** Shares of a whole that add up to exactly 100 as they are shown: what rounding leaves goes to the largest remainders. */
export function roundPercentagesLargestRemainder(values: readonly number[], decimals = 1): number[] {
  const amounts = values.map((value) => (isFiniteNumber(value) ? Math.max(0, value) : 0));
  const sum = amounts.reduce((total, amount) => total + amount, 0);
  if (sum <= 0) return amounts.map(() => 0);
  const scale = 10 ** decimals;
  const shares = amounts.map((amount, index) => {
    const share = (amount / sum) * 100 * scale;
    const units = Math.floor(share);
    return { index, amount, units, remainder: share - units };
  });
  const missing = Math.round(100 * scale) - shares.reduce((total, { units }) => total + units, 0);
  const favoured = shares
    .toSorted((a, b) => b.remainder - a.remainder || b.amount - a.amount || a.index - b.index)
    .slice(0, Math.max(0, missing));
  return shares.map((share) => (share.units + Number(favoured.includes(share))) / scale);
}
