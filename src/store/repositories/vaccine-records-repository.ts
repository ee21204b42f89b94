import type { VaccineRecord } from '@/clinical/model/vaccine.ts';
import { vaccineRecordMapper } from '../mappers.ts';
import { EntityRepository } from './entity-repository.ts';
import { isLive } from './live-records.ts';

export class VaccineRecordsRepository extends EntityRepository<'vaccineRecords', VaccineRecord> {
  constructor() {
    super('vaccineRecords', vaccineRecordMapper);
  }

  protected override isListed(record: VaccineRecord): boolean {
    return isLive(record);
  }

  async listByAnimal(animalId: string): Promise<VaccineRecord[]> {
    return (await this.listWhere('animalId', animalId)).filter(isLive);
  }

  async listByEncounter(encounterId: string): Promise<VaccineRecord[]> {
    return (await this.listWhere('encounterId', encounterId)).filter(isLive);
  }
}
