/*
 * Crosses edits, changes of status and the deletion of one booked appointment. An edit goes in as
 * the form that was opened and the form as typed, so what a person changed can be told from what
 * was merely on the screen. The check then asks more than that the typed fields survive: the
 * title, the list of animals and the end time must also fit the merged appointment.
 */
import { type AppointmentForm, appointmentToForm } from '@/clinical/model/agenda.ts';
import { isOneOf } from '@/lib/values.ts';
import { type Crossing, done, findLostWords, type Program, type Work } from './crossing.ts';

/**
 * Some edits meet in the same fields, as move and moveElsewhere do, and others in what is derived
 * from them: move and lengthen touch different fields, but both decide when the appointment ends.
 */
const EDITS = {
  move: { startDate: '2026-04-02', startTime: '16:30' },
  moveElsewhere: { startDate: '2026-04-03', startTime: '08:00' },
  lengthen: { durationMinutes: '120' },
  place: { location: 'Haras Sul' },
  addHorse: { animalIds: ['a1', 'a2'], animalNames: ['Lua', 'Sol'] },
  addFoal: { animalIds: ['a1', 'a4'], animalNames: ['Lua', 'Nuvem'] },
  handOver: { clientId: 'c2', clientName: 'Rui', animalIds: ['a3'], animalNames: ['Trovão'] },
  note: { notes: 'Levar o ultrassom' },
  otherNote: { notes: 'Portão dos fundos' },
} satisfies Record<string, Partial<AppointmentForm>>;

const STATUS = { confirm: 'confirmed', cancel: 'cancelled', finish: 'done', miss: 'no_show' } as const;

/** Each animal's name stands in the place of its id. */
const NAMES = 'a1 Lua, a2 Sol, a3 Trovão, a4 Nuvem';

const find = async ({ container }: Program, id: string) =>
  (await container.agenda.loadAgendaAppointments()).find((appointment) => appointment.id === id);

/**
 * Takes the opened form from what this device has stored at that moment, so that it differs from
 * the typed one in nothing but the given changes.
 */
const edit =
  (changes: Partial<AppointmentForm>): Work =>
  async (program, id) => {
    const stored = await find(program, id);
    if (!stored) throw new Error('The device has no such appointment.');
    const opened = appointmentToForm(stored);
    const typed = { ...opened, ...changes };
    await done(program.container.agendaUseCases.saveAppointment.execute({ id, opened, typed }));
  };

const setStatus =
  (status: (typeof STATUS)[keyof typeof STATUS]): Work =>
  ({ container }, id) =>
    done(container.agendaUseCases.changeAppointmentStatus.execute(id, status));

const BOOKED: AppointmentForm = {
  ...{ id: '', title: '', type: 'consultation', status: 'scheduled' },
  ...{ clientId: 'c1', clientName: 'Ana', animalIds: ['a1'], animalNames: ['Lua'] },
  ...{ startDate: '2026-04-01', startTime: '10:00', durationMinutes: '60' },
  ...{ location: '', responsibleName: '', notes: '' },
};

export const APPOINTMENTS: Crossing = {
  begin: ({ container }, id) =>
    done(container.agendaUseCases.saveAppointment.execute({ id, opened: BOOKED, typed: BOOKED })),
  works: {
    ...Object.fromEntries(Object.entries(EDITS).map(([name, changes]) => [name, edit(changes)])),
    ...Object.fromEntries(Object.entries(STATUS).map(([name, status]) => [name, setStatus(status)])),
    remove: ({ container }, id) => container.agenda.deleteAgendaAppointment(id),
  },
  async findWrong(program, { id, office, stable }) {
    const appointment = await find(program, id);
    // Whoever changes it later, not knowing that it was deleted, still expects the client.
    if (stable === 'remove') return appointment ? ['it was deleted last, and is back'] : [];
    // From here on the stable did something other than remove, so the appointment must exist even
    // if the office deleted it.
    if (!appointment) return ['it is gone'];
    const typed = [office, stable].map(
      (work): Partial<AppointmentForm> => ({
        ...(isOneOf(Object.keys(EDITS), work) && EDITS[work as keyof typeof EDITS]),
        ...(isOneOf(Object.keys(STATUS), work) && { status: STATUS[work as keyof typeof STATUS] }),
      }),
    );
    // Notes and animals are taken out because both people's entries must stand side by side there,
    // which is checked separately below.
    const found = findLostWords(
      asTexts(appointmentToForm(appointment)),
      typed.map(({ notes: _notes, animalIds: _ids, animalNames: _names, ...others }) => asTexts(others)),
      true,
    );
    // Both notes must be contained in the merged one, so note and otherNote together need "Levar o
    // ultrassom" and "Portão dos fundos". A work that types no note demands nothing.
    for (const { notes = '' } of typed)
      if (!appointment.notes.includes(notes)) found.push(`"${notes}" is lost`);
    const { title, animalNames, startAt, endAt, durationMinutes } = appointment;
    if (title !== `Consulta — ${animalNames.join(', ')}`) found.push(`"${title}" is for ${animalNames}`);
    // A handover replaces the animals, so only Trovão may remain, whatever the other person added.
    // Otherwise the additions join the booked animal: addHorse and addFoal together expect Lua,
    // Sol and Nuvem, each once and in any order.
    const expected = typed.some(({ clientId }) => clientId) ? [EDITS.handOver] : [BOOKED, ...typed];
    const names = new Set(expected.flatMap((edit) => edit.animalNames ?? []));
    if (String([...names].sort()) !== String(animalNames.toSorted()))
      found.push(`${animalNames} are expected`);
    // Ids and names are two lists matched by position; merging one without the other would put a
    // name beside the wrong id.
    const named = appointment.animalIds.map((animalId, at) => `${animalId} ${animalNames[at]}`);
    if (!named.every((animal) => NAMES.includes(animal))) found.push(`${named} are other animals`);
    // After move and lengthen the start is 16:30 and the duration 120, so the end must be 18:30.
    // Without an endAt the result is NaN, which equals no duration and is therefore reported.
    const minutes = (Date.parse(endAt ?? '') - Date.parse(startAt)) / 60_000;
    if (minutes !== durationMinutes) found.push(`${durationMinutes} minutes that end after ${minutes}`);
    return found;
  },
};

/**
 * Turns both sides of the comparison into texts in the same way, so that lists are compared by
 * content.
 */
function asTexts(form: Partial<AppointmentForm>): object {
  return Object.fromEntries(Object.entries(form).map(([field, value]) => [field, String(value)]));
}
