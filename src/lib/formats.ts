import { isFiniteNumber, isNonBlankText } from './values.ts';

const currency = new Intl.NumberFormat('pt-BR', { style: 'currency', currency: 'BRL' });
const grouped = new Intl.NumberFormat('pt-BR', { maximumFractionDigits: 2 });
const shortDate = new Intl.DateTimeFormat('pt-BR', { day: '2-digit', month: '2-digit', year: 'numeric' });
const dateAndTime = new Intl.DateTimeFormat('pt-BR', { dateStyle: 'short', timeStyle: 'short' });

export const MISSING_VALUE = '—';

/** "R$ 1.275,50", with a no-break space after the symbol. */
export function formatCurrencyBRL(amount: unknown): string {
  return currency.format(typeof amount === 'number' && Number.isFinite(amount) ? amount : 0);
}

/** "1.318", "2,5" */
export function formatCount(count: number): string {
  return grouped.format(isFiniteNumber(count) ? count : 0);
}

/** "1275,50": for fields and files, which take no thousands separator. */
export function formatTwoDecimals(number: number): string {
  return number.toFixed(2).replace('.', ',');
}

/** A bare date is only rewritten: reading it as UTC midnight would show the day before. */
export function formatDateBR(text: string | null | undefined): string {
  if (!text) return MISSING_VALUE;
  const calendarDate = /^(\d{4})-(\d{2})-(\d{2})$/.exec(text);
  if (calendarDate) return `${calendarDate[3]}/${calendarDate[2]}/${calendarDate[1]}`;
  const instant = new Date(text);
  return Number.isNaN(instant.getTime()) ? MISSING_VALUE : shortDate.format(instant);
}

/** The first instant of 1970 stands for what never happened. */
export function formatDateTimeBR(text: string | null | undefined): string {
  const time = Date.parse(text ?? '');
  return time > 0 ? dateAndTime.format(time) : MISSING_VALUE;
}

/** "1 conflito", "1.318 conflitos". */
export function pluralize(count: number, singular: string, plural: string): string {
  return `${formatCount(count)} ${count === 1 ? singular : plural}`;
}

/** "Equino · Fêmea": only what there is. */
export function joinPresent(parts: readonly unknown[], separator = ' · '): string {
  return parts
    .filter(isNonBlankText)
    .map((part) => part.trim())
    .join(separator);
}

/** "812 B", "1.4 MB". */
export function formatFileSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  const kilobytes = bytes / 1024;
  return kilobytes < 1024 ? `${kilobytes.toFixed(1)} KB` : `${(kilobytes / 1024).toFixed(1)} MB`;
}
