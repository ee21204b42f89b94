/*
 * Runs the clinic's stays against an opened test clinic, from admission over tasks, notes and
 * discharge to the move of an older list and the check of rights. Each test opens its own clinic
 * with all three rights signed in, unwraps answers with `stayOf`, and then looks at the returned
 * stay, the stored rows or the outbox. Two of the tests start calls together with `Promise.all`,
 * so that overlapping changes are checked too.
 */
import type { ClinicContainer } from '@tests/support/clinic-container.ts';
import { anAnimal, aUserWho } from '@tests/support/records.ts';
import { openTestClinic, TEST_NOW } from '@tests/support/test-clinic.ts';
import { expect, it, vi } from 'vitest';
import type { PermissionCode } from '@/identity/model/permission-catalog.ts';
import { HOSPITALIZATIONS_KEY, type HospitalizationAdmissionInput } from '../model/hospitalization.ts';
import type { Hospitalization } from '../model/hospitalization-record.ts';
import type { TaskDetails } from '../model/stay-acts.ts';
import { DEFAULT_BEDS, DEFAULT_WARDS } from '../model/wards.ts';

const [ward] = DEFAULT_WARDS;
const [bed] = DEFAULT_BEDS;

/**
 * Whatever is in `known` wins, as it is spread last. The animal is 'a1' unless a test says
 * otherwise, so two plain admissions are for the same patient.
 */
function anAdmission(known: Partial<HospitalizationAdmissionInput> = {}): HospitalizationAdmissionInput {
  // Destructuring an array may give undefined, so this narrows both values for the return type and
  // fails with a clear reason if the defaults are empty.
  if (!ward || !bed) throw new Error('A clínica não tem baias.');
  return {
    animalId: 'a1',
    animalName: 'Lua',
    clientId: 'c1',
    clientName: 'Ana',
    responsibleVet: 'Dra. Ana',
    admissionReason: 'Cólica',
    suspectedDiagnosis: '',
    triageLevel: 'critical',
    ward,
    bed,
    isolationRequired: false,
    admittedAt: TEST_NOW,
    ...known,
  };
}

function aDose(known: Partial<TaskDetails> = {}): TaskDetails {
  return {
    type: 'medication',
    title: 'Flunixina',
    instructions: '',
    dueAt: TEST_NOW,
    assignedTo: '',
    billable: true,
    inventoryTracked: false,
    unitPrice: 48,
    ...known,
  };
}

/**
 * Exactly the rights that the acts on a stay ask for. The last test takes one away at a time by
 * filtering this list.
 */
const RIGHTS: readonly PermissionCode[] = [
  'internacao.record.edit',
  'internacao.task.execute',
  'internacao.discharge.execute',
];

async function openHospital(): Promise<ClinicContainer> {
  const clinic = await openTestClinic();
  signIn(clinic, RIGHTS);
  return clinic;
}

/**
 * May be called again on the same clinic: the later return value replaces the earlier one, and the
 * next act is judged by it.
 */
function signIn({ authService }: ClinicContainer, rights: readonly PermissionCode[]): void {
  vi.spyOn(authService, 'getCurrentUserSnapshot').mockReturnValue(aUserWho(...rights));
}

/**
 * Turns a refusal into a thrown error with its message, so a step that should have worked fails
 * the test with the reason.
 */
function stayOf(answer: { success: boolean; stay?: Hospitalization; message?: string }): Hospitalization {
  if (!answer.stay) throw new Error(answer.message);
  return answer.stay;
}

/**
 * Reading isn't free of writes: the first step of `pages` moves the older list into rows if there
 * is one.
 */
async function listStays({ hospitalizations }: ClinicContainer): Promise<Hospitalization[]> {
  const stays: Hospitalization[] = [];
  for await (const page of hospitalizations.pages()) stays.push(...page);
  return stays;
}

