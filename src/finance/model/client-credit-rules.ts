import { compareCodeUnits } from '@/lib/sorting.ts';
import { roundTo } from '@/lib/values.ts';
import type { ClientCredit } from './receivables.ts';

const USED_UP_BELOW = 0.005;

/** Credits round plainly, unlike all other money: 1.005 is 1.00 here and 1.01 there. */
export function roundCreditAmount(amount: number): number {
  return roundTo(amount, 2);
}

/** Takes what the credit can give, at most `amount`. */
export function consumeClientCredit(
  credit: ClientCredit,
  amount: number,
  chargeId: string,
  now: string,
): ClientCredit {
  const taken = roundCreditAmount(Math.max(0, Math.min(amount, credit.availableAmount)));
  const usedAmount = roundCreditAmount(credit.usedAmount + taken);
  const availableAmount = Math.max(0, roundCreditAmount(credit.amount - usedAmount));
  const consumed = { ...credit, usedAmount, availableAmount, updatedAt: now };
  return availableAmount <= USED_UP_BELOW
    ? { ...consumed, status: 'applied', appliedToChargeId: chargeId, appliedAt: now }
    : { ...consumed, status: 'available' };
}

/** Gives back what a reversed payment had taken, to the credits changed last, each at most what it gave. */
export function returnToClientCredits(
  credits: readonly ClientCredit[],
  amount: number,
  now: string,
): ClientCredit[] {
  let left = roundCreditAmount(amount);
  return credits
    .filter((credit) => credit.status !== 'cancelled' && credit.usedAmount > 0)
    .sort((a, b) => compareCodeUnits(b.updatedAt, a.updatedAt))
    .flatMap((credit) => {
      const returned = Math.min(left, credit.usedAmount);
      if (returned <= 0) return [];
      left = roundCreditAmount(left - returned);
      const usedAmount = roundCreditAmount(credit.usedAmount - returned);
      return {
        ...withAmounts(credit, credit.amount, usedAmount),
        status: 'available' as const,
        appliedToChargeId: null,
        appliedAt: null,
        updatedAt: now,
      };
    });
}

/**
 * Takes back credit whose money was given back. Null when the client has already used it: then nothing is left to
 * take.
 */
export function withdrawClientCredits(
  credits: readonly ClientCredit[],
  amount: number,
  now: string,
): ClientCredit[] | null {
  let left = roundCreditAmount(amount);
  const lowered = credits
    .filter((credit) => credit.status !== 'cancelled')
    .flatMap((credit) => {
      const taken = Math.min(left, roundCreditAmount(credit.amount - credit.usedAmount));
      if (taken <= 0) return [];
      left = roundCreditAmount(left - taken);
      const remaining = withAmounts(credit, roundCreditAmount(credit.amount - taken), credit.usedAmount);
      return { ...remaining, status: statusOfCredit(remaining), updatedAt: now };
    });
  return left > 0 ? null : lowered;
}

function withAmounts(credit: ClientCredit, amount: number, usedAmount: number): ClientCredit {
  return {
    ...credit,
    amount,
    usedAmount,
    availableAmount: Math.max(0, roundCreditAmount(amount - usedAmount)),
  };
}

export function statusOfCredit({
  amount,
  availableAmount,
}: Pick<ClientCredit, 'amount' | 'availableAmount'>): ClientCredit['status'] {
  if (amount <= 0) return 'cancelled';
  return availableAmount <= USED_UP_BELOW ? 'applied' : 'available';
}

export function sumAvailableClientCredit(credits: readonly ClientCredit[]): number {
  const available = credits.filter((credit) => credit.status === 'available');
  return sumPositive(available.map((credit) => credit.availableAmount));
}

export function sumCreditsFromCharge(credits: readonly ClientCredit[], chargeId: string): number {
  const granted = credits.filter(
    (credit) => credit.originChargeId === chargeId && credit.status !== 'cancelled',
  );
  return sumPositive(granted.map((credit) => credit.amount));
}

function sumPositive(amounts: readonly number[]): number {
  return roundCreditAmount(amounts.reduce((sum, amount) => sum + Math.max(0, amount), 0));
}
