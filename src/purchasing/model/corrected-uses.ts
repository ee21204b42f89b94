import type { InventoryMovement } from '@/catalog/model/stock-types.ts';
import { roundTo } from '@/lib/values.ts';
import { costOfEntries } from './purchase-movements.ts';

interface CorrectedEntry {
  /** As the goods came in. */
  entry: InventoryMovement;
  corrected: InventoryMovement;
  /** What purchases had moved before the correction. */
  purchases: readonly InventoryMovement[];
  /** What the correction changes of it, or adds. */
  changed: readonly InventoryMovement[];
  /** Numbers that its lot had before: visits name the one that it had then. */
  formerNumbers: readonly string[];
}

/**
 * What visits took of the goods since they came in bears the cost that was wrong. Where another delivery of the lot lay with
 * them it bears the average of both, and is wrong by as much as that.
 */
export function correctUses(
  moved: readonly InventoryMovement[],
  { entry, corrected, purchases, changed, formerNumbers }: CorrectedEntry,
): InventoryMovement[] {
  const { productId, batchNumber } = entry;
  const lot = purchases
    .filter((movement) => movement.productId === productId && movement.batchNumber === batchNumber)
    .map(({ id }) => id);
  const isOfLot = (use: InventoryMovement) =>
    use.productId === productId && [batchNumber, ...formerNumbers].includes(use.batchNumber);
  const now = [...purchases.filter(({ id }) => !changed.some((each) => each.id === id)), ...changed];
  const averageAt = (time: string, movements: readonly InventoryMovement[]) =>
    costOfEntries(
      movements.filter(
        ({ id, movementType, occurredAt }) =>
          movementType !== 'IN' || (lot.includes(id) && occurredAt <= time),
      ),
    ) ?? 0;
  return moved
    .filter((use) => use.sourceType === 'encounter' && isOfLot(use) && use.occurredAt >= entry.occurredAt)
    .flatMap((use) => {
      if (use.unitCost === entry.unitCost) return [{ ...use, unitCost: corrected.unitCost }];
      const [wrong = 0, right = 0] = [purchases, now].map((each) => averageAt(use.occurredAt, each));
      const isShared = wrong > 0 && wrong !== entry.unitCost;
      return isShared ? [{ ...use, unitCost: roundTo((use.unitCost * right) / wrong, 4) }] : [];
    });
}
