/*
 * What the pages and the background worker say to each other. Workers of earlier versions still run when a page
 * is newer: these names stay.
 */
export const BACKGROUND_SYNC_TAG = 'erp-outbox-sync';
/** The row of the `appState` table that both write. */
export const WORKER_SYNC_CONFIG_KEY = 'serviceWorkerSyncConfig';

export interface WorkerSyncConfig {
  /** Where the clinic's server is reached. */
  baseUrl: string;
  deviceId: string;
  syncTag: string;
  updatedAt: string;
}

export type MessageToWorker =
  | { type: 'ERP_SYNC_CONFIG'; payload: WorkerSyncConfig }
  | { type: 'ERP_SYNC_REQUEST'; reason: string }
  | { type: 'ERP_SKIP_WAITING' };

export type MessageToPages =
  { type: 'ERP_SYNC_TRIGGER'; reason: string } | { type: 'ERP_SW_ACTIVATED'; cacheVersion: string };
