import { WORKER_SYNC_CONFIG_KEY } from '@/lib/background-worker.ts';

const DATABASE_NAME = 'OstrelVidoda';

/** Stores where and as whom this device syncs. A failure changes nothing: the open pages do the syncing. */
export async function persistSyncConfig(config: unknown): Promise<void> {
  try {
    const database = await openAppDatabase();
    try {
      await putAppState(database, WORKER_SYNC_CONFIG_KEY, config);
    } finally {
      // Kept open, it would hold up a page that upgrades the database.
      database.close();
    }
  } catch {
    // No database yet, or one that a page is changing.
  }
}

/** Without a version, so that it is never upgraded from here. */
function openAppDatabase(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(DATABASE_NAME);
    // There is none. An empty one made here would keep the pages from ever making theirs.
    request.onupgradeneeded = () => request.transaction?.abort();
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

function putAppState(database: IDBDatabase, key: string, value: unknown): Promise<void> {
  return new Promise((resolve, reject) => {
    const transaction = database.transaction('appState', 'readwrite');
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error);
    transaction.objectStore('appState').put({ key, value, updatedAt: new Date().toISOString() });
  });
}
