import { onTestFinished, vi } from 'vitest';
import { type ClinicContainer, clinicContainer } from './clinic-container.ts';
import { openTestDatabase } from './local-database.ts';

/** A Tuesday morning in São Paulo. */
export const TEST_NOW = '2026-03-10T13:00:00.000Z';

/**
 * The container that the application uses, over an empty database in memory. Until the end of the test the
 * date stands still at `now` and ids count upwards.
 */
export async function openTestClinic(now = TEST_NOW): Promise<ClinicContainer> {
  // Faked timers would keep the database from ever answering.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(now) });
  let count = 0;
  vi.spyOn(crypto, 'randomUUID').mockImplementation(() => {
    count += 1;
    return `00000000-0000-4000-8000-${String(count).padStart(12, '0')}`;
  });
  const database = await openTestDatabase();
  onTestFinished(() => {
    database.close();
    vi.useRealTimers();
  });
  return clinicContainer;
}
