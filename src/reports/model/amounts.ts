import type { Charge } from '@/finance/model/charge.ts';
import type { Payment } from '@/finance/model/receivables.ts';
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

/** A charge that reports count. The dashboard asks for more: there, duplicates are dropped as well. */
export function isReportedCharge(charge: Charge): boolean {
  return charge.status !== 'cancelled' && !charge.cancelledAt && !charge.supersededByBatchId;
}

/** What a payment adds to what is paid on its charge; a reversal takes it away. */
export function signedAmountOf(payment: Payment): number {
  const amount = isFiniteNumber(payment.amount) ? payment.amount : 0;
  if (payment.entryType === 'reversal' || payment.reversalOfPaymentId) return -Math.abs(amount);
  return payment.reversedAt ? 0 : amount;
}

/** Money that came in. A client's credit came in when it was paid, not when it pays a charge. */
export function receivedAmountOf(payment: Payment): number {
  return payment.method === 'client_credit' ? 0 : signedAmountOf(payment);
}
