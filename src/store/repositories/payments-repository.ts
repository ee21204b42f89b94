import type { Payment } from '@/finance/model/receivables.ts';
import { paymentMapper } from '../mappers.ts';
import { EntityRepository } from './entity-repository.ts';

export class PaymentsRepository extends EntityRepository<'payments', Payment> {
  constructor() {
    super('payments', paymentMapper);
  }

  /** Payments and reversals. */
  async listByCharge(chargeId: string): Promise<Payment[]> {
    return this.listWhere('chargeId', chargeId);
  }

  /** By the time of receipt, reversals among them. */
  async listReceivedSince(time: string): Promise<Payment[]> {
    return this.toEntities(await this.table.where('receivedAt').aboveOrEqual(time).toArray());
  }

  /** Those of all charges from one id to another. */
  async listByCharges(firstId: string, lastId: string): Promise<Payment[]> {
    return this.listBetween('chargeId', firstId, lastId);
  }
}
