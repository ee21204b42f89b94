/*
 * Joins the day's snapshot and the period report into one state with a single failure flag and a
 * single reload. The snapshot is queried first, because the period hook needs its result.
 */
import { useCallback, useState } from 'react';
import { useCurrentMinute } from '@/app/current-minute.ts';
import { useSteadyQuery } from '@/app/live-query.ts';
import { dashboardReader } from '@/container/reports.ts';
import { localDateOf } from '@/lib/dates.ts';
import { usePeriodReport } from './use-period-report.ts';

export type DashboardState = ReturnType<typeof useDashboard>;

export function useDashboard() {
  // The minute ticks on, but this text changes only with the date, so the day is not read anew
  // each minute.
  const today = localDateOf(useCurrentMinute());
  // biome-ignore lint/correctness/useExhaustiveDependencies: left open overnight, the dashboard asks anew
  const readDay = useCallback(() => dashboardReader.readDay(), [today]);
  const day = useSteadyQuery(readDay);
  const [reloadedAt, setReloadedAt] = useState('');
  const period = usePeriodReport(today, day.result);
  return {
    today,
    day: day.result,
    period,
    hasFailed: day.hasFailed || period.hasFailed,
    isLoading: !day.hasFailed && (day.result === undefined || day.result.computedAt < reloadedAt),
    // The moment is noted before both queries restart; isLoading then holds until a snapshot
    // computed no earlier arrives, or the day's reading fails.
    reload: () => {
      setReloadedAt(new Date().toISOString());
      day.reload();
      period.reload();
    },
  };
}
