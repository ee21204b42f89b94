/*
 * Writes amounts, percentages, days and moments as Brazilian Portuguese text. The two formatters
 * are built once and shared by the functions. A moment that cannot be read becomes
 * `MISSING_VALUE`, while text that is no day passes through `formatDay` unchanged.
 */
import { isCalendarDate } from '@/lib/dates.ts';
import { formatCount, formatCurrencyBRL, formatDateBR, MISSING_VALUE } from '@/lib/formats.ts';
import type { DayRange } from './day-keys.ts';

const oneDecimal = new Intl.NumberFormat('pt-BR', { maximumFractionDigits: 1 });

/** For the scale of a chart: "R$ 7,9 mil", "R$ 1,2 mi", "R$ 480". */
export function formatCompactCurrency(amount: number): string {
  // The size without its sign picks the unit, so -7900 is shortened as 7900 is; the sign itself
  // comes from dividing `amount`.
  const size = Math.abs(amount);
  if (size >= 1_000_000) return `R$\u00a0${oneDecimal.format(amount / 1_000_000)} mi`;
  if (size >= 1000) return `R$\u00a0${oneDecimal.format(amount / 1000)} mil`;
  return formatCurrencyBRL(amount).replace(/,00$/, '');
}

/** "51,1%" */
export function formatPercentLabel(percent: number): string {
  return `${oneDecimal.format(percent)}%`;
}

/** "83,53%" */
export function formatPercent(percent: number): string {
  return `${formatCount(percent)}%`;
}

const moment = new Intl.DateTimeFormat('pt-BR', {
  day: '2-digit',
  month: '2-digit',
  year: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
});

/** "10/03/2026 16:42" */
export function formatMoment(time: string): string {
  const instant = new Date(time);
  // Tested first because `format` throws on an invalid date. The comma that pt-BR puts between day
  // and time is dropped.
  return Number.isNaN(instant.getTime()) ? MISSING_VALUE : moment.format(instant).replace(',', '');
}

/** "01/03/2026 até 31/03/2026" */
export function formatPeriod({ startDate, endDate }: DayRange, between = 'até'): string {
  return `${formatDay(startDate)} ${between} ${formatDay(endDate)}`;
}

/** What is no day is shown as it stands. */
export function formatDay(day: string): string {
  return isCalendarDate(day) ? formatDateBR(day) : day;
}
