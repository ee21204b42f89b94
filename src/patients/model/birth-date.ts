import { isCalendarDate, todayLocalDate } from '@/lib/dates.ts';

const TYPED_DATE = /^(\d{2})\/(\d{2})\/(\d{4})$/;

/** The message for a date typed as dd/mm/yyyy, or null when it will do. Many birth dates are unknown. */
export function validateBirthDate(text: string): string | null {
  const typed = text.trim();
  if (typed === '') return null;
  if (!TYPED_DATE.test(typed)) return 'Informe a data no formato DD/MM/AAAA.';
  const date = birthDateToIso(typed);
  // "0026" is a year half typed, and a pasted "2012-05-10" stands there as 20/12/0510.
  if (!isCalendarDate(date) || date < '1900') return 'Data inexistente no calendário.';
  return date > todayLocalDate() ? 'Nascimento não pode ser no futuro.' : null;
}

export function birthDateToIso(text: string): string {
  return text.trim().replace(TYPED_DATE, '$3-$2-$1');
}

export function birthDateToForm(stored: string): string {
  return stored.replace(/^(\d{4})-(\d{2})-(\d{2}).*$/s, '$3/$2/$1');
}
