/*
 * Lets a device with a slow clock edit an encounter that it got from another, and expects the edit
 * to outlast the sync on that device.
 */
import { expect, it } from 'vitest';
import { SeededRandom } from '../support/clinic/random.ts';
import { People } from './people.ts';
import { Story } from './story.ts';

it('an edit made by a device whose clock is behind stands', async () => {
  const story = await Story.begin(1);
  const [a, b] = story.members.filter(({ clinic }) => clinic === 'vale');
  const people = new People(new SeededRandom(1), story.history);
  if (!a || !b) throw new Error('?');
  // The clock goes wrong before b receives anything, so the note from a bears a time that is still
  // ahead for b.
  b.device.clockError = -600_000;
  const work = (device: any, id: string | null, text: string) =>
    device.run(({ container, createClinicWork }: any) =>
      createClinicWork(container).encounters.save(id, text, 0.1),
    );
  const show = (device: any) =>
    device.run(async ({ container }: any) =>
      (await container.encounters.list()).map((p: any) => [
        p.locationNote,
        p.fieldHlc.locationNote,
        p.updatedAt,
      ]),
    );
  await people.registerAna(a);
  const made = await work(a.device, null, 'vale-5');
  await story.sync(a.device);
  await story.sync(b.device);
  console.log('BB', JSON.stringify(await show(b.device)));
  await work(b.device, made.id, 'vale-6');
  console.log('BB', JSON.stringify(await show(b.device)));
  // b sends first; the further rounds would bring the older words back to it if those had won
  // elsewhere.
  for (let i = 0; i < 3; i++) {
    await story.sync(b.device);
    await story.sync(a.device);
  }
  console.log('BB', JSON.stringify(await show(b.device)));
  expect((await show(b.device))[0][0]).toBe('vale-6');
});
