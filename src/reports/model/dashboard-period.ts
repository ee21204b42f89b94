/*
 * Turns the period chosen for a report into its first and last day, both included, and a
 * Portuguese label. A preset is worked out from `today`, a custom range from the two dates
 * entered, and both leave `resolveReportRange` in the same form. Days are texts such as
 * "2026-03-31", which sort in calendar order.
 */
import { addDays, isCalendarDate, toLocalDateString } from '@/lib/dates.ts';
import { formatDateBR } from '@/lib/formats.ts';
import { currentMonth, type DayRange } from './day-keys.ts';

export const REPORT_PERIOD_OPTIONS = [
  { value: 'today', label: 'Hoje' },
  { value: 'last7days', label: '7 dias' },
  { value: 'currentWeek', label: 'Semana' },
  { value: 'currentMonth', label: 'Mês' },
  { value: 'currentYear', label: 'Ano' },
  { value: 'custom', label: 'Personalizado' },
] as const;
export type ReportPreset = (typeof REPORT_PERIOD_OPTIONS)[number]['value'];

const RANGE_LABELS: Readonly<Record<Exclude<ReportPreset, 'custom'>, string>> = {
  today: 'Hoje',
  last7days: 'Últimos 7 dias',
  currentWeek: 'Semana atual',
  currentMonth: 'Mês atual',
  currentYear: 'Ano atual',
};

export interface ReportRange extends DayRange {
  label: string;
}

export function resolveReportRange(preset: ReportPreset, today: string, custom: DayRange): ReportRange {
  if (preset !== 'custom') return { ...daysOfPreset(preset, today), label: RANGE_LABELS[preset] };
  // Text that is no calendar date becomes today, and the two dates may come in either order:
  // "2026-03-31" and "2026-03-01" give a range that starts on the first.
  const [startDate, endDate] = [custom.startDate, custom.endDate]
    .map((date) => (isCalendarDate(date) ? date : today))
    .sort() as [string, string];
  return {
    startDate,
    endDate,
    label: `Personalizado: ${formatDateBR(startDate)} até ${formatDateBR(endDate)}`,
  };
}

function daysOfPreset(preset: Exclude<ReportPreset, 'custom'>, today: string): DayRange {
  // Local noon keeps the calendar day clear of clock changes around midnight.
  const date = new Date(`${today}T12:00:00`);
  switch (preset) {
    case 'today':
      return { startDate: today, endDate: today };
    case 'last7days':
      // Today is itself the seventh day.
      return { startDate: addDays(today, -6), endDate: today };
    case 'currentWeek': {
      // Sunday closes the week that began six days before.
      const monday = addDays(today, -((date.getDay() + 6) % 7));
      return { startDate: monday, endDate: addDays(monday, 6) };
    }
    case 'currentMonth':
      return currentMonth(date);
    case 'currentYear': {
      const year = toLocalDateString(date).slice(0, 4);
      return { startDate: `${year}-01-01`, endDate: `${year}-12-31` };
    }
  }
}
