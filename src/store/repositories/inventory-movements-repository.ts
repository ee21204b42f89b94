import type { InventoryMovement } from '@/catalog/model/stock-types.ts';
import { inventoryMovementMapper } from '../mappers.ts';
import { EntityRepository } from './entity-repository.ts';

export class InventoryMovementsRepository extends EntityRepository<'inventoryMovements', InventoryMovement> {
  constructor() {
    super('inventoryMovements', inventoryMovementMapper);
  }

  async listByProductId(productId: string): Promise<InventoryMovement[]> {
    return this.listWhere('productId', productId);
  }

  /** All that the lines of visits have moved. */
  async listBySourceItems(itemIds: readonly string[]): Promise<InventoryMovement[]> {
    return this.listWhereAny('sourceItemId', itemIds);
  }

  /** All that a visit has moved, by lines that were removed since too. */
  async listBySource(sourceId: string): Promise<InventoryMovement[]> {
    return this.listWhere('sourceId', sourceId);
  }

  /** Of a few months, for what the clinic uses; both ends are included. */
  async listBetweenTimes(from: string, to: string): Promise<InventoryMovement[]> {
    return this.listBetween('occurredAt', from, to);
  }

  /** All that a supplier's invoice has moved. */
  async listByPurchase(documentKey: string): Promise<InventoryMovement[]> {
    return this.listByKeysOf(`purchase:${documentKey}`);
  }

  /** All that somebody counted of a product, or wrote off. */
  async listCounted(productId: string): Promise<InventoryMovement[]> {
    const counted = await this.listByKeysOf(`manual-adjustment:${productId}`);
    return [...counted, ...(await this.listByKeysOf(`write-off:${productId}`))];
  }

  async findByIdempotencyKey(key: string): Promise<InventoryMovement | undefined> {
    return (await this.listWhere('idempotencyKey', key))[0];
  }

  async findManyByIdempotencyKeys(keys: readonly string[]): Promise<InventoryMovement[]> {
    return this.listWhereAny('idempotencyKey', keys);
  }

  private listByKeysOf(origin: string): Promise<InventoryMovement[]> {
    return this.listBetween('idempotencyKey', `${origin}:`, `${origin}:\uffff`);
  }
}
