import type { MoneyPaymentMethod } from '@/finance/model/receivable-labels.ts';
import { addDays, isLongAgo, todayLocalDate } from '@/lib/dates.ts';
import { formatCurrencyBRL, formatDateBR } from '@/lib/formats.ts';
import { fromCents, toCents } from '@/lib/money.ts';

/** One installment of a plan, which can be edited before it is billed. */
export interface InstallmentLine {
  amount: number;
  dueAt: string;
  autoSettle: boolean;
  /** A client's credit pays a bill afterwards, in Finance: here it would settle it without being used. */
  paymentMethod: MoneyPaymentMethod;
}

export interface InstallmentSchedule {
  total: number;
  /** A calendar date. */
  firstDueAt: string;
  count: number;
  intervalDays: number;
}

export const MOST_INSTALLMENTS = 24;

/** For the last question before a bill: what was typed wrong can still be seen there. */
export function describeReceipt(
  receivedNow: number,
  openAmount: number,
  installments: readonly Pick<InstallmentLine, 'dueAt'>[],
): string {
  // As last year is still written in January: a PIX would even be in last year's cash book. Old debts are entered too.
  const late = installments.find(({ dueAt }) => isLongAgo(dueAt));
  const question = late ? ` Confira o ano do vencimento: ${formatDateBR(late.dueAt)}.` : '';
  return `Recebido agora: ${formatCurrencyBRL(receivedNow)}. Fica em aberto: ${formatCurrencyBRL(openAmount)}.${question}`;
}

interface TypedTerms {
  count?: number;
  intervalDays?: number;
  receivedPart?: number | null;
}

/** Why nothing can be planned with what was typed. The fields hand over 0 or NaN for what can't be, and say more. */
export function findWrongTerm({ count, intervalDays, receivedPart }: TypedTerms): string | undefined {
  if (count === 0) return 'Confira a quantidade de parcelas.';
  if (intervalDays === 0) return 'Confira o intervalo entre parcelas.';
  return Number.isNaN(receivedPart) ? 'Confira o valor recebido agora.' : undefined;
}

/** Why lines can't be billed as they were edited: one that never falls due would never be overdue either. */
export function findUndatedLine(lines: readonly Pick<InstallmentLine, 'dueAt'>[]): string | undefined {
  const undated = lines.findIndex(({ dueAt }) => dueAt === '');
  if (undated >= 0) return `Informe o vencimento da parcela ${undated + 1}.`;
  // A slip of the finger: 2072 for 2027.
  const latest = addDays(todayLocalDate(), 30 * 366);
  const misdated = lines.findIndex(({ dueAt }) => dueAt > latest);
  return misdated < 0 ? undefined : `Confira o ano do vencimento da parcela ${misdated + 1}.`;
}

/** Whole cents for each; the last one takes what the division leaves. */
export function splitInstallments({ total, firstDueAt, count, intervalDays }: InstallmentSchedule) {
  const cents = Math.max(0, toCents(total));
  const part = Math.floor(cents / count);
  return Array.from({ length: count }, (_, index) => ({
    amount: fromCents(index === count - 1 ? cents - part * (count - 1) : part),
    dueAt: addDays(firstDueAt, index * intervalDays),
  }));
}
