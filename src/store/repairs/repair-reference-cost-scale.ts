import { getDatabase } from '../database.ts';
import { readPages } from '../row-pages.ts';
import { overDexie } from '../upgrades/dexie-transaction.ts';
import { textOr } from '../upgrades/stored-values.ts';
import type { StoredRow, UpgradeTransaction } from '../upgrades/transaction.ts';
import { hasMarker, REFERENCE_COST_SCALE_REPAIR_MARKER, storeMarker } from './markers.ts';
import { type ItemCostRepair, repairItemCosts } from './repair-item-costs.ts';
import { type ProductCostRepair, repairProductCosts } from './repair-product-costs.ts';

/** What somebody typed from then on is what they meant, however far it lies from the price. */
const COSTS_READ_RIGHTLY_SINCE = '2026-05-15';

interface CostScaleReport {
  readonly repaired: readonly ItemCostRepair[];
  readonly repairedProducts: readonly ProductCostRepair[];
}

/** Product costs, and the costs copied from them, that an earlier version stored 10 to 10,000 times too high. */
export async function repairReferenceCostScale(transaction: UpgradeTransaction): Promise<void> {
  const products = await transaction.table('products').toArray();
  await storeReport(transaction, await repairCosts(transaction, products));
}

/**
 * The same while people work; gives how many costs were wrong. A save waits until the transaction under way
 * ends: each covers a single product, whose items can be thousands.
 */
export async function repairReferenceCostScaleAgain(): Promise<number> {
  const database = getDatabase();
  const suspects: string[] = [];
  for await (const products of readPages(database.products)) {
    suspects.push(...products.filter(isFromWrongReading).map(({ id }) => id));
  }
  const repaired: ItemCostRepair[] = [];
  const repairedProducts: ProductCostRepair[] = [];
  for (const productId of suspects) {
    const found = await database.transaction(
      'rw',
      ['products', 'encounterItems', 'auditEvents', 'outbox'],
      async (transaction) => {
        const product = await overDexie(transaction).table('products').get(productId);
        // Somebody may have typed its cost since the search.
        return repairCosts(overDexie(transaction), product && isFromWrongReading(product) ? [product] : []);
      },
    );
    repaired.push(...found.repaired);
    repairedProducts.push(...found.repairedProducts);
  }
  await database.transaction('rw', ['appState'], (transaction) =>
    storeReport(overDexie(transaction), { repaired, repairedProducts }),
  );
  return repaired.length + repairedProducts.length;
}

function isFromWrongReading({ updatedAt }: StoredRow<'products'>): boolean {
  return textOr(updatedAt) < COSTS_READ_RIGHTLY_SINCE;
}

async function repairCosts(
  transaction: UpgradeTransaction,
  storedProducts: readonly StoredRow<'products'>[],
): Promise<CostScaleReport> {
  const now = new Date().toISOString();
  const { products, repairedProducts } = await repairProductCosts(transaction, storedProducts, now);
  const repaired = await repairItemCosts(transaction, products, now);
  return { repaired, repairedProducts };
}

async function storeReport(transaction: UpgradeTransaction, found: CostScaleReport): Promise<void> {
  const isNews = found.repaired.length + found.repairedProducts.length > 0;
  if (!isNews && (await hasMarker(transaction, REFERENCE_COST_SCALE_REPAIR_MARKER))) return;
  const reason =
    'Normalize product costs and encounter item referenceCost values expanded by decimal-scale parsing.';
  const report = { ...found, reason };
  await storeMarker(transaction, REFERENCE_COST_SCALE_REPAIR_MARKER, report, new Date().toISOString());
}
