/*
 * Holds the state behind the visit list: live records, filters, ticks, and what follows from them.
 * Records are reduced to root visits and given present names, then counted by status, filtered,
 * and searched for those that can join a batch. Filters are written to the device on each change
 * and read back on mount, while ticks last only as long as the component.
 */
import { useEffect, useMemo, useState } from 'react';
import { useLiveRecords } from '@/app/live-records.ts';
import { isRootEncounter } from '@/encounters/domain/model/animal-group.ts';
import type { EncounterStatus } from '@/encounters/domain/model/status.ts';
import { ENCOUNTERS, type EncounterRow } from '@/encounters/domain/widgets/live-encounters.ts';
import {
  type EncounterListFilters,
  filterEncounters,
  hasFilters,
  NO_ENCOUNTER_FILTERS,
  readEncounterListFilters,
} from '@/encounters/workspace/model/encounter-list-filters.ts';
import { type Registries, withPresentNames } from '@/encounters/workspace/model/worklist-row.ts';
import { ANIMALS, CLIENTS } from '@/patients/widgets/live-patients.ts';
import { readPersistentString, writePersistentString } from '@/platform/string-store.ts';

const FILTERS_KEY = 'encounters:list:filters:v1';
/**
 * One shared array, because a new `[]` on each render would make the memos below run again while
 * records are still absent.
 */
const NONE: readonly never[] = [];

/** The clinic's visits, the filters of this device and what they leave. */
export function useEncounterWorklist() {
  const { records = NONE, ...list } = useLiveRecords(ENCOUNTERS);
  const registries = useRegistries();
  // Passed as a function, so the stored text is read and parsed only for the first render.
  const [filters, setFilters] = useState(loadFilters);
  const [tickedIds, setTickedIds] = useState<ReadonlySet<string>>(new Set());
  useEffect(() => {
    writePersistentString(FILTERS_KEY, JSON.stringify(filters));
  }, [filters]);

  const visits = useMemo(
    () => records.filter(isRootEncounter).map((visit) => withPresentNames(visit, registries)),
    [records, registries],
  );
  // Counted before filtering, so the numbers by status do not move with the filters.
  const counts = useMemo(() => countByStatus(visits), [visits]);
  const visible = useMemo(() => filterEncounters(visits, filters), [visits, filters]);
  const eligible = useMemo(() => visible.filter(isEligibleForBatch), [visible]);

  return {
    ...list,
    loading: !list.isComplete && !list.hasFailed,
    total: records.length,
    visible,
    countOf: (status: EncounterStatus) => counts.get(status) ?? 0,
    registries,

    filters,
    isFiltered: hasFilters(filters),
    // Merges into the current state rather than the rendered one, so two changes made in the same
    // event both hold.
    updateFilters: (changes: Partial<EncounterListFilters>) =>
      setFilters((current) => ({ ...current, ...changes })),
    clearFilters: () => setFilters(NO_ENCOUNTER_FILTERS),

    /** For closing them together; those that a filter hides stay ticked. */
    tickedIds,
    eligible,
    // Works on a copy, as React would not notice a change within the same set. `delete` returns
    // false for an id that was not there, which is when it is added.
    toggle(id: string) {
      const next = new Set(tickedIds);
      if (!next.delete(id)) next.add(id);
      setTickedIds(next);
    },
    // Replaces the ticks with the eligible visits in sight; hidden ones ticked earlier are
    // dropped.
    tickEligible: () => setTickedIds(new Set(eligible.map(({ id }) => id))),
    clearTicks: () => setTickedIds(new Set()),
  };
}

export type EncounterWorklist = ReturnType<typeof useEncounterWorklist>;

export function isEligibleForBatch({ status }: Pick<EncounterRow, 'status'>): boolean {
  return status === 'batch_pending';
}

function useRegistries(): Registries {
  const { records: clients = NONE } = useLiveRecords(CLIENTS);
  const { records: animals = NONE } = useLiveRecords(ANIMALS);
  // Maps give the rows a lookup by id, and the memo keeps them the same until clients or animals
  // change, which would otherwise recompute every visit.
  return useMemo(
    () => ({
      clients: new Map(clients.map((client) => [client.id, client])),
      animals: new Map(animals.map((animal) => [animal.id, animal])),
    }),
    [clients, animals],
  );
}

function countByStatus(visits: readonly EncounterRow[]): ReadonlyMap<EncounterStatus, number> {
  const counts = new Map<EncounterStatus, number>();
  for (const { status } of visits) counts.set(status, (counts.get(status) ?? 0) + 1);
  return counts;
}

/**
 * Nothing stored is read as an empty object. Text that is not valid JSON, or that the reader
 * throws on, leads to no filters instead of a broken page.
 */
function loadFilters(): EncounterListFilters {
  try {
    return readEncounterListFilters(JSON.parse(readPersistentString(FILTERS_KEY) ?? '{}'));
  } catch {
    return NO_ENCOUNTER_FILTERS;
  }
}
