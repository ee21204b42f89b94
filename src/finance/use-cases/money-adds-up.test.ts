/*
 * Plays random but repeatable days at a clinic's reception and checks that the money still adds
 * up. One test looks for faults after each step, the other pays everything back at the end.
 */
import { findUncountedMoney, findWrongDebts } from '@tests/support/clinic/money.ts';
import { SeededRandom } from '@tests/support/clinic/random.ts';
import { Reception } from '@tests/support/clinic/reception.ts';
import { chooseSeeds } from '@tests/support/clinic/seeds.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { expect, it, vi } from 'vitest';

const SEEDS = chooseSeeds('FINANCE_TEST_SEEDS', 12);
const STEPS = 40;
const HOUR_MS = 3_600_000;

it.each(SEEDS)('every real is counted once, seed %i', async (seed) => {
  const clinic = await openTestClinic();
  // The reception and the clock draw from this same generator, so an extra draw anywhere changes
  // the rest of the run for that seed.
  const random = new SeededRandom(seed);
  const reception = new Reception(clinic, random);
  for (let step = 0; step < STEPS; step += 1) {
    await reception.step();
    const faults = [...(await findUncountedMoney(clinic)), ...(await findWrongDebts(clinic))];
    expect(faults, reception.told.join('\n')).toEqual([]);
    // Moves the clock on by 1 to 48 hours, so that steps fall on different dates.
    vi.setSystemTime(Date.now() + random.between(1, 48) * HOUR_MS);
  }
});

it.each(SEEDS)('whatever was paid can be given back, seed %i', async (seed) => {
  const clinic = await openTestClinic();
  const reception = new Reception(clinic, new SeededRandom(seed));
  for (let step = 0; step < STEPS; step += 1) {
    await reception.step();
    vi.setSystemTime(Date.now() + HOUR_MS);
  }
  await reception.billReopenedVisits();
  expect(await reception.giveEverythingBack(), reception.told.join('\n')).toEqual([]);
  expect(await findUncountedMoney(clinic)).toEqual([]);
});
