/*
 * Corrects the reference cost of encounter items that is too high by a decimal scale. The cost of
 * each given product is the yardstick: the items that name the product are loaded,
 * detectItemCostRepair decides on each without writing, and saveItem stores the new cost with an
 * audit event and a record for the server. Everything runs in the caller's transaction, and the
 * repairs come back as a list for its report.
 */
import { positiveOrZero } from '@/catalog/model/quantity.ts';
import { roundTo } from '@/lib/values.ts';
import { textOr } from '../upgrades/stored-values.ts';
import type { StoredRow, UpgradeTransaction } from '../upgrades/transaction.ts';
import { findScaleDivisor, primaryProductCost } from './cost-scale.ts';
import { recordRecurringRepair } from './repaired-record.ts';

type StoredItem = StoredRow<'encounterItems'>;

export interface ItemCostRepair {
  itemId: string;
  encounterId: string;
  catalogItemId: string;
  previousReferenceCost: number;
  repairedReferenceCost: number;
  detectedScale: number;
}

/** Corrects the costs that encounter items copied from these products while they were wrong. */
export async function repairItemCosts(
  transaction: UpgradeTransaction,
  products: readonly StoredRow<'products'>[],
  now: string,
): Promise<ItemCostRepair[]> {
  const costs = new Map(products.map((product) => [textOr(product.id), primaryProductCost(product)]));
  // A product with a cost of zero offers nothing to measure against, so its items are not even
  // loaded.
  const pricedIds = [...costs.keys()].filter((id) => costs.get(id) !== 0);
  const repaired: ItemCostRepair[] = [];
  for (const item of await transaction.table('encounterItems').whereAnyOf('catalogItemId', pricedIds)) {
    const repair = detectItemCostRepair(item, costs.get(textOr(item.catalogItemId)) ?? 0);
    if (repair === null) continue;
    await saveItem(transaction, item, repair, now);
    repaired.push(repair);
  }
  return repaired;
}

/** An item counts sale units: a tablet costs its share of the box. */
function detectItemCostRepair(item: StoredItem, productCost: number): ItemCostRepair | null {
  const previousReferenceCost = positiveOrZero(item.referenceCost);
  // A missing or zero factor counts as one unit, which also keeps the division below from dividing
  // by zero.
  const unitsPerProduct = positiveOrZero(item.saleUnitConversionFactorToBase) || 1;
  // A box that costs 30 and holds 28 tablets gives 1.0714 for an item. A tiny share can round to
  // zero, and then the item is skipped.
  const repairedReferenceCost = roundTo(productCost / unitsPerProduct, 4);
  if (item.type !== 'product' || previousReferenceCost === 0 || repairedReferenceCost === 0) return null;
  // Sold at a profit, the cost was right: since then the product is counted by the tablet, no more by the box.
  if (previousReferenceCost <= positiveOrZero(item.unitPrice)) return null;
  // A cost that differs for another reason than scale has no divisor and stays as it was sold.
  const detectedScale = findScaleDivisor(previousReferenceCost, repairedReferenceCost);
  if (detectedScale === undefined) return null;
  return {
    itemId: textOr(item.id),
    encounterId: textOr(item.encounterId),
    catalogItemId: textOr(item.catalogItemId),
    previousReferenceCost,
    repairedReferenceCost,
    detectedScale,
  };
}

async function saveItem(
  transaction: UpgradeTransaction,
  stored: StoredItem,
  { itemId, ...repair }: ItemCostRepair,
  now: string,
): Promise<void> {
  const item = { ...stored, referenceCost: repair.repairedReferenceCost, updatedAt: now };
  await transaction.table('encounterItems').put(item);
  // The item's id goes into the event's own fields, so the payload holds the rest of the repair:
  // both costs, the scale, the encounter and the product.
  const event = {
    id: `repair-reference-cost-scale-${itemId}`,
    entityName: 'encounterItem',
    entityId: itemId,
    eventType: 'encounter_item_reference_cost_scale_repaired',
    payload: {
      ...repair,
      reason: 'Reference cost was persisted with decimal scale expanded by a locale parser.',
    },
    module: 'encounters',
    aggregateId: repair.encounterId,
  };
  await recordRecurringRepair(transaction, now, event, {
    id: `repair-reference-cost-scale-encounterItems-${itemId}`,
    table: 'encounterItems',
    record: item,
    key: `encounterItems:${itemId}:repair-reference-cost-scale`,
    correlationId: `repair-reference-cost-scale:${itemId}`,
  });
}
