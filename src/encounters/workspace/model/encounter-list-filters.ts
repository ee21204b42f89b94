import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { ENCOUNTER_STATUS_LABELS, type EncounterStatus } from '@/encounters/domain/model/status.ts';
import { localDateOf } from '@/lib/dates.ts';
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

type FilteredEncounter = Pick<
  Encounter,
  'encounterNumber' | 'clientName' | 'animalNames' | 'status' | 'encounterDate' | 'openedAt'
>;

/** Ten years of visits are searched at each letter: their texts are written in lower case once. */
const searchTexts = new WeakMap<FilteredEncounter, string>();

export function filterEncounters<Row extends FilteredEncounter>(
  encounters: readonly Row[],
  filters: EncounterListFilters,
): readonly Row[] {
  const { status, batchOnly, dateFrom, dateTo } = filters;
  const [search, client, animal] = [filters.search, filters.clientName, filters.animalName].map(inLowerCase);
  if (!hasFilters(filters)) return encounters;
  return encounters.filter((encounter) => {
    if (status && encounter.status !== status) return false;
    if (batchOnly && !isOneOf(['batch_pending', 'batch_finalized'], encounter.status)) return false;
    if (search && !searchTextOf(encounter).includes(search)) return false;
    if (client && !inLowerCase(encounter.clientName).includes(client)) return false;
    if (animal && !inLowerCase(encounter.animalNames.join(' ')).includes(animal)) return false;
    if (!dateFrom && !dateTo) return true;
    const date = localDateOf(encounter.encounterDate || encounter.openedAt || '');
    return !(dateFrom && date < dateFrom) && !(dateTo && date > dateTo);
  });
}

export function hasFilters(filters: EncounterListFilters): boolean {
  return Object.values(filters).some((value) => (typeof value === 'string' ? value.trim() !== '' : value));
}

/** How many of the further filters are set, for the button that shows them. */
export function countFurtherFilters({ search: _search, ...further }: EncounterListFilters): number {
  return Object.values(further).filter((value) => (typeof value === 'string' ? value.trim() !== '' : value))
    .length;
}

function searchTextOf(encounter: FilteredEncounter): string {
  const { encounterNumber, clientName, animalNames } = encounter;
  const known =
    searchTexts.get(encounter) ?? inLowerCase([encounterNumber, clientName, ...animalNames].join(' '));
  searchTexts.set(encounter, known);
  return known;
}

/** Accents count here, unlike in the search for clients. */
function inLowerCase(text: string): string {
  return text.trim().toLocaleLowerCase('pt-BR');
}
