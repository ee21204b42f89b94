import { expect, it } from 'vitest';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { storedFields } from '@/lib/values.ts';
import type { Device } from './installation/device.ts';
import { Story } from './story.ts';

const MINUTE = 60_000;

type Change = Parameters<Program['changeVisit']>[0];
type Program = Parameters<Parameters<Device['run']>[0]>[0];

async function change(device: Device, fields: Change, id?: string): Promise<string> {
  const visitId = await device.run(({ changeVisit }) => changeVisit(fields, id));
  return visitId ?? '';
}

/** What a device shows of the visit, and the two versions between which it asks somebody to choose. */
function show(device: Device, id: string) {
  return device.run(async ({ container }) => {
    const held = await container.syncConflictStore.list();
    return {
      ...summarize(await container.encounters.getById(id)),
      offered: held.map(({ localRecord, remoteRecord }) => [localRecord, remoteRecord].map(summarize)),
    };
  });
}

function summarize(record: unknown) {
  const { clinicalRecord, kmRidden } = storedFields<Encounter>(record);
  return { anamnesis: storedFields<Encounter['clinicalRecord']>(clinicalRecord).anamnesis, kmRidden };
}

async function choose(device: Device, choice: 'keepLocal' | 'acceptRemote'): Promise<void> {
  await device.run(async ({ container }) => {
    for (const conflict of await container.syncConflictStore.list()) {
      await container.conflictResolutionService[choice](conflict);
    }
  });
}

/** Three devices that know the same visit, and work without a network until they sync. */
async function openVisit() {
  const story = await Story.begin(1);
  const [a, b, c] = story.members.map(({ device }) => device);
  if (!a || !b || !c) throw new Error('The clinic has three devices.');
  const id = await change(a, { anamnesis: 'Mancando', kmRidden: 0 });
  const syncAll = async (...devices: Device[]) => {
    // What two of them wrote is joined when the second one sends, sent again, and only then reaches the first.
    for (const device of [...devices, ...devices, ...devices]) await story.sync(device);
  };
  await syncAll(a, b, c);
  return { story, a, b, c, id, syncAll };
}

it.each([
  ['keepLocal', 'Casco quente, mais', -10],
  ['acceptRemote', 'Casco frio', 10],
] as const)('a text that two people wrote is put to a person: %s', async (choice, chosen, minutesOff) => {
  const { story, a, b, c, id, syncAll } = await openVisit();
  b.clockError = minutesOff * MINUTE;
  await change(a, { anamnesis: 'Casco frio' }, id);
  await change(b, { anamnesis: 'Casco quente', kmRidden: 7 }, id);
  await story.sync(a);
  await story.sync(b);
  const theirs = { anamnesis: 'Casco frio', kmRidden: 7 };
  const first = { anamnesis: 'Casco quente', kmRidden: 7 };
  expect(await show(b, id)).toEqual({ ...first, offered: [[first, theirs]] });

  await change(b, { anamnesis: 'Casco quente, mais' }, id);
  await syncAll(b);
  const second = { anamnesis: 'Casco quente, mais', kmRidden: 7 };
  expect(await show(b, id)).toEqual({ ...second, offered: [[second, theirs]] });

  await choose(b, choice);
  await syncAll(b, a, c);
  for (const device of [a, b, c]) {
    expect(await show(device, id)).toEqual({ anamnesis: chosen, kmRidden: 7, offered: [] });
  }
  await change(c, { anamnesis: 'Curado' }, id);
  await syncAll(c, a, b);
  for (const device of [a, b, c]) {
    expect(await show(device, id)).toEqual({ anamnesis: 'Curado', kmRidden: 7, offered: [] });
  }
});

it('nobody is asked about words that they had read, although the reply to them was lost', async () => {
  const { story, a, b, id, syncAll } = await openVisit();
  await change(a, { anamnesis: 'Febre' }, id);
  story.network.losesReplies = true;
  await story.sync(a);
  story.network.losesReplies = false;
  await change(a, { anamnesis: 'Febre, 39,5' }, id);
  await change(b, { kmRidden: 3 }, id);
  await syncAll(b, a, b);
  for (const device of [a, b]) {
    expect(await show(device, id)).toEqual({ anamnesis: 'Febre, 39,5', kmRidden: 3, offered: [] });
  }
});

it('different notes of one visit all stand, and the same words twice ask nobody', async () => {
  const { a, b, id, syncAll } = await openVisit();
  await change(a, { anamnesis: 'Febre' }, id);
  await change(b, { anamnesis: 'Febre', physicalExam: 'Mucosas pálidas' }, id);
  await syncAll(a, b);
  for (const device of [a, b]) {
    expect(await show(device, id)).toMatchObject({ anamnesis: 'Febre', offered: [] });
    const visit = await device.run(({ container }) => container.encounters.getById(id));
    expect(visit?.clinicalRecord.physicalExam).toBe('Mucosas pálidas');
  }
});

it('an edit on a device whose clock is behind stands', async () => {
  const { a, b, id, syncAll } = await openVisit();
  b.clockError = -10 * MINUTE;
  await change(b, { anamnesis: 'Melhor' }, id);
  await syncAll(b, a, b);
  for (const device of [a, b]) expect(await show(device, id)).toMatchObject({ anamnesis: 'Melhor' });
});
