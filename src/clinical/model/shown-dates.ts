import { formatDateBR, MISSING_VALUE } from '@/lib/formats.ts';

/*
 * Dates as the agenda and the vaccinations show them. One that can't be read shows as it is stored: an imported
 * "março de 2019" still tells something.
 */

const time = new Intl.DateTimeFormat('pt-BR', { hour: '2-digit', minute: '2-digit' });

/** "10/03/2026" */
export function showDate(stored: string | null | undefined): string {
  const date = formatDateBR(stored);
  return date === MISSING_VALUE ? stored || MISSING_VALUE : date;
}

/** "07:30" */
export function showTime(stored: string | null | undefined): string {
  const instant = Date.parse(stored ?? '');
  return Number.isNaN(instant) ? stored || MISSING_VALUE : time.format(instant);
}

/** "10/03/2026, 07:30" */
export function showDateTime(stored: string | null | undefined): string {
  const isReadable = !Number.isNaN(Date.parse(stored ?? ''));
  return isReadable ? `${showDate(stored)}, ${showTime(stored)}` : showDate(stored);
}
