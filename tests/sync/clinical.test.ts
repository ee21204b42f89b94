/*
 * Checks that clinical records lose nothing when several devices write to one stay, appointment or
 * reproduction record before they sync. The first tests cross known edits: they bring the devices
 * to a common state, let them act apart, sync them in a given order and expect the same record on
 * the devices compared. The last two tell random stories and search them for disagreements. Work
 * on a device goes through its run method, whose result may be missing, hence the checks and
 * fallbacks around it.
 */
import { expect, it } from 'vitest';
import { createEmptyAppointmentForm } from '@/clinical/model/agenda.ts';
import { normalizeReproductionFicha } from '@/clinical/model/reproduction.ts';
import { buildStayChange } from '@/clinical/model/stay-changes.ts';
import { chooseSeeds, drawSeed } from '../support/clinic/seeds.ts';
import { findDisagreements } from './agreement.ts';
import { done } from './crossed-records/crossing.ts';
import type { Device } from './installation/device.ts';
import { LATER_EVENTS, Story } from './story.ts';
import { meetThreeDevices } from './three-devices.ts';

const MINUTES = Number(process.env['SYNC_TEST_MINUTES'] ?? 0);
const SEEDS = chooseSeeds('CLINICAL_TEST_SEEDS', 0);

/**
 * Admits Lua and orders a dose for her. The id of the order is read back from the stored stay,
 * where the dose is the first task, because the tests need it to complete or change that very
 * order on another device.
 */
async function admitWithDose(device: Device) {
  const admitted = await device.run(async ({ container, createClinicWork }) => {
    const work = createClinicWork(container).hospitalizations;
    const id = (await work.save(null, 'Lua', 0))?.id ?? '';
    await work.save(id, 'Flunixina', 0.5);
    const taskId = (await container.hospitalizations.getById(id))?.treatmentTasks[0]?.id ?? '';
    return { id, taskId };
  });
  if (!admitted) throw new Error('Lua was not admitted.');
  return admitted;
}

it('of two people who give one dose at two devices, both are on record', async () => {
  const { a, b, c, syncAll } = await meetThreeDevices();
  const { id, taskId } = await admitWithDose(a);
  await syncAll(a, b, c);
  const give = (device: Device, completedBy: string) =>
    device.run(({ container, createClinicWork }) => {
      // Signs in somebody who may.
      createClinicWork(container);
      return container.hospitalizations.completeTask(id, taskId, { completedBy });
    });
  await give(a, 'Ana');
  // Rui's device hasn't synced since the order came, so it completes a task that is still open
  // there.
  await give(b, 'Rui');
  await syncAll(a, b, c);
  for (const device of [a, b, c]) {
    const stay = await device.run(({ container }) => container.hospitalizations.getById(id));
    // The later giver is named on the task and the earlier one in an alert. Arrays are matched
    // with their length, so a second charge for the dose, which was completed twice, would fail
    // here.
    expect(stay).toMatchObject({
      treatmentTasks: [{ status: 'completed', completedBy: 'Rui' }],
      chargeCaptures: [{ sourceTaskId: taskId }],
      clinicalNotes: [{ author: 'Ana', category: 'alert', text: expect.stringContaining('Flunixina') }],
    });
  }
});

it('an order that was given while somebody exchanged its medicine tells so under its own name', async () => {
  const { a, b, syncAll } = await meetThreeDevices();
  const { id, taskId } = await admitWithDose(a);
  await syncAll(a, b);
  await a.run(({ container }) => container.hospitalizations.completeTask(id, taskId, { completedBy: 'Ana' }));
  // Changes only the title, on a device that doesn't know yet that the dose was given.
  await b.run(({ container, createClinicWork }) => {
    createClinicWork(container);
    return container.hospitalizations.updateTask(id, taskId, (task) => ({ ...task, title: 'Dipirona' }));
  });
  await syncAll(a, b);
  for (const device of [a, b]) {
    const stay = await device.run(({ container }) => container.hospitalizations.getById(id));
    // The pattern is anchored to the name the medicine had when Ana gave it; the new name may only
    // follow later in the text.
    expect(stay?.clinicalNotes).toMatchObject([{ text: expect.stringMatching(/^Flunixina: .* Dipirona/) }]);
  }
});

