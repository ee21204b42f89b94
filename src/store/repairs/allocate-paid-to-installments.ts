/*
 * Distributes a charge's paid total over its installments, working in whole cents and saving each
 * one as a repaired record. The amounts replace what the installments held before, so running it
 * again with the same total gives the same split.
 */
import { localeNumberOr } from '../upgrades/stored-values.ts';
import type { UpgradeTransaction } from '../upgrades/transaction.ts';
import { fromCentsRounded, installmentStatusFromAmounts, toCentsLoose } from './money.ts';
import { saveRepairedRecord } from './repaired-record.ts';

/** Spreads what was paid on a charge over its installments, the first ones first. */
export async function allocatePaidToInstallments(
  transaction: UpgradeTransaction,
  chargeId: string,
  paidCents: number,
  paidAt: string | null,
  now: string,
): Promise<void> {
  const installments = await transaction.table('installments').whereAnyOf('chargeId', [chargeId]);
  let remainingCents = Math.max(0, paidCents);
  // Cancelled installments take no share and are not rewritten.
  const inOrder = installments
    .filter((installment) => installment.status !== 'cancelled')
    .sort((a, b) => localeNumberOr(a.installmentNumber, 0) - localeNumberOr(b.installmentNumber, 0));
  for (const installment of inOrder) {
    const dueCents = toCentsLoose(installment.totalDue);
    // With 15000 cents paid and three installments of 10000 due, the shares are 10000, 5000 and 0.
    // Anything paid beyond the sum due stays unallocated.
    const shareCents = Math.max(0, Math.min(dueCents, remainingCents));
    remainingCents -= shareCents;
    const filled = {
      ...installment,
      paidAmount: fromCentsRounded(shareCents),
      paidAt: shareCents > 0 ? paidAt : null,
      status: installmentStatusFromAmounts(dueCents, shareCents),
      updatedAt: now,
    };
    await saveRepairedRecord(transaction, 'installments', filled, now);
  }
}