it('admits an animal once, but again after its discharge', async () => {
  const { hospitalizations } = await openHospital();
  // Neither call waits for the other. The second must still find the row of the first, which is
  // why its refusal can name the occupied bed.
  const answers = await Promise.all([
    hospitalizations.admit(anAdmission()),
    hospitalizations.admit(anAdmission()),
  ]);
  expect(answers).toMatchObject([
    { success: true },
    { success: false, message: expect.stringContaining('internação ativa em Baia H-01') },
  ]);
  const [admitted] = answers;
  if (!admitted?.success) throw new Error();
  const { clinicalNotes } = stayOf(await hospitalizations.discharge(admitted.stay.id, 'Alta clínica'));
  // Signed by who wrote it, not by the vet in charge.
  expect(clinicalNotes).toMatchObject([{ text: 'Alta clínica', author: aUserWho().fullName }]);
  expect(await hospitalizations.admit(anAdmission())).toMatchObject({ success: true });
});

it('leaves a patient with the owner who was corrected before its discharge, and not with who bought it later', async () => {
  const { hospitalizations, animals } = await openHospital();
  const { id } = stayOf(
    await hospitalizations.admit(anAdmission({ clientId: 'trainer', clientName: 'Beto' })),
  );
  const ownedBy = (clientId: string, clientName: string) =>
    animals.upsert(anAnimal({ id: 'a1', clientId, clientName }));
  // The stay was admitted under 'trainer'. Its first discharge has to take the owner from the
  // animal's record, which is 'c1' by then.
  await ownedBy('c1', 'Ana');
  await hospitalizations.discharge(id, 'Alta clínica');
  await ownedBy('c2', 'Caio');
  // A second discharge only mends the summary. The stay had already ended when the animal went to
  // 'c2', so the owner stays 'c1'.
  await hospitalizations.discharge(id, 'Alta clínica, com dieta');
  expect(await hospitalizations.getById(id)).toMatchObject({ clientId: 'c1', clientName: 'Ana' });
});

it('captures the charge of a dose once, and leaves a discharged animal where it is', async () => {
  const { hospitalizations, outbox } = await openHospital();
  const { id } = stayOf(await hospitalizations.admit(anAdmission()));
  const { treatmentTasks } = stayOf(
    await hospitalizations.addTasks(id, [aDose(), aDose({ billable: false })]),
  );
  const [dose, other] = treatmentTasks.map((task) => task.id);
  // The default is for the type checker, since the destructured ids could be undefined.
  const complete = (taskId = '') => hospitalizations.completeTask(id, taskId, { completedBy: 'Rui' });
  await complete(dose);
  // The revision counts each write: admission 1, the two tasks 2 and 3, the two completions 4 and
  // 5. The repeated completion is thus stored as well, but there is still only one charge of 48.
  expect(stayOf(await complete(dose))).toMatchObject({
    status: 'in_treatment',
    revisionNumber: 5,
    chargeCaptures: [{ sourceTaskId: dose, quantity: 1, unitPrice: 48 }],
  });
  await hospitalizations.discharge(id, 'Alta clínica');
  // A dose may be recorded after the discharge, but that must neither reopen the stay nor take the
  // bed out of cleaning.
  expect(stayOf(await complete(other))).toMatchObject({ status: 'discharged', bed: { status: 'cleaning' } });
  expect(await complete('unknown')).toMatchObject({ success: false, message: 'Tarefa não encontrada.' });
  // Compares only the last part of each dotted type. Each kind is expected once, although two
  // tasks were added and three completions went through.
  const sent = (await outbox.listAll()).map(({ type }) => type.split('.').at(-1)).sort();
  expect(sent).toEqual(['admit', 'discharge', 'task_added', 'task_completed']);
});

it('takes a cancellation back, but no dose that was given meanwhile', async () => {
  const { hospitalizations } = await openHospital();
  const { id } = stayOf(await hospitalizations.admit(anAdmission()));
  const { treatmentTasks } = stayOf(await hospitalizations.addTasks(id, [aDose()]));
  const dose = String(treatmentTasks[0]?.id);
  await hospitalizations.cancelTask(id, dose);
  expect(stayOf(await hospitalizations.resumeTask(id, dose)).treatmentTasks).toMatchObject([
    { status: 'scheduled' },
  ]);
  // Once the dose is given, resuming must not set it back to 'scheduled', or it could be given
  // twice.
  await hospitalizations.completeTask(id, dose, { completedBy: 'Rui' });
  expect(stayOf(await hospitalizations.resumeTask(id, dose)).treatmentTasks).toMatchObject([
    { status: 'completed' },
  ]);
});

