/*
 * Random walks of 30 purchasing steps for each seed, with the clinic searched for faults after
 * every step; a failure prints what the desk did.
 */
import { PurchasingDesk } from '@tests/support/clinic/purchasing-desk.ts';
import { SeededRandom } from '@tests/support/clinic/random.ts';
import { chooseSeeds } from '@tests/support/clinic/seeds.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { expect, it, vi } from 'vitest';

const SEEDS = chooseSeeds('PURCHASING_TEST_SEEDS', 12);
const STEPS = 30;
const HOUR_MS = 3_600_000;

it.each(SEEDS)('no goods and no debt count twice, seed %i', async (seed) => {
  const random = new SeededRandom(seed);
  const desk = new PurchasingDesk(await openTestClinic(), random);
  await desk.open();
  for (let step = 0; step < STEPS; step += 1) {
    await desk.step();
    expect(await desk.findFaults(), desk.told.join('\n')).toEqual([]);
    // Moves the clock by one to 48 hours, so steps fall on different times.
    vi.setSystemTime(Date.now() + random.between(1, 48) * HOUR_MS);
  }
});
