import { isOneOf } from '@/lib/values.ts';
import type { PurchaseOrder, PurchaseOrderStatus } from '@/purchasing/model/order.ts';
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

  async listOpen(): Promise<PurchaseOrder[]> {
    const orders = await this.list();
    return orders.filter(({ status }) => !isOneOf(['received', 'cancelled', 'closed'], status));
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
}
