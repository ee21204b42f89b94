/*
 * Follows an animal in its stall, with its doses, its visit's bill and the stock, through two
 * pieces of work done at once. STAYS starts with three doses ordered and the first one given;
 * BILLED_STAYS and ENDED_STAYS reuse its begin and findWrong but bill the visit or discharge the
 * animal beforehand. ADMISSIONS stands apart: there both people admit the same animal. The works
 * look the stay up by animal, act through the container and, where a dose is due on the bill, post
 * it in a second step. The check reads the stay, the bill and the stock together, since a dose can
 * be lost in any of them.
 */
import { isAdmittedTwice } from '@/clinical/model/hospitalization.ts';
import type { Hospitalization } from '@/clinical/model/hospitalization-record.ts';
import type { TaskDetails } from '@/clinical/model/stay-acts.ts';
import type { TreatmentTask } from '@/clinical/model/treatment-task.ts';
import { DEFAULT_BEDS, DEFAULT_WARDS } from '@/clinical/model/wards.ts';
import { isKeyOf } from '@/lib/stored-values.ts';
import { anEncounter } from '../../support/records.ts';
import { addClient, BY, type Crossing, done, inTurn, type Program, USER, type Work } from './crossing.ts';

/**
 * These titles are also the names of the works that give the doses, which is how findWrong knows
 * which ones to look for.
 */
const DOSES = ['morning', 'evening'];

/**
 * The price of 10 is the one findWrong multiplies by, so the two have to change together.
 */
const dose = (title: string, productId?: string): TaskDetails => ({
  productId,
  ...{ type: 'medication', title, instructions: '', assignedTo: '', dueAt: '2026-03-10T15:00:00.000Z' },
  ...{ billable: true, inventoryTracked: false, unitPrice: 10 },
});

const admit: Work = async ({ container }, animalId) => {
  // Nobody signs in to these devices.
  container.authService.getCurrentUserSnapshot = () => USER;
  // Takes the first of the default wards and the first of the default beds, so two admissions ask
  // for the same place.
  const [[ward], [bed]] = [DEFAULT_WARDS, DEFAULT_BEDS];
  if (!ward || !bed) throw new Error('There is nowhere to put the animal.');
  await done(
    container.hospitalizations.admit({
      ...{
        animalId,
        animalName: 'Lua',
        clientId: `client ${animalId}`,
        clientName: 'Ana',
        encounterId: animalId,
      },
      ...{ responsibleVet: 'Ana', admissionReason: 'Cólica', suspectedDiagnosis: '', triageLevel: 'routine' },
      ...{ isolationRequired: false, ward, bed, admittedAt: '2026-03-01T12:00:00.000Z' },
    }),
  );
};

async function listStays({ container }: Program, animalId: string): Promise<Hospitalization[]> {
  container.authService.getCurrentUserSnapshot = () => USER;
  const found: Hospitalization[] = [];
  // The stays come in pages, and all of them are read: an animal admitted twice may have its stays
  // on different ones.
  for await (const stays of container.hospitalizations.pages())
    found.push(...stays.filter((stay) => stay.animalId === animalId));
  return found;
}

/**
 * With several stays this is the first one listed. Works that need a stay fail here when there is
 * none.
 */
async function findStay(program: Program, animalId: string): Promise<Hospitalization> {
  const [stay] = await listStays(program, animalId);
  if (!stay) throw new Error('The animal is not in its stall.');
  return stay;
}

/** As the button does: the dose goes onto the visit's bill. */
const give =
  (title: string): Work =>
  async (program, id) => {
    const { hospitalizations, stayBilling } = program.container;
    const stay = await findStay(program, id);
    const taskId = stay.treatmentTasks.find((task) => task.title === title)?.id ?? '';
    await done(hospitalizations.completeTask(stay.id, taskId, { completedBy: 'Ana' }));
    // The stay is read again after the dose is completed, because postTask is to get the task as
    // completed and not as it was before.
    const after = await findStay(program, id);
    const task = after.treatmentTasks.find((each) => each.id === taskId);
    if (task) await stayBilling.postTask(after, task);
  };

/**
 * Taken from the program's own type, so that the acts below follow the container when it changes.
 */
type Stays = Program['container']['hospitalizations'];

/** To what is to be given in the evening. */
const inTheEvening =
  (act: (stays: Stays, stayId: string, taskId: string) => Promise<{ success: boolean }>): Work =>
  async (program, id) => {
    // Finds the stay and the evening's task for the caller, who only says what to do with them. An
    // act that needs just the stay, such as measure, can ignore the task's id.
    const stay = await findStay(program, id);
    const taskId = stay.treatmentTasks.find(({ title }) => title === 'evening')?.id ?? '';
    await done(act(program.container.hospitalizations, stay.id, taskId));
  };

