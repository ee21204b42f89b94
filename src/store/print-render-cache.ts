import { isPdfRenderCacheEntry, type PdfRenderCacheEntry } from '@/printing/model/pdf-pages.ts';
import { loadIndexedDb } from './indexed-db.ts';

/** Pages of clinical documents, drawn for printing. */
export const PRINT_RENDER_CACHE_NAME = 'OstrelVidoda_PrintRenderCache';
const PRINT_RENDER_CACHE_VERSION = 1;
const STORE_NAME = 'pdfPages';

/** Whatever goes wrong here only costs time: the pages are drawn again. */
export async function readPdfRenderCacheEntry(key: string): Promise<PdfRenderCacheEntry | null> {
  const entry = await ask('readonly', (store) => store.get(key)).catch(() => null);
  return isPdfRenderCacheEntry(entry) ? entry : null;
}

export async function writePdfRenderCacheEntry(entry: PdfRenderCacheEntry): Promise<void> {
  await ask('readwrite', (store) => store.put(entry)).catch(() => {});
}

/** Opened for one request only, so that the device can be cleared for another clinic at any time. */
async function ask(mode: IDBTransactionMode, request: (store: IDBObjectStore) => IDBRequest) {
  const cache = await open();
  try {
    return await new Promise<unknown>((resolve, reject) => {
      const transaction = cache.transaction(STORE_NAME, mode);
      const asked = request(transaction.objectStore(STORE_NAME));
      transaction.oncomplete = () => resolve(asked.result);
      transaction.onabort = () => reject(transaction.error);
    });
  } finally {
    cache.close();
  }
}

async function open(): Promise<IDBDatabase> {
  const { indexedDB } = await loadIndexedDb();
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(PRINT_RENDER_CACHE_NAME, PRINT_RENDER_CACHE_VERSION);
    request.onupgradeneeded = () => request.result.createObjectStore(STORE_NAME, { keyPath: 'key' });
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}
