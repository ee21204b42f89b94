/*
 * Plays out step by step what happens when devices of one clinic edit the same visit between
 * syncs. Each case starts from a visit that three devices share, crosses some edits, syncs in a
 * fixed order and compares the note, the kilometres and the held conflicts. Crossed notes are held
 * for a person to choose; edits to different fields, equal words and an edit whose reply was lost
 * must merge without a question.
 */
import { expect, it } from 'vitest';
import { SeededRandom } from '../support/clinic/random.ts';
import { People } from './people.ts';
import { Story } from './story.ts';

const change = (device: any, id: string | null, fields: any) =>
  device.run(async ({ container, write }: any) => write(container, id, fields));
const show = (device: any, id: string) =>
  device.run(async ({ container }: any) => {
    const visit = await container.encounters.getById(id);
    const held = await container.syncConflictStore.list();
    return {
      note: visit.clinicalRecord.anamnesis,
      km: visit.kmRidden,
      held: held.map((c: any) => [
        c.localRecord.clinicalRecord.anamnesis,
        c.remoteRecord.clinicalRecord.anamnesis,
        c.localRecord.kmRidden,
        c.remoteRecord.kmRidden,
      ]),
    };
  });
const choose = (device: any, choice: string) =>
  device.run(async ({ container }: any) => {
    for (const c of await container.syncConflictStore.list())
      await container.conflictResolutionService[choice](c);
  });

async function begin() {
  const story = await Story.begin(1);
  const [a, b, c] = story.members.filter(({ clinic }) => clinic === 'serra');
  const people = new People(new SeededRandom(1), story.history);
  await people.registerAna(a!);
  await story.sync(a!.device);
  const id = await change(a!.device, null, { note: 'um' });
  // Two rounds over the three devices, so that all of them know the visit before a case crosses
  // anything.
  for (const m of [a, b, c, a, b, c]) await story.sync(m!.device);
  return { story, a: a!.device, b: b!.device, c: c!.device, id, people };
}

it.each(['keepLocal', 'acceptRemote'])('crossed texts are offered: %s', async (choice) => {
  // A slow and a fast clock at b must give the same result, as a person decides here and not the
  // time.
  for (const clock of [-600_000, 600_000]) {
    const { story, a, b, c, id } = await begin();
    b.clockError = clock;
    await change(a, id, { note: 'de A', tag: 'A' });
    await change(b, id, { note: 'de B', km: 7 });
    await story.sync(a);
    await story.sync(b);
    // b syncs second and so meets the conflict: its own words stand first, those of a second. The
    // 7 km appear on both sides, since only b changed them.
    expect(await show(b, id)).toEqual({ note: 'de B', km: 0 + 7, held: [['de B', 'de A', 7, 7]] });
    // a second edit while it is held
    await change(b, id, { note: 'de B, mais' });
    await story.sync(b);
    await story.sync(b);
    // The held conflict takes up the newer local words, and no second one arises beside it.
    expect((await show(b, id)).held).toEqual([['de B, mais', 'de A', 7, 7]]);
    await choose(b, choice);
    for (const d of [b, a, c, b, a, c]) await story.sync(d);
    const note = choice === 'keepLocal' ? 'de B, mais' : 'de A';
    for (const d of [a, b, c]) expect(await show(d, id)).toEqual({ note, km: 7, held: [] });
    // and nobody is asked about what they have read
    await change(c, id, { note: 'de C' });
    for (const d of [c, a, b, c, a, b]) await story.sync(d);
    for (const d of [a, b, c]) expect(await show(d, id)).toEqual({ note: 'de C', km: 7, held: [] });
  }
});

it('a lost reply asks nobody', async () => {
  const { story, a, b, id } = await begin();
  const carry = story.network.carry.bind(story.network);
  let isLost = true;
  (story.network as any).carry = async (device: any, request: Request) => {
    const reply = await carry(device, request);
    // Thrown after the request was carried, so the server may have stored the edit while a takes
    // it for unsent.
    if (isLost && device === a && request.url.includes('push')) throw new TypeError('fetch failed');
    return reply;
  };
  await change(a, id, { note: 'de A' });
  await story.sync(a);
  isLost = false;
  await change(a, id, { note: 'de A, mais' });
  // Another field than the one a edits, so both must stand: the note from a and the 3 km from b.
  await change(b, id, { km: 3 });
  await story.sync(b);
  for (const d of [a, b, a, b, a, b]) await story.sync(d);
  for (const d of [a, b]) expect(await show(d, id)).toEqual({ note: 'de A, mais', km: 3, held: [] });
});

it('different notes are merged, and the same words too', async () => {
  const { story, a, b, id } = await begin();
  await change(a, id, { note: 'igual' });
  await change(b, id, { note: 'igual', exam: 'exame de B' });
  for (const d of [a, b, a, b]) await story.sync(d);
  for (const d of [a, b]) expect(await show(d, id)).toEqual({ note: 'igual', km: 0, held: [] });
});
