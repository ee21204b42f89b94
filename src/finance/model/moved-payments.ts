import { compareCodeUnits } from '@/lib/sorting.ts';
import type { Payment } from './receivables.ts';

/*
 * A bill that takes the place of others has copies of their payments. Each copy names the payment that was entered: by its
 * day, method and amount alone, what a client paid for two visits on one day would count as the same money.
 */

/** The payment by which money is known, on whichever bill it counts by now. */
export function enteredIdOf({ id, enteredAs }: Pick<Payment, 'id' | 'enteredAs'>): string {
  return enteredAs ?? id;
}

/** The id of a copy: the same on every device, or what two of them move to one bill would count twice there. */
export function nameCopy(payment: Pick<Payment, 'id' | 'enteredAs'>, chargeId: string): string {
  return `${enteredIdOf(payment)}_on_${chargeId}`;
}

/** Names the copies of earlier programs, which only say from which charge they came: each is one payment's. */
export function nameCopies(counted: readonly Payment[], entered: readonly Payment[]): Payment[] {
  const named = new Set(counted.map(enteredIdOf));
  const known = new Set(entered.map(enteredIdOf));
  const unnamed = entered
    .filter((payment) => !named.has(enteredIdOf(payment)))
    .sort((a, b) => compareCodeUnits(a.createdAt, b.createdAt) || compareCodeUnits(a.id, b.id));
  return counted.map((payment) => {
    // Moved once more since, such a copy names the copy before it.
    const isNamed = known.has(payment.enteredAs ?? '');
    const place = isNamed ? -1 : unnamed.findIndex((other) => isCopyOf(payment, other));
    const [original] = place < 0 ? [] : unnamed.splice(place, 1);
    return original ? { ...payment, enteredAs: enteredIdOf(original) } : payment;
  });
}

function isCopyOf(payment: Payment, other: Payment): boolean {
  // Carried over in part, it is another amount.
  if (payment.id === `${other.id}_carried`) return true;
  const { receivedAt, method, amount } = other;
  const isSame = payment.receivedAt === receivedAt && payment.method === method && payment.amount === amount;
  // Two people closed a batch again, one of them with an earlier program: both copies tell of the same charge.
  const isBesideIt = payment.notes === other.notes && Boolean(payment.enteredAs) !== Boolean(other.enteredAs);
  return isSame && (isBesideIt || payment.notes.includes(` ${other.chargeId}`));
}
