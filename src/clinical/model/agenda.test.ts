/*
 * Follows an appointment from the form, which holds local day and time as text, to the stored
 * record, which holds UTC instants, and back again. Cases start from `aForm`, pass through the
 * builder and compare what comes out, so a rule broken in either direction shows up here. The
 * expected instants are three hours ahead of the typed times, so the tests need a process time
 * zone of UTC-3.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { nameFrom } from '@/patients/model/animal-names.ts';
import {
  type AppointmentForm,
  appointmentToForm,
  buildAgendaAppointment,
  createEmptyAppointmentForm,
  validateAppointmentForm,
  withAnimalNames,
} from './agenda.ts';
import { normalizeAgendaAppointments } from './appointment.ts';

// Runs after a failed test too, so a frozen date can't leak into the next one.
afterEach(() => {
  vi.useRealTimers();
});

/**
 * The fixed start keeps results independent of the clock. `fields` is spread last and so wins over
 * both the defaults and that start.
 */
function aForm(fields: Partial<AppointmentForm>): AppointmentForm {
  return { ...createEmptyAppointmentForm(), startDate: '2026-03-05', startTime: '22:00', ...fields };
}

// Minutes below 30 go to the half hour, all others to minute 60, which `Date` carries over: 23:45
// becomes 00:00 of the next day.
it.each([
  ['2026-03-05T10:00:20', '2026-03-05', '10:30'],
  ['2026-03-05T10:30:00', '2026-03-05', '11:00'],
  ['2026-03-05T23:45:00', '2026-03-06', '00:00'],
])('at %s a new appointment starts on %s at %s', (now, startDate, startTime) => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(now) });
  expect(createEmptyAppointmentForm()).toMatchObject({ startDate, startTime });
});

it('keeps an evening appointment on its day, however often it is saved', () => {
  // 22:00 plus three hours is 01:00 UTC on the 6th, and 90 minutes later it is 02:30. Reading the
  // day off the UTC text would move the visit to the 6th.
  const saved = buildAgendaAppointment(aForm({ durationMinutes: '90' }), null, 'appt1');
  expect(saved).toMatchObject({ startAt: '2026-03-06T01:00:00.000Z', endAt: '2026-03-06T02:30:00.000Z' });

  const form = appointmentToForm(saved);
  expect(form).toMatchObject({ startDate: '2026-03-05', startTime: '22:00', durationMinutes: '90' });
  expect(buildAgendaAppointment(form, saved, saved.id).startAt).toBe(saved.startAt);
});

it('asks for day and time again where a stored start cannot be read', () => {
  const unreadable = { ...buildAgendaAppointment(aForm({}), null, 'a'), startAt: '' };
  expect(validateAppointmentForm(appointmentToForm(unreadable))).toMatchObject({
    startDate: 'Informe a data.',
    startTime: 'Informe o horário.',
  });
});

it.each([
  ['scheduled', '2026-01-08', true],
  ['scheduled', '2026-12-30', false],
  // Entered afterwards.
  ['done', '2026-01-08', false],
] as const)(
  '%s for %s in January, an appointment is of the wrong year: %s',
  (status, startDate, expected) => {
    // From this Monday in 2027, January 8 of 2026 is almost a year back and December 30 only five
    // days. The check applies to scheduled and confirmed visits, so the one that is done passes
    // with the old date.
    vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-01-04T10:00:00') });
    const errors = validateAppointmentForm(aForm({ clientId: 'c1', status, startDate }));
    expect(errors).toEqual(expected ? { startDate: expect.stringContaining('confira o ano') } : {});
  },
);

it('names an appointment without a title after its type and animals', () => {
  const form = aForm({ title: ' ', type: 'vaccine', animalNames: ['Lua', 'Sol'], durationMinutes: '' });
  expect(buildAgendaAppointment(form, null, 'a')).toMatchObject({
    title: 'Vacinação — Lua, Sol',
    durationMinutes: 60,
  });
  // -30 parses but isn't above zero, so the default of 60 minutes applies. Without animals the
  // title is the type's label alone, with no dash.
  expect(
    buildAgendaAppointment({ ...form, animalNames: [], durationMinutes: '-30' }, null, 'a'),
  ).toMatchObject({
    title: 'Vacinação',
    durationMinutes: 60,
  });
});

it('calls a renamed animal by its present name, also in a title that was made of it', () => {
  // `gone` is missing from the animals passed to `nameFrom`, so its stored name, Lua, has to
  // survive.
  const animals = { animalIds: ['a', 'gone'], animalNames: ['Estrela', 'Lua'] };
  const named = (title: string) => {
    const appointment = buildAgendaAppointment(aForm({ ...animals, title }), null, 'x');
    return withAnimalNames(appointment, nameFrom([{ id: 'a', name: 'Trovoada' }]));
  };
  expect(named('')).toMatchObject({
    animalNames: ['Trovoada', 'Lua'],
    title: 'Consulta — Trovoada, Lua',
  });
  // A typed title differs from the one derived from type and animals, so it stays, even though it
  // contains the old name.
  expect(named('Ver Estrela').title).toBe('Ver Estrela');
});

it('keeps the links of an edited appointment to its encounters', () => {
  // The form has no fields for these links, so the builder can take them only from the stored
  // record passed beside it.
  const stored = {
    ...buildAgendaAppointment(aForm({}), null, 'a'),
    encounterId: 'e2',
    originEncounterId: 'e1',
    originServiceIds: ['s1'],
    createdAt: '2026-01-01T00:00:00.000Z',
  };
  const { encounterId, originEncounterId, originServiceIds, createdAt } = stored;
  expect(buildAgendaAppointment(appointmentToForm(stored), stored, 'a')).toMatchObject({
    encounterId,
    originEncounterId,
    originServiceIds,
    createdAt,
  });
});

it('reads stored appointments in order of time, early ones included, and drops what is none', () => {
  const later = buildAgendaAppointment(aForm({}), null, 'later');
  const { originEncounterId, originServiceIds, ...early } = buildAgendaAppointment(
    aForm({ startTime: '08:00' }),
    null,
    'early',
  );

  // The copy whose `encounterId` is undefined is dropped, as that field must be text or null. The
  // early record lacks the origin fields and gets null and an empty list instead.
  expect(normalizeAgendaAppointments([later, { ...later, encounterId: undefined }, null, early])).toEqual([
    { ...early, originEncounterId, originServiceIds },
    later,
  ]);
  expect(normalizeAgendaAppointments({})).toEqual([]);
});
