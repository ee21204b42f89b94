/*
 * Checks the agenda's weeks, their names and the grouping of appointments by local day.
 */
import { expect, it } from 'vitest';
import { toLocalDateString } from '@/lib/dates.ts';
import { formatAgendaWeekRange, getWeekDays, groupAppointmentsByDay } from './agenda-week.ts';
import type { AgendaAppointment } from './appointment.ts';

// Each date lies near an edge: two Sundays, which close their week, and a New Year's Day whose
// week takes the later year.
it.each([
  ['2026-03-15', '2026-03-09', '09 – 15 de mar. 2026'],
  ['2026-03-01', '2026-02-23', '23 de fev. – 01 de mar. 2026'],
  ['2027-01-01', '2026-12-28', '28 de dez. – 03 de jan. 2027'],
])('the week of %s begins on %s and is called "%s"', (date, monday, name) => {
  const days = getWeekDays(new Date(`${date}T15:00:00`));
  expect(days.map(toLocalDateString)[0]).toBe(monday);
  expect(days).toHaveLength(7);
  expect(formatAgendaWeekRange(days)).toBe(name);
});

it("puts an evening's appointment on the clinic's day, not on that of Greenwich", () => {
  // Local time: at three hours behind UTC this is already 01:00 on the 16th there.
  const sunday = new Date('2026-03-15T22:00:00');
  const appointments = [{ startAt: sunday.toISOString() }, { startAt: '2026-03-20T12:00:00.000Z' }];
  const byDay = groupAppointmentsByDay(appointments as AgendaAppointment[], getWeekDays(sunday));
  expect(byDay.get('2026-03-15')).toEqual([appointments[0]]);
  // The appointment of the 20th lies outside the week, and empty days get no entry.
  expect(byDay.size).toBe(1);
});
