import type { PlainObject } from '@/lib/values.ts';
import type { UpgradeTransaction } from '../upgrades/transaction.ts';

/*
 * Under these keys the clinics' databases say which repairs have run. Changed, a repair of an upgrade would
 * run again on money that was put right since.
 */
export const CHARGE_STATUS_RESTORE_MARKER =
  'financialRepair:statusReclassificationChargePreservation:2026-05-07';
export const ORPHAN_RECEIVABLE_RECONCILIATION_MARKER =
  'financialRepair:orphanReceivableDuplicateReconciliation:2026-05-08';
export const LEGACY_FINANCIAL_STRUCTURE_MARKER = 'financialRepair:legacyFinancialStructure:2026-05-08';
export const ONE_OFF_PAYMENTS_REPAIR_MARKER = 'financialRepair:oneImportedReceivablePayments:2026-05-08';
export const ONE_OFF_LEDGER_REPAIR_MARKER = 'financialRepair:oneImportedReceivableLedger:2026-05-08';
export const BATCH_CLOSE_DUPLICATE_RECONCILIATION_MARKER =
  'financialRepair:batchCloseDuplicateReconciliation:2026-05-09';
export const REFERENCE_COST_SCALE_REPAIR_MARKER = 'encounterItemRepair:referenceCostScale:2026-05-15';
export const MISSING_CLIENT_BACKFILL_MARKER = 'clientRepair:missingReferenceBackfill:2026-05-30';
export const REACTIVATED_CHARGE_STATE_REPAIR_MARKER =
  'financialRepair:reactivatedChargeCancellationState:2026-05-15';

/** Runs a repair that belongs to an upgrade, unless it ran before; what it gives is its report. */
export async function repairOnce(
  transaction: UpgradeTransaction,
  marker: string,
  repair: (now: string) => Promise<PlainObject>,
): Promise<void> {
  if (await hasMarker(transaction, marker)) return;
  const now = new Date().toISOString();
  await storeMarker(transaction, marker, await repair(now), now);
}

export async function hasMarker(transaction: UpgradeTransaction, marker: string): Promise<boolean> {
  return (await transaction.table('appState').get(marker)) !== undefined;
}

export async function storeMarker(
  transaction: UpgradeTransaction,
  marker: string,
  report: PlainObject,
  now: string,
): Promise<void> {
  const value = { ...report, executedAt: now };
  await transaction.table('appState').put({ key: marker, value, updatedAt: now });
}
