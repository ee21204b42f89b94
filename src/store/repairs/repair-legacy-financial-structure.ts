/*
 * Brings charges, installments and client credits into agreement with the payments received.
 * Payments, installments and the ids of credited charges are loaded once and grouped, then the
 * charges that are not cancelled are taken one by one. The figures of a charge are read before
 * anything is written, and the later steps all work from them: cancel it if it is empty, or else
 * fix its installments, then the charge, then credit the surplus. The ids touched gather in one
 * report, which ends up in the result handed to repairOnce.
 */
import { appendNoteLine } from '@/finance/model/batch-close.ts';
import { groupBy } from '@/lib/group-by.ts';
import { textOr } from '../upgrades/stored-values.ts';
import type { StoredRow, UpgradeTransaction } from '../upgrades/transaction.ts';
import { allocatePaidToInstallments } from './allocate-paid-to-installments.ts';
import { ensureRepairAuditEvent } from './audit-event.ts';
import { LEGACY_FINANCIAL_STRUCTURE_MARKER, repairOnce } from './markers.ts';
import { createSingleInstallment, creditOverpayment } from './missing-receivable-records.ts';
import { chargeStatusFromAmounts, fromCentsRounded, toCentsLoose } from './money.ts';
import { type ReceivableFigures, readReceivableFigures } from './receivable-figures.ts';
import { saveRepairedRecord } from './repaired-record.ts';

type StoredCharge = StoredRow<'charges'>;

interface Receivable {
  readonly charge: StoredCharge;
  readonly chargeId: string;
  readonly payments: readonly StoredRow<'payments'>[];
  readonly installments: readonly StoredRow<'installments'>[];
  /** Its client already has a credit from it. */
  readonly isCredited: boolean;
}

/** Ids of what the repair touched. */
interface RepairReport {
  readonly installmentsCreated: string[];
  readonly creditsCreated: string[];
  readonly chargesUpdated: string[];
  readonly zeroChargesCancelled: string[];
}

/** Brings every live charge, its installments and its client's credits in line with the payments received. */
export async function repairLegacyFinancialStructure(transaction: UpgradeTransaction): Promise<void> {
  await repairOnce(transaction, LEGACY_FINANCIAL_STRUCTURE_MARKER, async (now) => {
    const chargeOf = ({ chargeId }: { readonly chargeId?: unknown }) => textOr(chargeId);
    const payments = groupBy(await transaction.table('payments').toArray(), chargeOf);
    const installments = groupBy(await transaction.table('installments').toArray(), chargeOf);
    // Whether a charge has a credit is all that counts here; the amount of that credit plays no
    // part.
    const credited = new Set(await transaction.table('clientCredits').uniqueKeys('originChargeId'));
    const repaired: RepairReport = {
      installmentsCreated: [],
      creditsCreated: [],
      chargesUpdated: [],
      zeroChargesCancelled: [],
    };
    for (const charge of await transaction.table('charges').toArray()) {
      const chargeId = textOr(charge.id);
      // Rows that name no charge are grouped under the empty id, and a charge without an id would
      // wrongly collect them all.
      if (chargeId === '' || charge.status === 'cancelled') continue;
      const receivable = {
        charge,
        chargeId,
        payments: payments.get(chargeId) ?? [],
        installments: installments.get(chargeId) ?? [],
        isCredited: credited.has(chargeId),
      };
      await repairReceivable(transaction, receivable, repaired, now);
    }
    return {
      repaired,
      reason:
        'Backfill legacy receivable installments, cancel zero-value empty receivables and convert legacy overpayments to client credits.',
    };
  });
}

async function repairReceivable(
  transaction: UpgradeTransaction,
  { charge, chargeId, payments, installments, isCredited }: Receivable,
  repaired: RepairReport,
  now: string,
): Promise<void> {
  const figures = readReceivableFigures(charge, payments, installments, now);
  const { totalCents, owedCents, paidCents, ledgerCents, openCents, allocatedCents, paidAt } = figures;
  // Rows count here, not their sum: a payment of 10 and its reversal of -10 add up to zero, yet
  // the charge has a history and must not be cancelled as empty.
  const hasMovement = payments.length > 0 || installments.length > 0 || toCentsLoose(charge.paidAmount) !== 0;
  if (totalCents === 0 && !hasMovement) {
    await cancelEmptyCharge(transaction, charge, now);
    repaired.zeroChargesCancelled.push(chargeId);
    return;
  }
  // Existing installments are left alone while their open and allocated sums both fit what was
  // paid. If 50.00 was paid on a charge and its installments show nothing paid, 0 differs from
  // 5000 cents and the amount is spread anew.
  if (installments.length === 0 && totalCents > 0) {
    repaired.installmentsCreated.push(await createSingleInstallment(transaction, charge, figures, now));
  } else if (openCents !== owedCents - paidCents || allocatedCents !== paidCents) {
    await allocatePaidToInstallments(transaction, chargeId, paidCents, paidAt, now);
  }
  if (await alignCharge(transaction, charge, figures, now)) repaired.chargesUpdated.push(chargeId);
  // Measured against what is owed, not the total: with a total of 100.00 and a card fee of 3.00, a
  // payment of 103.00 leaves no credit, while 130.00 without a fee leaves 30.00. A charge with a
  // total of zero gets no credit, whatever was paid on it.
  if (totalCents > 0 && ledgerCents > owedCents && !isCredited) {
    repaired.creditsCreated.push(await creditOverpayment(transaction, charge, figures, now));
  }
}

async function cancelEmptyCharge(
  transaction: UpgradeTransaction,
  charge: StoredCharge,
  now: string,
): Promise<void> {
  const note = 'Reparo automático: título legado zerado e sem movimento financeiro cancelado.';
  const cancelled = {
    ...charge,
    status: 'cancelled',
    paidAmount: 0,
    notes: appendNoteLine(textOr(charge.notes), note),
    updatedAt: now,
  };
  await saveRepairedRecord(transaction, 'charges', cancelled, now);
  const chargeId = textOr(charge.id);
  // The event's id depends on the charge alone, so one charge has one such event.
  await ensureRepairAuditEvent(transaction, {
    id: `repair-legacy-zero-charge-${chargeId}`,
    entityName: 'charge',
    entityId: chargeId,
    eventType: 'financeiro_zero_charge_cancelled',
    payload: { reason: 'Legacy active receivable had zero total, no payments and no installments.' },
    occurredAt: now,
  });
}

/** Tells whether the charge differed from its ledger and its installments. */
async function alignCharge(
  transaction: UpgradeTransaction,
  charge: StoredCharge,
  { totalCents, paidCents, liveInstallments }: ReceivableFigures,
  now: string,
): Promise<boolean> {
  // The figures date from before a missing installment was created, so they may still count none;
  // the minimum of one covers that case.
  const aligned = {
    paidAmount: fromCentsRounded(paidCents),
    status: chargeStatusFromAmounts(totalCents, paidCents),
    billingType: liveInstallments > 1 ? 'installment' : 'single',
    installmentCount: Math.max(1, liveInstallments),
  };
  // The amount is compared in cents, so a different notation of the same amount is no reason to
  // save. The other fields must be equal as stored, and a charge that lacks its billing type or
  // count is therefore saved. An aligned charge is neither written nor sent.
  const isAligned =
    toCentsLoose(charge.paidAmount) === paidCents &&
    charge.status === aligned.status &&
    charge.billingType === aligned.billingType &&
    charge.installmentCount === aligned.installmentCount;
  if (isAligned) return false;
  await saveRepairedRecord(transaction, 'charges', { ...charge, ...aligned, updatedAt: now }, now);
  return true;
}
