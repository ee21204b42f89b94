import type { UpgradeTransaction } from '../upgrades/transaction.ts';
import { hasMarker, REFERENCE_COST_SCALE_REPAIR_MARKER, storeMarker } from './markers.ts';
import { type ItemCostRepair, repairItemCosts } from './repair-item-costs.ts';
import { type ProductCostRepair, repairProductCosts } from './repair-product-costs.ts';

interface CostScaleReport {
  readonly repaired: readonly ItemCostRepair[];
  readonly repairedProducts: readonly ProductCostRepair[];
}

/** Product costs, and the costs copied from them, that an earlier version stored 10 to 10,000 times too high. */
export async function repairReferenceCostScale(transaction: UpgradeTransaction): Promise<void> {
  const now = new Date().toISOString();
  const { products, repairedProducts } = await repairProductCosts(transaction, now);
  const repaired = await repairItemCosts(transaction, products, now);
  await storeCostScaleReport(transaction, { repaired, repairedProducts }, now);
}

/** What an opening can wait for: the items of ten years take a second more, see `repairItemCostScale`. */
export async function repairProductCostScale(transaction: UpgradeTransaction): Promise<void> {
  const now = new Date().toISOString();
  const { repairedProducts } = await repairProductCosts(transaction, now);
  await storeCostScaleReport(transaction, { repaired: [], repairedProducts }, now);
}

export async function storeCostScaleReport(
  transaction: UpgradeTransaction,
  { repaired, repairedProducts }: CostScaleReport,
  now: string,
): Promise<void> {
  const isNews = repaired.length + repairedProducts.length > 0;
  if (!isNews && (await hasMarker(transaction, REFERENCE_COST_SCALE_REPAIR_MARKER))) return;
  const reason =
    'Normalize product costs and encounter item referenceCost values expanded by decimal-scale parsing.';
  const report = { repaired, repairedProducts, reason };
  await storeMarker(transaction, REFERENCE_COST_SCALE_REPAIR_MARKER, report, now);
}