it('stores a prescription whole, or nothing of it', async () => {
  const clinic = await openHospital();
  const { id } = stayOf(await clinic.hospitalizations.admit(anAdmission()));
  // The getter comes after the spread and replaces the plain title, so this task fails only when
  // its title is read.
  const broken = {
    ...aDose(),
    get title(): string {
      throw new Error('disk full');
    },
  };
  // An ordinary error rejects the call instead of becoming an answer with `success: false`.
  await expect(clinic.hospitalizations.addTasks(id, [aDose(), broken])).rejects.toThrow('disk full');
  // Revision 1 is that of the admission, so the good first dose was rolled back together with the
  // broken one.
  expect(await listStays(clinic)).toMatchObject([{ revisionNumber: 1, treatmentTasks: [] }]);
});

it('moves the list of earlier versions into rows, and keeps what is newer there', async () => {
  const clinic = await openHospital();
  const { hospitalizations, appStateKV } = clinic;
  const known = stayOf(await hospitalizations.admit(anAdmission()));
  const earlier = (id: string, animalId: string) => ({ ...known, id, animalId, updatedAt: '2020-01-01' });
  // One entry is older than the row that already exists, one exists only in this list, and one
  // lacks nearly everything a stay needs.
  await appStateKV.put(HOSPITALIZATIONS_KEY, [
    earlier(known.id, 'x'),
    earlier('old', 'a2'),
    { id: 'broken' },
  ]);
  // Two windows open at once.
  await Promise.all([listStays(clinic), hospitalizations.addNote('old', { author: 'Rui', text: 'Melhor' })]);
  const stays = await listStays(clinic);
  // The known stay keeps 'a1' and not the 'x' of 2020, 'old' arrives with the note that was
  // written during the move, and the broken entry is left out.
  expect(stays.map(({ id, animalId, clinicalNotes }) => [id, animalId, clinicalNotes.length])).toEqual([
    [known.id, 'a1', 0],
    ['old', 'a2', 1],
  ]);
  // With the key gone, later reads skip the move.
  expect(await appStateKV.get(HOSPITALIZATIONS_KEY)).toBeNull();
});

it('lets nobody do what their rights leave out, whatever the screen still offers', async () => {
  const clinic = await openHospital();
  const { hospitalizations, wardsAndBeds } = clinic;
  const { id } = stayOf(await hospitalizations.admit(anAdmission()));
  const [dose] = stayOf(await hospitalizations.addTasks(id, [aDose()])).treatmentTasks;
  if (!dose) throw new Error();
  const reading = { recordedBy: 'Rui' };
  // Pairs each act with the one right that is taken away for it. `recordReading` stands under two
  // rights, because with a task it also completes that task.
  const acts: [PermissionCode, () => Promise<{ success: boolean }>][] = [
    ['internacao.record.edit', () => hospitalizations.admit(anAdmission({ animalId: 'a2' }))],
    ['internacao.record.edit', () => hospitalizations.addTasks(id, [aDose()])],
    ['internacao.record.edit', () => hospitalizations.updateTask(id, dose.id, () => aDose())],
    ['internacao.record.edit', () => hospitalizations.cancelTask(id, dose.id)],
    ['internacao.record.edit', () => hospitalizations.addNote(id, { author: 'Rui', text: 'Melhor' })],
    ['internacao.record.edit', () => hospitalizations.recordReading(id, reading)],
    ['internacao.record.edit', () => wardsAndBeds.saveWard('', { name: 'Piquete' })],
    ['internacao.task.execute', () => hospitalizations.completeTask(id, dose.id, { completedBy: 'Rui' })],
    ['internacao.task.execute', () => hospitalizations.recordReading(id, reading, dose.id)],
    ['internacao.discharge.execute', () => hospitalizations.discharge(id, 'Alta clínica')],
  ];
  const before = await listStays(clinic);
  // The other two rights stay granted, so the refusal can only come from the missing one.
  for (const [right, act] of acts) {
    signIn(
      clinic,
      RIGHTS.filter((other) => other !== right),
    );
    expect(await act()).toMatchObject({
      success: false,
      message: `Acesso negado: permissão "${right}" necessária.`,
    });
  }
  // Matters most for the reading with a task: it is already written when the completion is
  // refused, and has to be rolled back.
  expect(await listStays(clinic)).toEqual(before);
});
