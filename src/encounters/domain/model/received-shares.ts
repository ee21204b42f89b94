import { fromCents, sumCents, toCents } from '@/lib/money.ts';

/**
 * Spreads an amount of a batch over its visits in proportion to their totals: each visit's share by its id. The last
 * one takes the cents that are left over, so that the shares always add up.
 */
export function distributeReceivedAcrossEncounters(
  encounters: readonly { id: string; total: number }[],
  amount: number,
): Map<string, number> {
  const amountCents = Math.max(0, toCents(amount));
  const weights = encounters.map(({ total }) => Math.max(0, total));
  const sum = sumCents(weights);
  let leftCents = sum > 0 ? amountCents : 0;
  return new Map(
    encounters.map(({ id }, index) => {
      const isLast = index === encounters.length - 1;
      const shareCents = Math.floor((amountCents * toCents(weights[index])) / sum) || 0;
      const cents = isLast ? leftCents : Math.min(leftCents, shareCents);
      leftCents -= cents;
      return [id, fromCents(cents)];
    }),
  );
}
