/*
 * Plays a random month for each seed in two stories, one of them held to two visits, and compares
 * what the clinic shows with what the month knows. Accounts are checked after each step, the
 * figures once everything is closed. Each expectation carries the steps told so far, so a failure
 * shows how it came about.
 */
import { expect, it, vi } from 'vitest';
import { SeededRandom } from '../support/clinic/random.ts';
import { chooseSeeds } from '../support/clinic/seeds.ts';
import { openTestClinic } from '../support/test-clinic.ts';
import { ClinicMonth } from './clinic-month.ts';
import { Municipality } from './municipality.ts';
import { findWrongAccounts, findWrongFigures, readPastMonths } from './shown-figures.ts';

const SEEDS = chooseSeeds('MONEY_TEST_SEEDS', 6);
const STEPS = 50;
const HOUR_MS = 3_600_000;
const PAYMENT = /^\S+ (pay|use credit|settle what is due):/;

it.each(
  [
    { title: 'every screen and paper agrees with the money that changed hands', mostVisits: undefined },
    { title: 'two visits of one client keep every real, whatever is done to them', mostVisits: 2 },
  ].flatMap((story) => SEEDS.map((seed) => ({ ...story, seed }))),
)('$title, seed $seed', async ({ mostVisits, seed }) => {
  const clinic = await openTestClinic('2026-03-05T13:00:00.000Z');
  // The month and the municipality draw from this one sequence, so a further draw in either shifts
  // all that follows for the same seed.
  const random = new SeededRandom(seed);
  const month = new ClinicMonth(clinic, random, mostVisits);
  const municipality = new Municipality(clinic, random);
  await month.begin();
  for (let step = 0; step < STEPS; step += 1) {
    // Read before the step, because a step that ends in a payment must leave the past months
    // exactly as they were.
    const past = await readPastMonths(clinic);
    await month.step({ ofVisits: mostVisits !== undefined });
    const told = month.told.join('\n');
    if (PAYMENT.test(month.told.at(-1) ?? '')) expect(await readPastMonths(clinic), told).toEqual(past);
    expect(await findWrongAccounts(clinic, month), told).toEqual([]);
    // Much happens on one day.
    vi.setSystemTime(Date.now() + random.pick([0.1, 0.5, 1, 72]) * HOUR_MS);
  }
  await month.closeEverything();
  expect(await findWrongFigures(clinic, month), month.told.join('\n')).toEqual([]);
  if (mostVisits) expect(await month.giveEverythingBack(), month.told.join('\n')).toEqual([]);
  expect(await municipality.findSecondInvoices(), month.told.join('\n')).toEqual([]);
});
