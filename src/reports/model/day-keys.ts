import { addDays, isCalendarDate, localDateOf, toLocalDateString } from '@/lib/dates.ts';

/** Calendar days as "2026-03-31", both included; compared as text. */
export interface DayRange {
  startDate: string;
  endDate: string;
}

/** The clinic's calendar day of a stored date in any of its forms; empty when it names none. */
export function dayKeyOf(stored: unknown): string {
  const day = typeof stored === 'string' ? localDateOf(stored.trim()) : '';
  return isCalendarDate(day) ? day : '';
}

export function isWithin(dayKey: string, { startDate, endDate }: DayRange): boolean {
  return dayKey !== '' && dayKey >= startDate && dayKey <= endDate;
}

/** "2026-02" has 28 days. Any other text stands for itself. */
export function monthPeriod(month: string): DayRange {
  const [, year, number] = /^(\d{4})-(0[1-9]|1[0-2])$/.exec(month) ?? [];
  if (!year || !number) return { startDate: month, endDate: month };
  // Day 0 of the following month.
  const lastDay = new Date(Number(year), Number(number), 0).getDate();
  return { startDate: `${month}-01`, endDate: `${month}-${lastDay}` };
}

export function monthOfDate(date: string): string {
  return /^\d{4}-\d{2}/.exec(date)?.[0] ?? '';
}

export function currentMonth(now = new Date()): DayRange {
  return monthPeriod(monthOfDate(toLocalDateString(now)));
}

/**
 * What an index has to give for the days: stored dates are bare days, local times or instants, of which the first and
 * last hours carry a neighbour's date. `dayKeyOf` decides afterwards.
 */
export function indexRangeOf({ startDate, endDate }: DayRange): readonly [first: string, last: string] {
  return [addDays(startDate, -1), `${addDays(endDate, 1)}\uffff`];
}
