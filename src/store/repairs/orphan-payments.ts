import { textOr } from '../upgrades/stored-values.ts';
import type { StoredRow } from '../upgrades/transaction.ts';
import { paymentFingerprint, withoutReversedPayments } from './payments.ts';

type StoredPayment = StoredRow<'payments'>;

/** The payments of an orphan charge that the ledger of the encounter's charge lacks, with their reversals. */
export function listPaymentsToMove(
  orphanLedger: readonly StoredPayment[],
  canonicalLedger: readonly StoredPayment[],
): StoredPayment[] {
  const known = new Set(withoutReversedPayments(canonicalLedger).map(paymentFingerprint));
  const canonicalIds = new Set(canonicalLedger.map(idOf));
  // Payments that stand come first: one that was undone must not pass for the one registered in its place.
  for (const payment of [...withoutReversedPayments(orphanLedger), ...orphanLedger]) {
    const fingerprint = paymentFingerprint(payment);
    if (isReversal(payment) || known.has(fingerprint)) continue;
    known.add(fingerprint);
    canonicalIds.add(idOf(payment));
  }
  return orphanLedger.filter((payment) =>
    canonicalIds.has(isReversal(payment) ? textOr(payment.reversalOfPaymentId) : idOf(payment)),
  );
}

function isReversal(payment: StoredPayment): boolean {
  return payment.entryType === 'reversal';
}

function idOf(payment: StoredPayment): string {
  return textOr(payment.id);
}
