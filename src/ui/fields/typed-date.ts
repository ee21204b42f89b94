const DAY_FIRST = /^(?<day>\d{1,2})[/.-](?<month>\d{1,2})[/.-](?<year>\d{4}|\d{2})$/;
const DIGITS_ONLY = /^(?<day>\d{2})(?<month>\d{2})(?<year>\d{4}|\d{2})$/;
const YEAR_FIRST = /^(?<year>\d{4})-(?<month>\d{2})-(?<day>\d{2})$/;
const TIME = /^(?<hour>[01]?\d|2[0-3]):?(?<minute>[0-5]\d)$/;

/** A two-digit year lies at most this far ahead: "26" is 2026, "98" is 1998. */
const YEARS_AHEAD = 20;

/** "2026-03-12" as "12/03/2026", "2026-03-12T07:30" as "12/03/2026 07:30". */
export function writeTypedDate(value: string): string {
  const [date = '', time = ''] = value.split('T');
  return [date.split('-').reverse().join('/'), time.slice(0, 5)].filter(Boolean).join(' ');
}

/** Puts in what stands between the numbers: number pads have none of it. Some people type it all the same. */
export function addDateSeparators(typed: string, withTime = false): string {
  const date = (withTime ? dateInPlaceOfTime(typed) : typed)
    .replace(/(\/)[/.\s-]|(:):/, '$1$2')
    .replace(/^(\d{2}|\d{1,2}\/\d{2})$/, '$1/');
  return withTime
    ? date.replace(/^(\d{1,2}\/\d{1,2}\/\d{4})(\d)$/, '$1 $2').replace(/^(\S+\/\d{4} \d{2})$/, '$1:')
    : date;
}

/** Who clicked at the time, which alone is then replaced, may still go on to type a whole date. */
function dateInPlaceOfTime(typed: string): string {
  return typed.replace(/^\S+ (\d{1,2}):?\/$/, '$1/').replace(/^\S+ (\d{2}):(\d{2})(\d)$/, '$1/$2/$3');
}

/**
 * The date as it is stored, or nothing while it is incomplete or doesn't exist. Two-digit years count only
 * once typing is over, which the current year tells: "12/03/20" may still become 2026.
 */
export function readTypedDate(typed: string, withTime: boolean, currentYear?: number): string {
  const [date = '', time = '', before = ''] = typed
    .trim()
    .replace(/^(\d{8})(\d{4})\b/, '$1 $2')
    .split(/[\sT]+/);
  const parts = (DAY_FIRST.exec(date) ?? DIGITS_ONLY.exec(date) ?? YEAR_FIRST.exec(date))?.groups;
  const clock = TIME.exec(time)?.groups;
  // The time that stood there before has its colon. Of "0301 0800", typed over the time alone, one minute past three
  // would be left, and of today.
  if (!parts || (withTime && !clock) || /^\d+$/.test(before)) return '';
  const year = wholeYear(parts['year'] ?? '', currentYear);
  const calendarDate = [year, twoDigits(parts['month']), twoDigits(parts['day'])].join('-');
  if (!exists(calendarDate)) return '';
  return withTime ? `${calendarDate}T${twoDigits(clock?.['hour'])}:${clock?.['minute']}` : calendarDate;
}

/** A date that was typed over a moment keeps its time, though a click at its end had marked the time alone. */
export function keepTime(typed: string, moment: string): string {
  const [, time] = moment.split('T');
  const isDateAlone =
    readTypedDate(typed, false, new Date().getFullYear()) !== '' && !/\s/.test(typed.trim());
  return time && isDateAlone ? `${typed.trim()} ${time.slice(0, 5)}` : typed;
}

function wholeYear(year: string, currentYear: number | undefined): string {
  if (year.length === 4 || currentYear === undefined) return year;
  const century = Math.floor(currentYear / 100) * 100;
  const whole = century + Number(year);
  return String(whole > currentYear + YEARS_AHEAD ? whole - 100 : whole);
}

function twoDigits(part: string | undefined): string {
  return (part ?? '').padStart(2, '0');
}

/** "0206" and "9026" are slips of the finger: a chart of all those months would break the screen. */
const isLikelyYear = (calendarDate: string) => calendarDate >= '1900' && calendarDate < '2200';

/** The 31st of February would silently become the 3rd of March. */
function exists(calendarDate: string): boolean {
  if (!isLikelyYear(calendarDate)) return false;
  const instant = new Date(`${calendarDate}T00:00:00Z`);
  return !Number.isNaN(instant.getTime()) && instant.toISOString().startsWith(calendarDate);
}
