/*
 * Lists prescriptions by what they belong to and works out the last number used in a year. The
 * lookups by encounter, animal and client sort their matches in memory, while listRecent pages
 * along the issue-time index.
 */
import {
  compareByIssuedAtDesc,
  normalizePrescription,
  type Prescription,
} from '@/encounters/domain/model/prescription.ts';
import { storedAsIs } from '../mappers.ts';
import { SoftDeletingRepository } from './soft-deleting-repository.ts';

const RECENT_PRESCRIPTIONS = 50;

/** Issued prescriptions, newest first. */
export class PrescriptionsRepository extends SoftDeletingRepository<'prescriptions', Prescription> {
  constructor() {
    super('prescriptions', storedAsIs(normalizePrescription));
  }

  async listByEncounter(encounterId: string): Promise<Prescription[]> {
    return (await this.listWhere('encounterId', encounterId)).sort(compareByIssuedAtDesc);
  }

  async listByAnimal(animalId: string, limit?: number): Promise<Prescription[]> {
    // Sorting comes before the cut, so a limit keeps the newest; without one, slice(0, undefined)
    // keeps them all.
    return (await this.listWhere('animalId', animalId)).sort(compareByIssuedAtDesc).slice(0, limit);
  }

  async listByClient(clientId: string, limit?: number): Promise<Prescription[]> {
    return (await this.listWhere('clientId', clientId)).sort(compareByIssuedAtDesc).slice(0, limit);
  }

  async listRecent(limit = RECENT_PRESCRIPTIONS): Promise<Prescription[]> {
    return this.page({ index: 'issuedAt', limit, descending: true });
  }

  /** The highest sequence that the year has used, 0 for none. Numbers of deleted prescriptions stay taken. */
  async maxNumberForYear(year: number | string): Promise<number> {
    const prefix = `REC-${year}-`;
    // Asks the table directly, since the inherited reads leave deleted rows out.
    const numbers = await this.table.where('prescriptionNumber').startsWith(prefix).keys();
    const sequences = numbers.map((number) => Number(String(number).slice(prefix.length)));
    // Suffixes 00007, 00009 and A become 7, 9 and NaN; NaN is dropped and 9 remains.
    return Math.max(0, ...sequences.filter(Number.isFinite));
  }
}
