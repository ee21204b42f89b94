/*
 * Removes cancellation marks from charges that are live again. A first pass reads the charges page
 * by page outside any transaction and notes the ids of suspects by their own fields alone. One
 * transaction then reads each suspect anew, checks it again and also asks its encounter and
 * installments. A confirmed charge is stored without the marks and sent with an audit event that
 * keeps the old values, and a marker stores the report.
 */
import { NO_CANCELLATION } from '@/finance/model/supersession.ts';
import { optionalString, storedFields } from '@/lib/values.ts';
import { getDatabase } from '../database.ts';
import { readPages } from '../row-pages.ts';
import { overDexie } from '../upgrades/dexie-transaction.ts';
import { textOr } from '../upgrades/stored-values.ts';
import type { StoredRow, UpgradeTransaction } from '../upgrades/transaction.ts';
import { hasMarker, REACTIVATED_CHARGE_STATE_REPAIR_MARKER, storeMarker } from './markers.ts';
import { recordRecurringRepair } from './repaired-record.ts';

type StoredCharge = StoredRow<'charges'>;

/**
 * Charges that were finalised again after a reopening, yet still look cancelled and are missing in every list.
 * Gives how many.
 */
export async function repairReactivatedChargeState(): Promise<number> {
  const database = getDatabase();
  const suspects: string[] = [];
  for await (const charges of readPages(database.charges)) {
    suspects.push(
      ...charges.filter((row) => isLiveButMarkedCancelled(storedFields(row))).map(({ id }) => id),
    );
  }
  // Encounters and installments are only read, but the transaction must name them to reach them.
  // As all suspects share it, a failure undoes the repairs of all.
  return database.transaction(
    'rw',
    ['charges', 'installments', 'encounters', 'appState', 'auditEvents', 'outbox'],
    (transaction) => repairCharges(overDexie(transaction), suspects),
  );
}

async function repairCharges(transaction: UpgradeTransaction, suspects: readonly string[]): Promise<number> {
  const now = new Date().toISOString();
  const repaired: ReturnType<typeof describeCancellation>[] = [];
  for (const id of suspects) {
    const charge = await transaction.table('charges').get(id);
    // It may have been cancelled for good since the search.
    if (!charge || !isLiveButMarkedCancelled(charge)) continue;
    if (!(await isBilledAgain(transaction, charge))) continue;
    await clearCancellation(transaction, charge, now);
    // This still sees the old marks, because clearCancellation stores a copy and leaves the charge
    // it was given unchanged.
    repaired.push(describeCancellation(charge));
  }
  // The marker does not keep the repair from running again. It is stored on the first run even if
  // nothing was found, and later only after a repair, so an empty run does not overwrite the last
  // report.
  if (repaired.length > 0 || !(await hasMarker(transaction, REACTIVATED_CHARGE_STATE_REPAIR_MARKER))) {
    const reason =
      'Normalize refinalized active charges that retained cancellation/supersession metadata after a reopen reversal.';
    await storeMarker(transaction, REACTIVATED_CHARGE_STATE_REPAIR_MARKER, { repaired, reason }, now);
  }
  return repaired.length;
}

/**
 * A single mark is enough to make a charge suspect, provided that it is not cancelled, comes from
 * an encounter and is in no batch.
 */
function isLiveButMarkedCancelled(charge: StoredCharge): boolean {
  const marks = [
    charge.cancelledAt,
    charge.cancellationReason,
    charge.supersededAt,
    charge.supersededByBatchId,
    charge.replacedByBatchId,
  ];
  return (
    marks.some(isPresent) &&
    charge.status !== 'cancelled' &&
    charge.source === 'encounter_finalize' &&
    !isPresent(charge.batchCloseId) &&
    textOr(charge.id) !== '' &&
    textOr(charge.encounterId) !== ''
  );
}

async function isBilledAgain(transaction: UpgradeTransaction, charge: StoredCharge): Promise<boolean> {
  const encounter = await transaction.table('encounters').get(textOr(charge.encounterId));
  // An encounter that no longer exists fails here too, so its charge keeps the marks.
  if (encounter?.status !== 'completed') return false;
  const installments = await transaction.table('installments').whereAnyOf('chargeId', [textOr(charge.id)]);
  // One live installment is enough. An installment with a cancellation mark of its own does not
  // count, even if its status looks open.
  return installments.some(
    ({ status, cancelledAt, supersededAt }) =>
      status !== 'cancelled' && !isPresent(cancelledAt) && !isPresent(supersededAt),
  );
}

/**
 * Empty text, zero and false count as present; only null and undefined do not.
 */
function isPresent(value: unknown): boolean {
  return value !== undefined && value !== null;
}

function describeCancellation(charge: StoredCharge) {
  return {
    chargeId: textOr(charge.id),
    encounterId: textOr(charge.encounterId),
    previousCancelledAt: optionalString(charge.cancelledAt),
    previousCancellationReason: optionalString(charge.cancellationReason),
    previousSupersededAt: optionalString(charge.supersededAt),
    previousSupersededByBatchId: optionalString(charge.supersededByBatchId),
    previousReplacedByBatchId: optionalString(charge.replacedByBatchId),
  };
}

async function clearCancellation(
  transaction: UpgradeTransaction,
  stored: StoredCharge,
  now: string,
): Promise<void> {
  const chargeId = textOr(stored.id);
  // The order matters: the cleared fields must come after the stored ones to replace them. The
  // status is not set here, as the charge was live before.
  const charge = { ...stored, ...NO_CANCELLATION, updatedAt: now };
  await transaction.table('charges').put(charge);
  // The stored row loses its marks, so the event carries their previous values, taken from the row
  // before the change.
  const event = {
    id: `repair-reactivated-charge-cancellation-state-${chargeId}`,
    entityName: 'charge',
    entityId: chargeId,
    eventType: 'charge_reactivated_cancellation_state_repaired',
    payload: {
      ...describeCancellation(stored),
      status: stored.status,
      reason:
        'Charge was refinalized and has active installments, but retained cancellation/supersession metadata from the reopen reversal.',
    },
    module: 'financeiro',
    aggregateId: chargeId,
  };
  await recordRecurringRepair(transaction, now, event, {
    id: `repair-reactivated-charge-cancellation-state-charges-${chargeId}`,
    table: 'charges',
    eventType: 'update',
    record: charge,
    key: `charges:${chargeId}:reactivated-cancellation-state-repair`,
    correlationId: `repair-reactivated-charge-cancellation-state:${chargeId}`,
  });
}
