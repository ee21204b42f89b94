import type { Product } from '@/catalog/model/product-record.ts';
import type { Stores } from '@/store/types.ts';
import { sumOpenPurchases } from '../model/open-purchases.ts';
import { computePurchaseSuggestion, type PurchaseSuggestion } from '../model/purchase-suggestion.ts';

/** For the products that somebody is choosing from: all movements of the whole catalog would take seconds to read. */
export class SuggestPurchasesUseCase {
  private readonly stores: Pick<Stores, 'inventoryMovements' | 'purchaseOrders'>;

  constructor(stores: Pick<Stores, 'inventoryMovements' | 'purchaseOrders'>) {
    this.stores = stores;
  }

  async execute(
    products: readonly Product[],
    asOf = new Date().toISOString(),
  ): Promise<Map<string, PurchaseSuggestion>> {
    const { inventoryMovements, purchaseOrders } = this.stores;
    const openPurchases = sumOpenPurchases(await purchaseOrders.listOpen(), products);
    const suggestions = await Promise.all(
      products.map(async (product) => {
        const movements = await inventoryMovements.listByProductId(product.id);
        const openPurchaseQuantity = openPurchases.get(product.id) ?? 0;
        return computePurchaseSuggestion(product, { movements, openPurchaseQuantity, asOf });
      }),
    );
    return new Map(suggestions.map((suggestion) => [suggestion.productId, suggestion]));
  }
}
