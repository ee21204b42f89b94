import { PurchasingDesk } from '@tests/support/clinic/purchasing-desk.ts';
import { SeededRandom } from '@tests/support/clinic/random.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { expect, it, vi } from 'vitest';

/** PURCHASING_TEST_SEEDS=17,4711 tells those again, for whoever looks into a failure. */
const GIVEN = (process.env['PURCHASING_TEST_SEEDS'] ?? '').split(',').filter(Boolean).map(Number);
const SEEDS = GIVEN.length > 0 ? GIVEN : Array.from({ length: 12 }, () => Math.floor(Math.random() * 1e6));
const STEPS = 30;
const HOUR_MS = 3_600_000;

it.each(SEEDS)('no goods and no debt count twice, seed %i', async (seed) => {
  const random = new SeededRandom(seed);
  const desk = new PurchasingDesk(await openTestClinic(), random);
  await desk.open();
  for (let step = 0; step < STEPS; step += 1) {
    await desk.step();
    expect(await desk.findFaults(), desk.told.join('\n')).toEqual([]);
    vi.setSystemTime(Date.now() + random.between(1, 48) * HOUR_MS);
  }
});
