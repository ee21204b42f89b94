/*
 * Writes the records that a charge lacks: one installment that covers it whole, or a client credit
 * for money received beyond the debt. Both functions take figures already reckoned in cents, turn
 * them into amounts, save the record under an id built from the charge's id and return that id.
 * Neither checks whether its record is called for; the caller has to settle that first.
 */
import { createClientCredit, createInstallment } from '@/finance/model/receivables.ts';
import { firstNonBlankText, isNonBlankText } from '@/lib/values.ts';
import { textOr } from '../upgrades/stored-values.ts';
import type { StoredRow, UpgradeTransaction } from '../upgrades/transaction.ts';
import { ensureRepairAuditEvent } from './audit-event.ts';
import { fromCentsRounded, installmentStatusFromAmounts } from './money.ts';
import type { ReceivableFigures } from './receivable-figures.ts';
import { saveRepairedRecord } from './repaired-record.ts';

type StoredCharge = StoredRow<'charges'>;

/** A charge without installments can't be paid on any screen. Gives the new one's id. */
export async function createSingleInstallment(
  transaction: UpgradeTransaction,
  charge: StoredCharge,
  { totalCents, paidCents, paidAt }: ReceivableFigures,
  now: string,
): Promise<string> {
  const chargeId = textOr(charge.id);
  // The fields after the spread win over those inside it. With a total of 200.00 and 50.00 paid
  // the status is "partial"; with nothing paid it is "open" and `paidAt` is null, though the
  // figures carry a time in that case too.
  const installment = {
    ...createInstallment({
      id: `repair-v22:${chargeId}:inst:1`,
      chargeId,
      clientId: textOr(charge.clientId),
      clientName: textOr(charge.clientName),
      installmentNumber: 1,
      totalInstallments: 1,
      amount: fromCentsRounded(totalCents),
      dueAt: firstNonBlankText(charge.dueAt, charge.createdAt, now).slice(0, 10),
      now,
    }),
    paidAmount: fromCentsRounded(paidCents),
    paidAt: paidCents > 0 ? paidAt : null,
    status: installmentStatusFromAmounts(totalCents, paidCents),
    notes: 'Parcela criada por reparo automático de título financeiro legado sem parcelas.',
    createdAt: textOr(charge.createdAt, now),
  };
  await saveRepairedRecord(transaction, 'installments', installment, now);
  return installment.id;
}

/** The client's money beyond what was owed. Gives the credit's id. */
export async function creditOverpayment(
  transaction: UpgradeTransaction,
  charge: StoredCharge,
  { totalCents, owedCents, ledgerCents }: ReceivableFigures,
  now: string,
): Promise<string> {
  const chargeId = textOr(charge.id);
  // `ledgerCents` has to exceed `owedCents` here; `paidCents` would not do, as it is capped at
  // what is owed. Card fees count as owed: a total of 200.00 with 6.00 of fees and a ledger of
  // 250.00 gives a credit of 44.00, not 50.00.
  const credit = createClientCredit({
    id: `repair-v22-credit:${chargeId}`,
    clientId: textOr(charge.clientId),
    clientName: textOr(charge.clientName),
    originChargeId: chargeId,
    originEncounterId: isNonBlankText(charge.encounterId) ? charge.encounterId : null,
    amount: fromCentsRounded(ledgerCents - owedCents),
    reason: 'Haver gerado por reparo automático de overpayment legado em contas a receber.',
    now,
  });
  await saveRepairedRecord(transaction, 'clientCredits', credit, now);
  await ensureRepairAuditEvent(transaction, {
    id: `repair-legacy-overpayment-${chargeId}`,
    entityName: 'clientCredits',
    entityId: credit.id,
    eventType: 'financeiro_legacy_overpayment_credit_created',
    payload: {
      chargeId,
      ledgerPaidAmount: fromCentsRounded(ledgerCents),
      chargeTotalAmount: fromCentsRounded(totalCents),
      creditAmount: credit.amount,
    },
    occurredAt: now,
  });
  return credit.id;
}
