/*
 * Holds the report's filters and turns them into a report and a filtered view. Period and basis
 * decide what is read; item type and search narrow the finished report without reading again. The
 * reading runs in stages: records first, then receipts for the cash book's balances, with the
 * waiting sync changes joined in separately. Each stage is memoised on its own, so a change
 * repeats just the later steps.
 */
import { useCallback, useMemo, useState } from 'react';
import { resolveCompanyKmRate } from '@/admin/model/company-profile.ts';
import { useAppField } from '@/app/app-state.tsx';
import { useLiveQuery, useSteadyQuery } from '@/app/live-query.ts';
import { useLiveRecords } from '@/app/live-records.ts';
import { managementReports } from '@/container/reports.ts';
import { openCashBookWith, sumSettledBefore } from '@/reports/model/cash-book.ts';
import { currentMonth, type DayRange, monthPeriod } from '@/reports/model/day-keys.ts';
import { completeReport, measurePeriod } from '@/reports/model/management-report.ts';
import { sumReceivedBefore } from '@/reports/model/receipt.ts';
import { applyReportFilters, type ReportFilters } from '@/reports/model/report-filters.ts';
import { NO_RECEIPTS_YET, RECEIPTS } from './live-receipts.ts';

export type ReportsState = ReturnType<typeof useReportsState>;

export function useReportsState() {
  const [filters, setFilters] = useState<ReportFilters>(() => ({
    ...currentMonth(),
    basis: 'competence',
    itemType: 'all',
    search: '',
  }));
  /** What the two date fields hold. A half-typed date is empty there, and would start a report over ten years. */
  const [typed, setTyped] = useState<DayRange>(filters);
  const { itemType, search } = filters;
  const reading = useReport(filters);
  const { report } = reading;
  // Takes the two fields rather than the filters object, which is new after each change, so the
  // memo holds while neither of them changes.
  const view = useMemo(
    () => report && applyReportFilters(report, { itemType, search }),
    [report, itemType, search],
  );

  function updateFilters(changes: Partial<ReportFilters>) {
    setFilters((before) => ({ ...before, ...changes }));
  }

  return {
    ...reading,
    view,
    filters,
    updateFilters,
    typed,
    // The field always shows what was typed, but the filter moves only on a full date; clearing a
    // field leaves the report on its last date.
    typeDate(field: keyof DayRange, date: string) {
      setTyped((before) => ({ ...before, [field]: date }));
      if (date) updateFilters({ [field]: date });
    },
    // Sets both states, or the date fields would go on showing the days from before.
    chooseMonth(month: string) {
      const days = monthPeriod(month);
      setTyped(days);
      updateFilters(days);
    },
  };
}

function useReport({ startDate, endDate, basis }: ReportFilters) {
  // The function's identity stands for the question asked: a new period or basis makes a new one,
  // while typing in the search keeps it.
  const readRecords = useCallback(
    () => managementReports.records.read({ startDate, endDate, basis }),
    [startDate, endDate, basis],
  );
  const { result: records, isOutdated, hasFailed, reload } = useSteadyQuery(readRecords);
  // Apart from the records: the sync changes it all the time.
  const waiting = useLiveQuery(useCallback(() => managementReports.records.listWaitingChanges(), []));
  const receipts = useLiveRecords(records ? RECEIPTS : NO_RECEIPTS_YET);
  const kmRatePerKm = resolveCompanyKmRate(useAppField('companyProfile'));

  // Kept apart from the waiting changes, so that a sync step repeats completeReport but not the
  // measuring.
  const measured = useMemo(
    () => records && measurePeriod({ ...records, kmRatePerKm }),
    [records, kmRatePerKm],
  );
  const hasBalances = records !== undefined && receipts.isComplete;
  // Without balances the report is returned as completed, so the other sections needn't wait for
  // the receipts.
  const report = useMemo(() => {
    if (!measured || !waiting.result) return undefined;
    const report = completeReport(measured, waiting.result);
    if (!hasBalances) return report;
    const { period, payableTitles = [] } = measured.records;
    const received = sumReceivedBefore(receipts.records ?? [], period.startDate);
    // What came in before the period less what was paid out before it: 1000 received and 300
    // settled open the book at 700. Missing payable titles count as nothing settled.
    const balance = received - sumSettledBefore(payableTitles, period.startDate);
    return { ...report, cashBook: openCashBookWith(balance, report.cashBook.entries) };
  }, [measured, waiting.result, hasBalances, receipts.records]);

  return {
    report,
    /** The cash book's balances need ten years of payments, which are read behind the rest. */
    hasBalances,
    isOutdated,
    hasFailed: hasFailed || waiting.hasFailed || receipts.hasFailed,
    // Receipts are read again only after a failure, since reading them all is the longest part.
    reload: () => {
      reload();
      waiting.reload();
      if (receipts.hasFailed) void receipts.reload();
    },
  };
}
