/*
 * Turns vaccine records into rows for a history list, then narrows, counts and labels them.
 * `withBoosterStatuses` has to run first: the filter, the summary and the label read the two
 * booster flags that it sets and don't work them out again. Nothing is kept between calls, so the
 * flags are as old as the last pass over the records.
 */
import { localDateOf } from '@/lib/dates.ts';
import { searchedBy } from '@/lib/search-text.ts';
import type { Animal } from '@/patients/model/animal.ts';
import type { VaccineWithBooster } from './vaccination-document.ts';
import { findLastApplications, isBoosterOpen, withBoosterStatus } from './vaccine-booster.ts';
import type { VaccineRecord } from './vaccine-record.ts';

export interface VaccineFilters {
  search: string;
  animalName: string;
  /** Calendar dates, or empty. */
  dateFrom: string;
  dateTo: string;
  dueSoon: boolean;
  overdue: boolean;
}

export const DEFAULT_VACCINE_FILTERS: VaccineFilters = {
  search: '',
  animalName: '',
  dateFrom: '',
  dateTo: '',
  dueSoon: false,
  overdue: false,
};

/** The booster of each record as it stands now, under the animal's present name. */
export function withBoosterStatuses(
  records: readonly VaccineRecord[],
  animals: readonly Animal[],
): VaccineWithBooster[] {
  // Needs the full history, not a filtered one: an earlier dose is closed by a later dose of the
  // same vaccine to the same animal, and with the later one left out it would look open again.
  const lastApplications = findLastApplications(records);
  const animalsById = new Map(animals.map((animal) => [animal.id, animal]));
  return records.map((record) => {
    const animal = animalsById.get(record.animalId);
    // An animal that isn't in the list, or has no name, leaves the name that the record was saved
    // with.
    const named = { ...record, animalName: animal?.name || record.animalName };
    return withBoosterStatus(named, isBoosterOpen(record, animal, lastApplications));
  });
}

const isOfAnimal = searchedBy(({ animalName }: VaccineWithBooster) => [animalName]);
const findsVaccine = searchedBy(({ vaccineName, animalName, batchNumber }: VaccineWithBooster) => [
  vaccineName,
  animalName,
  batchNumber,
]);

export function filterVaccineRecords(
  records: readonly VaccineWithBooster[],
  filters: VaccineFilters,
): VaccineWithBooster[] {
  const isFound = findsVaccine(filters.search);
  const hasAnimal = isOfAnimal(filters.animalName);
  const { dateFrom, dateTo } = filters;
  // Days compare as text, which follows the calendar for YYYY-MM-DD, and both ends count: from and
  // to 2026-03-05 finds that whole day.
  return records.filter(
    (record) =>
      (!filters.overdue || record.isBoosterOverdue) &&
      (!filters.dueSoon || record.isBoosterDueSoon) &&
      isFound(record) &&
      hasAnimal(record) &&
      (!dateFrom || localDateOf(record.appliedAt) >= dateFrom) &&
      (!dateTo || localDateOf(record.appliedAt) <= dateTo),
  );
}

export function summarizeVaccineRecords(records: readonly VaccineWithBooster[]) {
  return {
    total: records.length,
    dueSoon: records.filter(({ isBoosterDueSoon }) => isBoosterDueSoon).length,
    overdue: records.filter(({ isBoosterOverdue }) => isBoosterOverdue).length,
  };
}

/** A booster that was given, or whose animal died, asks for nothing any more. */
export function vaccineBoosterState(record: VaccineWithBooster) {
  if (!record.nextBoosterAt) return { label: 'Sem reforço', tone: 'neutral' } as const;
  if (record.isBoosterOverdue) return { label: 'Reforço vencido', tone: 'danger' } as const;
  if (record.isBoosterDueSoon) return { label: 'Reforço próximo', tone: 'warning' } as const;
  return { label: 'Em dia', tone: 'success' } as const;
}
