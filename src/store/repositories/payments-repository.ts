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

  /** By the time of receipt as it is stored, both ends included. */
  async listReceivedBetween(first: string, last: string): Promise<Payment[]> {
    return this.listBetween('receivedAt', first, last);
  }

  async listOfCharges(chargeIds: readonly string[]): Promise<Payment[]> {
    return this.listWhereAny('chargeId', chargeIds);
  }

  /** Those of all charges from one id to another. */
  async listByCharges(firstId: string, lastId: string): Promise<Payment[]> {
    return this.listBetween('chargeId', firstId, lastId);
  }
}
