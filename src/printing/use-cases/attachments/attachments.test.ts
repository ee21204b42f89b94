/*
 * Tests the search for attachment content and the preparation for printing together, through the
 * container, with a test database and blob store. The network alone is replaced: the stubbed
 * `fetch` notes address and device key in `requests` and replies with whatever `answer` holds at
 * that moment, so a test can change the network halfway. Tests of time limits must call
 * `fakeTimeLimits` before they start the work, and then await it through `withoutWaiting`.
 */
import { clinicContainer } from '@tests/support/clinic-container.ts';
import { openTestDatabase } from '@tests/support/local-database.ts';
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { setDeviceKey } from '@/platform/device-values.ts';
import { deleteBlob, encounterAttachmentBlobKey, getBlob, putBlob } from '@/store/blob-store.ts';
import { readPdfRenderCacheEntry, writePdfRenderCacheEntry } from '@/store/print-render-cache.ts';
import { DEFAULT_SYNC_SERVER_ORIGIN } from '@/sync/use-cases/server-api/base-address.ts';
import { buildPdfRenderCacheKey } from '../../model/pdf-pages.ts';
import type { AttachmentPrintSource } from '../../model/prepared-attachment.ts';

const STORAGE_KEY = 'encounters/E1/attachments/A1/laudo.pdf';
/**
 * Made of the same E1 and A1 that stand in `STORAGE_KEY`, as the code under test derives the one
 * from the other.
 */
const LOCAL_KEY = encounterAttachmentBlobKey('E1', 'A1');
const FILE_ADDRESS = `${DEFAULT_SYNC_SERVER_ORIGIN}/files/${encodeURIComponent(STORAGE_KEY)}`;
const PHOTO = { id: 'A1', fileName: 'foto.jpg', mimeType: 'image/jpeg', storageKey: STORAGE_KEY };

type Answer = (address: string, signal: AbortSignal) => Response | Promise<Response>;

const requests: { address: string; deviceKey: string | null }[] = [];
let answer: Answer;

