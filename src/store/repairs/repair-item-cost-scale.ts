import { getDatabase } from '../database.ts';
import { overDexie } from '../upgrades/dexie-transaction.ts';
import type { UpgradeTransaction } from '../upgrades/transaction.ts';
import { type ItemCostRepair, repairItemCosts } from './repair-item-costs.ts';
import { storeCostScaleReport } from './repair-reference-cost-scale.ts';

/**
 * The half of the cost repair that no opening waits for; it starts once the first screen stands. A save waits
 * until the transaction under way ends: each covers a single product, whose items can be thousands.
 */
export async function repairItemCostScale(): Promise<void> {
  const database = getDatabase();
  const now = new Date().toISOString();
  const repaired: ItemCostRepair[] = [];

  const repairItemsOf = async (transaction: UpgradeTransaction, productId: string) => {
    const product = await transaction.table('products').get(productId);
    const found = product ? await repairItemCosts(transaction, [product], now) : [];
    if (found.length === 0) return;
    repaired.push(...found);
    await storeCostScaleReport(transaction, { repaired, repairedProducts: [] }, now);
  };

  for (const productId of await database.products.toCollection().primaryKeys()) {
    await database.transaction(
      'rw',
      ['products', 'encounterItems', 'appState', 'auditEvents', 'outbox'],
      (transaction) => repairItemsOf(overDexie(transaction), productId),
    );
  }
}
