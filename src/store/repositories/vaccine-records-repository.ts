/*
 * Keeps deleted vaccine records out of what callers list. The one rule, `isNotDeleted`, is applied
 * in the `isListed` override and again in both look-ups, which filter the rows that `listWhere`
 * finds by index.
 */
import type { VaccineRecord } from '@/clinical/model/vaccine-record.ts';
import { vaccineRecordMapper } from '../mappers.ts';
import { EntityRepository } from './entity-repository.ts';
import { isNotDeleted } from './not-deleted.ts';

export class VaccineRecordsRepository extends EntityRepository<'vaccineRecords', VaccineRecord> {
  constructor() {
    super('vaccineRecords', vaccineRecordMapper);
  }

  protected override isListed(record: VaccineRecord): boolean {
    return isNotDeleted(record);
  }

  async listByAnimal(animalId: string): Promise<VaccineRecord[]> {
    return (await this.listWhere('animalId', animalId)).filter(isNotDeleted);
  }

  async listByEncounter(encounterId: string): Promise<VaccineRecord[]> {
    return (await this.listWhere('encounterId', encounterId)).filter(isNotDeleted);
  }
}
