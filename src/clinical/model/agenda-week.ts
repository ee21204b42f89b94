import { localDateOf, toLocalDateString } from '@/lib/dates.ts';
import { groupBy } from '@/lib/group-by.ts';
import type { AgendaAppointment } from './appointment.ts';

const weekday = new Intl.DateTimeFormat('pt-BR', { weekday: 'short', day: '2-digit', month: '2-digit' });
const dayAndMonth = new Intl.DateTimeFormat('pt-BR', { day: '2-digit', month: 'short' });

/** Monday to Sunday of the week in which the date lies, each at local midnight. */
export function getWeekDays(date: Date): Date[] {
  const sinceMonday = (date.getDay() + 6) % 7;
  return Array.from(
    { length: 7 },
    (_, day) => new Date(date.getFullYear(), date.getMonth(), date.getDate() - sinceMonday + day),
  );
}

/** "09 – 15 de mar. 2026", "28 de fev. – 06 de mar. 2027" */
export function formatAgendaWeekRange(days: readonly Date[]): string {
  const [first, last] = [days[0], days.at(-1)];
  if (!first || !last) return '';
  const isOneMonth = first.getMonth() === last.getMonth();
  const from = isOneMonth ? String(first.getDate()).padStart(2, '0') : dayAndMonth.format(first);
  return `${from} – ${dayAndMonth.format(last)} ${last.getFullYear()}`;
}

/** "seg., 09/03" */
export function formatAgendaWeekday(day: Date): string {
  return weekday.format(day);
}

/** The appointments on the given days, in order of time. Of ten years' list, only those near are looked at closely. */
export function groupAppointmentsByDay(
  appointments: readonly AgendaAppointment[],
  days: readonly Date[],
): Map<string, AgendaAppointment[]> {
  const from = dayBeside(days[0], -1);
  const until = dayBeside(days.at(-1), 1);
  const near = appointments.filter(({ startAt }) => {
    const day = startAt.slice(0, 10);
    return day >= from && day <= until;
  });
  return groupBy(near, ({ startAt }) => localDateOf(startAt));
}

/** An instant in UTC may bear the date of the day before or after. */
function dayBeside(day: Date = new Date(), step: number): string {
  return toLocalDateString(new Date(day.getFullYear(), day.getMonth(), day.getDate() + step));
}
