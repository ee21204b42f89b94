import type { PurchaseOrder } from '@/purchasing/model/order.ts';
import type { PurchaseOrderStatus } from '@/purchasing/model/order-status.ts';
import { purchaseOrderMapper } from '../mappers.ts';
import { EntityRepository } from './entity-repository.ts';
import { isNotDeleted } from './not-deleted.ts';

export class PurchaseOrdersRepository extends EntityRepository<'purchaseOrders', PurchaseOrder> {
  constructor() {
    super('purchaseOrders', purchaseOrderMapper);
  }

  protected override isListed(order: PurchaseOrder): boolean {
    return isNotDeleted(order);
  }

  /** Those of which goods may still arrive. */
  async listOpen(): Promise<PurchaseOrder[]> {
    return this.listWithout('received', 'cancelled', 'closed');
  }

  /** Those with which somebody still has something to do: also what has arrived, and has to be closed. */
  async listUnfinished(): Promise<PurchaseOrder[]> {
    return this.listWithout('cancelled', 'closed');
  }

  async listByStatus(status: PurchaseOrderStatus): Promise<PurchaseOrder[]> {
    return (await this.listWhere('status', status)).filter(isNotDeleted);
  }

  /** Deleted orders are found too: their numbers stay taken. */
  async getByNumber(number: string): Promise<PurchaseOrder | undefined> {
    return (await this.listWhere('number', number))[0];
  }

  async findByIdempotencyKey(key: string): Promise<PurchaseOrder | undefined> {
    return (await this.listWhere('idempotencyKey', key))[0];
  }

  /** Ten years of finished orders stay unread. */
  private async listWithout(...statuses: readonly PurchaseOrderStatus[]): Promise<PurchaseOrder[]> {
    const rows = await this.table.where('status').noneOf(statuses).toArray();
    return this.toEntities(rows.filter(isNotDeleted));
  }
}
