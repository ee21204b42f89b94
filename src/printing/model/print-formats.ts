import { formatFileSize, MISSING_VALUE } from '@/lib/formats.ts';
import { html, type Markup } from '@/lib/markup.ts';
import { isKeyOf } from '@/lib/stored-values.ts';
import { isNonBlankText } from '@/lib/values.ts';

const CALENDAR_DATE = /^(\d{4})-(\d{2})-(\d{2})$/;
const DAY = { day: '2-digit', month: '2-digit', year: 'numeric' } as const;
const TIME = { hour: '2-digit', minute: '2-digit' } as const;
const date = new Intl.DateTimeFormat('pt-BR', DAY);
const dateAndTime = new Intl.DateTimeFormat('pt-BR', { ...DAY, ...TIME });
const dateAndSeconds = new Intl.DateTimeFormat('pt-BR', { ...DAY, ...TIME, second: '2-digit' });

/** Empty for an empty value, so that its row is left out; what is no date is printed as it was given. */
export function formatPrintDate(text: unknown): string {
  return formatMoment(text, (moment) => date.format(moment));
}

export function formatPrintDateTime(text: unknown): string {
  return formatMoment(text, (moment) => dateAndSeconds.format(moment));
}

export function formatDossierDate(text: unknown): string {
  return formatPrintDate(text) || MISSING_VALUE;
}

/** Of a due date only the day counts, also when it was stored with a time. */
export function formatDueDate(dueAt: string): string {
  return formatDossierDate(dueAt.slice(0, 10));
}

export function formatDossierDateTime(text: unknown): string {
  return formatMoment(text, (moment) => dateAndTime.format(moment)) || MISSING_VALUE;
}

export function formatDossierUtc(text: unknown): string {
  return formatMoment(text, (moment) => moment.toISOString()) || MISSING_VALUE;
}

export function formatPrintFileSize(bytes: number | undefined): string {
  return bytes ? formatFileSize(bytes) : '';
}

/** A code that only another version knows is printed as it stands. */
export function printLabel(labels: Readonly<Record<string, string>>, code: unknown): string {
  if (isKeyOf(labels, code)) return labels[code] ?? '';
  return typeof code === 'string' ? code : '';
}

/** Left out when there is nothing to say. */
export function infoRow(label: string, value: string | number | undefined): Markup | null {
  return value === '' || value === undefined ? null : html`<tr><th>${label}</th><td>${value}</td></tr>`;
}

/** A date alone is only rearranged: read as an instant, it would be the day before in São Paulo. */
function formatMoment(text: unknown, format: (moment: Date) => string): string {
  if (!isNonBlankText(text)) return '';
  const calendarDate = CALENDAR_DATE.exec(text);
  if (calendarDate) return `${calendarDate[3]}/${calendarDate[2]}/${calendarDate[1]}`;
  const moment = new Date(text);
  return Number.isNaN(moment.getTime()) ? text : format(moment);
}
