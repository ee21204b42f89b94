import type { Product } from '@/catalog/model/product-record.ts';
import { STOCK_QUANTITY_EPSILON } from '@/catalog/model/quantity.ts';
import { isCountedSince } from '@/catalog/model/stock-movements.ts';
import type { InventoryMovement } from '@/catalog/model/stock-types.ts';
import type { Stores } from '@/store/types.ts';
import { countEntered } from '../model/purchase-movements.ts';

/**
 * Four boxes of gloves came in as four, and the shelf was counted at 390: once the invoice says that each holds a hundred,
 * they are 786. Nobody can tell what else a count has found, so whoever moves its goods afterwards has to look.
 */
export async function askForCounts(
  { inventoryMovements }: Pick<Stores, 'inventoryMovements'>,
  products: readonly Product[],
  { entered, moved }: Record<'entered' | 'moved', readonly InventoryMovement[]>,
): Promise<string[]> {
  const asked: string[] = [];
  for (const { id, name } of products) {
    const entry = entered.find(({ productId, movementType }) => productId === id && movementType === 'IN');
    const change = countEntered(moved.filter((each) => each.productId === id && !isAmong(entered, each)));
    if (!entry || Math.abs(change) < STOCK_QUANTITY_EPSILON) continue;
    // Two that a dozen lacked were written off as miscounted: once the invoice says ten, they are missing twice.
    if (isCountedSince(await inventoryMovements.listCounted(id), entry.occurredAt))
      asked.push(`O estoque de ${name} foi contado depois desta nota: confira a quantidade.`);
  }
  return asked;
}

function isAmong(movements: readonly InventoryMovement[], { id }: InventoryMovement): boolean {
  return movements.some((movement) => movement.id === id);
}
