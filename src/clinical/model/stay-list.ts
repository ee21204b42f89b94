import { foldSearchText } from '@/lib/search-text.ts';
import {
  countDelayedTasks,
  type Hospitalization,
  isActiveHospitalization,
  type TriageLevel,
} from './hospitalization.ts';

export interface StayFilters {
  search: string;
  triageLevel: TriageLevel | '';
  wardId: string;
  onlyDelayed: boolean;
}

export const DEFAULT_STAY_FILTERS: StayFilters = {
  search: '',
  triageLevel: '',
  wardId: '',
  onlyDelayed: false,
};

const searchTexts = new WeakMap<Hospitalization, string>();

/** Folded once for each stay: ten years of them at each letter would hold up the typing. */
function searchTextOf(stay: Hospitalization): string {
  const known = searchTexts.get(stay);
  if (known !== undefined) return known;
  const { animalName, clientName, responsibleVet, admissionReason, bed, ward } = stay;
  const texts = [animalName, clientName, responsibleVet, admissionReason, bed.label, ward.name];
  const folded = foldSearchText(texts.join(' '));
  searchTexts.set(stay, folded);
  return folded;
}

export function filterStays(
  stays: readonly Hospitalization[],
  { search, triageLevel, wardId, onlyDelayed }: StayFilters,
  now: string,
): Hospitalization[] {
  const text = foldSearchText(search);
  return stays.filter(
    (stay) =>
      (triageLevel === '' || stay.triageLevel === triageLevel) &&
      (wardId === '' || stay.ward.id === wardId) &&
      (!onlyDelayed || countLateDoses(stay, now) > 0) &&
      (text === '' || searchTextOf(stay).includes(text)),
  );
}

/** What was open at a discharge isn't late: nobody will give it any more. */
export function countLateDoses(stay: Hospitalization, now: string): number {
  return isActiveHospitalization(stay) ? countDelayedTasks(stay, now) : 0;
}
