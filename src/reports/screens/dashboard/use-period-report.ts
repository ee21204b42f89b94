/*
 * Turns a preset or typed dates into a range, reads its activity and builds the report from it.
 * The fields show `typed`, but only `chosen` reaches the range, so a date being edited leaves the
 * report alone until it is whole.
 */
import { useCallback, useMemo, useState } from 'react';
import { useSteadyQuery } from '@/app/live-query.ts';
import { dashboardReader } from '@/container/reports.ts';
import { type ReportPreset, resolveReportRange } from '@/reports/model/dashboard-period.ts';
import type { DashboardSnapshot } from '@/reports/model/dashboard-snapshot.ts';
import { currentMonth, type DayRange } from '@/reports/model/day-keys.ts';
import { buildOperationalReport } from '@/reports/model/operational-report.ts';

export type PeriodReportState = ReturnType<typeof usePeriodReport>;

export function usePeriodReport(today: string, day: DashboardSnapshot | undefined) {
  const [preset, setPreset] = useState<ReportPreset>('currentMonth');
  /** What the two fields hold, half-typed dates as empty ones. */
  const [typed, setTyped] = useState<Partial<DayRange>>({});
  /** The last whole dates that were typed: a half-typed one must not start a report over ten years. */
  const [chosen, setChosen] = useState<Partial<DayRange>>({});
  // Noon keeps the parsed day clear of midnight, where a clock change could shift it.
  const month = currentMonth(new Date(`${today}T12:00:00`));

  // Chosen dates override the month's one by one: with only a start typed, the end remains the
  // month's.
  const { startDate, endDate, label } = resolveReportRange(preset, today, { ...month, ...chosen });
  const readPeriod = useCallback(async () => {
    // The range travels with its activity, so a report is built for the range that was read, even
    // if another has been picked since.
    const range = { startDate, endDate, label };
    return { range, activity: await dashboardReader.readPeriod(range) };
  }, [startDate, endDate, label]);
  const { result, isOutdated, hasFailed, reload } = useSteadyQuery(readPeriod);
  // Installments come from the day's snapshot, not from the period's activity, so a change in
  // either rebuilds the report.
  const report = useMemo(
    () =>
      result &&
      day &&
      buildOperationalReport({ ...result.activity, installments: day.installments }, result.range),
    [result, day],
  );

  return {
    report,
    isOutdated,
    hasFailed,
    reload,
    preset,
    setPreset,
    dates: { ...month, ...typed },
    typeDate(field: keyof DayRange, date: string) {
      setTyped({ ...typed, [field]: date });
      if (!date) return;
      setChosen({ ...chosen, [field]: date });
      setPreset('custom');
    },
  };
}
