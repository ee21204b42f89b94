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
