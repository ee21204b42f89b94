/*
 * Loads the waiting visits, names their animals and keeps the filters and ticks of the batch
 * screen. Ticks are held as ids and matched with the loaded rows at each change, so ids, client
 * and total follow the latest data. The filters narrow `rows` alone, which is what `selectVisible`
 * adds from.
 */
import { useCallback, useMemo, useState } from 'react';
import { useLiveQuery } from '@/app/live-query.ts';
import { localDateOf } from '@/lib/dates.ts';
import { sumMoney } from '@/lib/money.ts';
import { searchedBy } from '@/lib/search-text.ts';
import { nameAnimals } from '@/patients/model/animal-names.ts';
import { useAnimalNames } from '@/patients/widgets/live-animal-names.ts';
import { type BatchPendingRow, loadBatchPendingRows } from './load-batch-pending-rows.ts';

export interface BatchClosingFilters {
  clientName: string;
  /** Calendar dates, or empty. */
  dateFrom: string;
  dateTo: string;
}

const NO_ROWS: readonly BatchPendingRow[] = [];

/** The waiting visits and those that are ticked. The filters hide ticked ones, but never leave them out. */
export function useBatchSelection(tickedAtFirst: readonly string[], kmRate: number) {
  const { result, hasFailed, reload } = useLiveQuery(
    useCallback(() => loadBatchPendingRows(kmRate), [kmRate]),
  );
  const [filters, setFilters] = useState<BatchClosingFilters>({ clientName: '', dateFrom: '', dateTo: '' });
  const [tickedIds, setTickedIds] = useState(tickedAtFirst);
  const nameAnimal = useAnimalNames();
  const allRows = useMemo(
    () => (result ?? NO_ROWS).map((row) => ({ ...row, encounter: nameAnimals(row.encounter, nameAnimal) })),
    [result, nameAnimal],
  );
  // In the order in which they were ticked; what somebody else closed meanwhile drops out.
  const selected = useMemo(() => {
    // Looking up by id keeps the order of the ticks, and an id without a row gives nothing. The id
    // itself stays in `tickedIds`, so the visit counts again if its row comes back.
    const rows = new Map(allRows.map((row) => [row.encounter.id, row]));
    return tickedIds.flatMap((id) => rows.get(id) ?? []);
  }, [allRows, tickedIds]);
  const rows = useMemo(() => allRows.filter((row) => passes(row, filters)), [allRows, filters]);
  // The client is that of the visit ticked first, and undefined without a selection. Visits of
  // several clients can be ticked together; nothing here prevents it.
  return {
    rows,
    loading: !result && !hasFailed,
    hasFailed,
    reload,
    filters,
    setFilter: (change: Partial<BatchClosingFilters>) => setFilters({ ...filters, ...change }),
    selectedIds: selected.map(({ encounter }) => encounter.id),
    selectedClientId: selected[0]?.encounter.clientId,
    selectedTotal: sumMoney(selected.map(({ total }) => total)),
    toggle: (id: string) =>
      setTickedIds(tickedIds.includes(id) ? tickedIds.filter((ticked) => ticked !== id) : [...tickedIds, id]),
    // Adds to the ticks and removes none. With `b` ticked and `a` and `b` visible, the result is
    // `b`, `a`: the set drops the second `b` and keeps the first place.
    selectVisible: () =>
      setTickedIds([...new Set([...tickedIds, ...rows.map(({ encounter }) => encounter.id)])]),
    clear: () => setTickedIds([]),
  };
}

const isOfClient = searchedBy(({ encounter }: BatchPendingRow) => [encounter.clientName]);

function passes(row: BatchPendingRow, { clientName, dateFrom, dateTo }: BatchClosingFilters): boolean {
  const date = localDateOf(row.encounter.encounterDate);
  // Both bounds count as inside, and an empty one is not checked. The same day in both fields
  // therefore gives the visits of that one day.
  return isOfClient(clientName)(row) && (!dateFrom || date >= dateFrom) && (!dateTo || date <= dateTo);
}
