/*
 * Checks how saving a form merges with what happened to the appointment since the form was opened.
 * The save gets the form as opened and as typed, and only the differences between the two should
 * count as the user's changes. Each test books appointment 'x', changes it from several windows
 * and reads back what is stored.
 */
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { expect, it } from 'vitest';
import { appointmentToForm, buildAgendaAppointment, createEmptyAppointmentForm } from '../model/agenda.ts';

async function openBooked() {
  const { agenda, agendaUseCases } = await openTestClinic();
  const typed = { clientId: 'c1', clientName: 'Ana', animalIds: ['a1'], animalNames: ['Lua'] };
  const booked = buildAgendaAppointment({ ...createEmptyAppointmentForm(), ...typed }, null, 'x');
  await agenda.changeAgendaAppointment('x', () => booked);
  const form = appointmentToForm(booked);
  return {
    agenda,
    agendaUseCases,
    /** Saves from a window that was opened before anything else happened, or has `seen` it. */
    save: (changes: Partial<typeof form>, seen: Partial<typeof form> = {}) =>
      agendaUseCases.saveAppointment.execute({
        id: 'x',
        opened: { ...form, ...seen },
        typed: { ...form, ...changes },
      }),
    // The clinic has only this one booking, so the first entry is 'x', or undefined once it is
    // deleted.
    read: async () => (await agenda.loadAgendaAppointments())[0],
  };
}

it('keeps what was changed in another window while the form was open', async () => {
  const { agendaUseCases, save, read } = await openBooked();
  await agendaUseCases.changeAppointmentStatus.execute('x', 'confirmed');
  await save({ animalIds: ['a1', 'a2'], animalNames: ['Lua', 'Sol'] });
  // This form never showed 'a2'. It adds 'a3' to what is stored, and the animal from the other
  // window stays.
  await save({ animalIds: ['a1', 'a3'], animalNames: ['Lua', 'Nuvem'] });
  // 18:30 at three hours behind UTC is stored as 21:30Z.
  await save({ startTime: '18:30' });
  expect(await read()).toMatchObject({
    status: 'confirmed',
    animalNames: ['Lua', 'Nuvem', 'Sol'],
    startAt: '2026-03-10T21:30:00.000Z',
  });
  await save({ startDate: '2026-03-12' });
  // As the form showed it, not at the hour to which the other window had moved it.
  expect(await read()).toMatchObject({ startAt: '2026-03-12T13:30:00.000Z' });
  // With another client, the animals of the former one must all go, even those that this form
  // never showed.
  await save({ clientId: 'c2', clientName: 'Rui', animalIds: [], animalNames: [] });
  expect(await read()).toMatchObject({ clientId: 'c2', animalIds: [] });
});

it('loses no word when the appointment was deleted meanwhile, but gives it no status', async () => {
  const { agenda, agendaUseCases, save, read } = await openBooked();
  await agenda.deleteAgendaAppointment('x');
  expect(await agendaUseCases.changeAppointmentStatus.execute('x', 'done')).toMatchObject({ success: false });
  // Only the notes were typed, but the whole form goes back in, which is why the client is there
  // again.
  await save({ notes: 'Levar o ultrassom' });
  expect(await read()).toMatchObject({ clientName: 'Ana', notes: 'Levar o ultrassom' });
});

// Each row holds a status, a change and the status expected after it. Moving a cancelled or missed
// appointment to a later time books it again; a note alone doesn't, and 'done' stays even when the
// date moves.
it.each([
  ['cancelled', { startDate: '2026-03-12' }, 'scheduled'],
  ['no_show', { startTime: '16:00' }, 'scheduled'],
  // Which day it was that he didn't come.
  ['no_show', { startDate: '2026-03-09' }, 'no_show'],
  ['cancelled', { notes: 'Viajou' }, 'cancelled'],
  ['done', { startDate: '2026-03-12' }, 'done'],
] as const)('was %s, gets %o, and is %s', async (status, changes, expected) => {
  const { agendaUseCases, save, read } = await openBooked();
  await agendaUseCases.changeAppointmentStatus.execute('x', status);
  // Whoever still saw it as booked moves it, and doesn't book it again.
  await save({ startTime: '15:00' });
  expect(await read()).toMatchObject({ status });
  // With `seen`, the form was opened knowing the status, so moving the time is now a deliberate
  // new booking.
  await save({ status, ...changes }, { status });
  expect(await read()).toMatchObject({ status: expected });
});
