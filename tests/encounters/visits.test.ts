import { expect, it } from 'vitest';
import { SeededRandom } from '../support/clinic/random.ts';
import { chooseSeeds } from '../support/clinic/seeds.ts';
import { openTestClinic } from '../support/test-clinic.ts';
import { findWrongAccounts } from './accounts.ts';
import { type ClinicRecord, ClinicWindow, OPENING_STOCK, openClinicDay } from './clinic-day.ts';

const STEPS = 60;
const NEW_DAYS = 3;
/** VISITS_TEST_DAYS=500 lives that many new days. */
const DAYS = Number(process.env['VISITS_TEST_DAYS'] ?? NEW_DAYS);
const SEEDS = chooseSeeds('VISITS_TEST_SEEDS', DAYS);

/** Two windows work on the same visits at once; after every step stock and money must add up, and no word may be missing. */
async function liveThrough(seed: number): Promise<void> {
  const random = new SeededRandom(seed);
  const clinic = await openTestClinic();
  await openClinicDay(clinic, random);
  const record: ClinicRecord = { billed: new Map(), written: [] };
  // Chance of their own: which of them the database answers first must not change what they do.
  const windows = [1, 2].map((number) => new ClinicWindow(new SeededRandom(seed + number), record));
  const story: string[] = [];
  for (let step = 0; step < STEPS; step += 1) {
    story.push(...(await Promise.all(windows.map((window) => window.doSomething()))));
    const wrong = await findWrongAccounts(clinic, OPENING_STOCK, record);
    if (wrong.length > 0) expect.fail([`seed ${seed}:`, ...story.slice(-12), ...wrong].join('\n'));
  }
}

it.each(SEEDS)('stock, money and notes are right after every step, seed %i', liveThrough);
