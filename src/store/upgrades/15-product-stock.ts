import { listOr, numberOr, textOr } from './stored-values.ts';
import type { UpgradeTransaction } from './transaction.ts';

/** Version 15: every product has lots and a stock, be they empty. */
export async function fillProductStock(transaction: UpgradeTransaction): Promise<void> {
  const now = new Date().toISOString();
  await transaction.table('products').rewrite((product) => ({
    ...product,
    batches: listOr(product.batches),
    stockQuantity: numberOr(product.stockQuantity, 0),
    updatedAt: textOr(product.updatedAt, now),
  }));
}
