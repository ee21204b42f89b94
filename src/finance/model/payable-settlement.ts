import { formatDateBR } from '@/lib/formats.ts';
import { createId } from '@/lib/ids.ts';
import { fromCents, toCents } from '@/lib/money.ts';
import { appendNoteLine } from './batch-close.ts';
import { derivePayableStatus } from './payable-status.ts';
import type { PayableSettlement, PayableTitle } from './payable-title.ts';
import { isOfWrongYear } from './payment-year.ts';
import { toReceivedAtTimestamp } from './receivable-rules.ts';

/** What a person types to settle a title. */
export interface PayableSettlementForm {
  amount: string;
  /** A key of `PAYABLE_PAYMENT_METHODS`. */
  method: string;
  /** A calendar date. */
  receivedAt: string;
  notes: string;
}

export type PayableSettlementErrors = Partial<Record<keyof PayableSettlementForm, string>>;

/**
 * The amount of a payable as typed: "1234,50". A thousands separator makes it no number, and so does a third
 * decimal, which nobody means: "1.500" must never settle R$ 1,50.
 */
export function parsePayableAmount(typed: string): number {
  return /^\d+([.,]\d{1,2})?$/.test(typed.trim()) ? Number(typed.trim().replace(',', '.')) : Number.NaN;
}

export function payableOpenBalance({
  netAmount,
  paidAmount,
}: Pick<PayableTitle, 'netAmount' | 'paidAmount'>): number {
  return fromCents(Math.max(0, toCents(netAmount) - toCents(paidAmount)));
}

export function validatePayableSettlement(
  form: PayableSettlementForm,
  title: PayableTitle,
): PayableSettlementErrors {
  const amountCents = toCents(parsePayableAmount(form.amount));
  // An old expense that is entered today often keeps today's day of issue.
  const [since = ''] = [title.issuedAt, title.dueAt].sort();
  return {
    ...(amountCents > toCents(payableOpenBalance(title)) && {
      amount: 'O valor informado excede o saldo em aberto do título.',
    }),
    ...(amountCents <= 0 && { amount: 'Informe um valor pago maior que zero.' }),
    ...(!form.method.trim() && { method: 'Informe a forma de pagamento.' }),
    ...(isOfWrongYear(form.receivedAt, since) && { receivedAt: 'Confira o ano do pagamento.' }),
    ...(!form.receivedAt && { receivedAt: 'Informe a data do pagamento.' }),
  };
}

export function buildSettledPayableTitle(
  title: PayableTitle,
  form: PayableSettlementForm,
  now: string,
): PayableTitle {
  const amount = parsePayableAmount(form.amount);
  const paidAmount = fromCents(toCents(title.paidAmount) + toCents(amount));
  const paidAt = toReceivedAtTimestamp(form.receivedAt, now);
  const settlement: PayableSettlement = {
    ...{ id: createId('settlement'), amount, paidAt, method: form.method, notes: form.notes.trim() },
    previousPaidAt: title.lastPaymentAt,
  };
  return {
    ...title,
    paidAmount,
    settlements: [...(title.settlements ?? []), settlement],
    lastPaymentAt: paidAt,
    lastPaymentMethod: form.method || null,
    lastPaymentNotes: form.notes.trim(),
    notes: keepLastNote(title),
    status: derivePayableStatus(title.netAmount, paidAmount, title.dueAt, now),
    updatedAt: now,
  };
}

/** Earlier programs kept the note of the last payment alone: a cheque's number vanished with the next one. */
function keepLastNote({ notes, lastPaymentAt, lastPaymentNotes, settlements = [] }: PayableTitle): string {
  const isListed = !lastPaymentNotes || settlements.some((each) => each.notes === lastPaymentNotes);
  return isListed
    ? notes
    : appendNoteLine(notes, `Baixa de ${formatDateBR(lastPaymentAt)}: ${lastPaymentNotes}`);
}