it('a device with an earlier program, which sends a stay as it last saw it, takes nothing out of it', async () => {
  const { a: clinic, b: old, syncAll } = await meetThreeDevices();
  const { id, taskId } = await admitWithDose(clinic);
  await syncAll(clinic, old);
  await clinic.run(async ({ container: { hospitalizations } }) => {
    await hospitalizations.completeTask(id, taskId, { completedBy: 'Ana' });
    await hospitalizations.discharge(id, 'Alta clínica');
  });
  // Only the clinic syncs here, so the old device still holds the stay without the completed dose
  // and the discharge when it writes.
  await syncAll(clinic);
  await old.run(async ({ container: { hospitalizations, foundation } }) => {
    const stay = await hospitalizations.getById(id);
    if (!stay) throw new Error('Lua is not known here.');
    // Drops the stamps per field, and two lines on the base revision, so the change doesn't tell
    // what its sender had seen. Its updatedAt is new and its status in_treatment: a merge that
    // went by the newest record alone would reopen the stay.
    const { fieldHlc: _unknown, ...seen } = stay;
    const saved = { ...seen, updatedAt: new Date().toISOString(), status: 'in_treatment' as const };
    const { baseRevision: _unnamed, ...change } = buildStayChange('update', saved, '');
    await foundation.createOutboxService().enqueue(change);
  });
  // The old device has a second turn, as it has to end with the merged stay and not with the one
  // it sent.
  await syncAll(old, clinic, old);
  for (const device of [clinic, old]) {
    const stay = await device.run(({ container }) => container.hospitalizations.getById(id));
    expect(stay).toMatchObject({
      status: 'discharged',
      treatmentTasks: [{ status: 'completed' }],
      chargeCaptures: [{ sourceTaskId: taskId }],
      clinicalNotes: [{ text: 'Alta clínica' }],
    });
  }
});

it.each(['office', 'stable'])(
  'still expects a horse for its next return while somebody else ticks off the last one, the %s sending first',
  async (first) => {
    const { a: office, b: stable, syncAll } = await meetThreeDevices();
    const form = { ...createEmptyAppointmentForm(), clientId: 'ana', startTime: '09:00' };
    // One proposal serves both dates, so the two returns belong to the same visit.
    const proposal = { encounterId: 'visit', form, serviceIds: [] };
    const schedule = (startDate: string) =>
      office.run(({ container }) =>
        done(container.encounterWorkspace.returnVisits.schedule(proposal, { ...form, startDate })),
      );
    const finish = (device: Device) =>
      device.run(async ({ container: { agenda, agendaUseCases } }) => {
        // The April return is the one meant in both calls: the office ticks it off before it plans
        // May, and the stable hasn't heard of May yet.
        const [made] = await agenda.loadAgendaAppointments();
        await done(agendaUseCases.changeAppointmentStatus.execute(made?.id ?? '', 'done'));
      });
    await schedule('2026-04-09');
    await syncAll(office, stable);
    await finish(office);
    await schedule('2026-05-12');
    await finish(stable);
    await syncAll(...(first === 'office' ? [office, stable] : [stable, office]));
    for (const device of [office, stable]) {
      const listed = await device.run(({ container }) => container.agenda.loadAgendaAppointments());
      // Two ticks for April count as one. If the stable's tick went to whatever return the visit
      // has now, May would be done as well and nobody would expect the horse.
      expect(listed?.map(({ startAt, status }) => `${startAt.slice(0, 10)} ${status}`)).toEqual([
        '2026-04-09 done',
        '2026-05-12 scheduled',
      ]);
    }
  },
);

it.each([
  ['keepLocal', 'Repetir a ultrassonografia'],
  ['acceptRemote', 'Égua mansa'],
] as const)("two vets' notes about one mare are put to a person: %s", async (choice, chosen) => {
  const { a, b, syncAll } = await meetThreeDevices();
  const write = (device: Device, observacoes: string) =>
    device.run(({ records }) =>
      records.reproductionFichas.change(
        'season',
        (stored = normalizeReproductionFicha({ id: 'season' })) => ({
          ...stored,
          observacoes,
        }),
      ),
    );
  // The empty note gives both devices the same record to start from; otherwise each would create
  // `season` on its own.
  await write(a, '');
  await syncAll(a, b);
  await write(a, 'Égua mansa');
  await write(b, 'Repetir a ultrassonografia');
  await syncAll(a, b);
  // The choice is made at b, where keepLocal means b's own words and acceptRemote those of a. b
  // then syncs first, so that a receives the outcome.
  await b.run(async ({ container: { syncConflictStore, conflictResolutionService } }) => {
    for (const conflict of await syncConflictStore.list()) await conflictResolutionService[choice](conflict);
  });
  await syncAll(b, a);
  for (const device of [a, b]) {
    const ficha = await device.run(({ container }) => container.reproducaoKV.get('season'));
    expect(ficha).toMatchObject({ observacoes: chosen });
    expect(await device.run(({ container }) => container.syncConflictStore.count())).toBe(0);
  }
});

async function tellStory(seed: number): Promise<void> {
  const story = await Story.begin(seed, [
    { name: 'hospitalizations', share: 8 },
    { name: 'covers', share: 3 },
    { name: 'reproducaoFichas', share: 2 },
  ]);
  await story.happen(80, LATER_EVENTS);
  await story.settle();
  // Comparing with an empty list makes a failure print each disagreement, next to the seed that
  // tells the story again.
  expect(await findDisagreements(story), `seed ${seed}`).toEqual([]);
}

it.runIf(SEEDS.length > 0).each(SEEDS)('no dose, reading or cover is missing once more, seed %i', tellStory);

it(
  'no dose, reading or cover is missing in the end, whatever happened',
  async () => {
    const end = performance.now() + MINUTES * 60_000;
    // The time is checked after a story, so at least one is told. The two minutes on top of the
    // limit leave room for a story that began just before the end.
    do await tellStory(drawSeed());
    while (performance.now() < end);
  },
  MINUTES * 60_000 + 120_000,
);
