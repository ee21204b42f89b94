/*
 * Checks what becomes of one visit when several devices edit it apart: fields that only one of
 * them wrote are joined, while two different texts in one field become a question to a person.
 * Each test starts from openVisit, writes on the devices and then syncs them in a chosen order,
 * since the device that syncs second meets the other's text. show puts the visit and its open
 * questions into one short form to compare.
 */
import { expect, it } from 'vitest';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { presentFields } from '@/lib/stored-values.ts';
import { storedFields } from '@/lib/values.ts';
import { BY, done } from './crossed-records/crossing.ts';
import type { Device } from './installation/device.ts';
import { meetThreeDevices } from './three-devices.ts';

const MINUTE = 60_000;

interface Change {
  anamnesis?: string;
  physicalExam?: string;
  kmRidden?: number;
}

/**
 * The first change creates the visit where none is stored. Fields left out must stay as they are:
 * after change(b, { kmRidden: 3 }) the text still stands.
 */
async function change(device: Device, { anamnesis, physicalExam, kmRidden }: Change): Promise<void> {
  await device.run(({ records, anEncounter }) =>
    records.encounters.change('visit', (stored = anEncounter({ id: 'visit' })) => ({
      ...stored,
      clinicalRecord: { ...stored.clinicalRecord, ...presentFields({ anamnesis, physicalExam }) },
      ...presentFields({ kmRidden }),
    })),
  );
}