/**
 * The change is laid over the task that updateTask hands in, so fields it does not name are kept.
 */
const order = (change: Partial<TreatmentTask>) =>
  inTheEvening((stays, ...ids) => stays.updateTask(...ids, (task) => ({ ...task, ...change })));

const bill: Work = async ({ container }, encounterId) => {
  const items = await container.encounterItems.listByEncounter(encounterId);
  // One instalment takes up the whole bill as it stands on this device. With the first dose and
  // the morning's on it, that is 10 + 10 = 20.
  const installments = [
    { amount: items.reduce((sum, item) => sum + item.totalPrice, 0), dueAt: '2026-04-10' },
  ];
  const terms = { paymentMethod: 'bank_transfer', settlementMode: 'manual', notes: '' } as const;
  const { finalizeEncounter } = container.encountersUseCases;
  await done(finalizeEncounter.execute({ ...BY, ...terms, encounterId, installments }));
};

/**
 * The keys are names of works and the values what those works write, so findWrong can look up
 * which summary must be found.
 */
const SUMMARIES = { discharge: 'Bem', amend: 'Bem, mancando', amendToo: 'Bem. Repouso' };

/**
 * Also used on an animal that has already left, where it brings a second summary. The stay is read
 * again before the charges are recovered, so that recoverCharges sees it as discharged.
 */
const discharge =
  (summary: string): Work =>
  async (program, id) => {
    const { hospitalizations, stayBilling } = program.container;
    await done(hospitalizations.discharge((await findStay(program, id)).id, summary));
    await stayBilling.recoverCharges(await findStay(program, id));
  };

const reopen: Work = async ({ container }, encounterId) => {
  const reason = 'Mais uma dose';
  const { transitionEncounterStatus } = container.encountersUseCases;
  // The visit has to be in progress again before recoverReopened runs, which is then given the
  // stays so that doses missing from the bill can be added.
  await done(transitionEncounterStatus.execute({ ...BY, encounterId, target: 'in_progress', reason }));
  const visit = { id: encounterId, clientId: `client ${encounterId}` };
  await container.stayBilling.recoverReopened(visit, container.hospitalizations.pages());
};

/** Also once the visit is billed, or the animal has left. */
const OF_ANY: Readonly<Record<string, Work>> = {
  ...Object.fromEntries(DOSES.map((title) => [title, give(title)])),
  cancel: ({ container }, encounterId) =>
    done(container.encountersUseCases.cancelEncounter.execute({ ...BY, encounterId, reason: 'Engano' })),
  async note(program, id) {
    const { id: stayId } = await findStay(program, id);
    await done(program.container.hospitalizations.addNote(stayId, { author: 'Ana', text: 'Comeu' }));
  },
};

