/*
 * Tells a live list how to read vaccine records, leaving out those marked as deleted.
 */
import type { RecordSource } from '@/app/live-records.ts';
import { vaccineRecordsRepository } from '@/container/index.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import type { VaccineRecord } from '../model/vaccine-record.ts';

/** The newest applications first. */
export const VACCINES: RecordSource<VaccineRecord> = {
  table: 'vaccineRecords',
  listInPages: () => vaccineRecordsRepository.pages(),
  getById: (id) => vaccineRecordsRepository.getById(id),
  isListed: ({ deletedAt }) => !deletedAt,
  // The arguments are swapped to sort downwards: '2027-01-02' comes before '2026-12-30'.
  compare: (a, b) => compareCodeUnits(b.appliedAt, a.appliedAt),
};
