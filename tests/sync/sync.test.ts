import { expect, it } from 'vitest';
import { findDisagreements } from './agreement.ts';
import { Story } from './story.ts';

const EVENTS = 60;
/** SYNC_TEST_MINUTES=10 goes on telling new stories for that long. */
const MINUTES = Number(process.env['SYNC_TEST_MINUTES'] ?? 0);

/** Devices, clinics and their server through bad days: lost replies, crashes, wrong clocks, edits side by side. */
async function tellStory(seed: number): Promise<void> {
  const story = await Story.begin(seed);
  await story.happen(EVENTS);
  await story.settle();
  expect(await findDisagreements(story), `seed ${seed}`).toEqual([]);
}

// A seed that failed once stays here.
it.each([1, 2, 3])('all devices agree in the end, seed %i', tellStory);

it(
  'all devices agree in the end, whatever happened',
  async () => {
    const end = performance.now() + MINUTES * 60_000;
    do {
      const seed = Math.floor(Math.random() * 1_000_000);
      console.log(`seed ${seed}`);
      await tellStory(seed);
    } while (performance.now() < end);
  },
  MINUTES * 60_000 + 120_000,
);
