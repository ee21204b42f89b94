/*
 * Stores payable titles through the shared entity repository and finds them by supplier or by
 * source key; either value may belong to several titles, so both lookups give a list, not a single
 * title.
 */
import type { PayableTitle } from '@/finance/model/payable-title.ts';
import { payableTitleMapper } from '../mappers.ts';
import { EntityRepository } from './entity-repository.ts';

export class PayableTitlesRepository extends EntityRepository<'payableTitles', PayableTitle> {
  constructor() {
    super('payableTitles', payableTitleMapper);
  }

  async listBySupplier(supplierId: string): Promise<PayableTitle[]> {
    return this.listWhere('supplierId', supplierId);
  }

  /** All titles of one invoice. */
  async getBySourceKey(sourceKey: string): Promise<PayableTitle[]> {
    return this.listWhere('sourceKey', sourceKey);
  }
}
