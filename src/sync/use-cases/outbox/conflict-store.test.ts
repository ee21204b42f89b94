/*
 * Checks the conflict store on a test device: simultaneous writes, order and replacement, and
 * damaged stored values. The tests go through the store's public methods and plant raw values only
 * where damage is the subject.
 */
import { openSyncingDevice } from '@tests/support/syncing-device.ts';
import { afterEach, expect, it, vi } from 'vitest';
import { SYNC_CONFLICT_TELEMETRY_KEY, SYNC_CONFLICTS_KEY } from './conflict-store.ts';

afterEach(() => {
  vi.unstubAllGlobals();
});

const conflictOf = (aggregateId: string, name = 'Ana') => {
  return { aggregateType: 'clients', aggregateId, localRecord: { name }, remoteRecord: null };
};

it('loses none of the conflicts that are recorded at once', async () => {
  const { conflicts } = await openSyncingDevice();
  // The repeated id replaces its first entry without being counted again, hence three calls but
  // `detected: 2`.
  await Promise.all(['ana', 'bia', 'ana'].map((id) => conflicts.record(conflictOf(id))));
  await Promise.all([conflicts.resolve('clients', 'bia'), conflicts.recordResolution('dismissed')]);

  expect(await conflicts.list()).toMatchObject([{ id: 'clients:ana', remoteRevision: null }]);
  expect(await conflicts.telemetry()).toMatchObject({ detected: 2, resolvedDismissed: 1 });
  expect(await conflicts.resolve('clients', 'bia')).toBe(false);
});

it('shows the newest first, and a conflict that came back as new', async () => {
  const { conflicts } = await openSyncingDevice();
  // The index becomes the hour, 10 to 13. The fourth save replaces the first under the same id, so
  // 'Edição 0' is gone and its successor leads.
  for (const [hour, id] of ['ana', 'bia', 'caio', 'ana'].entries()) {
    vi.setSystemTime(`2026-03-10T1${hour}:00:00Z`);
    await conflicts.record(conflictOf(id, `Edição ${hour}`));
  }

  const held = await conflicts.list();
  expect(held.map(({ localRecord }) => localRecord['name'])).toEqual(['Edição 3', 'Edição 2', 'Edição 1']);
});

it('reads past what is damaged', async () => {
  const { conflicts, stores } = await openSyncingDevice();
  await stores.appStateKV.put(SYNC_CONFLICTS_KEY, [null, { id: 'clients:ana', aggregateType: 'clients' }]);
  // A negative count and a count stored as text are both read as 0; the conflict recorded next
  // then makes `detected` 1.
  await stores.appStateKV.put(SYNC_CONFLICT_TELEMETRY_KEY, { detected: -1, resolvedKeepLocal: '3' });
  await conflicts.record(conflictOf('bia'));

  expect(await conflicts.count()).toBe(1);
  expect(await conflicts.telemetry()).toMatchObject({ detected: 1, resolvedKeepLocal: 0 });
});
