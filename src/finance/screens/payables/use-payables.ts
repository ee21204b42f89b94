/*
 * Holds the state behind the payables screen: live titles, filters, selection, the open form and
 * the cancellation question. Records flow one way, first given the status they have at the current
 * minute, then filtered, and the selection is looked up in what remains. One `form` value serves
 * both entering and settling, so the two cannot be open together.
 */
import { useMemo, useState } from 'react';
import { useConfirmation } from '@/app/confirmation.ts';
import { useCurrentMinute } from '@/app/current-minute.ts';
import { useFirstShown } from '@/app/first-shown.ts';
import { useFormLeftBehind } from '@/app/kept-form.ts';
import { useLiveRecords } from '@/app/live-records.ts';
import { attempt } from '@/app/outcomes.ts';
import { contasPagarUseCases } from '@/container/finance.ts';
import {
  filterPayables,
  NO_PAYABLE_FILTERS,
  type PayableFilters,
  summarizePayables,
  withShownStatus,
} from '@/finance/model/payable-list.ts';
import type { PayableTitle } from '@/finance/model/payable-title.ts';
import { PAYABLES } from '@/finance/widgets/live-payables.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { showToast } from '@/ui/index.ts';

/**
 * Kept outside the hook so that the default has one identity; a new `[]` on each render would make
 * the memos below run again.
 */
const NO_TITLES: readonly PayableTitle[] = [];

interface OpenForm {
  /** The title to settle; without one, a new one is entered. */
  titleId?: string;
  /**
   * Handed to the dialog when a left-behind form is taken up again.
   */
  typed?: unknown;
}

/** What the clinic owes, the titles that the filters leave, and what is open of them. */
export function usePayables() {
  const { records = NO_TITLES, ...list } = useLiveRecords(PAYABLES);
  const minute = useCurrentMinute();
  // A new `Date` on each render would defeat the memos that depend on `now`; this one changes with
  // the minute.
  const now = useMemo(() => new Date(minute), [minute]);
  const titles = useMemo(() => records.map((title) => withShownStatus(title, now)), [records, now]);
  const [filters, setFilters] = useState(NO_PAYABLE_FILTERS);
  const visibleTitles = useMemo(() => filterPayables(titles, filters, now), [titles, filters, now]);
  const [selectedId, setSelectedId] = useState<string>();
  const first = useFirstShown(visibleTitles);
  const [form, setForm] = useState<OpenForm | null>(null);
  const confirmation = useConfirmation();

  // While a form is open the loader is withheld, so that an old form does not replace the one in
  // use. A new title has no record to load, hence the loader that yields undefined.
  useFormLeftBehind('payable', form ? undefined : async () => undefined, (_title, typed) =>
    setForm({ typed }),
  );
  // Here the title is loaded first; if it no longer exists, no form opens.
  useFormLeftBehind('payable-settlement', form ? undefined : PAYABLES.getById, (title, typed) => {
    if (title) setForm({ titleId: title.id, typed });
  });

  function cancel({ id, supplierName, netAmount }: PayableTitle) {
    const question = {
      title: 'Cancelar este título?',
      description: `${supplierName}, ${formatCurrencyBRL(netAmount)}: o título deixa de contar como dívida. Para corrigi-lo, lance outro.`,
      confirmLabel: 'Cancelar título',
      cancelLabel: 'Voltar',
    };
    // Nothing is cancelled until the question is confirmed, and a failed attempt gets no success
    // toast.
    confirmation.ask(question, async () => {
      const cancelled = await attempt(
        () => contasPagarUseCases.cancelPayableTitle.execute({ titleId: id }),
        'Falha ao cancelar o título.',
      );
      if (cancelled) showToast('Título cancelado.', 'success');
    });
  }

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
    // Has to restore the constant itself: `hasFilters` compares by identity, so an equal copy
    // would still count as filters being set.
    clearFilters: () => setFilters(NO_PAYABLE_FILTERS),
    /** What somebody chose; `shown` is the title beside the list, the first one until then. */
    selected: visibleTitles.find(({ id }) => id === selectedId),
    shown: visibleTitles.find(({ id }) => id === selectedId) ?? first,
    // With undefined, or an id that the filters hide, `shown` falls back to the first title.
    select: (id: string | undefined) => setSelectedId(id),
    creating: form && !form.titleId ? form : null,
    settling: form?.titleId
      ? { typed: form.typed, title: titles.find(({ id }) => id === form.titleId) }
      : null,
    // An empty object, not null: it has no `titleId`, so `creating` is set and `settling` stays
    // null.
    create: () => setForm({}),
    // Keeps just the id; `settling` finds the title among the live ones, so the dialog gets its
    // current figures, or undefined once it is gone.
    settle: ({ id }: PayableTitle) => setForm({ titleId: id }),
    cancel,
    confirmation,
    closeForm: () => setForm(null),
  };
}

export type Payables = ReturnType<typeof usePayables>;
