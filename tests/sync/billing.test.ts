/*
 * Tells random stories about encounters and visits and expects no disagreement between the devices
 * once a story has settled.
 */
import { expect, it } from 'vitest';
import { chooseSeeds, drawSeed } from '../support/clinic/seeds.ts';
import { findDisagreements } from './agreement.ts';
import { LATER_EVENTS, Story } from './story.ts';

const EVENTS = 80;
/** SYNC_TEST_MINUTES=10 goes on telling new stories for that long. */
const MINUTES = Number(process.env['SYNC_TEST_MINUTES'] ?? 0);
const SEEDS = chooseSeeds('BILLING_TEST_SEEDS', 0);
const WORK = [
  { name: 'encounters', share: 2 },
  { name: 'visits', share: 8 },
] as const;

async function tellStory(seed: number): Promise<void> {
  const story = await Story.begin(seed, WORK);
  await story.happen(EVENTS, LATER_EVENTS);
  await story.settle();
  expect(await findDisagreements(story), `seed ${seed}`).toEqual([]);
}

// Without chosen seeds this test is skipped; with them, each seed tells its story again.
it.runIf(SEEDS.length > 0).each(SEEDS)('all devices show the same bills once more, seed %i', tellStory);

it(
  'all devices show the same bills in the end, whoever billed, reopened and batched the visits',
  async () => {
    const end = performance.now() + MINUTES * 60_000;
    // With 0 minutes the end is already reached after the first story, so one is told in any case.
    do await tellStory(drawSeed());
    while (performance.now() < end);
  },
  MINUTES * 60_000 + 120_000,
);
