import { normalizeOneImportedReceivableLedger } from './repairs/normalize-one-imported-receivable-ledger.ts';
import { reconcileBatchCloseDuplicates } from './repairs/reconcile-batch-close-duplicates.ts';
import { reconcileOrphanReceivables } from './repairs/reconcile-orphan-receivables.ts';
import { repairLegacyFinancialStructure } from './repairs/repair-legacy-financial-structure.ts';
import { repairOneImportedReceivablePayments } from './repairs/repair-one-imported-receivable-payments.ts';
import { repairReferenceCostScale } from './repairs/repair-reference-cost-scale.ts';
import { restoreReclassifiedCharges } from './repairs/restore-reclassified-charges.ts';
import type { DataRepairRoutine } from './upgrades/transaction.ts';

/** Repairs that run once, when an older database reaches the version. */
export const UPGRADE_REPAIRS: Readonly<Record<number, DataRepairRoutine>> = {
  20: restoreReclassifiedCharges,
  21: reconcileOrphanReceivables,
  22: repairLegacyFinancialStructure,
  23: repairOneImportedReceivablePayments,
  24: normalizeOneImportedReceivableLedger,
  25: reconcileBatchCloseDuplicates,
  27: repairReferenceCostScale,
};
