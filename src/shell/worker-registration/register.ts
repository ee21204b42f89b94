import type { MessageToWorker } from '@/lib/background-worker.ts';
import { onAppForeground } from '@/platform/lifecycle.ts';
import { logger } from '@/platform/log.ts';
import { isNativePlatform } from '@/platform/native/bridge.ts';
import { withTimeout } from '@/platform/time-limit.ts';
import { keepFilesForOffline } from './offline-files.ts';
import { reloadOnceNothingIsLost } from './page-use.ts';
import { requestWorkerSync } from './worker-sync.ts';

const UPDATE_PERIOD_MS = 60_000;
/** The first sync waits for the worker, which a weak connection can hold up for minutes. */
const PREPARATION_LIMIT_MS = 10_000;
/** Earlier versions named their caches the same way. */
const CACHE_PREFIX = 'oeq-';

const workerLog = logger.module('background-worker');
let registration: Promise<void> | null = null;

/** Once a page. Without a worker the application works all the same, but needs a network to start. */
export function registerBackgroundWorker(): Promise<void> {
  registration ??= withTimeout(
    prepareWorker(),
    PREPARATION_LIMIT_MS,
    'O service worker ainda não está ativo.',
  ).catch((error: unknown) => {
    workerLog.warn('Falha ao registrar o service worker.', { error: String(error) });
  });
  return registration;
}

async function prepareWorker(): Promise<void> {
  // Browsers offer none on a page that isn't secure.
  const workers = globalThis.navigator?.serviceWorker;
  if (!workers) return;
  if (isNativePlatform()) return removeWorkers(workers);
  followWorkers(workers);
  const installNewest = async () => {
    const registered = await workers.register('/sw.js', { updateViaCache: 'none' });
    void installUpdate(registered);
  };
  // Registers again, too: the first time, the script may have got lost on the way.
  const lookAgain = () => void installNewest().catch(() => {});
  setInterval(lookAgain, UPDATE_PERIOD_MS);
  onAppForeground(lookAgain);
  await installNewest();
  await workers.ready;
  await requestWorkerSync('service-worker-registered');
}

function followWorkers(workers: ServiceWorkerContainer): void {
  let hasController = workers.controller !== null;
  if (hasController) void keepFilesForOffline();
  workers.addEventListener('controllerchange', () => {
    void keepFilesForOffline();
    // The first one serves the very version that the page shows.
    if (hasController) reloadOnceNothingIsLost();
    hasController = true;
  });
}

/** Fails silently: without a network there is nothing new. */
async function installUpdate(registered: ServiceWorkerRegistration): Promise<void> {
  await registered.update().catch(() => {});
  registered.waiting?.postMessage({ type: 'ERP_SKIP_WAITING' } satisfies MessageToWorker);
}

/** The native shell brings the application's files itself; a worker would serve older ones. */
async function removeWorkers(workers: ServiceWorkerContainer): Promise<void> {
  const registrations = await workers.getRegistrations();
  const removals = await Promise.all(registrations.map((registered) => registered.unregister()));
  const names = await caches.keys();
  await Promise.all(names.filter((name) => name.startsWith(CACHE_PREFIX)).map((name) => caches.delete(name)));
  // Only after a removal, or the page would reload for ever.
  if (workers.controller && removals.includes(true)) reloadOnceNothingIsLost();
}
