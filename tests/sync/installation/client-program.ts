import { defaultFieldClock } from '@/platform/clock.ts';
import { removeStaleRestoreMarker } from '@/platform/restore-marker.ts';
import { initializeDatabase } from '@/store/opening.ts';
import { setOutboxHlcClock } from '@/sync/use-cases/outbox/outbox-service.ts';
import { clinicContainer as container } from '../../support/clinic-container.ts';

/*
 * What runs on a simulated device. It is bundled once and evaluated for each of them, as each page of the
 * application evaluates its own: nothing here is shared, not even the clock.
 */

export { findWrongDebts, findWrongReceipts } from '../../support/clinic/money.ts';
export { SeededRandom } from '../../support/clinic/random.ts';
export { Reception } from '../../support/clinic/reception.ts';
export { analyzeNfe, BUYER } from '../../support/purchasing-at-work.ts';
export { anEncounter, anEncounterItem, aProduct } from '../../support/records.ts';
export { backUp, restore } from './backup.ts';
export { ANA, createClinicWork } from './clinic-work.ts';
export { readFiles, readRecords } from './device-contents.ts';
export { container };

/** The start of the application, as far as it concerns the data. */
export async function start(): Promise<void> {
  setOutboxHlcClock(defaultFieldClock);
  await initializeDatabase();
  await removeStaleRestoreMarker();
  await container.startUpRepairs.reconcileLegacyServiceConflicts();
  await container.startUpRepairs.reconcileCatalogConflictsByLastWriter();
  await container.values.hydrateFoundationCache();
  const [master] = await container.users.list();
  if (master) await container.authService.rotateSession(master);
}

export const records = container.foundation.createRecordWriters();
