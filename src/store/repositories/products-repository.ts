import type { Product } from '@/catalog/model/types.ts';
import { readRecords } from '@/lib/stored-values.ts';
import type { Stored } from '@/lib/values.ts';
import { getDatabase } from '../database.ts';
import { productMapper } from '../mappers.ts';
import { EntityRepository } from './entity-repository.ts';
import { isNotDeleted } from './not-deleted.ts';

export class ProductsRepository extends EntityRepository<'products', Product> {
  constructor() {
    super('products', productMapper);
  }

  /** Filters what was read: a row without a status is an active product, but on no index. */
  async listActive(): Promise<Product[]> {
    const products = await this.list();
    return products.filter((product) => isNotDeleted(product) && product.status === 'ATIVO');
  }

  async getByCode(code: string): Promise<Product | undefined> {
    return (await this.listWhere('code', code))[0];
  }

  /** Finds a product by its barcode or by one of its further barcodes, which no index knows. */
  async getByEan(code: string): Promise<Product | undefined> {
    const ean = code.trim();
    if (ean === '') return undefined;
    const rows = await this.table.toArray();
    const row = rows.find((product) => product.ean === ean || listFurtherEans(product).includes(ean));
    return row && this.mapper.toEntity(row);
  }

  /** Whether any encounter ever used the product, removed lines included. */
  async hasMovements(productId: string): Promise<boolean> {
    const uses = getDatabase().encounterItems.where('catalogItemId').equals(productId);
    return (await uses.limit(1).count()) > 0;
  }
}

/** Rows of early versions have no list, or one that nobody checked. */
function listFurtherEans(product: Stored<Product>): unknown[] {
  return readRecords(product.eanAliases, (alias) => alias['code']);
}
