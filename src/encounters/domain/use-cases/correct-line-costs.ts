import { isOneMistyped } from '@/catalog/model/mistyped-costs.ts';
import { pricePerBaseUnit } from '@/catalog/model/sale-units.ts';
import { roundTo } from '@/lib/values.ts';
import type { RecordWriters, Stores } from '@/store/types.ts';
import type { EncounterItem } from '../model/item.ts';
import { earnsNothing, isSoldBelowCost } from '../model/margin-protection.ts';
import { CheckMarginUseCase } from './check-margin.ts';

interface Dependencies {
  stores: Pick<Stores, 'products' | 'exams' | 'inventoryMovements'>;
  records: Pick<RecordWriters, 'encounterItems' | 'inventoryMovements'>;
}

/**
 * A line that covers its cost only since that was corrected, maybe on a device that knew nothing of the visit, was entered with
 * a mistyped one. Closed with it, a blood count of R$ 75 that costs R$ 30 would count as a loss of R$ 225.
 */
export async function correctLineCosts(
  { stores, records }: Dependencies,
  items: readonly EncounterItem[],
  now: string,
): Promise<EncounterItem[]> {
  const costs = await new CheckMarginUseCase(stores).listCosts(items);
  const corrected: EncounterItem[] = [];
  for (const item of items) {
    const referenceCost = costs.get(item.id) ?? 0;
    const entered = item.referenceCost ?? 0;
    // Goods may have been dearer than those of now; an exam costs what the catalog tells.
    const isCorrected =
      item.type === 'exam' ? entered > referenceCost : isOneMistyped(entered, referenceCost);
    const isMistyped = earnsNothing(item) && referenceCost > 0 && isCorrected;
    const line = isMistyped ? { ...item, referenceCost, updatedAt: now } : item;
    corrected.push(line);
    if (!isMistyped) continue;
    await records.encounterItems.put(line);
    const conversionFactorToBase = item.saleUnitConversionFactorToBase || 1;
    const taken = pricePerBaseUnit(1, { conversionFactorToBase });
    for (const movement of await stores.inventoryMovements.listBySourceItems([item.id])) {
      if (isSoldBelowCost({ ...item, referenceCost: movement.unitCost * taken }))
        await records.inventoryMovements.put({ ...movement, unitCost: roundTo(referenceCost / taken, 4) });
    }
  }
  return corrected;
}
