import type { UpgradeTransaction } from '../upgrades/transaction.ts';
import { ONE_OFF_PAYMENTS_REPAIR_MARKER, repairOnce } from './markers.ts';

/**
 * Once put the payments of a single imported charge right. Which charge that was, only its clinic knows: any
 * other database holds nothing to repair.
 */
export async function repairOneImportedReceivablePayments(transaction: UpgradeTransaction): Promise<void> {
  await repairOnce(transaction, ONE_OFF_PAYMENTS_REPAIR_MARKER, async () => ({
    repaired: false,
    reason: 'The imported receivable is not in this database.',
  }));
}
