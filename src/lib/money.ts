const HALF_CENT_NUDGE = 8 * Number.EPSILON;

/** Integer cents of an amount in reais. 1.005 is stored just below 1.005: the nudge lets it round to 101. */
export function toCents(amount: unknown): number {
  if (typeof amount !== 'number' || !Number.isFinite(amount)) return 0;
  const product = amount * 100;
  return Math.round(product + product * HALF_CENT_NUDGE) || 0;
}

export function fromCents(cents: unknown): number {
  return typeof cents === 'number' && Number.isFinite(cents) ? cents / 100 : 0;
}

export function roundMoney(amount: unknown): number {
  return fromCents(toCents(amount));
}

/** Sum of the amounts in cents, so that 0.1 + 0.2 + 0.3 is exactly 60. */
export function sumCents(amounts: readonly unknown[]): number {
  return amounts.reduce<number>((total, amount) => total + toCents(amount), 0);
}

export function sumMoney(amounts: readonly unknown[]): number {
  return fromCents(sumCents(amounts));
}
