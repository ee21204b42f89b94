/*
 * Checks that a page gives up its lease on syncing once its database is taken from under it. The
 * lease is written by hand in the name of this page's tab, and has to vanish from the storage long
 * before its 40 seconds are over.
 */
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb';
import { afterEach, expect, it, vi } from 'vitest';
import { createFoundationContainer } from '@/container/foundation-container.ts';
import { LocalDatabase } from '@/store/database.ts';
import { getSyncTabId, SYNC_LEADER_KEY } from './use-cases/cycle/leader-lease.ts';

afterEach(() => {
  vi.unstubAllGlobals();
});

it('lets other pages sync when one of them has upgraded or deleted the data under this one', async () => {
  const texts = stubStringStorage();
  // Without a window the container builds no leader channel, and nobody would clear the lease.
  vi.stubGlobal('window', new EventTarget());
  createFoundationContainer();
  const indexedDB = new IDBFactory();
  await new LocalDatabase('clinic', { indexedDB, IDBKeyRange }).open();
  texts.set(SYNC_LEADER_KEY, JSON.stringify({ tabId: getSyncTabId(), expiresAt: Date.now() + 40_000 }));

  // Not awaited, as the deletion has to wait until the connection opened above is closed.
  indexedDB.deleteDatabase('clinic');
  await vi.waitFor(() => expect(texts.has(SYNC_LEADER_KEY)).toBe(false));
});
