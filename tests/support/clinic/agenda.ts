/*
 * Fills a calendar day by day with appointments, each for one animal of a household picked at
 * random. All choices come from the seeded source in a fixed order, so one more draw, or a moved
 * one, changes what follows.
 */
import { AGENDA_TYPE_LABELS, type AgendaAppointment } from '@/clinical/model/appointment.ts';
import type { Household } from './clients.ts';
import type { SeededRandom } from './random.ts';

const DAY = 86_400_000;
const HOUR = 3_600_000;

/** Appointments from the clinic's first day to the next month, some each day. */
export function createAgenda(
  random: SeededRandom,
  households: readonly Household[],
  { years, today }: { years: number; today: Date },
): AgendaAppointment[] {
  const past = Math.round(years * 365);
  // For one year `past` is 365: index 0 lies 365 days back, index 365 is today, and the last, 394,
  // is 29 days ahead.
  const days = Array.from(
    { length: past + 30 },
    (_, index) => new Date(today.getTime() + (index - past) * DAY),
  );
  return days.flatMap((day) =>
    Array.from({ length: random.between(3, 9) }, () =>
      createAppointment(random, random.pick(households), day, today),
    ),
  );
}

function createAppointment(
  random: SeededRandom,
  household: Household,
  day: Date,
  today: Date,
): AgendaAppointment {
  const animal = random.pick(household.animals);
  const type = random.pick(['consultation', 'vaccine', 'followup', 'farm_visit', 'procedure']);
  // A copy, because `setHours` changes its date in place and the day's other appointments share
  // `day`. The hours are those of the local time zone.
  const start = new Date(day);
  start.setHours(random.between(7, 17), random.pick([0, 30]), 0, 0);
  const time = today.toISOString();
  return {
    id: random.id('agenda'),
    title: `${AGENDA_TYPE_LABELS[type]} — ${animal.name}`,
    type,
    status:
      start < today
        ? random.pick(['done', 'done', 'done', 'no_show'])
        : random.pick(['scheduled', 'confirmed']),
    clientId: household.client.id,
    clientName: household.client.name,
    animalIds: [animal.id],
    animalNames: [animal.name],
    startAt: start.toISOString(),
    endAt: new Date(start.getTime() + HOUR).toISOString(),
    durationMinutes: 60,
    location: '',
    responsibleName: '',
    notes: '',
    encounterId: null,
    originEncounterId: null,
    originServiceIds: [],
    createdAt: time,
    updatedAt: time,
  };
}
