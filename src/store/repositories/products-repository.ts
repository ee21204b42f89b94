import { normalizeProduct } from '@/catalog/model/product.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import type { ProductAtServer } from '@/catalog/model/shared-stock.ts';
import { presentFields, readRecords } from '@/lib/stored-values.ts';
import type { Stored } from '@/lib/values.ts';
import { getDatabase } from '../database.ts';
import { productMapper } from '../mappers.ts';
import type { ProductRow } from '../rows.ts';
import { transactionOver } from '../transactions.ts';
import { EntityRepository } from './entity-repository.ts';
import { isNotDeleted } from './not-deleted.ts';

export class ProductsRepository extends EntityRepository<'products', Product> {
  constructor() {
    super('products', productMapper);
  }

  /**
   * Whoever changes a product comes through here, and need not think of the sync: the first change after the server's
   * last word keeps the version that was changed.
   */
  override async upsert(product: Product): Promise<void> {
    await this.saveMany([product]);
  }

  override async saveMany(products: readonly Product[]): Promise<void> {
    await transactionOver('products').run(async () => {
      const rows = await this.table.bulkGet(products.map(({ id }) => id));
      await this.table.bulkPut(products.map((product, index) => changeRow(rows[index], product)));
    });
  }

  /** For the sync alone, as `putVersion`. */
  async readAtServer(id: string): Promise<ProductAtServer | undefined> {
    const atServer = (await this.table.get(id))?.atServer;
    return atServer && { ...atServer, version: this.mapper.toEntity(atServer.version) };
  }

  /** Without `atServer` it is the server's own version. */
  async putVersion(product: Product, atServer?: ProductAtServer): Promise<void> {
    await this.table.put({ ...product, ...presentFields({ atServer }) });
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

/** What concerns the sync comes from the stored row. */
function changeRow(row: ProductRow | undefined, { stockMarks: _outdated, ...product }: Product): ProductRow {
  // Another device can only have created the same product from the same invoice.
  const atServer = row ? (row.atServer ?? findVersionAtServer(row)) : { version: product, sent: {} };
  return { ...product, ...presentFields({ stockMarks: row?.stockMarks, atServer }) };
}

/**
 * The stored version, as long as nobody has changed it here. Unknown of a change that an earlier program stored and
 * never sent: there the later version wins.
 */
export function findVersionAtServer(row: Stored<ProductRow>): ProductAtServer | undefined {
  const version = normalizeProduct(row);
  return version.syncStatus === 'synced' ? { version, sent: {} } : undefined;
}

/** Rows of early versions have no list, or one that nobody checked. */
function listFurtherEans(product: Stored<Product>): unknown[] {
  return readRecords(product.eanAliases, (alias) => alias['code']);
}
