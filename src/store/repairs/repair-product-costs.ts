/*
 * Corrects cost fields of products that were stored at a wrong decimal scale.
 * repairProductCostFields judges one product at a time; where it finds something, the product is
 * stored first and then handed on with an audit event for sending. The caller gets back all
 * products, corrected or not, and a separate list of the repairs.
 */
import { presentFields } from '@/lib/stored-values.ts';
import { findVersionAtServer } from '../repositories/products-repository.ts';
import { textOr } from '../upgrades/stored-values.ts';
import type { StoredRow, UpgradeTransaction } from '../upgrades/transaction.ts';
import { type CostScaleRepair, repairProductCostFields } from './cost-scale.ts';
import { recordRecurringRepair } from './repaired-record.ts';

export interface ProductCostRepair {
  productId: string;
  repairs: CostScaleRepair[];
}

/** Gives the products as they are now, and what was wrong with which. */
export async function repairProductCosts(
  transaction: UpgradeTransaction,
  storedProducts: readonly StoredRow<'products'>[],
  now: string,
): Promise<{ products: StoredRow<'products'>[]; repairedProducts: ProductCostRepair[] }> {
  const products: StoredRow<'products'>[] = [];
  const repairedProducts: ProductCostRepair[] = [];
  for (const stored of storedProducts) {
    const { product, repairs } = repairProductCostFields(stored);
    // Untouched products are returned as well, in the order given. The returned row has the
    // corrected costs, but not the new time of change, which goes only into the stored and the
    // sent row.
    products.push(product);
    // Without a repair the row keeps its time of change, and nothing is sent.
    if (repairs.length === 0) continue;
    const repaired = { ...product, updatedAt: now };
    // Without the version before, this device's old stock would go out as a change of its own.
    const atServer = stored.atServer ?? findVersionAtServer(stored);
    await transaction.table('products').put({ ...repaired, ...presentFields({ atServer }) });
    await sendProduct(transaction, repaired, repairs, now);
    repairedProducts.push({ productId: textOr(product.id), repairs });
  }
  return { products, repairedProducts };
}

async function sendProduct(
  transaction: UpgradeTransaction,
  product: StoredRow<'products'>,
  repairs: CostScaleRepair[],
  now: string,
): Promise<void> {
  const productId = textOr(product.id);
  // The ids are built from the product alone and stay the same when a later run repairs it again;
  // the payload then tells of the later repairs.
  const event = {
    id: `repair-reference-cost-scale-product-${productId}`,
    entityName: 'product',
    entityId: productId,
    eventType: 'product_reference_cost_scale_repaired',
    payload: {
      productId,
      productName: product.name ?? null,
      repairs,
      reason: 'Product monetary cost fields were persisted with decimal scale expanded by a locale parser.',
    },
    module: 'products',
    aggregateId: productId,
  };
  await recordRecurringRepair(transaction, now, event, {
    id: `repair-reference-cost-scale-products-${productId}`,
    table: 'products',
    record: product,
    key: `products:${productId}:repair-reference-cost-scale`,
    correlationId: `repair-reference-cost-scale:product:${productId}`,
  });
}
