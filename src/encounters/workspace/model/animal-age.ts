/*
 * Words an animal's age on a given day in Portuguese, from the whole months between two ISO dates.
 */
import { isCalendarDate } from '@/lib/dates.ts';
import { pluralize } from '@/lib/formats.ts';

/** "5 meses", "1 ano e 3 meses", "12 anos"; empty where the birth date isn't known. */
export function formatAnimalAge(birthDate: string, onDate: string): string {
  const birth = birthDate.trim();
  if (!isCalendarDate(birth)) return '';
  const isBeforeDay = onDate.slice(8) < birth.slice(8);
  // Born 2024-12-20, seen 2026-03-10: 15 calendar months less the unfinished one make 14, "1 ano e
  // 2 meses".
  const age = countMonths(onDate) - countMonths(birth) - (isBeforeDay ? 1 : 0);
  if (age < 0) return '';
  const years = Math.trunc(age / 12);
  const months = pluralize(age % 12, 'mês', 'meses');
  if (years === 0) return months;
  const wholeYears = pluralize(years, 'ano', 'anos');
  return years === 1 && age > 12 ? `${wholeYears} e ${months}` : wholeYears;
}

function countMonths(date: string): number {
  return Number(date.slice(0, 4)) * 12 + Number(date.slice(5, 7));
}
