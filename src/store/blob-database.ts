import { explainFullDisk } from '@/platform/full-disk.ts';
import { loadIndexedDb } from './indexed-db.ts';

export const BLOB_DATABASE_NAME = 'OstrelVidoda_Blobs';
export const BLOB_DATABASE_VERSION = 1;
export const BLOB_STORE_NAME = 'blobs';

let opening: Promise<IDBDatabase> | null = null;

/** One connection for all operations; one that failed or that the browser closed is opened again. */
export function openBlobDatabase(): Promise<IDBDatabase> {
  opening ??= connect().catch((error: unknown) => {
    opening = null;
    throw error;
  });
  return opening;
}

async function connect(): Promise<IDBDatabase> {
  const { indexedDB } = await loadIndexedDb();
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(BLOB_DATABASE_NAME, BLOB_DATABASE_VERSION);
    let isGivenUp = false;
    request.onupgradeneeded = () => {
      if (request.result.objectStoreNames.contains(BLOB_STORE_NAME)) return;
      request.result
        .createObjectStore(BLOB_STORE_NAME, { keyPath: 'key' })
        .createIndex('storedAt', 'storedAt');
    };
    request.onsuccess = () => {
      if (isGivenUp) request.result.close();
      else resolve(keepWatch(request.result));
    };
    request.onerror = () => {
      const { error } = request;
      reject(new Error(`BlobStore: falha ao abrir o banco — ${error?.message ?? ''}`, { cause: error }));
    };
    request.onblocked = () => {
      isGivenUp = true;
      reject(new Error('BlobStore: abertura bloqueada por outra aba. Feche outras instâncias do sistema.'));
    };
  });
}

function keepWatch(connection: IDBDatabase): IDBDatabase {
  // Phones close the connections of an application in the background.
  connection.onclose = () => {
    opening = null;
  };
  connection.onversionchange = () => {
    connection.close();
    opening = null;
  };
  return connection;
}

/** Runs one request in a transaction of its own and gives its result once the transaction is complete. */
export async function runBlobRequest<Result>(
  mode: IDBTransactionMode,
  ask: (store: IDBObjectStore) => IDBRequest<Result>,
): Promise<Result> {
  const connection = await openBlobDatabase();
  return new Promise((resolve, reject) => {
    const transaction = connection.transaction(BLOB_STORE_NAME, mode);
    const request = ask(transaction.objectStore(BLOB_STORE_NAME));
    transaction.oncomplete = () => resolve(request.result);
    // Also after a request that failed, which doesn't know why when there was no room.
    transaction.onabort = () =>
      reject(explainFullDisk(transaction.error ?? new Error('BlobStore: transação abortada.')));
  });
}