/** What a device shows of the visit, and the two versions between which it asks somebody to choose. */
function show(device: Device) {
  return device.run(async ({ container }) => {
    // Each question becomes a pair, the device's own version first; an empty list means that
    // nobody is asked.
    const held = await container.syncConflictStore.list();
    return {
      ...summarize(await container.encounters.getById('visit')),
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

/** Three devices that know the same visit. */
async function openVisit() {
  const clinic = await meetThreeDevices();
  const { a, b, c } = clinic;
  await change(a, { anamnesis: 'Mancando', kmRidden: 0 });
  await clinic.syncAll(a, b, c);
  return clinic;
}

// The clock of b is set against the answer: ten minutes behind where b's own text is kept, ten
// ahead where a's is taken. Going by time alone would end with the other text both times.
it.each([
  ['keepLocal', 'Casco quente, mais', -10],
  ['acceptRemote', 'Casco frio', 10],
] as const)('a text that two people wrote is put to a person: %s', async (choice, chosen, minutesOff) => {
  const { network, a, b, c, sync, syncAll } = await openVisit();
  b.clockError = minutesOff * MINUTE;
  await change(a, { anamnesis: 'Casco frio' });
  await change(b, { anamnesis: 'Casco quente', kmRidden: 7 });
  // a goes first, so its text is already there when b sends, and the question comes up on b. Both
  // versions offered say 7, since only b had changed the number.
  await sync(a);
  await sync(b);
  const theirs = { anamnesis: 'Casco frio', kmRidden: 7 };
  const first = { anamnesis: 'Casco quente', kmRidden: 7 };
  expect(await show(b)).toEqual({ ...first, offered: [[first, theirs]] });

  // Writing on while the question is open changes b's side of it alone. The lost reply must not
  // add a second question.
  await change(b, { anamnesis: 'Casco quente, mais' });
  network.losesReplies = true;
  await sync(b);
  network.losesReplies = false;
  await syncAll(b);
  const second = { anamnesis: 'Casco quente, mais', kmRidden: 7 };
  expect(await show(b)).toEqual({ ...second, offered: [[second, theirs]] });

  await choose(b, choice);
  await syncAll(b, a, c);
  for (const device of [a, b, c]) {
    expect(await show(device)).toEqual({ anamnesis: chosen, kmRidden: 7, offered: [] });
  }
  await change(c, { anamnesis: 'Curado' });
  await syncAll(c, a, b);
  for (const device of [a, b, c]) {
    expect(await show(device)).toEqual({ anamnesis: 'Curado', kmRidden: 7, offered: [] });
  }
});

it('nobody is asked any more once they have written here what the others read', async () => {
  const { a, b, syncAll } = await openVisit();
  await change(a, { anamnesis: 'Casco frio' });
  await change(b, { anamnesis: 'Casco quente' });
  await syncAll(a, b);
  // Both sides now say 'Casco frio', so the open question has to go without an answer.
  await change(b, { anamnesis: 'Casco frio' });
  await syncAll(b);
  expect(await show(b)).toMatchObject({ anamnesis: 'Casco frio', offered: [] });
});

it('a text of a visit to several animals is put to a person once, not for each of them', async () => {
  const { a, b, syncAll } = await openVisit();
  await a.run(({ records, anEncounter }) =>
    records.encounters.change('visit', (stored = anEncounter()) => ({
      ...stored,
      animalIds: ['lua', 'sol'],
    })),
  );
  // b must know both animals before the devices write apart and batch the same visit. One question
  // is expected, under the visit's id.
  await syncAll(a, b);
  for (const device of [a, b]) {
    await change(device, { anamnesis: `Casco ${device.name}` });
    const toBatch = { ...BY, encounterId: 'visit' };
    await device.run(({ container }) =>
      done(container.encountersUseCases.sendEncounterToBatch.execute(toBatch)),
    );
  }
  await syncAll(a, b);
  const asked = await b.run(({ container }) => container.syncConflictStore.list());
  expect(asked?.map(({ aggregateId }) => aggregateId)).toEqual(['visit']);
});

it('nobody is asked about words that they had read, although the reply to them was lost', async () => {
  const { network, a, b, sync, syncAll } = await openVisit();
  await change(a, { anamnesis: 'Febre' });
  // a doesn't hear that 'Febre' has arrived. The differing text that 'Febre, 39,5' later meets is
  // a's own earlier one, so there is no second writer to ask about.
  network.losesReplies = true;
  await sync(a);
  network.losesReplies = false;
  await change(a, { anamnesis: 'Febre, 39,5' });
  await change(b, { kmRidden: 3 });
  await syncAll(b, a, b);
  for (const device of [a, b]) {
    expect(await show(device)).toEqual({ anamnesis: 'Febre, 39,5', kmRidden: 3, offered: [] });
  }
});

it('different notes of one visit all stand, and the same words twice ask nobody', async () => {
  const { a, b, syncAll } = await openVisit();
  await change(a, { anamnesis: 'Febre' });
  await change(b, { anamnesis: 'Febre', physicalExam: 'Mucosas pálidas' });
  await syncAll(a, b);
  for (const device of [a, b]) {
    expect(await show(device)).toMatchObject({ anamnesis: 'Febre', offered: [] });
    const visit = await device.run(({ container }) => container.encounters.getById('visit'));
    expect(visit?.clinicalRecord.physicalExam).toBe('Mucosas pálidas');
  }
});

it('an edit on a device whose clock is behind stands', async () => {
  const { a, b, syncAll } = await openVisit();
  // By its clock, b writes about ten minutes before the 'Mancando' that it replaces. Having read
  // that text, it must win all the same.
  b.clockError = -10 * MINUTE;
  await change(b, { anamnesis: 'Melhor' });
  await syncAll(b, a, b);
  for (const device of [a, b]) expect(await show(device)).toMatchObject({ anamnesis: 'Melhor' });
});

it('a file that was taken out of a visit stays out, also where somebody adds another one without knowing', async () => {
  const { a, b, syncAll } = await openVisit();
  const list = (device: Device, ...names: string[]) =>
    device.run(({ records, anEncounter }) =>
      records.encounters.change('visit', (stored = anEncounter()) => ({
        ...stored,
        attachments: names.map((id) => ({
          ...{ id, fileName: id, mimeType: 'text/plain', size: 1, description: '', animalId: null },
          ...{
            createdAt: '2026-03-10',
            contentHash: id,
            storageKey: id,
            publicUrl: `/${id}`,
            uploadStatus: 'uploaded' as const,
          },
        })),
      })),
    );
  await list(a, 'raio-x');
  await syncAll(a, b);
  await list(a);
  // b's list is the later one and still names 'raio-x'. Neither taking the later list whole nor
  // joining both lists would give ['laudo']: the removal on a has to count by itself.
  b.clockError = MINUTE;
  await list(b, 'raio-x', 'laudo');
  await syncAll(a, b);
  for (const device of [a, b]) {
    const visit = await device.run(({ container }) => container.encounters.getById('visit'));
    expect(visit?.attachments.map(({ id }) => id)).toEqual(['laudo']);
  }
});
