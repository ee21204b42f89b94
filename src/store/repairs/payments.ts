import { listEffectivePayments } from '@/finance/model/receivable-rules.ts';
import { normalizePayment } from '@/finance/model/receivables.ts';
import { textOr } from '../upgrades/stored-values.ts';
import type { StoredRow } from '../upgrades/transaction.ts';
import { toCentsLoose } from './money.ts';

type StoredPayment = StoredRow<'payments'>;

/** Two payments of one amount on one day count as the same payment, recorded twice. */
export function paymentFingerprint(payment: StoredPayment): string {
  return `${toCentsLoose(payment.amount)}:${textOr(payment.receivedAt).slice(0, 10)}`;
}

export function withoutReversedPayments(payments: readonly StoredPayment[]): StoredPayment[] {
  return listEffectivePayments(payments.map(normalizePayment));
}

/** Imports may bring a paid amount without payments: where none stands, the charge's own figure counts. */
export function readPaid(
  charge: StoredRow<'charges'>,
  payments: readonly StoredPayment[],
  now: string,
): { ledgerCents: number; paidCents: number; paidAt: string } {
  const effective = withoutReversedPayments(payments);
  const ledgerCents = effective.reduce((total, payment) => total + toCentsLoose(payment.amount), 0);
  return {
    ledgerCents,
    paidCents: effective.length > 0 ? ledgerCents : toCentsLoose(charge.paidAmount),
    paidAt: latestReceivedAt(effective) ?? textOr(charge.updatedAt, now),
  };
}

function latestReceivedAt(payments: readonly StoredPayment[]): string | null {
  const times = payments.map((payment) => textOr(payment.receivedAt));
  return times.sort().at(-1) || null;
}
