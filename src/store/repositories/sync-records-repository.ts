/*
 * Stores the sync state of entities and finds it by status or by the entity it belongs to.
 */
import type { SyncRecord, SyncRecordStatus } from '@/sync/model/sync-record.ts';
import { syncRecordMapper } from '../mappers.ts';
import { EntityRepository } from './entity-repository.ts';

export class SyncRecordsRepository extends EntityRepository<'syncRecords', SyncRecord> {
  constructor() {
    super('syncRecords', syncRecordMapper);
  }

  async listByStatus(status: SyncRecordStatus): Promise<SyncRecord[]> {
    return this.listWhere('syncStatus', status);
  }

  async countByStatus(status: SyncRecordStatus): Promise<number> {
    // Counts on the index, without loading or mapping the records.
    return this.table.where('syncStatus').equals(status).count();
  }

  async getByEntity(entityName: string, entityId: string): Promise<SyncRecord | undefined> {
    // The compound index takes its values in exactly this order, name before id. Without a match
    // first() gives undefined, which is passed on unmapped.
    const row = await this.table.where('[entityName+entityId]').equals([entityName, entityId]).first();
    return row && this.mapper.toEntity(row);
  }

  async save(record: SyncRecord): Promise<void> {
    await this.upsert(record);
  }
}
