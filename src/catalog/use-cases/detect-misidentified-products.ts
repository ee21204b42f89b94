/*
 * Compares the names on past sales with the products as they are now and lists those that differ,
 * changing nothing.
 */
import {
  type MisidentifiedProductCandidate,
  MisnamedItems,
} from '@/encounters/domain/model/misnamed-items.ts';
import type { Stores } from '@/store/types.ts';

/** Finds products whose past sales bear another name than the product has now. */
export class DetectMisidentifiedProductsUseCase {
  private readonly stores: Pick<Stores, 'products' | 'encounterItems'>;

  constructor(stores: Pick<Stores, 'products' | 'encounterItems'>) {
    this.stores = stores;
  }

  async execute(): Promise<MisidentifiedProductCandidate[]> {
    const misnamed = new MisnamedItems(await this.stores.products.list());
    // Lines come page by page and are added one at a time, so the full history needn't be loaded
    // at once.
    for await (const items of this.stores.encounterItems.pages()) {
      for (const item of items) misnamed.add(item);
    }
    return misnamed.listCandidates();
  }
}
