/*
 * Finds charges through the audit entries that a change of status left, and revives those whose
 * own record still confirms that reason. A charge, its installments and the audit entry of the
 * repair are written through the one transaction passed in. Statuses are worked out anew from the
 * stored amounts, since the cancellation overwrote the earlier ones.
 */
import { appendNoteLine } from '@/finance/model/batch-close.ts';
import { NO_CANCELLATION } from '@/finance/model/supersession.ts';
import { textOr } from '../upgrades/stored-values.ts';
import type { UpgradeTransaction } from '../upgrades/transaction.ts';
import { ensureRepairAuditEvent } from './audit-event.ts';
import { CHARGE_STATUS_RESTORE_MARKER, repairOnce } from './markers.ts';
import { chargeStatusFromRecord, installmentStatusFromAmounts, toCentsLoose } from './money.ts';

/**
 * Compared with the notes already stored, so it must stay letter for letter as it is, unlike the
 * note below, which is only written.
 */
const REOPENED_BATCH_NOTE = 'Cancelada por reabertura de atendimento em lote';
const RESTORED_NOTE =
  'Reparo automático: cancelamento revertido porque a origem foi reclassificação de status, não cancelamento financeiro.';

/** Charges that an earlier version cancelled because somebody changed the status of their encounter. */
export async function restoreReclassifiedCharges(transaction: UpgradeTransaction): Promise<void> {
  await repairOnce(transaction, CHARGE_STATUS_RESTORE_MARKER, async (now) => {
    const reverts = await transaction
      .table('auditEvents')
      .whereAnyOf('eventType', ['charge_cancelled_by_status_revert']);
    const repairedChargeIds: string[] = [];
    // A charge may have been reverted more than once; the set takes it up a single time.
    for (const chargeId of new Set(reverts.map((event) => textOr(event.entityId)))) {
      if (await restoreCharge(transaction, chargeId, now)) repairedChargeIds.push(chargeId);
    }
    return {
      repairedChargeIds,
      reason: 'Restore charges cancelled only by legacy status reclassification.',
    };
  });
}

async function restoreCharge(
  transaction: UpgradeTransaction,
  chargeId: string,
  now: string,
): Promise<boolean> {
  const charges = transaction.table('charges');
  const charge = await charges.get(chargeId);
  const notes = textOr(charge?.notes);
  // The audit entry alone is not enough: a charge cancelled on request carries another note and
  // stays cancelled. A charge that no longer exists fails the first test, and so does one that is
  // live again.
  if (charge?.status !== 'cancelled' || !notes.includes(REOPENED_BATCH_NOTE)) return false;
  const restoredStatus = chargeStatusFromRecord(charge);
  // The order of the spreads matters: NO_CANCELLATION has to come after the stored charge to clear
  // its cancelledAt and supersededAt.
  await charges.put({
    ...charge,
    ...NO_CANCELLATION,
    status: restoredStatus,
    notes: appendNoteLine(notes, RESTORED_NOTE),
    updatedAt: now,
  });
  await restoreInstallments(transaction, chargeId, now);
  // The id is built from the charge's id alone, so it is the same whenever this charge is
  // repaired.
  await ensureRepairAuditEvent(transaction, {
    id: `repair-status-reclassification-${chargeId}`,
    entityName: 'charge',
    entityId: chargeId,
    eventType: 'charge_repaired_from_status_reclassification_cancel',
    payload: {
      previousStatus: 'cancelled',
      restoredStatus,
      reason: 'Legacy status reclassification incorrectly cancelled the financial charge.',
    },
    occurredAt: now,
  });
  return true;
}

/** Where some are still live, the cancelled ones were given up for them and stay so. */
async function restoreInstallments(
  transaction: UpgradeTransaction,
  chargeId: string,
  now: string,
): Promise<void> {
  const installments = await transaction.table('installments').whereAnyOf('chargeId', [chargeId]);
  // One live installment is enough to leave the whole set alone; reviving the others beside it
  // would bill the same money twice.
  if (installments.some((installment) => installment.status !== 'cancelled')) return;
  // Each installment gets its status from its own amounts, not from the charge: under a partial
  // charge one may be paid and the next open.
  await transaction.table('installments').bulkPut(
    installments.map((installment) => ({
      ...installment,
      ...NO_CANCELLATION,
      status: installmentStatusFromAmounts(
        toCentsLoose(installment.totalDue),
        toCentsLoose(installment.paidAmount),
      ),
      updatedAt: now,
    })),
  );
}
