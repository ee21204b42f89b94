import { isCalendarDate } from '@/lib/dates.ts';
import { refuse } from '@/lib/refusal.ts';
import { readText, type XmlElement } from '@/lib/xml-elements.ts';
import { parseDecimal } from './values.ts';

export const INVALID_NFE = 'XML NF-e inválido.';

export function readNumber(element: XmlElement | undefined, name: string): number {
  return parseDecimal(readText(element, name));
}

/** A date alone is midnight in UTC, as other devices have it. What is no date at all counts as now. */
export function toIsoDateTimeOrNow(text: string): string {
  if (!beginsWithDate(text)) return new Date().toISOString();
  const instant = new Date(text);
  if (!isCalendarDate(text.slice(0, 10)) || Number.isNaN(instant.getTime())) refuse(INVALID_NFE);
  return instant.toISOString();
}

export function beginsWithDate(text: string): boolean {
  return /^\d{4}-\d{2}-\d{2}/.test(text);
}
