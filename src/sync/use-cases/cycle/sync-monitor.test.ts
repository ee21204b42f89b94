/*
 * Runs the real monitor and the real local figures against a test database, while the server, the
 * network state and the search for missing files are plain functions that each test can replace.
 * Tests seed the stores, call the monitor and read what its patches left in one shared object.
 * That object outlives each test, as do the stores, while the database is opened anew before each.
 * The later tests hold back a server answer or a file search, to fix the order in which
 * overlapping refreshes end.
 */
import { openTestDatabase } from '@tests/support/local-database.ts';
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { setCriticalRestoreMarker } from '@/platform/restore-marker.ts';
import { createStores } from '@/store/stores.ts';
import { transactionOver } from '@/store/transactions.ts';
import type { OutboxItem } from '@/sync/model/outbox.ts';
import { createRunningSyncProgress } from '@/sync/model/progress.ts';
import type { SyncStatePatch } from '@/sync/model/state-patch.ts';
import type { SyncRecord } from '@/sync/model/sync-record.ts';
import { createEmptySyncSummary } from '@/sync/model/sync-summary.ts';
import { SyncConflictStore } from '../outbox/conflict-store.ts';
import { LocalSyncFigures } from './local-sync-figures.ts';
import { SyncMonitor, type SyncMonitorDependencies } from './sync-monitor.ts';

const stores = createStores();
const conflicts = new SyncConflictStore({
  values: stores.appStateKV,
  transaction: transactionOver('appState'),
});
/**
 * Never emptied between tests: a field may still hold an earlier test's value, so tests that
 * expect no patch look at the calls of `patchState` instead.
 */
const state: SyncStatePatch = {};
const patchState = vi.fn((patch: SyncStatePatch) => void Object.assign(state, patch));

/**
 * Overrides replace whole dependencies: whoever passes `missingFiles` has to give all three of its
 * functions.
 */
function createMonitor(known: Partial<SyncMonitorDependencies> = {}) {
  return new SyncMonitor({
    figures: new LocalSyncFigures(stores, conflicts),
    missingFiles: {
      listFailedEncounterAttachments: async () => [],
      listProductImagesPendingUpload: async () => [],
      countProductPhotosPendingUpload: async () => ({ semCopia: 0, podemSubirDaqui: 0 }),
    },
    isOnline: () => true,
    hasDeviceKey: () => true,
    fetchSyncStatus: async () => ({ recentRuns: [] }),
    readSyncSummary: createEmptySyncSummary,
    ...known,
  });
}

function anItem(id: string, known: Partial<OutboxItem>): OutboxItem {
  const time = '2026-03-10T13:00:00.000Z';
  const keys = { idempotencyKey: id, dedupeKey: id, correlationId: id };
  const change = {
    type: 'sync.clients.upsert',
    eventType: 'upsert',
    aggregateType: 'clients',
    aggregateId: id,
  };
  const row = {
    id,
    payload: {},
    status: 'pending',
    createdAt: time,
    updatedAt: time,
    retryCount: 0,
  } as const;
  // `known` comes last and wins, but nothing is derived from it: an item given another
  // `aggregateType` keeps the type `sync.clients.upsert`.
  return { ...row, ...keys, ...change, ...known };
}

function aRecord(
  id: string,
  syncStatus: SyncRecord['syncStatus'],
  known: Partial<SyncRecord> = {},
): SyncRecord {
  return {
    id,
    entityName: 'clients',
    entityId: id,
    syncStatus,
    updatedAt: '2026-03-10T13:00:00.000Z',
    ...known,
  };
}

beforeEach(async () => {
  stubStringStorage();
  patchState.mockClear();
  await openTestDatabase();
});

afterEach(() => {
  // The paging test stops the clock, and without this the tests after it would run at that frozen
  // time.
  vi.useRealTimers();
});

