/*
 * Sets up a visit with a bookable service, lets two pieces of work touch its return, and checks on
 * which day the horse is then expected. NEW_RETURNS starts with nothing booked, BOOKED_RETURNS
 * with a return on 10 April. The works go through the container's use cases and signal failure by
 * throwing or through done. Afterwards findWrong gets the names of the two works, office and
 * stable, and derives the right days from them through DAYS, so a work's name and its key there
 * have to agree.
 */
import { normalizeServiceRecord } from '@/catalog/model/billables.ts';
import { appointmentToForm } from '@/clinical/model/agenda.ts';
import type { AgendaAppointmentStatus } from '@/clinical/model/appointment.ts';
import { isReturnAhead } from '@/encounters/workspace/model/return-form.ts';
import { isKeyOf } from '@/lib/stored-values.ts';
import { anEncounter, anEncounterItem } from '../../support/records.ts';
import { addClient, type Crossing, done, inTurn, type Program, type Work } from './crossing.ts';

const listReturns = async ({ container }: Program, id: string) =>
  (await container.agenda.loadAgendaAppointments()).filter((each) => each.id.includes(id));

/**
 * Takes the first of the visit's appointments that isReturnAhead accepts. It throws when there is
 * none, so that a work needing a booked return cannot pass by doing nothing.
 */
async function findAhead(program: Program, id: string) {
  const booked = (await listReturns(program, id)).find(isReturnAhead);
  if (!booked) throw new Error('No return is booked.');
  return booked;
}

/** As the dialog does that follows the bill. */
const schedule =
  (startDate: string): Work =>
  async ({ container }, id) => {
    const { returnVisits } = container.encounterWorkspace;
    // The visit is read at the moment of scheduling, so the proposal follows whatever the other
    // work has already done to it on this device.
    const visit = (await container.encounters.getById(id)) ?? anEncounter();
    const { proposal } = await returnVisits.propose(visit);
    if (!proposal) throw new Error('No return was proposed.');
    // Everything but the day stays as proposed; findWrong tells the bookings apart by that day.
    await done(returnVisits.schedule(proposal, { ...proposal.form, startDate }));
  };

const setStatus =
  (status: AgendaAppointmentStatus): Work =>
  async (program, id) => {
    const booked = await findAhead(program, id);
    await done(program.container.agendaUseCases.changeAppointmentStatus.execute(booked.id, status));
  };

/** On which day the horse is expected after that. */
const DAYS = {
  schedule: '2026-04-20',
  scheduleToo: '2026-04-21',
  move: '2026-04-22',
  finishAndSchedule: '2026-05-11',
  missAndSchedule: '2026-05-12',
};

const SCHEDULING = { schedule: schedule(DAYS.schedule), scheduleToo: schedule(DAYS.scheduleToo) };

const begin: Work = async (program, id) => {
  const { container, records } = program;
  await addClient(program, id, 'Ana');
  const service = normalizeServiceRecord({ id, name: 'Revisão', workflowGrid: 'agendamento' });
  // Service and visit are written straight into the records before the item is added, because the
  // item refers to both by id.
  await records.serviceRecords.change(id, () => service);
  await records.encounters.change(id, () => anEncounter({ id, clientId: id, encounterNumber: id }));
  const item = anEncounterItem({ encounterId: id, catalogItemId: id });
  await done(container.encountersUseCases.mutateEncounterItem.addItem({ item }));
};

const findWrong: Crossing['findWrong'] = async (program, { id, office, stable }) => {
  const booked = await listReturns(program, id);
  // The first ten characters of startAt are its date, as in 2026-04-20, the form in which DAYS is
  // written.
  const ahead = booked.filter(isReturnAhead).map(({ startAt }) => startAt.slice(0, 10));
  const did = [office, stable];
  const found = ahead.length > 1 ? [`it is expected on ${ahead}`] : [];
  const next = did.filter((work) => work.endsWith('AndSchedule'));
  // A work ending in AndSchedule outranks the other one: move with finishAndSchedule allows
  // 2026-05-11 alone, not 2026-04-22. With schedule and move, either day will do.
  const days = (next.length > 0 ? next : did).flatMap((work) => (isKeyOf(DAYS, work) ? [DAYS[work]] : []));
  // After a plain finish, cancel or remove no day is demanded, as the return may rightly be gone.
  // Two returns ahead are still reported.
  const isOver = did.some((work) => ['finish', 'cancel', 'remove'].includes(work)) && next.length === 0;
  if (!isOver && !days.some((day) => ahead.includes(day)))
    found.push(`it is expected on ${ahead}, not ${days}`);
  return found;
};

export const NEW_RETURNS: Crossing = { begin, works: SCHEDULING, findWrong };

export const BOOKED_RETURNS: Crossing = {
  begin: inTurn(begin, schedule('2026-04-10')),
  works: {
    ...SCHEDULING,
    async move(program, id) {
      const booked = await findAhead(program, id);
      // The form goes along twice, as it was opened and as it was typed, and the two differ in the
      // day alone.
      const opened = appointmentToForm(booked);
      const edit = { id: booked.id, opened, typed: { ...opened, startDate: DAYS.move } };
      await done(program.container.agendaUseCases.saveAppointment.execute(edit));
    },
    ...{ finish: setStatus('done'), cancel: setStatus('cancelled') },
    finishAndSchedule: inTurn(setStatus('done'), schedule(DAYS.finishAndSchedule)),
    missAndSchedule: inTurn(setStatus('no_show'), schedule(DAYS.missAndSchedule)),
    async remove(program, id) {
      await program.container.agenda.deleteAgendaAppointment((await findAhead(program, id)).id);
    },
  },
  findWrong,
};
