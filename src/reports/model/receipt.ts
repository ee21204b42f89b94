import type { Charge } from '@/finance/model/charge.ts';
import type { Payment } from '@/finance/model/receivables.ts';
import { receivedAmountOf } from '@/finance/model/received-amounts.ts';
import { keepsPayments } from '@/finance/model/supersession.ts';
import { roundCents, sumAmounts } from './amounts.ts';
import { dayKeyOf } from './day-keys.ts';

/** What ten years of payments come to for the cash book's balance: little enough to be kept in memory. */
export interface Receipt {
  /** The payment's. */
  id: string;
  dateKey: string;
  /** Below 0 for a reversal, 0 for what the cash book leaves out. */
  amount: number;
}

export function toReceipt(payment: Payment, charge: Charge | undefined): Receipt {
  const isCounted = charge !== undefined && keepsPayments(charge);
  return {
    id: payment.id,
    dateKey: dayKeyOf(payment.receivedAt),
    amount: isCounted ? roundCents(receivedAmountOf(payment)) : 0,
  };
}

export function sumReceivedBefore(receipts: readonly Receipt[], day: string): number {
  const earlier = receipts.filter(({ dateKey }) => dateKey !== '' && dateKey < day);
  return sumAmounts(earlier.map(({ amount }) => amount));
}
