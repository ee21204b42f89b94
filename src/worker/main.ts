import { BACKGROUND_SYNC_TAG, type MessageToPages } from '@/lib/background-worker.ts';
import { asPlainObject, readStringField } from '@/lib/values.ts';
import { cacheFirstAsset, isKeptAsset } from './assets.ts';
import { ASSET_CACHE, CACHE_VERSION, deleteOutdatedCaches } from './caches.ts';
import { forgetClinicFiles, isForClinicAlone } from './clinic-files.ts';
import type { WorkerScope } from './scope.ts';
import {
  cacheShell,
  cacheUsableShell,
  installShell,
  networkFirstNavigation,
  SHELL_PAGE,
} from './shell-page.ts';
import { persistSyncConfig } from './sync-config.ts';

/*
 * Runs beside the pages: keeps the application's files for the days without a network, and passes sync requests
 * on to every open page. It holds none of the clinic's data.
 */
declare const self: WorkerScope;

self.addEventListener('install', (event) => {
  event.waitUntil(installShell().then(() => self.skipWaiting()));
});

self.addEventListener('activate', (event) => {
  event.waitUntil(takeOver());
});

self.addEventListener('fetch', (event) => {
  const { request } = event;
  const { origin, pathname } = new URL(request.url);
  if (request.method !== 'GET' || origin !== location.origin || isForClinicAlone(request)) return;
  if (isKeptAsset(pathname)) {
    event.respondWith(cacheFirstAsset(request, ASSET_CACHE));
  } else if (request.mode === 'navigate') {
    const reply = fetch(request);
    // Also one that comes too late for this start serves the next.
    event.waitUntil(reply.then((response) => cacheUsableShell(response.clone())).catch(() => {}));
    event.respondWith(networkFirstNavigation(reply));
  } else if (pathname === SHELL_PAGE) {
    // A page asks for it once this version can take the place of the one before.
    const reply = fetch(request);
    event.waitUntil(reply.then((response) => cacheShell(response.clone())).catch(() => {}));
    event.respondWith(reply);
  }
});

self.addEventListener('message', (event) => {
  const message = asPlainObject(event.data);
  switch (message['type']) {
    case 'ERP_SYNC_CONFIG':
      return event.waitUntil(persistSyncConfig(message['payload']));
    case 'ERP_SYNC_REQUEST':
      return event.waitUntil(triggerSync(readStringField(message, 'reason', 'message-request')));
    case 'ERP_SKIP_WAITING':
      return event.waitUntil(self.skipWaiting());
  }
});

self.addEventListener('sync', (event) => {
  if (event.tag === BACKGROUND_SYNC_TAG) event.waitUntil(triggerSync('background-sync'));
});

async function takeOver(): Promise<void> {
  await deleteOutdatedCaches();
  await forgetClinicFiles();
  await self.clients.claim();
  await tellPages({ type: 'ERP_SW_ACTIVATED', cacheVersion: CACHE_VERSION });
}

function triggerSync(reason: string): Promise<void> {
  return tellPages({ type: 'ERP_SYNC_TRIGGER', reason });
}

async function tellPages(message: MessageToPages): Promise<void> {
  const pages = await self.clients.matchAll({ type: 'window', includeUncontrolled: true });
  for (const page of pages) page.postMessage(message);
}
