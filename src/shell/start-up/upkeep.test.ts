/*
 * Checks when upkeep may rebuild a client that only an encounter still names. Both tests store an
 * encounter of "jose" without a client record, run upkeep once while something holds it back and
 * once after that is lifted, and expect the count to go from 0 to 1.
 */
import { openDatabaseWith } from '@tests/support/run-repair.ts';
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { expect, it, vi } from 'vitest';
import { syncEngine } from '@/container/index.ts';
import { setDeviceKey } from '@/platform/device-values.ts';
import { clearCriticalRestoreMarker, setCriticalRestoreMarker } from '@/platform/restore-marker.ts';
import { runUpkeep } from './upkeep.ts';

it('makes up no client that the first sync has yet to bring', async () => {
  stubStringStorage();
  // With a device key the rebuild depends on whether sync has caught up.
  setDeviceKey('key');
  const database = await openDatabaseWith({
    encounters: [{ id: 'e', clientId: 'jose', clientName: 'José' }],
  });

  await runUpkeep();
  expect(await database.clients.count()).toBe(0);

  vi.spyOn(syncEngine, 'hasCaughtUp').mockReturnValue(true);
  await runUpkeep();
  expect(await database.clients.count()).toBe(1);
});

it('waits for a later start while another tab restores the clinic', async () => {
  stubStringStorage();
  const database = await openDatabaseWith({
    encounters: [{ id: 'e', clientId: 'jose', clientName: 'José' }],
  });

  // The marker makes runUpkeep leave its loop before the first task.
  setCriticalRestoreMarker();
  await runUpkeep();
  expect(await database.clients.count()).toBe(0);

  clearCriticalRestoreMarker();
  await runUpkeep();
  expect(await database.clients.count()).toBe(1);
});