it('shows what waits, what needs a person and when the device last synced', async () => {
  await stores.outbox.putMany([
    anItem('1', { aggregateType: 'client' }),
    anItem('2', { aggregateType: 'serviceRecords', status: 'failed' }),
    anItem('3', { aggregateType: 'agendaAppointments', status: 'dead_letter' }),
  ]);
  await stores.syncRecords.saveMany([
    aRecord('a', 'synced', { lastSuccessAt: '2026-03-09T10:00:00.000Z' }),
    aRecord('b', 'conflict', { lastSuccessAt: '2026-03-08T10:00:00.000Z' }),
    aRecord('c', 'dead_letter', { updatedAt: '2026-03-11T08:00:00.000Z', errorMessage: 'Recusado' }),
    aRecord('d', 'conflict'),
  ]);
  // Somebody has to choose: nobody gave it up as well.
  await conflicts.record({
    aggregateType: 'clients',
    aggregateId: 'd',
    localRecord: {},
    remoteRecord: null,
  });

  await createMonitor().refresh(patchState);

  expect(state.syncStatus).toBe('conflict');
  // The failed count is a sum: the monitor adds dead letters and conflicts to the failed changes.
  // With no server runs to compare, the last sync is the latest success among the records, 9 March
  // rather than 8 March.
  expect(state.syncSummary).toMatchObject({
    pendingCount: 2,
    failedCount: 3,
    lastSyncAt: '2026-03-09T10:00:00.000Z',
  });
  expect(state.syncMonitor?.pendingByEntity).toMatchObject({ clients: 1, services: 1, exams: 0 });
  // The list has to match in length too, so this also proves that "d" is left out. "c" leads with
  // its later `updatedAt`, and a record without an error message gets an empty one.
  expect(state.syncMonitor?.recentConflicts).toMatchObject([
    { id: 'c', syncStatus: 'dead_letter', errorMessage: 'Recusado' },
    { id: 'b', syncStatus: 'conflict', errorMessage: '' },
  ]);
});

it('says that the server refuses the device, and shows the device’s own figures', async () => {
  // The monitor catches this rejection and judges it by its text, so the wording matters here.
  const fetchSyncStatus = () => Promise.reject(new Error('HTTP 401 em /sync/status: Chave inválida'));
  await createMonitor({ fetchSyncStatus }).refresh(patchState);
  expect(state.syncStatus).toBe('degraded');
  // With no success on record and no server runs, the time falls back to that of the empty
  // summary.
  expect(state.syncSummary?.lastSyncAt).toBe('1970-01-01T00:00:00.000Z');
});

it('keeps the last picture while a restore rewrites the data', async () => {
  setCriticalRestoreMarker();
  await createMonitor().refresh(patchState);
  expect(patchState).not.toHaveBeenCalled();
});

it('follows each page of a pull, but counts once a second and never searches for files again', async () => {
  // Only `Date` is faked, since the monitor spaces its rebuilds by `Date.now()`; real timers keep
  // running for whatever waits on them.
  vi.useFakeTimers({ toFake: ['Date'], now: 1_000_000 });
  const read = vi.spyOn(LocalSyncFigures.prototype, 'read');
  const fetchSyncStatus = vi.fn(async () => ({ recentRuns: [] }));
  const monitor = createMonitor({ fetchSyncStatus });
  await monitor.refresh(patchState);
  for (let page = 1; page <= 30; page += 1) {
    vi.setSystemTime(1_000_000 + page * 100);
    await monitor.showProgress(patchState, { ...createRunningSyncProgress('test', 0), processedItems: page });
    expect(state.syncMonitor?.progress.processedItems).toBe(page);
  }
  // One read for the refresh at 1,000,000, then one each at pages 10, 20 and 30, when a full 1,000
  // ms have passed since the last rebuild.
  expect(read).toHaveBeenCalledTimes(4);
  expect(fetchSyncStatus).toHaveBeenCalledTimes(1);
});

it('does not let a refresh that waited for the server bring back an older picture', async () => {
  let online = true;
  let answer = () => {};
  const fetchSyncStatus = () =>
    new Promise<never>((_resolve, reject) => {
      answer = () => reject(new Error('Timeout ao acessar /sync/status'));
    });
  const monitor = createMonitor({ fetchSyncStatus, isOnline: () => online });
  // Runs as far as the server request before it returns, so it has already noted `online` as true
  // and `answer` is set.
  const slow = monitor.refresh(patchState);
  online = false;
  // Offline, the monitor doesn't ask the server, so this one ends first and `answer` still belongs
  // to the slow refresh.
  await monitor.refresh(patchState);
  answer();
  await slow;
  expect(state).toMatchObject({ online: false, syncStatus: 'offline' });
});

it('shows nothing of the clinic before, whose files were still being searched when its data were wiped', async () => {
  let finishSearch = () => {};
  const searching = new Promise<void>((resolve) => {
    finishSearch = resolve;
  });
  const monitor = createMonitor({
    missingFiles: {
      listFailedEncounterAttachments: async () => [],
      listProductImagesPendingUpload: async () => [],
      countProductPhotosPendingUpload: () => searching.then(() => ({ semCopia: 7, podemSubirDaqui: 7 })),
    },
  });
  const outdated = monitor.refresh(patchState);
  // Swaps in a new readings object; the pending search still fills the old one, and by that
  // difference the refresh knows that it is outdated.
  monitor.forgetReadings();
  finishSearch();
  await outdated;
  expect(patchState).not.toHaveBeenCalled();
  // Reads the figures without a new file search, which would find 7 again: the 0 shows that the
  // late result didn't reach the new readings.
  await monitor.refreshFigures(patchState);
  expect(state.syncMonitor?.productPhotosWithoutRemoteCopy).toBe(0);
});
