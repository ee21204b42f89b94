/*
 * Narrows a list of stays to those that meet the filters in use, and counts the late doses of a
 * stay that is still active.
 */
import { searchedBy } from '@/lib/search-text.ts';
import { isActiveHospitalization } from './hospitalization.ts';
import type { Hospitalization, TriageLevel } from './hospitalization-record.ts';
import { countDelayedTasks } from './treatment-task.ts';

export interface StayFilters {
  search: string;
  triageLevel: TriageLevel | '';
  wardId: string;
  onlyDelayed: boolean;
}

/**
 * An empty string or false switches a filter off, so these defaults let the list through as far as
 * ward, triage and delay go.
 */
export const DEFAULT_STAY_FILTERS: StayFilters = {
  search: '',
  triageLevel: '',
  wardId: '',
  onlyDelayed: false,
};

const findsStay = searchedBy((stay: Hospitalization) => {
  const { animalName, clientName, responsibleVet, admissionReason, bed, ward } = stay;
  return [animalName, clientName, responsibleVet, admissionReason, bed.label, ward.name];
});

export function filterStays(
  stays: readonly Hospitalization[],
  { search, triageLevel, wardId, onlyDelayed }: StayFilters,
  now: string,
): Hospitalization[] {
  // Called once for the whole list; the predicate it returns runs last, only for stays that passed
  // the other tests.
  const isFound = findsStay(search);
  return stays.filter(
    (stay) =>
      (triageLevel === '' || stay.triageLevel === triageLevel) &&
      (wardId === '' || stay.ward.id === wardId) &&
      (!onlyDelayed || countLateDoses(stay, now) > 0) &&
      isFound(stay),
  );
}

/** What was open at a discharge isn't late: nobody will give it any more. */
export function countLateDoses(stay: Hospitalization, now: string): number {
  return isActiveHospitalization(stay) ? countDelayedTasks(stay, now) : 0;
}
