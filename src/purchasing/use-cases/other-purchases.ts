import type { InventoryMovement } from '@/catalog/model/stock-types.ts';
import { isOneOf } from '@/lib/values.ts';
import type { Stores } from '@/store/types.ts';

/** What other invoices brought of these products: it may lie in the same lots. */
export async function readOtherPurchases(
  { inventoryMovements }: Pick<Stores, 'inventoryMovements'>,
  documentKey: string,
  productIds: readonly string[],
): Promise<InventoryMovement[]> {
  const moved = await Promise.all(
    [...new Set(productIds)].map((id) => inventoryMovements.listByProductId(id)),
  );
  return moved
    .flat()
    .filter(
      ({ sourceId, sourceType }) =>
        sourceId !== documentKey && isOneOf(['purchase_manual', 'xml_import'], sourceType),
    );
}
