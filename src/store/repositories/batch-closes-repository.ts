import { type BatchClose, normalizeBatchClose } from '@/finance/model/batch-close.ts';
import type { BatchCloseStatus } from '@/finance/model/receivable-labels.ts';
import { storedAsIs } from '../mappers.ts';
import { EntityRepository } from './entity-repository.ts';

export class BatchClosesRepository extends EntityRepository<'batchCloses', BatchClose> {
  constructor() {
    super('batchCloses', storedAsIs(normalizeBatchClose));
  }

  /** Newest first; a batch that never was executed is not among them. */
  override async list(): Promise<BatchClose[]> {
    return this.toEntities(await this.table.orderBy('executedAt').reverse().toArray());
  }

  async listByClient(clientId: string): Promise<BatchClose[]> {
    return this.listWhere('clientId', clientId);
  }

  async listByStatus(status: BatchCloseStatus): Promise<BatchClose[]> {
    return this.listWhere('status', status);
  }

  /** No index knows a batch's encounters; ten years of batches are only some hundreds for each farm. */
  async getByEncounterId(encounterId: string): Promise<BatchClose | undefined> {
    return (await this.list()).find((batchClose) => batchClose.encounterIds.includes(encounterId));
  }
}
