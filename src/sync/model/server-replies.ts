import { isPlainObject, optionalString, type PlainObject, storedFields } from '@/lib/values.ts';
import { createZeroEntityCounts, ENTITY_COUNT_KEYS, type EntityCounts } from './monitor.ts';
import type { ServerHealth, SyncRunSummary, SyncStatusReport } from './server.ts';

export interface SyncPullRequest {
  /** Null asks for the beginning of the clinic's changes. */
  cursor: string | null;
  limit: number;
  tenantId: string;
}

/** One page of changes that other devices made; what its items hold is checked when they are applied. */
export interface SyncPullResponse {
  success: boolean;
  items: readonly unknown[];
  error?: string;
  cursor: string | null;
  hasMore: boolean;
}

export function readPullReply(reply: PlainObject): SyncPullResponse {
  const { success, error, cursor, hasMore, items, results, events } = reply;
  const read = {
    success: Boolean(success),
    ...(typeof error === 'string' && { error }),
    cursor: optionalString(cursor),
  };
  if (Array.isArray(items)) return { ...read, items, hasMore: Boolean(hasMore) };
  // Older servers name the list otherwise and send everything at once.
  const olderList = [results, events].find(Array.isArray) ?? [];
  return { ...read, items: olderList, hasMore: false };
}

export function readServerHealth(reply: PlainObject): ServerHealth {
  const { status, appEnv, attachmentBackend, maxAttachmentBytes, ...others } = reply;
  return {
    ...others,
    status: optionalString(status) ?? '',
    ...(typeof appEnv === 'string' && { appEnv }),
    ...(typeof attachmentBackend === 'string' && { attachmentBackend }),
    ...(typeof maxAttachmentBytes === 'number' && { maxAttachmentBytes }),
  };
}

export function readStatusReport(reply: PlainObject): SyncStatusReport {
  const { recentRuns, canonicalCounts } = storedFields<SyncStatusReport>(reply);
  return {
    recentRuns: Array.isArray(recentRuns) ? recentRuns.filter(isPlainObject).map(readRun) : [],
    canonicalCounts: readCounts(canonicalCounts),
  };
}

function readRun(value: PlainObject): SyncRunSummary {
  const run = storedFields<SyncRunSummary>(value);
  return {
    id: textOf(run.id),
    trigger: textOf(run.trigger),
    acceptedItems: countOf(run.acceptedItems),
    conflictItems: countOf(run.conflictItems),
    failedItems: countOf(run.failedItems),
    startedAt: textOf(run.startedAt),
    finishedAt: textOf(run.finishedAt),
  };
}

function readCounts(value: unknown): EntityCounts {
  const stored = storedFields<EntityCounts>(value);
  const counts = createZeroEntityCounts();
  for (const key of ENTITY_COUNT_KEYS) counts[key] = countOf(stored[key]);
  return counts;
}

function countOf(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) ? value : 0;
}

function textOf(value: unknown): string {
  return optionalString(value) ?? '';
}
