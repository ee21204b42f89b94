const CALENDAR_DATE = /^\d{4}-\d{2}-\d{2}$/;
const DAY_MS = 86_400_000;
const ZONE_AT_END = /(Z|[+-]\d{2}:?\d{2})$/i;

export function toLocalDateString(date: Date): string {
  const month = String(date.getMonth() + 1).padStart(2, '0');
  const day = String(date.getDate()).padStart(2, '0');
  return `${date.getFullYear()}-${month}-${day}`;
}

export function todayLocalDate(): string {
  return toLocalDateString(new Date());
}

/**
 * The calendar day that a stored date means to the clinic. Stored dates have three forms: an instant with
 * its zone, a local time without one, and a bare date. Cutting the first ten characters off an instant
 * would date a visit at 21:30 in São Paulo a day late.
 */
export function localDateOf(stored: string): string {
  if (stored.includes('T') && ZONE_AT_END.test(stored)) {
    const instant = new Date(stored);
    if (!Number.isNaN(instant.getTime())) return toLocalDateString(instant);
  }
  return stored.slice(0, 10);
}

/** Noon keeps the day the same in every Brazilian zone when the instant is read back. */
export function localNoonIso(calendarDate: string): string {
  return new Date(`${calendarDate.slice(0, 10)}T12:00:00`).toISOString();
}

/** Days, not months: thirty of them after 31 January it is 2 March. What is no date stays as it is. */
export function addDays(calendarDate: string, days: number): string {
  const noon = new Date(`${calendarDate}T12:00:00`);
  if (Number.isNaN(noon.getTime())) return calendarDate;
  noon.setDate(noon.getDate() + days);
  return toLocalDateString(noon);
}

const HALF_A_YEAR = 183;

/**
 * Whether a day is a slip of the finger where nothing lies so far ahead, 2072 for 2027, or 30 December with the number
 * of the year that has just begun: what a visit or a payment tells would be in no report until then.
 */
export function isFarAhead(day: string): boolean {
  return day > addDays(todayLocalDate(), HALF_A_YEAR);
}

/** Whether a day may bear last year's number, as many still write it in January. */
export function isLongAgo(day: string): boolean {
  return day < addDays(todayLocalDate(), -HALF_A_YEAR);
}

/** False for 31 February, which `Date` would quietly turn into a day of March. */
export function isCalendarDate(text: string): boolean {
  if (!CALENDAR_DATE.test(text)) return false;
  const date = new Date(`${text}T00:00:00Z`);
  return !Number.isNaN(date.getTime()) && date.toISOString().startsWith(text);
}

/** The calendar date at the start of a text, or empty. */
export function extractIsoDate(text: string): string {
  return /^\d{4}-\d{2}-\d{2}/.exec(text.trim())?.[0] ?? '';
}

/** How many days the date lies after the reference; null where either is none. */
export function daysBetweenIsoDates(date: string, reference: string): number | null {
  const days = (startOfDayUtc(extractIsoDate(date)) - startOfDayUtc(extractIsoDate(reference))) / DAY_MS;
  return Number.isNaN(days) ? null : Math.floor(days);
}

function startOfDayUtc(calendarDate: string): number {
  return Date.parse(`${calendarDate}T00:00:00Z`);
}

/** "2026-03", "2026-02" and so on, back from the month of a day. */
export function listMonthsBack(calendarDate: string, count: number): string[] {
  const [year = 0, month = 0] = calendarDate.split('-').map(Number);
  return Array.from({ length: count }, (_, back) =>
    toLocalDateString(new Date(year, month - 1 - back, 1)).slice(0, 7),
  );
}
