/*
 * Runs the blob store against an in-memory IndexedDB: what it refuses to store, how it reports a
 * full disk, which keys it finds missing, and how it recovers a closed connection.
 */
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb';
import { beforeEach, expect, it, vi } from 'vitest';

async function openBlobStore() {
  vi.stubGlobal('indexedDB', new IDBFactory());
  vi.stubGlobal('IDBKeyRange', IDBKeyRange);
  // The database module keeps its open connection in a variable, so only a fresh import makes it
  // use the new, empty factory.
  vi.resetModules();
  return { ...(await import('./blob-store.ts')), ...(await import('./blob-database.ts')) };
}

let blobs: Awaited<ReturnType<typeof openBlobStore>>;
beforeEach(async () => {
  blobs = await openBlobStore();
});

it('never replaces a file by an empty one', async () => {
  await blobs.putBlob('animals:a:photo', new Blob(['foto']));

  await expect(blobs.putBlob('animals:a:photo', new Blob([]))).rejects.toThrow(
    'BlobStore: Arquivo binário vazio não pode ser persistido. Reanexe o arquivo original.',
  );
  await expect(blobs.putBlob('animals:a:photo', 'foto')).rejects.toThrow(
    'BlobStore: arquivo binário inválido.',
  );
  expect(await (await blobs.getBlob('animals:a:photo'))?.text()).toBe('foto');
});

it('says that a file found no room', async () => {
  const connection = await blobs.openBlobDatabase();
  const { transaction } = connection;
  // `putBlob` shares this very connection, so its next transaction is the one that aborts with a
  // quota error.
  vi.spyOn(connection, 'transaction').mockImplementationOnce((...request) => {
    const writing = transaction.apply(connection, request);
    Object.defineProperty(writing, 'error', { value: new DOMException('', 'QuotaExceededError') });
    queueMicrotask(() => writing.abort());
    return writing;
  });
  await expect(blobs.putBlob('a', new Blob(['x']))).rejects.toThrow('O aparelho está sem espaço.');
});

it('tells which files a record names in vain', async () => {
  await blobs.putBlob('a', new Blob(['x']));
  // The blank key and the number are skipped, and `b` is reported once.
  expect(await blobs.listMissingBlobKeys(['a', ' ', 7, 'b', 'b'])).toEqual(['b']);
});

it.each([
  ['data:image/jpeg;base64,eA==', 'image/jpeg'],
  ['data:;base64,eA==', 'text/plain'],
  ['eA==', 'text/plain'],
])('reads %s', async (text, type) => {
  const blob = blobs.base64ToBlob(text, 'text/plain');
  expect([await blob.text(), blob.type]).toEqual(['x', type]);
});

it('opens again after the browser has closed the connection', async () => {
  await blobs.putBlob('a', new Blob(['x']));
  const connection = await blobs.openBlobDatabase();
  connection.close();
  // Browsers fire this event only when they close a connection themselves, not after `close()`, so
  // the handler is called by hand.
  connection.onclose?.(new Event('close'));

  expect(await blobs.hasBlob('a')).toBe(true);
});