export const STAYS: Crossing = {
  // The order matters: the stay refers to client and visit, and the doses refer to the product and
  // need a stay to be added to. Giving the first dose comes last, so that one dose is on the bill
  // and out of stock from the start.
  async begin(program, id) {
    await addClient(program, `client ${id}`, 'Ana');
    const visit = { id, clientId: `client ${id}`, clientName: 'Ana', encounterNumber: id };
    await program.records.encounters.change(id, () => anEncounter({ ...visit, animalIds: [id] }));
    await admit(program, id);
    await program.records.products.change(id, () => program.aProduct({ id, name: 'Flunixina' }));
    // All three doses draw on the same product, so its stock falls by one with each that is given.
    const tasks = [...DOSES, 'first'].map((title) => dose(title, id));
    await done(program.container.hospitalizations.addTasks((await findStay(program, id)).id, tasks));
    await give('first')(program, id);
  },
  works: {
    ...{ ...OF_ANY, bill },
    discharge: discharge(SUMMARIES.discharge),
    ...{ reduce: order({ doseText: '5 ml' }), postpone: order({ instructions: 'Só depois da radiografia' }) },
    callOff: inTheEvening((stays, ...ids) => stays.cancelTask(...ids)),
    measure: inTheEvening((stays, stayId) =>
      stays.recordReading(stayId, { recordedBy: 'Ana', temperatureC: 39.5 }),
    ),
    // This dose has no product and is not given by any of these works; findWrong just wants to see
    // it on the stay.
    async order(program, id) {
      const { id: stayId } = await findStay(program, id);
      await done(program.container.hospitalizations.addTasks(stayId, [dose('night')]));
    },
  },
  async findWrong(program, { id, office, stable }) {
    const found: string[] = [];
    const did = [office, stable];
    const { container } = program;
    const stay = await findStay(program, id);
    const given = stay.treatmentTasks
      .filter(({ status }) => status === 'completed')
      .map(({ title }) => title);
    // The first dose was given in begin and must be completed whatever happened since. The others
    // are asked for only if somebody gave them.
    for (const title of ['first', ...did.filter((work) => DOSES.includes(work))])
      if (!given.includes(title)) found.push(`the dose of the ${title} would be given again`);
    // Tasks and notes are searched as one text, because a change that comes too late for its task
    // may live on as a note.
    const words = JSON.stringify([stay.treatmentTasks, stay.clinicalNotes]);
    if (did.includes('reduce') && !words.includes('5 ml')) found.push('nobody knows of the smaller dose');
    if (did.includes('postpone') && !words.includes('radiografia')) found.push('nobody knows of the X-ray');
    if (did.includes('callOff') && !/cancelled|cancelada/.test(words))
      found.push('nobody knows it was called off');
    // Readings are counted, so that two people measuring leave two of them and not one.
    if (stay.vitalSigns.length !== did.filter((work) => work === 'measure').length)
      found.push(`${stay.vitalSigns.length} readings`);
    // There has to be one capture for each completed dose: fewer would lose a charge, more would
    // make one twice.
    if (stay.chargeCaptures.length !== given.length)
      found.push(`${stay.chargeCaptures.length} doses captured instead of ${given.length}`);
    // The summaries' keys stand for discharging or amending, and after any of them the animal must
    // have left.
    if (did.some((work) => isKeyOf(SUMMARIES, work)) && stay.status !== 'discharged')
      found.push('it is back in its stall');
    // The whole text of a note has to match. "Bem" is also the beginning of the other summaries,
    // so a search within the text would not notice that it was lost.
    const notes = stay.clinicalNotes.map(({ text }) => text);
    for (const work of did)
      if (isKeyOf(SUMMARIES, work) && !notes.includes(SUMMARIES[work]))
        found.push(`"${SUMMARIES[work]}" is lost`);
    if (did.includes('order') && !stay.treatmentTasks.some(({ title }) => title === 'night'))
      found.push('the order is lost');
    if (did.includes('note') && !JSON.stringify(stay.clinicalNotes).includes('Comeu')) found.push('no note');

    const visit = await container.encounters.getById(id);
    const charges = (await container.charges.listByEncounter(id)).filter(
      ({ status }) => status !== 'cancelled',
    );
    // For a cancelled visit the items count as none, and the stock has to be back at 0.
    const items = visit?.status === 'cancelled' ? [] : await container.encounterItems.listByEncounter(id);
    const stock = (await container.products.getById(id))?.stockQuantity;
    // The stock is counted from 0 downwards: with three doses on the bill it has to be -3.
    if (stock !== 0 - items.length) found.push(`${stock} in stock after ${items.length} doses`);
    const billed = charges.reduce((sum, { totalAmount }) => sum + totalAmount, 0);
    const isOpen = visit?.status === 'in_progress';
    // While the visit is in progress the bill may still lag behind. Otherwise two completed doses
    // need charges of 20; if just 10 were billed, findUnbilled must return something, so that
    // somebody learns of the rest.
    if (!isOpen && billed !== given.length * 10 && !(await container.stayBilling.findUnbilled(stay)))
      found.push(`of ${given.length} doses R$ ${billed} were billed, and nobody is told`);
    return found;
  },
};

/** The visit was billed while the animal stayed on. */
export const BILLED_STAYS: Crossing = {
  ...STAYS,
  begin: inTurn(STAYS.begin, bill),
  works: { ...OF_ANY, reopen, billAgain: inTurn(reopen, bill), discharge: discharge(SUMMARIES.discharge) },
};

/** What was done before is written down later. */
export const ENDED_STAYS: Crossing = {
  ...STAYS,
  begin: inTurn(STAYS.begin, discharge(SUMMARIES.discharge)),
  works: { ...OF_ANY, bill, amend: discharge(SUMMARIES.amend), amendToo: discharge(SUMMARIES.amendToo) },
};

/** Two people take in one animal: one of the stays has to end. */
export const ADMISSIONS: Crossing = {
  // Only the client exists beforehand; the admission itself is the work.
  begin: (program, id) => addClient(program, `client ${id}`, 'Ana'),
  works: { admit, admitAndDischarge: inTurn(admit, STAYS.works['discharge'] ?? admit) },
  async findWrong(program, { id, office, stable }) {
    const stays = await listStays(program, id);
    // The animal is in twice only if neither person has discharged it. With admitAndDischarge on
    // either side, isAdmittedTwice has to be false for both stays.
    const isTwice = office === 'admit' && stable === 'admit';
    // Neither admission may swallow the other, even when one of the stays has already ended.
    if (stays.length !== 2) return [`${stays.length} stays instead of both`];
    return stays.every((stay) => isAdmittedTwice(stay, stays) === isTwice) ? [] : ['nobody is told'];
  },
};
