import { isFiniteNumber } from '@/lib/values.ts';
import type { Payment } from './receivables.ts';

/** What a payment adds to what is paid on its charge; a reversal takes it away. */
export function signedAmountOf(payment: Payment): number {
  if (payment.deletedAt) return 0;
  const amount = isFiniteNumber(payment.amount) ? payment.amount : 0;
  if (payment.entryType === 'reversal' || payment.reversalOfPaymentId) return -Math.abs(amount);
  return payment.reversedAt ? 0 : amount;
}

/** Money that came in. A client's credit came in when it was paid, not when it pays a charge. */
export function receivedAmountOf(payment: Payment): number {
  return payment.method === 'client_credit' ? 0 : signedAmountOf(payment);
}
