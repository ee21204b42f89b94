import type { Product } from '@/catalog/model/product-record.ts';
import type { Stores } from '@/store/types.ts';
import { sumOpenPurchases } from '../model/open-purchases.ts';
import { computePurchaseSuggestion, type PurchaseSuggestion } from '../model/purchase-suggestion.ts';

type SuggestionStores = Pick<Stores, 'inventoryMovements' | 'products' | 'purchaseOrders'>;

/** For the products that somebody is choosing from: all movements of the whole catalog would take seconds to read. */
export class SuggestPurchasesUseCase {
  private readonly stores: SuggestionStores;

  constructor(stores: SuggestionStores) {
    this.stores = stores;
  }

  async execute(
    products: readonly Product[],
    asOf = new Date().toISOString(),
  ): Promise<Map<string, PurchaseSuggestion>> {
    const { inventoryMovements, purchaseOrders } = this.stores;
    // A list that no screen has shown for a while begins with the stock of then.
    const current = await this.stores.products.getMany(products.map(({ id }) => id));
    const openPurchases = sumOpenPurchases(await purchaseOrders.listOpen(), products);
    const suggestions = await Promise.all(
      products.map(async (listed) => {
        const product = current.get(listed.id) ?? listed;
        const movements = await inventoryMovements.listByProductId(product.id);
        const openPurchaseQuantity = openPurchases.get(product.id) ?? 0;
        return computePurchaseSuggestion(product, { movements, openPurchaseQuantity, asOf });
      }),
    );
    return new Map(suggestions.map((suggestion) => [suggestion.productId, suggestion]));
  }
}
