import { positiveOrZero, roundQuantity } from '@/catalog/model/quantity.ts';
import { presentFields, readRecords } from '@/lib/stored-values.ts';
import { isNonBlankText, storedFields } from '@/lib/values.ts';
import type { EncounterItem, ItemBatchAllocation } from './item.ts';
import type { EncounterItemStockMode } from './status.ts';

/** What a line holds of its product's stock, in stock units, and from which lots. */
export interface ItemStockState {
  mode: EncounterItemStockMode;
  quantity: number;
  allocations: ItemBatchAllocation[];
}

type InventoryFields = Pick<
  EncounterItem,
  | 'inventoryAppliedQuantity'
  | 'inventoryReservedQuantity'
  | 'inventoryConsumedQuantity'
  | 'inventoryBatchAllocations'
  | 'inventoryAppliedAt'
  | 'inventoryReservedAt'
  | 'inventoryConsumedAt'
>;

export function readEncounterItemStockState(item: InventoryFields): ItemStockState {
  const allocations = normalizeBatchAllocations(item.inventoryBatchAllocations);
  const consumed = positiveOrZero(item.inventoryConsumedQuantity);
  const reserved = positiveOrZero(item.inventoryReservedQuantity);
  // Lines of early versions only say that something was applied: it was consumed.
  const applied = consumed || (reserved ? 0 : positiveOrZero(item.inventoryAppliedQuantity));
  if (applied) return { mode: 'consumed', quantity: applied, allocations };
  return { mode: reserved ? 'reserved' : 'none', quantity: reserved, allocations };
}

/** All stock fields of a line at once: none may keep what an earlier state said. */
export function buildItemInventoryFields(
  mode: EncounterItemStockMode,
  quantity: number,
  allocations: readonly ItemBatchAllocation[],
  time: string,
): InventoryFields & Pick<EncounterItem, 'updatedAt'> {
  const isHeld = mode !== 'none' && quantity > 0;
  return {
    inventoryAppliedQuantity: quantity,
    inventoryReservedQuantity: mode === 'reserved' ? quantity : 0,
    inventoryConsumedQuantity: mode === 'consumed' ? quantity : 0,
    inventoryBatchAllocations: [...allocations],
    inventoryAppliedAt: isHeld ? time : undefined,
    inventoryReservedAt: isHeld && mode === 'reserved' ? time : undefined,
    inventoryConsumedAt: isHeld && mode === 'consumed' ? time : undefined,
    updatedAt: time,
  };
}

/** What a line holds is known by its stored row alone: a form may have been opened before stock moved. */
export function withStockOf(item: EncounterItem, stored: EncounterItem | undefined): EncounterItem {
  const { mode, quantity, allocations } = readEncounterItemStockState(stored ?? NO_STOCK);
  const heldSince = stored?.inventoryAppliedAt ?? item.updatedAt;
  return {
    ...item,
    ...buildItemInventoryFields(mode, quantity, allocations, heldSince),
    updatedAt: item.updatedAt,
  };
}

const NO_STOCK = { inventoryReservedQuantity: 0, inventoryConsumedQuantity: 0 };

/** Entries that name no lot or no quantity are left out. */
export function normalizeBatchAllocations(value: unknown): ItemBatchAllocation[] {
  return readRecords(value, (entry) => storedFields<ItemBatchAllocation>(entry)).flatMap(
    ({ batchNumber, quantity, locationId }) => {
      const held = roundQuantity(positiveOrZero(quantity));
      if (typeof batchNumber !== 'string' || held === 0) return [];
      return [
        {
          batchNumber,
          quantity: held,
          ...presentFields({ locationId: isNonBlankText(locationId) ? locationId : undefined }),
        },
      ];
    },
  );
}
