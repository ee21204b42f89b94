import type { Stored } from '@/lib/values.ts';

export const SYNC_REQUESTED_EVENT = 'erp:sync:requested';
/** Heard, never sent: scripts written for earlier versions use it. */
export const LEGACY_SYNC_REQUESTED_EVENT = 'erp-sync-requested';
export const SYNC_APPLIED_EVENT = 'erp:sync:applied';

export interface SyncRequestDetail {
  /** What was saved or asked for: "product-create", "manual-incremental". */
  reason: string;
}

export interface SyncAppliedDetail {
  reason?: string;
  /** How many pulled changes were applied. */
  itemCount?: number;
}

/** Any script of the page can dispatch these events, with any detail or none. */
export type SyncRequestedEvent = CustomEvent<Stored<SyncRequestDetail> | null>;
export type SyncAppliedEvent = CustomEvent<Stored<SyncAppliedDetail> | null>;

declare global {
  interface WindowEventMap {
    'erp:sync:requested': SyncRequestedEvent;
    'erp-sync-requested': SyncRequestedEvent;
    'erp:sync:applied': SyncAppliedEvent;
  }
}

/** Asks for a sync cycle at once. */
export function requestSync(detail: SyncRequestDetail): void {
  if (typeof window === 'undefined') return;
  window.dispatchEvent(new CustomEvent(SYNC_REQUESTED_EVENT, { detail }));
}

export function onSyncRequested(handler: (event: SyncRequestedEvent) => void): () => void {
  const stops = [
    listenToWindow(SYNC_REQUESTED_EVENT, handler),
    listenToWindow(LEGACY_SYNC_REQUESTED_EVENT, handler),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

/** Tells live lists that changes of other devices now stand in the local database. */
export function notifySyncApplied(detail: SyncAppliedDetail = {}): void {
  if (typeof window === 'undefined') return;
  window.dispatchEvent(new CustomEvent(SYNC_APPLIED_EVENT, { detail }));
}

export function onSyncApplied(handler: (event: SyncAppliedEvent) => void): () => void {
  return listenToWindow(SYNC_APPLIED_EVENT, handler);
}

function listenToWindow<Name extends keyof WindowEventMap>(
  name: Name,
  handler: (event: WindowEventMap[Name]) => void,
): () => void {
  if (typeof window === 'undefined') return () => {};
  window.addEventListener(name, handler);
  return () => window.removeEventListener(name, handler);
}
