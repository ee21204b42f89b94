import { backfillMissingClients } from './repairs/backfill-missing-clients.ts';
import { normalizeOneImportedReceivableLedger } from './repairs/normalize-one-imported-receivable-ledger.ts';
import { reconcileBatchCloseDuplicates } from './repairs/reconcile-batch-close-duplicates.ts';
import { reconcileOrphanReceivables } from './repairs/reconcile-orphan-receivables.ts';
import { repairLegacyFinancialStructure } from './repairs/repair-legacy-financial-structure.ts';
import { repairOneImportedReceivablePayments } from './repairs/repair-one-imported-receivable-payments.ts';
import { repairReactivatedChargeState } from './repairs/repair-reactivated-charge-state.ts';
import { repairProductCostScale, repairReferenceCostScale } from './repairs/repair-reference-cost-scale.ts';
import { restoreReclassifiedCharges } from './repairs/restore-reclassified-charges.ts';
import type { StoreName } from './tables.ts';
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

interface OpeningRepair {
  readonly repair: DataRepairRoutine;
  /** All that the repair touches: any other table would undo it. */
  readonly tables: readonly StoreName[];
}

/**
 * Repairs that run at every start, in this order, each by itself. The user waits for them, so they read little;
 * `repairItemCostScale` follows once the first screen stands.
 */
export const OPENING_REPAIRS: readonly OpeningRepair[] = [
  {
    repair: backfillMissingClients,
    tables: ['clients', 'animals', 'encounters', 'charges', 'appState', 'auditEvents', 'outbox'],
  },
  {
    repair: repairProductCostScale,
    tables: ['products', 'appState', 'auditEvents', 'outbox'],
  },
  {
    repair: repairReactivatedChargeState,
    tables: ['charges', 'installments', 'encounters', 'appState', 'auditEvents', 'outbox'],
  },
];
