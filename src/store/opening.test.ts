/*
 * Plays several windows of the application within one process. Each `openWindow` loads the store's
 * modules anew, so every window has its own current database, listeners and takeover state, while
 * all share the IndexedDB factory that `beforeEach` puts in place. Windows therefore affect each
 * other only through the database, by its stored version and its `versionchange` events. The tests
 * cover opening, upgrading, being taken over, recovering from a lost connection and wiping.
 */
import Dexie from 'dexie';
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { DATABASE_NAME, type DatabaseTakeover } from './database.ts';
import { DATABASE_SCHEMA, DATABASE_VERSION } from './tables.ts';
import { SCHEMA_HISTORY } from './upgrades/history.ts';

/** The store of one more window of the application: modules of its own over the same databases. */
async function openWindow() {
  // Must come before the imports: otherwise they would give back the modules of the previous
  // window, with its `current` database and its listeners.
  vi.resetModules();
  const { getDatabase, leaveReplacedDatabase, onDatabaseTakeover } = await import('./database.ts');
  const { transactionOver } = await import('./transactions.ts');
  const { initializeDatabase } = await import('./opening.ts');
  const { wipeLocalTenantData } = await import('./local-wipe.ts');
  const { answer } = await import('@/lib/refusal.ts');
  const { isDataKeptInMemoryOnly } = await import('./indexed-db.ts');
  const blobs = await import('./blob-store.ts');
  const takeovers: DatabaseTakeover[] = [];
  onDatabaseTakeover((takeover) => takeovers.push(takeover));
  return {
    getDatabase,
    leaveReplacedDatabase,
    transactionOver,
    initializeDatabase,
    isDataKeptInMemoryOnly,
    wipeLocalTenantData,
    answer,
    blobs,
    takeovers,
  };
}

beforeEach(() => {
  // A new factory starts each test without databases. `loadIndexedDb` keeps the one it finds
  // first, so this has to be in place before a window opens its database.
  vi.stubGlobal('indexedDB', new IDBFactory());
  vi.stubGlobal('IDBKeyRange', IDBKeyRange);
});

it('gives the database only once it was opened, and the same one ever after', async () => {
  const { getDatabase, initializeDatabase } = await openWindow();
  expect(getDatabase).toThrow('[LocalDatabase] Banco não inicializado. Chame initializeDatabase() antes.');

  // The second call comes while the first is still opening and gets the same promise, so only one
  // instance is made.
  const [first, second] = await Promise.all([initializeDatabase(), initializeDatabase()]);

  expect(second).toBe(first);
  expect(getDatabase()).toBe(first);
  expect(await first.stockLocations.count()).toBe(0);
});

it('works in memory where the runtime has no database, and says so', async () => {
  vi.stubGlobal('indexedDB', undefined);
  const { initializeDatabase, isDataKeptInMemoryOnly } = await openWindow();
  // Still false, because the runtime is looked at only when the database is first opened.
  expect(isDataKeptInMemoryOnly()).toBe(false);

  const database = await initializeDatabase();

  expect(await database.clients.count()).toBe(0);
  expect(isDataKeptInMemoryOnly()).toBe(true);
});

it('stores nothing more from a window beside which the data are being replaced', async () => {
  const { getDatabase, initializeDatabase, leaveReplacedDatabase, transactionOver, answer } =
    await openWindow();
  await initializeDatabase();
  leaveReplacedDatabase();
  const save = () => getDatabase().table('clients').put({ id: 'ana' });
  const refusal = 'Os dados deste aparelho estão sendo substituídos em outra janela.';
  const saved = await answer(async () => ({ id: await transactionOver('clients').run(save) }));
  expect(saved).toEqual({ success: false, message: refusal });
  await expect(initializeDatabase()).rejects.toThrow(refusal);
  // The mark of replacement lives in the first window's memory, not in the database, so a new
  // window opens it freely, and finds that "ana" was never stored.
  expect(await (await (await openWindow()).initializeDatabase()).clients.count()).toBe(0);
});

it('goes on once a full disk has room again, on which the browser has closed the database', async () => {
  const { getDatabase, initializeDatabase } = await openWindow();
  const connection = (await initializeDatabase()).backendDB();
  // Fails once only; later calls reach the real `open` again.
  vi.spyOn(indexedDB, 'open').mockImplementationOnce(() => {
    throw new DOMException('Encountered full disk while opening backing store.', 'QuotaExceededError');
  });
  // Called by hand, as the browser does when it ends a connection itself.
  connection.onclose?.(new Event('close'));
  await expect(getDatabase().clients.count()).rejects.toThrow();
  // This `getDatabase` sees the failed opening and closes the instance with automatic opening left
  // on, so the query can open it again.
  expect(await getDatabase().clients.count()).toBe(0);
});