beforeEach(async () => {
  await openTestDatabase();
  // A blob left under this key would be found before the network is asked, and the counts of
  // requests would no longer hold.
  await deleteBlob(LOCAL_KEY);
  stubStringStorage();
  setDeviceKey('device-key');
  requests.length = 0;
  answer = () => file('conteúdo');
  vi.stubGlobal('fetch', async (address: string, { headers, signal }: RequestInit) => {
    requests.push({ address, deviceKey: new Headers(headers).get('X-Device-Key') });
    // A request without a signal gets one that never aborts, so that an `Answer` can rely on
    // having one.
    return answer(address, signal ?? new AbortController().signal);
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const file = (content: BodyInit, type = 'image/jpeg') =>
  new Response(content, { headers: { 'Content-Type': type } });

function prepare(photos: readonly AttachmentPrintSource[]) {
  return clinicContainer.attachmentPreparation.prepareAttachmentsForPrint(photos);
}

/** Never answers, but can be cancelled. */
const silence: Answer = (_address, signal) =>
  new Promise((_resolve, reject) => signal.addEventListener('abort', () => reject(signal.reason)));

/** Lets all time limits pass at once. */
async function withoutWaiting<Result>(work: Promise<Result>): Promise<Result> {
  let isDone = false;
  const finished = work.finally(() => {
    isDone = true;
  });
  // Each round moves the faked clock by one second and then lets real work, such as database
  // callbacks, take its turn. Advancing the clock in one leap could pass timers that such work
  // hasn't set yet.
  while (!isDone) {
    await vi.advanceTimersByTimeAsync(1_000);
    await new Promise((resolve) => setImmediate(resolve));
  }
  return finished;
}

function fakeTimeLimits(): void {
  // `setImmediate` has to stay real, because `withoutWaiting` yields through it.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
}

it('keeps a fetched file under the key by which the device finds it again', async () => {
  const { attachmentContents } = clinicContainer;
  expect(await attachmentContents.hasLocalAttachmentContent(PHOTO)).toBe(false);
  expect(await attachmentContents.ensureAttachmentContent(PHOTO)).toBe(true);
  expect(requests).toEqual([{ address: FILE_ADDRESS, deviceKey: 'device-key' }]);
  expect(await (await getBlob(LOCAL_KEY))?.text()).toBe('conteúdo');

  // From here on the network fails, so the picture can come from nowhere but the device.
  answer = () => Promise.reject(new TypeError('Failed to fetch'));
  const [printed] = await prepare([PHOTO]);
  // `btoa` takes one character per byte: the "ú" of the file is two bytes in UTF-8, written here
  // as "Ãº".
  expect(printed).toMatchObject({ images: [`data:image/jpeg;base64,${btoa('conteÃºdo')}`] });
  expect(requests).toHaveLength(1);
});

it('prints the file that a colleague put in the place of an older one', async () => {
  // These are 12 bytes, while the record below says 4, the size of "novo"; that difference marks
  // the copy as outdated.
  await putBlob(LOCAL_KEY, new Blob(['laudo antigo'], { type: 'image/jpeg' }));
  answer = () => file('novo');
  const { blob } = await clinicContainer.attachmentContents.resolveAttachmentBlob({
    ...PHOTO,
    size: 4,
  });
  expect(await blob?.text()).toBe('novo');
});

it('says what failed on the way, and asks again only where that may help', async () => {
  fakeTimeLimits();
  answer = (address, signal) =>
    address === FILE_ADDRESS ? new Response('', { status: 404 }) : silence(address, signal);
  const found = clinicContainer.attachmentContents.resolveAttachmentBlob({
    ...PHOTO,
    publicUrl: 'https://arquivos.example/foto.jpg',
  });
  // The 404 is final and is asked for once; the public address timed out and gets a second try.
  // The codes stand in the order of the attempts.
  expect(await withoutWaiting(found)).toEqual({
    blob: null,
    errorDetail: [
      'local_blob_missing',
      'remote_not_found:404:storage_key',
      'remote_fetch_timeout:public_url',
      'remote_fetch_timeout:public_url',
    ].join('|'),
  });
  // The device key goes to the clinic's server, not to the public address.
  expect(requests.map(({ deviceKey }) => deviceKey)).toEqual(['device-key', null, null]);
});

it('takes a slow file as long as pieces of it arrive', async () => {
  fakeTimeLimits();
  let sent = 0;
  const slow = () =>
    new ReadableStream({
      // Four pieces come 20 seconds apart, and the fifth pull closes the stream: 100 seconds in
      // all, during which no pause is longer than 20.
      async pull(controller) {
        await new Promise((resolve) => setTimeout(resolve, 20_000));
        sent += 1;
        if (sent > 4) controller.close();
        else controller.enqueue(new TextEncoder().encode(String(sent)));
      },
    });
  answer = () => file(slow());
  const { blob } = await withoutWaiting(clinicContainer.attachmentContents.resolveAttachmentBlob(PHOTO));
  expect(await blob?.text()).toBe('1234');
});

it('gives up on a dead line after two files, but still prints what lies on the device', async () => {
  fakeTimeLimits();
  answer = silence;
  await putBlob(encounterAttachmentBlobKey('E1', 'A4'), new Blob(['x'], { type: 'image/jpeg' }));
  const photos = ['A1', 'A2', 'A3', 'A4'].map((id) => ({
    ...PHOTO,
    id,
    storageKey: `encounters/E1/attachments/${id}/foto.jpg`,
  }));
  const prepared = await withoutWaiting(prepare(photos));
  // A1 and A2 are tried twice each, which makes four. A3 is given up without a request, and A4 is
  // read from the device.
  expect(requests).toHaveLength(4);
  // Compares the last code of each attachment; "printed" stands in where there is no
  // `errorDetail`.
  expect(prepared.map(({ errorDetail = 'printed' }) => errorDetail.split('|').at(-1))).toEqual([
    'remote_fetch_timeout:storage_key',
    'remote_fetch_timeout:storage_key',
    'remote_fetch_unavailable',
    'printed',
  ]);
});

it('never keeps the sign-in page of a hotel’s network as the attachment', async () => {
  answer = () => file('<form>', 'text/html; charset=utf-8');
  const found = await clinicContainer.attachmentContents.resolveAttachmentBlob(PHOTO);
  expect(found.errorDetail).toBe('local_blob_missing|remote_fetch_invalid_blob:storage_key');
  // The refusal must come before the file is stored, or the page would be found as the local copy
  // next time.
  expect(await getBlob(LOCAL_KEY)).toBeNull();
});

it('prints a PDF that was drawn once without its content and without a network', async () => {
  const pdf = { ...PHOTO, mimeType: 'application/pdf', size: 48_213, contentHash: 'sha256:ab' };
  // The record has size and hash, so its key can be built before any content is there.
  const key = buildPdfRenderCacheKey(pdf) ?? '';
  const source = { contentHash: '', fallbackKey: '', mimeType: '', size: 0 };
  const pages = { images: ['data:image/jpeg;base64,QQ=='], totalPages: 3, renderedPageNumbers: [2] };
  await writePdfRenderCacheEntry({ key, ...pages, previewImage: '', source, createdAt: '', updatedAt: '' });
  // Makes sure that the entry can be read back, so that a failure below points to the preparation
  // and not to the cache.
  expect(await readPdfRenderCacheEntry(key)).toMatchObject(pages);

  // The page count of 3 and the page number 2 come from the entry, whereas `renderedPages` is the
  // number of its images.
  expect(await prepare([pdf])).toMatchObject([{ ...pages, renderedPages: 1 }]);
  expect(requests).toEqual([]);
});
