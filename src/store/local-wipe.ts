import { removeKeptForms } from '@/platform/kept-forms.ts';
import { deleteBlob, listBlobKeys } from './blob-store.ts';
import { loadIndexedDb } from './indexed-db.ts';
import { initializeDatabase } from './opening.ts';
import { PRINT_RENDER_CACHE_NAME } from './print-render-cache.ts';

/**
 * Clears the device for another clinic: unsaved forms, files, drawn pages and records. `forgetCachedValues`
 * empties what is kept in memory: left there, the old clinic's place in the server's changes would hide the new
 * clinic's earlier records.
 */
export async function wipeLocalTenantData(forgetCachedValues: () => void): Promise<void> {
  await removeKeptForms();
  for (const key of await listBlobKeys()) await deleteBlob(key);
  await deleteRenderCache();
  const database = await initializeDatabase();
  await database.delete();
  forgetCachedValues();
  await database.open();
}

async function deleteRenderCache(): Promise<void> {
  const { indexedDB } = await loadIndexedDb();
  await new Promise<void>((resolve, reject) => {
    // Its connections last for one read or write: a blocked deletion ends by itself.
    const request = indexedDB.deleteDatabase(PRINT_RENDER_CACHE_NAME);
    request.onsuccess = () => resolve();
    request.onerror = () => reject(request.error);
  });
}