it.each([2, 31])('brings a database of version %i up to date', async (stored) => {
  const old = new Dexie(DATABASE_NAME, { indexedDB, IDBKeyRange });
  for (const { version, tables = {} } of SCHEMA_HISTORY) {
    if (version <= stored) old.version(version).stores(tables);
  }
  await old.table('clients').put({ id: 'c', name: 'Haras Boa Vista' });
  old.close();

  // A new `LocalDatabase` declares only the latest version, so its first opening ends in an
  // `UpgradeError`; the history is then declared and the opening repeated.
  const { initializeDatabase } = await openWindow();
  const database = await initializeDatabase();

  expect(await database.clients.toArray()).toMatchObject([{ name: 'Haras Boa Vista' }]);
  expect(await database.prescriptions.count()).toBe(0);
});

it('leaves a database alone that a newer version has taken over', async () => {
  const window = await openWindow();
  const database = await window.initializeDatabase();
  const newer = new Dexie(DATABASE_NAME, { indexedDB, IDBKeyRange });
  // The browser keeps ten times Dexie's number: were ours 40, this would be stored as 410, and 410
  // / 10 = 41 is above 40.
  newer.version(DATABASE_VERSION + 1).stores({ ...DATABASE_SCHEMA, clients: 'id, name', anotherTable: 'id' });
  await newer.open();

  expect(window.takeovers).toEqual(['upgraded']);
  await expect(database.charges.count()).rejects.toThrow();
  await expect(window.initializeDatabase()).rejects.toThrow('versão mais nova');
  // This window was not there to hear the event; it learns of the newer version from
  // `readStoredVersion`, before opening anything.
  const lateWindow = await openWindow();
  await expect(lateWindow.initializeDatabase()).rejects.toThrow('versão mais nova');
  await expect(lateWindow.getDatabase().charges.count()).rejects.toThrow();
  expect(newer.isOpen()).toBe(true);
});

it('asks no second time for one that was taken over while the browser had it closed', async () => {
  const { getDatabase, initializeDatabase } = await openWindow();
  // With its connection gone, the window gets no `versionchange` from the upgrade below.
  (await initializeDatabase()).backendDB().onclose?.(new Event('close'));
  const newer = new Dexie(DATABASE_NAME, { indexedDB, IDBKeyRange });
  newer.version(DATABASE_VERSION + 1).stores(DATABASE_SCHEMA);
  await newer.open();
  const count = () => getDatabase().charges.count();
  // The first query does open the database; the `ready` handler then finds the newer version and
  // leaves. Hence the spy is set only afterwards.
  await expect(count()).rejects.toThrow();
  const open = vi.spyOn(indexedDB, 'open');
  await expect(count()).rejects.toThrow();
  expect(open).not.toHaveBeenCalled();
});

it('says that a window of an early version has to be closed, and goes on once it is', async () => {
  // Opened without Dexie, whose own handler would close the connection and never block the
  // upgrade. The browser's 20 is Dexie's version 2.
  const early = await new Promise<IDBDatabase>((resolve) => {
    // Deaf to the window that wants to upgrade.
    const request = indexedDB.open(DATABASE_NAME, 20);
    request.onupgradeneeded = () => request.result.createObjectStore('clients', { keyPath: 'id' });
    request.onsuccess = () => resolve(request.result);
  });
  // Only these two are faked, so that the database's other scheduling runs on.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());

  const hearBlocked = vi.fn();
  const opening = (await openWindow()).initializeDatabase(hearBlocked);
  // When the `blocked` event starts the timer isn't known beforehand, so time advances in steps
  // until the callback is heard. One step of 2,900 ms stays short of the 3,000 ms of patience.
  await vi.waitFor(async () => {
    await vi.advanceTimersByTimeAsync(2_900);
    expect(hearBlocked).toHaveBeenCalledOnce();
  });
  early.close();
  expect((await opening).isOpen()).toBe(true);
});

it('wipes records, files and drawn pages, and tells the other windows', async () => {
  // One after the other, since each resets the modules that the other would still be importing.
  const [window, other] = [await openWindow(), await openWindow()];
  const database = await window.initializeDatabase();
  await database.appState.put({ key: 'syncCursor', value: '42', updatedAt: '' });
  await window.blobs.putBlob('animals:a:photo', new Blob(['x']));
  const cache = new Dexie('OstrelVidoda_PrintRenderCache', { indexedDB, IDBKeyRange });
  cache.version(1).stores({ pdfPages: 'key' });
  await cache.open();
  cache.close();
  const otherDatabase = await other.initializeDatabase();
  const forgetCachedValues = vi.fn();

  await window.wipeLocalTenantData(forgetCachedValues);

  // The instance is deleted and opened again, not replaced, so references held elsewhere stay
  // valid.
  expect(window.getDatabase()).toBe(database);
  expect(await database.appState.count()).toBe(0);
  expect(await window.blobs.listBlobKeys()).toEqual([]);
  expect((await indexedDB.databases()).map(({ name }) => name)).not.toContain(cache.name);
  expect(forgetCachedValues).toHaveBeenCalledOnce();
  expect(other.takeovers).toEqual(['deleted']);
  // Without the takeover mark, this write could reopen the database and put an old record among
  // the new clinic's.
  await expect(otherDatabase.appState.put({ key: 'old', value: 1, updatedAt: '' })).rejects.toThrow();
});
