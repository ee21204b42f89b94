/*
 * Supplies the receivables screen with its rows, filters and totals. Live records become rows, the
 * filters pick the visible ones, and the summary is computed from all rows plus the payments since
 * the first of the month. Everything depends on today, so due dates and totals move on by
 * themselves when the day changes.
 */
import { useCallback, useMemo, useState } from 'react';
import { useCurrentMinute } from '@/app/current-minute.ts';
import { useLiveQuery } from '@/app/live-query.ts';
import { useLiveRecords } from '@/app/live-records.ts';
import { financeiroUseCases } from '@/container/finance.ts';
import {
  buildReceivableRows,
  computeReceivablesSummary,
  filterReceivableRows,
  NO_RECEIVABLE_FILTERS,
  type ReceivableFilters,
} from '@/finance/model/receivable-list.ts';
import type { ReceivableRow } from '@/finance/model/receivable-row.ts';
import type { Payment } from '@/finance/model/receivables.ts';
import { RECEIVABLES } from '@/finance/widgets/live-receivables.ts';
import { localDateOf } from '@/lib/dates.ts';

/**
 * Fixed empty lists: a new one on each render would make the memos below compute again every time.
 */
const NO_ROWS: readonly ReceivableRow[] = [];
const NO_PAYMENTS: readonly Payment[] = [];

/** What the clinic still has to receive, and the rows that the filters leave. */
export function useReceivables() {
  const { records = NO_ROWS, ...list } = useLiveRecords(RECEIVABLES);
  const today = localDateOf(useCurrentMinute());
  // With today as 2025-03-18 this is 2025-03-01. It stays the same string all month, so the
  // payments query changes only with the month.
  const firstOfMonth = `${today.slice(0, 7)}-01`;
  const listPayments = useCallback(
    () => financeiroUseCases.receivables.listPaymentsSince(firstOfMonth),
    [firstOfMonth],
  );
  const { result: payments = NO_PAYMENTS } = useLiveQuery(listPayments);
  const [filters, setFilters] = useState(NO_RECEIVABLE_FILTERS);
  const rows = useMemo(() => buildReceivableRows(records, today), [records, today]);
  return {
    ...list,
    today,
    rows,
    loading: !list.isComplete && !list.hasFailed,
    visibleRows: useMemo(() => filterReceivableRows(rows, filters, today), [rows, filters, today]),
    summary: useMemo(
      () => computeReceivablesSummary(rows, payments, new Date(`${today}T12:00:00`)),
      [rows, payments, today],
    ),
    filters,
    hasFilters: Object.values(filters).some(Boolean),
    // Builds on the current filters, so that several changes in a row don't overwrite one another.
    updateFilter<Name extends keyof ReceivableFilters>(name: Name, value: ReceivableFilters[Name]) {
      setFilters((current) => ({ ...current, [name]: value }));
    },
    clearFilters: () => setFilters(NO_RECEIVABLE_FILTERS),
  };
}

export type Receivables = ReturnType<typeof useReceivables>;
