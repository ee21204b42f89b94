import { useMemo, useState } from 'react';
import { useCurrentMinute } from '@/app/current-minute.ts';
import { useFormLeftBehind } from '@/app/kept-form.ts';
import { useLiveRecords } from '@/app/live-records.ts';
import {
  filterPayables,
  NO_PAYABLE_FILTERS,
  type PayableFilters,
  summarizePayables,
  withShownStatus,
} from '@/finance/model/payable-list.ts';
import type { PayableTitle } from '@/finance/model/payable-title.ts';
import { PAYABLES } from '@/finance/widgets/live-payables.ts';

const NO_TITLES: readonly PayableTitle[] = [];

interface OpenForm {
  /** The title to settle; without one, a new one is entered. */
  titleId?: string;
  typed?: unknown;
}

/** What the clinic owes, the titles that the filters leave, and what is open of them. */
export function usePayables() {
  const { records = NO_TITLES, ...list } = useLiveRecords(PAYABLES);
  const minute = useCurrentMinute();
  const now = useMemo(() => new Date(minute), [minute]);
  const titles = useMemo(() => records.map((title) => withShownStatus(title, now)), [records, now]);
  const [filters, setFilters] = useState(NO_PAYABLE_FILTERS);
  const visibleTitles = useMemo(() => filterPayables(titles, filters, now), [titles, filters, now]);
  const [selectedId, setSelectedId] = useState<string>();
  const [form, setForm] = useState<OpenForm | null>(null);

  useFormLeftBehind('payable', form ? undefined : async () => undefined, (_title, typed) =>
    setForm({ typed }),
  );
  useFormLeftBehind('payable-settlement', form ? undefined : PAYABLES.getById, (title, typed) => {
    if (title) setForm({ titleId: title.id, typed });
  });

  return {
    ...list,
    now,
    titles,
    visibleTitles,
    loading: !list.isComplete && !list.hasFailed,
    summary: useMemo(() => summarizePayables(titles, now), [titles, now]),
    filters,
    updateFilters: (changes: Partial<PayableFilters>) =>
      setFilters((current) => ({ ...current, ...changes })),
    hasFilters: filters !== NO_PAYABLE_FILTERS,
    clearFilters: () => setFilters(NO_PAYABLE_FILTERS),
    /** What somebody chose; `shown` is the title beside the list, the first one until then. */
    selected: visibleTitles.find(({ id }) => id === selectedId),
    shown: visibleTitles.find(({ id }) => id === selectedId) ?? visibleTitles[0],
    select: (id: string | undefined) => setSelectedId(id),
    creating: form && !form.titleId ? form : null,
    settling: form?.titleId
      ? { typed: form.typed, title: titles.find(({ id }) => id === form.titleId) }
      : null,
    create: () => setForm({}),
    settle: ({ id }: PayableTitle) => setForm({ titleId: id }),
    closeForm: () => setForm(null),
  };
}

export type Payables = ReturnType<typeof usePayables>;
