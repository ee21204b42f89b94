/*
 * Tells a live list how to read and order the hospital stays, leaving none out.
 */
import type { RecordSource } from '@/app/live-records.ts';
import { hospitalizationIdOf } from '@/clinical/model/hospitalization.ts';
import { hospitalizations } from '@/container/clinical.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import type { Hospitalization } from '../model/hospitalization-record.ts';

/** The newest admission first. */
export const STAYS: RecordSource<Hospitalization> = {
  table: 'appState',
  idOfRow: hospitalizationIdOf,
  listInPages: () => hospitalizations.pages(),
  getById: (id) => hospitalizations.getById(id),
  isListed: () => true,
  // Stays with the same admission time are ordered by id, so that they don't change places between
  // two sorts.
  compare: (a, b) => compareCodeUnits(b.admittedAt, a.admittedAt) || compareCodeUnits(a.id, b.id),
};
