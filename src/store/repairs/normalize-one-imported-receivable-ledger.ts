import type { UpgradeTransaction } from '../upgrades/transaction.ts';
import { ONE_OFF_LEDGER_REPAIR_MARKER, repairOnce } from './markers.ts';

/** The second half of `repairOneImportedReceivablePayments`: the same charge, the same clinic. */
export async function normalizeOneImportedReceivableLedger(transaction: UpgradeTransaction): Promise<void> {
  await repairOnce(transaction, ONE_OFF_LEDGER_REPAIR_MARKER, async () => ({
    repaired: false,
    reason: 'The imported receivable is not in this database.',
  }));
}
