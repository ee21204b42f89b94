import { sumMoney } from '@/lib/money.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { roundTo } from '@/lib/values.ts';
import type { ClientCredit, Payment } from './receivables.ts';

const USED_UP_BELOW = 0.005;

/** Credits round plainly, unlike all other money: 1.005 is 1.00 here and 1.01 there. */
export function roundCreditAmount(amount: number): number {
  return roundTo(amount, 2);
}

/** Takes what the credit can give, at most `amount`, for the payment. */
export function consumeClientCredit(
  credit: ClientCredit,
  amount: number,
  { id, chargeId }: Pick<Payment, 'id' | 'chargeId'>,
  now: string,
): ClientCredit {
  const taken = roundCreditAmount(Math.max(0, Math.min(amount, credit.availableAmount)));
  const consumed = { ...withUse(credit, id, taken), updatedAt: now };
  return consumed.availableAmount <= USED_UP_BELOW
    ? { ...consumed, status: 'applied', appliedToChargeId: chargeId, appliedAt: now }
    : { ...consumed, status: 'available' };
}

/** Gives back what the reversed payment had taken; what no credit names, to those changed last. */
export function returnToClientCredits(
  credits: readonly ClientCredit[],
  { id, amount, reversalId }: Pick<Payment, 'id' | 'amount'> & { reversalId: string },
  now: string,
): ClientCredit[] {
  let left = roundCreditAmount(amount);
  const takenFrom = ({ uses = {} }: ClientCredit) => uses[id] ?? 0;
  return credits
    .filter((credit) => takenFrom(credit) > 0 || (credit.status !== 'cancelled' && credit.usedAmount > 0))
    .sort((a, b) => takenFrom(b) - takenFrom(a) || compareCodeUnits(b.updatedAt, a.updatedAt))
    .flatMap((credit) => {
      // A payment that a batch took over has another name there: given back first, it took from this credit as well.
      const returned = Math.min(left, takenFrom(credit) || credit.usedAmount, credit.usedAmount);
      if (returned <= 0) return [];
      left = roundCreditAmount(left - returned);
      const remaining = withUse(credit, reversalId, -returned);
      return {
        ...remaining,
        status: statusOfCredit(remaining),
        appliedToChargeId: null,
        appliedAt: null,
        updatedAt: now,
      };
    });
}

/** For payments that don't exist any more: gives the credits that they had changed. */
export function withoutUses(
  credits: readonly ClientCredit[],
  paymentIds: readonly string[],
  now: string,
): ClientCredit[] {
  return credits.flatMap((credit) => {
    const uses = Object.entries(credit.uses ?? {});
    const gone = uses.filter(([id]) => paymentIds.includes(id));
    if (gone.length === 0) return [];
    const used = roundCreditAmount(credit.usedAmount - sumMoney(gone.map(([, amount]) => amount)));
    const remaining = withAmounts(credit, credit.amount, used);
    const status = statusOfCredit(remaining);
    const appliedTo = { appliedToChargeId: null, appliedAt: null };
    return {
      ...remaining,
      ...appliedTo,
      uses: Object.fromEntries(uses.filter((use) => !gone.includes(use))),
      status,
      updatedAt: now,
    };
  });
}

function withUse(credit: ClientCredit, paymentId: string, amount: number): ClientCredit {
  const uses = { ...credit.uses, [paymentId]: amount };
  return { ...withAmounts(credit, credit.amount, roundCreditAmount(credit.usedAmount + amount)), uses };
}

/**
 * Two people used one credit without knowing of each other, or one took its money back: each use counts, and each once.
 * The credit may then have given more than it had.
 */
export function addUpUses(
  merged: ClientCredit,
  { own, servers }: Record<'own' | 'servers', ClientCredit>,
): ClientCredit {
  if (!merged.uses) return merged;
  // Earlier programs noted no uses, only their sum.
  const { usedAmount, uses } = merged.usedAmount === own.usedAmount ? own : servers;
  const unnamed = usedAmount - sumUses(uses);
  const added = withAmounts(merged, merged.amount, roundCreditAmount(unnamed + sumUses(merged.uses)));
  return { ...added, status: statusOfCredit(added) };
}

function sumUses(uses: ClientCredit['uses'] = {}): number {
  return sumMoney(Object.values(uses));
}

/**
 * Takes back credit that no money stands behind any more, but for what the client has used of it. With that as well, the
 * credit has given more than it had, and what was paid with it last is asked for again.
 */
export function withdrawClientCredits(
  credits: readonly ClientCredit[],
  amount: number,
  now: string,
  { isUsedToo = false } = {},
): ClientCredit[] {
  let left = roundCreditAmount(amount);
  return credits
    .filter((credit) => credit.status !== 'cancelled')
    .sort((a, b) => b.availableAmount - a.availableAmount)
    .flatMap((credit) => {
      const kept = isUsedToo ? 0 : credit.usedAmount;
      const taken = Math.min(left, roundCreditAmount(credit.amount - kept));
      if (taken <= 0) return [];
      left = roundCreditAmount(left - taken);
      return changeCreditBy(credit, -taken, now);
    });
}

export function changeCreditBy(credit: ClientCredit, difference: number, now: string): ClientCredit {
  const changed = withAmounts(credit, roundCreditAmount(credit.amount + difference), credit.usedAmount);
  return { ...changed, status: statusOfCredit(changed), updatedAt: now };
}

function withAmounts(credit: ClientCredit, amount: number, usedAmount: number): ClientCredit {
  return {
    ...credit,
    amount,
    usedAmount,
    availableAmount: Math.max(0, roundCreditAmount(amount - usedAmount)),
  };
}

function statusOfCredit({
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
  return sumPositive(listFromCharge(credits, chargeId).map(({ amount }) => amount));
}

export function sumUnusedFromCharge(credits: readonly ClientCredit[], chargeId: string): number {
  return sumPositive(listFromCharge(credits, chargeId).map(({ amount, usedAmount }) => amount - usedAmount));
}

function listFromCharge(credits: readonly ClientCredit[], chargeId: string): ClientCredit[] {
  return credits.filter((credit) => credit.originChargeId === chargeId && credit.status !== 'cancelled');
}

function sumPositive(amounts: readonly number[]): number {
  return roundCreditAmount(amounts.reduce((sum, amount) => sum + Math.max(0, amount), 0));
}
