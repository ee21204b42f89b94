/*
 * Puts the upload path of a device into a test: the upload use cases run over a syncing device,
 * while blobs live in a Map and the server is a stub of the global fetch. What a step sends passes
 * through that stub, which notes the request and hands it to an answer that the test can exchange.
 * Files, server and company are returned as the live objects the uploads work on, so a test
 * arranges them before a step and reads them after it.
 */
import { onTestFinished, vi } from 'vitest';
import { type CompanyProfile, createDefaultCompanyProfile } from '@/admin/model/company-profile.ts';
import { setDeviceKey } from '@/platform/device-values.ts';
import { base64ToBlob } from '@/store/blob-store.ts';
import { watchRows } from '@/store/watched-rows.ts';
import { getAttachmentBackendLimits } from '@/sync/use-cases/server-api/health.ts';
import { createFileUploads } from '@/sync/use-cases/uploads/file-uploads.ts';
import { openSyncingDevice } from './syncing-device.ts';

export const SERVER_COPY = { storageKey: 'a/b.jpg', publicUrl: 'https://server/files/a%2Fb.jpg' };

/** What the device asked of a server; `fields` are those of the form, the file as its text. */
export interface FileRequest {
  url: string;
  headers: Headers;
  fields: Record<string, string>;
  signal: AbortSignal | null;
}

type Answer = (request: FileRequest) => Response | Promise<Response>;

/** A device that sends its files to a server of the test's making; at first it takes them all. */
export async function openUploadingDevice() {
  vi.spyOn(console, 'info').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  const device = await openSyncingDevice();
  const files = new Map<string, Blob>();
  setDeviceKey('device-key');
  const server = {
    answer: (() => Response.json(SERVER_COPY)) as Answer,
    requests: [] as FileRequest[],
    /** Null: the health check gets no answer. */
    health: null as object | null,
  };
  // The health check is answered apart and isn't noted in requests: null gives a 503, an object a
  // 200 with that object as JSON. Other requests are noted before they are answered, so one whose
  // answer throws still counts.
  vi.stubGlobal('fetch', async (url: string, { headers, body, signal = null }: RequestInit) => {
    if (url.endsWith('/health')) return Response.json(server.health, { status: server.health ? 200 : 503 });
    const request = { url, headers: new Headers(headers), fields: await readForm(body), signal };
    server.requests.push(request);
    return server.answer(request);
  });
  onTestFinished(() => void vi.unstubAllGlobals());

  // Only full saves are counted; persisting locally exchanges the profile and leaves the count,
  // which tells the two apart.
  const company = { profile: createDefaultCompanyProfile(), saved: 0 };
  const uploads = createFileUploads({
    stores: device.stores,
    files: {
      photoBlobKey: (entityType, id) => `${entityType}:${id}:photo`,
      encounterAttachmentBlobKey: (encounterId, id) => `${encounterId}:${id}`,
      getBlob: async (key) => files.get(key) ?? null,
      putBlob: async (key, content) => void files.set(key, content),
      base64ToBlob,
    },
    company: {
      reloadCompanyProfile: async () => company.profile,
      async saveCompanyProfile(profile: CompanyProfile) {
        // Changes the object in place, because the test holds the same one.
        Object.assign(company, { profile, saved: company.saved + 1 });
      },
      async persistCompanyProfileLocalOnly(profile: CompanyProfile) {
        company.profile = profile;
      },
    },
    outbox: device.outbox,
    transactionOver: device.transactionOver,
    watchRows,
    getAttachmentBackendLimits,
    // Runs the action at once, before the caller has its cancel function, so no test waits and
    // nothing is left to cancel.
    startTimer(_delayMs, action) {
      action();
      return () => {};
    },
  });
  // One signal serves all three steps: after endSync, a step started anew finds it aborted
  // already.
  const ending = new AbortController();
  const watch = { signal: ending.signal, progressed: () => {} };
  return {
    ...device,
    ...uploads,
    files,
    server,
    company,
    endSync: () => ending.abort(),
    uploadImages: () => uploads.steps.uploadImages(watch),
    uploadAttachments: () => uploads.steps.uploadEncounterAttachments(watch),
    downloadLogos: () => uploads.steps.downloadCompanyLogos(watch),
  };
}

export type UploadingDevice = Awaited<ReturnType<typeof openUploadingDevice>>;

async function readForm(body: RequestInit['body']): Promise<Record<string, string>> {
  if (!(body instanceof FormData)) return {};
  const fields = [...body].map(async ([name, value]) => [
    name,
    typeof value === 'string' ? value : await value.text(),
  ]);
  return Object.fromEntries(await Promise.all(fields));
}
