import { expect, it } from 'vitest';
import { chooseSeeds, drawSeed } from '../support/clinic/seeds.ts';
import { findDisagreements } from './agreement.ts';
import { LATER_EVENTS, Story } from './story.ts';

const EVENTS = 60;
const NEW_STORIES = 1;
/** SYNC_TEST_MINUTES=10 goes on telling new stories for that long. */
const MINUTES = Number(process.env['SYNC_TEST_MINUTES'] ?? 0);
const SEEDS = chooseSeeds('SYNC_TEST_SEEDS', 0);

/** Devices, clinics and their server through bad days: lost replies, crashes, wrong clocks, edits side by side. */
async function tellStory(seed: number, laterEvents: typeof LATER_EVENTS | [] = []): Promise<void> {
  const story = await Story.begin(seed);
  await story.happen(EVENTS, laterEvents);
  await story.settle();
  expect(await findDisagreements(story), `seed ${seed}`).toEqual([]);
}

// A seed that failed once stays here.
it.each([
  [22, 'a device whose clock was behind had its edits undone'],
  [42, 'a device kept an old version for ever after a lost reply'],
  [85, 'an upload took the place of a newer edit'],
  [112, 'a removed file came back without its content'],
  [30490, 'a removed file stayed on one device'],
  [50137, 'a picture was deleted before it had been sent'],
])('all devices agree in the end, seed %i: once %s', (seed) => tellStory(seed));

it.runIf(SEEDS.length > 0).each(SEEDS)('all devices agree once more, seed %i', (seed) =>
  tellStory(seed, LATER_EVENTS),
);

it(
  'all devices agree in the end, whatever happened',
  async () => {
    const end = performance.now() + MINUTES * 60_000;
    for (let told = 0; told < NEW_STORIES || performance.now() < end; told += 1) {
      await tellStory(drawSeed(), LATER_EVENTS);
    }
  },
  MINUTES * 60_000 + 120_000,
);
