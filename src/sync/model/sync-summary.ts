/*
 * Keeps the figures of a sync summary usable whatever was stored: a value that is no object gives
 * the empty summary, otherwise each bad field is replaced alone.
 */
import { isNonBlankText, isPlainObject, storedFields } from '@/lib/values.ts';

export interface SyncSummary {
  pendingCount: number;
  failedCount: number;
  processedCount: number;
  updatedAt: string;
  lastSyncAt: string;
}

const NEVER = '1970-01-01T00:00:00.000Z';

export function createEmptySyncSummary(): SyncSummary {
  return { pendingCount: 0, failedCount: 0, processedCount: 0, updatedAt: NEVER, lastSyncAt: NEVER };
}

/**
 * Stored `{ pendingCount: 3, failedCount: "2" }` gives 3, 0 and 0, with `NEVER` for both times. A
 * time need only be non-blank text; it isn't parsed.
 */
export function normalizeSyncSummary(value: unknown): SyncSummary {
  if (!isPlainObject(value)) return createEmptySyncSummary();
  const stored = storedFields<SyncSummary>(value);
  return {
    pendingCount: countOr0(stored.pendingCount),
    failedCount: countOr0(stored.failedCount),
    processedCount: countOr0(stored.processedCount),
    updatedAt: isNonBlankText(stored.updatedAt) ? stored.updatedAt : NEVER,
    lastSyncAt: isNonBlankText(stored.lastSyncAt) ? stored.lastSyncAt : NEVER,
  };
}

function countOr0(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) ? value : 0;
}
