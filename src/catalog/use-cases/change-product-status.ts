/*
 * Gives one product a new status and stamps the moment of the change.
 */
import { answer, refuse } from '@/lib/refusal.ts';
import type { RecordWriters } from '@/store/types.ts';
import type { ProductStatus } from '../model/product-vocabulary.ts';

/** Takes a product out of the catalog's daily use, or brings it back. */
export class ChangeProductStatusUseCase {
  private readonly records: Pick<RecordWriters, 'products'>;

  constructor(records: Pick<RecordWriters, 'products'>) {
    this.records = records;
  }

  execute({ productId, status }: { productId: string; status: ProductStatus }) {
    return answer(async () => {
      // The new record is built from the stored one, so its other fields carry over; an unknown id
      // is refused before there is anything to return.
      const product = await this.records.products.change(productId, (stored) => {
        if (!stored) refuse('Produto não encontrado.');
        return { ...stored, status, updatedAt: new Date().toISOString() };
      });
      return { product };
    });
  }
}
