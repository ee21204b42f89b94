/*
 * Reads and writes the browser's IndexedDB directly, so that a test can prepare or inspect what a
 * clinic has stored. The functions given to page.evaluate run inside the page: they see only their
 * serialized argument, not this module's variables. Both list functions go through readAll; rows
 * and files lie in two separate databases.
 */
import type { Page } from '@playwright/test';

type Row = Record<string, unknown>;

/** Writes into a clinic's tables past the application, which has to be open. */
export async function putRows(page: Page, tables: Record<string, readonly Row[]>): Promise<void> {
  // The database is opened without a version, which takes the one that exists. Had the application
  // not created it yet, an empty one would arise and the transaction would find no tables.
  await page.evaluate(async (rowsByTable) => {
    const database = await new Promise<IDBDatabase>((resolve, reject) => {
      const opening = indexedDB.open('OstrelVidoda');
      opening.onsuccess = () => resolve(opening.result);
      opening.onerror = () => reject(opening.error);
    });
    // One transaction spans the named tables, so either every row is stored or none is. It needs
    // at least one table name, as IndexedDB refuses an empty list.
    const transaction = database.transaction(Object.keys(rowsByTable), 'readwrite');
    for (const [name, rows] of Object.entries(rowsByTable)) {
      // A row whose key already exists is replaced. Nothing is awaited between the puts, since an
      // idle transaction commits by itself.
      for (const row of rows) transaction.objectStore(name).put(row);
    }
    // A successful put is not yet a commit; only the complete event says that other connections
    // can read the rows.
    await new Promise((resolve, reject) => {
      transaction.oncomplete = resolve;
      transaction.onabort = () => reject(transaction.error);
    });
    // A connection left open would hold up a later upgrade or deletion of the database.
    database.close();
  }, tables);
}

export function listRows(page: Page, table: string): Promise<Row[]> {
  return readAll(page, 'OstrelVidoda', table);
}

export async function putFile(page: Page, key: string, text: string, mimeType: string): Promise<void> {
  await page.evaluate(
    async (file) => {
      const opening = indexedDB.open('OstrelVidoda_Blobs', 1);
      // Runs only when the database doesn't exist yet, so a file can be stored before the
      // application has kept one.
      opening.onupgradeneeded = () => {
        const store = opening.result.createObjectStore('blobs', { keyPath: 'key' });
        store.createIndex('storedAt', 'storedAt');
      };
      await new Promise((resolve) => {
        opening.onsuccess = resolve;
      });
      const blob = new Blob([file.text], { type: file.mimeType });
      // Type and size are taken from the blob itself, so that the row agrees with its content.
      const row = {
        key: file.key,
        blob,
        mimeType: blob.type,
        size: blob.size,
        storedAt: new Date().toISOString(),
      };
      const transaction = opening.result.transaction('blobs', 'readwrite');
      transaction.objectStore('blobs').put(row);
      await new Promise((resolve) => {
        transaction.oncomplete = resolve;
      });
      opening.result.close();
    },
    { key, text, mimeType },
  );
}

/** The stored files by their keys, as texts. */
export async function listFiles(page: Page): Promise<Record<string, string>> {
  const files = await readAll(page, 'OstrelVidoda_Blobs', 'blobs');
  return Object.fromEntries(files.map(({ key, blob }) => [String(key), String(blob)]));
}

function readAll(page: Page, database: string, table: string): Promise<Row[]> {
  return page.evaluate(
    async ([name, store]) => {
      const opened = await new Promise<IDBDatabase>((resolve, reject) => {
        const opening = indexedDB.open(name);
        opening.onsuccess = () => resolve(opening.result);
        opening.onerror = () => reject(opening.error);
      });
      const rows = await new Promise<Row[]>((resolve, reject) => {
        const reading = opened.transaction(store).objectStore(store).getAll();
        reading.onsuccess = () => resolve(reading.result);
        reading.onerror = () => reject(reading.error);
      });
      opened.close();
      // A Blob doesn't survive the way from the page to the test, so its text is sent instead;
      // other rows pass unchanged.
      const texts = rows.map(async (row) =>
        row['blob'] instanceof Blob ? { ...row, blob: await row['blob'].text() } : row,
      );
      return Promise.all(texts);
    },
    [database, table] as const,
  );
}
