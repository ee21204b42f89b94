import type { PaymentMethod } from '@/finance/model/receivable-labels.ts';
import { addDays } from '@/lib/dates.ts';
import { fromCents, toCents } from '@/lib/money.ts';

/** One installment of a plan, which can be edited before it is billed. */
export interface InstallmentLine<Method extends PaymentMethod = PaymentMethod> {
  amount: number;
  dueAt: string;
  autoSettle: boolean;
  paymentMethod: Method;
}

export interface InstallmentSchedule {
  total: number;
  /** A calendar date. */
  firstDueAt: string;
  count: number;
  intervalDays: number;
}

export const MOST_INSTALLMENTS = 24;

/** Whole cents for each; the last one takes what the division leaves. */
export function splitInstallments({ total, firstDueAt, count, intervalDays }: InstallmentSchedule) {
  const cents = Math.max(0, toCents(total));
  const part = Math.floor(cents / count);
  return Array.from({ length: count }, (_, index) => ({
    amount: fromCents(index === count - 1 ? cents - part * (count - 1) : part),
    dueAt: addDays(firstDueAt, index * intervalDays),
  }));
}
