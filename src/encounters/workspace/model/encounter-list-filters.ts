/*
 * Narrows a list of encounters to those that match what is typed or chosen, and reads earlier
 * choices back from a value of unknown shape. Reading goes field by field, so one bad value
 * doesn't cost the others. Filtering first asks whether anything is set, then puts each row
 * through status and batch, words, and dates. A row has to pass them all.
 */
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { ENCOUNTER_STATUS_LABELS, type EncounterStatus } from '@/encounters/domain/model/status.ts';
import { localDateOf } from '@/lib/dates.ts';
import { findsWords, searchedBy } from '@/lib/search-text.ts';
import { isKeyOf, textOr } from '@/lib/stored-values.ts';
import { isOneOf, storedFields } from '@/lib/values.ts';

export interface EncounterListFilters {
  search: string;
  clientName: string;
  animalName: string;
  /** Empty for all. */
  status: EncounterStatus | '';
  /** Calendar dates, both included; or empty. */
  dateFrom: string;
  dateTo: string;
  batchOnly: boolean;
}

export const NO_ENCOUNTER_FILTERS: EncounterListFilters = {
  search: '',
  clientName: '',
  animalName: '',
  status: '',
  dateFrom: '',
  dateTo: '',
  batchOnly: false,
};

/** What an earlier day left on the device. */
export function readEncounterListFilters(value: unknown): EncounterListFilters {
  const stored = storedFields<EncounterListFilters>(value);
  return {
    search: textOr(stored.search),
    clientName: textOr(stored.clientName),
    animalName: textOr(stored.animalName),
    status: isKeyOf(ENCOUNTER_STATUS_LABELS, stored.status) ? stored.status : '',
    dateFrom: textOr(stored.dateFrom),
    dateTo: textOr(stored.dateTo),
    batchOnly: stored.batchOnly === true,
  };
}

interface FilteredEncounter
  extends Pick<Encounter, 'clientName' | 'animalNames' | 'status' | 'encounterDate' | 'openedAt'> {
  /** Folded. */
  searchText: string;
}

const isOfClient = searchedBy(({ clientName }: FilteredEncounter) => [clientName]);
const isOfAnimal = searchedBy(({ animalNames }: FilteredEncounter) => animalNames);

export function filterEncounters<Row extends FilteredEncounter>(
  encounters: readonly Row[],
  filters: EncounterListFilters,
): readonly Row[] {
  const { status, batchOnly, dateFrom, dateTo } = filters;
  // With nothing set, the caller gets its own array back, not a copy.
  if (!hasFilters(filters)) return encounters;
  const isFound = findsWords(filters.search);
  const hasClient = isOfClient(filters.clientName);
  const hasAnimal = isOfAnimal(filters.animalName);
  return encounters.filter((encounter) => {
    if (status && encounter.status !== status) return false;
    // Combined with a status other than these two, this leaves no row.
    if (batchOnly && !isOneOf(['batch_pending', 'batch_finalized'], encounter.status)) return false;
    if (!isFound(encounter.searchText) || !hasClient(encounter) || !hasAnimal(encounter)) return false;
    if (!dateFrom && !dateTo) return true;
    // An empty encounterDate counts as missing too, hence || rather than ??.
    const date = localDateOf(encounter.encounterDate || encounter.openedAt || '');
    // Compared as text, which follows the calendar for year-first dates. A row dated on either
    // bound stays.
    return !(dateFrom && date < dateFrom) && !(dateTo && date > dateTo);
  });
}

export function hasFilters(filters: EncounterListFilters): boolean {
  return Object.values(filters).some((value) => (typeof value === 'string' ? value.trim() !== '' : value));
}

/** How many of the further filters are set, for the button that shows them. */
export function countFurtherFilters({ search: _search, ...further }: EncounterListFilters): number {
  // A range with both ends counts as two.
  return Object.values(further).filter((value) => (typeof value === 'string' ? value.trim() !== '' : value))
    .length;
}
