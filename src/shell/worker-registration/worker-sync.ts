/*
 * Asks the service worker for a sync in three steps: it stores and posts the configuration,
 * registers the wake-up tag, then posts the request itself. A failure in the first or last step
 * ends as a warning and `false`, so callers have nothing to catch.
 */
import { appStateKV, SYNC_API_BASE_URL } from '@/container/index.ts';
import {
  BACKGROUND_SYNC_TAG,
  type MessageToWorker,
  WORKER_SYNC_CONFIG_KEY,
  type WorkerSyncConfig,
} from '@/lib/background-worker.ts';
import { getOrCreateDeviceId } from '@/platform/device-values.ts';
import { logger } from '@/platform/log.ts';

declare global {
  interface ServiceWorkerRegistration {
    /** Wakes the worker once the device is connected again. Some browsers have none. */
    readonly sync?: { register(tag: string): Promise<void> };
  }
}

const workerLog = logger.module('background-worker');

/** Has the worker ask every open page for a sync cycle; false where there is no worker. */
export async function requestWorkerSync(reason = 'manual-request'): Promise<boolean> {
  try {
    const registration = await globalThis.navigator?.serviceWorker?.getRegistration();
    // During a first installation there is no active worker yet, so a waiting or installing one
    // takes the messages.
    const worker = registration?.active ?? registration?.waiting ?? registration?.installing;
    if (!registration || !worker) return false;
    const post = (message: MessageToWorker) => worker.postMessage(message);
    // The configuration is stored before it is posted, and both go ahead of the request, so the
    // worker has been told where to sync by then.
    post({ type: 'ERP_SYNC_CONFIG', payload: await writeSyncConfig() });
    // Handles its own failure: a refused tag must not keep the request below from being sent.
    await wakeWhenConnected(registration);
    post({ type: 'ERP_SYNC_REQUEST', reason });
    return true;
  } catch (error) {
    workerLog.warn('Falha ao pedir sincronização ao service worker.', { error: String(error) });
    return false;
  }
}

async function writeSyncConfig(): Promise<WorkerSyncConfig> {
  const config: WorkerSyncConfig = {
    baseUrl: SYNC_API_BASE_URL,
    deviceId: getOrCreateDeviceId(),
    syncTag: BACKGROUND_SYNC_TAG,
    updatedAt: new Date().toISOString(),
  };
  await appStateKV.put(WORKER_SYNC_CONFIG_KEY, config);
  return config;
}

async function wakeWhenConnected({ sync }: ServiceWorkerRegistration): Promise<void> {
  try {
    // Without `sync` in the browser this does nothing and raises no error.
    await sync?.register(BACKGROUND_SYNC_TAG);
  } catch (error) {
    // The user can forbid it.
    workerLog.warn('Falha ao registrar a sincronização em segundo plano.', { error: String(error) });
  }
}
