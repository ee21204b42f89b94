import { getDatabase } from '../database.ts';
import { overDexie } from '../upgrades/dexie-transaction.ts';
import type { UpgradeTransaction } from '../upgrades/transaction.ts';
import { type ItemCostRepair, repairItemCosts } from './repair-item-costs.ts';
import { storeCostScaleReport } from './repair-reference-cost-scale.ts';

const PRODUCTS_AT_ONCE = 25;

/**
 * The half of the cost repair that no opening waits for; it starts once the first screen stands. Its
 * transactions are short, so that no save waits long for them.
 */
export async function repairItemCostScale(): Promise<void> {
  const database = getDatabase();
  const now = new Date().toISOString();
  const repaired: ItemCostRepair[] = [];

  const repairItemsOf = async (transaction: UpgradeTransaction, productIds: readonly string[]) => {
    const stored = await Promise.all(productIds.map((id) => transaction.table('products').get(id)));
    const products = stored.filter((product) => product !== undefined);
    const found = await repairItemCosts(transaction, products, now);
    if (found.length === 0) return;
    repaired.push(...found);
    await storeCostScaleReport(transaction, { repaired, repairedProducts: [] }, now);
  };

  const productIds = await database.products.toCollection().primaryKeys();
  for (let start = 0; start < productIds.length; start += PRODUCTS_AT_ONCE) {
    const ids = productIds.slice(start, start + PRODUCTS_AT_ONCE);
    await database.transaction(
      'rw',
      ['products', 'encounterItems', 'appState', 'auditEvents', 'outbox'],
      (transaction) => repairItemsOf(overDexie(transaction), ids),
    );
  }
}
