import type { Product } from '@/catalog/model/product-record.ts';
import type { InventoryMovement } from '@/catalog/model/stock-types.ts';
import { correctUses } from '../model/corrected-uses.ts';
import type { PurchaseDocument } from '../model/document.ts';
import { findLots, listOthersIn } from '../model/line-correction.ts';
import type { PurchaseWorkDependencies } from './finalize-purchase-document.ts';

interface MovedGoods {
  document: PurchaseDocument;
  /** As they are with what has moved. */
  products: readonly Product[];
  /** All that the invoice had moved before. */
  movements: readonly InventoryMovement[];
  /** What other invoices brought. */
  others: readonly InventoryMovement[];
  changed: readonly InventoryMovement[];
  /** Of the same invoice as it was entered before its reversal: what visits used of it then is what comes in now. */
  before?: readonly InventoryMovement[];
}

/** With the cost of goods that of what visits used of them is corrected. */
export async function storePurchaseMovements(
  { stores, records }: Pick<PurchaseWorkDependencies, 'stores' | 'records'>,
  { document, products, movements, others, changed, before = [] }: MovedGoods,
): Promise<void> {
  for (const movement of changed) {
    const entry =
      movements.find(({ id }) => id === movement.id) ??
      before.find(
        ({ movementType, productId, batchNumber }) =>
          movementType === 'IN' && productId === movement.productId && batchNumber === movement.batchNumber,
      );
    if (entry && entry.unitCost !== movement.unitCost) {
      const batches = products.find(({ id }) => id === entry.productId)?.batches ?? [];
      const lots = findLots(batches, document, movement.batchNumber);
      const moved = await stores.inventoryMovements.listByProductId(entry.productId);
      const uses = correctUses(moved, {
        ...{ entry, corrected: movement, changed },
        purchases: [...listOthersIn(lots, batches, others), ...movements],
        formerNumbers: lots.flatMap(({ formerNumbers = [] }) => formerNumbers),
      });
      for (const use of uses) await records.inventoryMovements.put(use);
    }
    await records.inventoryMovements.put(movement);
  }
}
