/*
 * Stores service records and finds the active ones through the status index, without reading the
 * others.
 */
import type { ServiceRecord } from '@/catalog/model/billables.ts';
import { serviceRecordMapper } from '../mappers.ts';
import { EntityRepository } from './entity-repository.ts';
import { isNotDeleted } from './not-deleted.ts';

export class ServiceRecordsRepository extends EntityRepository<'serviceRecords', ServiceRecord> {
  constructor() {
    super('serviceRecords', serviceRecordMapper);
  }

  async listActive(): Promise<ServiceRecord[]> {
    // A deleted record can still have the status ATIVO, so deletions are filtered out after the
    // lookup.
    return (await this.listWhere('status', 'ATIVO')).filter(isNotDeleted);
  }
}
