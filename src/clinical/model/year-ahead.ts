import { isCalendarDate, isFarAhead } from '@/lib/dates.ts';

/**
 * What was done in December is entered in January with the number of the new year. It would count as the last thing that
 * happened until next December: whatever a later scan found, the mare stayed as she was, and no booster fell due.
 */
export function findYearAhead(day: string): string | undefined {
  return isCalendarDate(day) && isFarAhead(day)
    ? 'Esta data ainda está a mais de seis meses: confira o ano.'
    : undefined;
}
