/*
 * Reads the server's loosely typed replies into typed values. Known fields of the wrong type are
 * left out or get a plain default, while the items of a pulled page and unknown health fields pass
 * through unchecked.
 */
import {
  numberOr,
  presentFields,
  readFields,
  readRecords,
  textOr,
  textOrAbsent,
} from '@/lib/stored-values.ts';
import { isFiniteNumber, optionalString, type PlainObject, storedFields } from '@/lib/values.ts';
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
  // An `items` list wins even when empty: with `items: []` and `results: [x]` the page holds
  // nothing.
  if (Array.isArray(items)) return { ...read, items, hasMore: Boolean(hasMore) };
  // Older servers name the list otherwise and send everything at once.
  const olderList = [results, events].find(Array.isArray) ?? [];
  // `results` goes before `events`. With neither the page is empty, and `hasMore` is false
  // whatever the reply says, so paging ends here.
  return { ...read, items: olderList, hasMore: false };
}

export function readServerHealth(reply: PlainObject): ServerHealth {
  // The four named fields are taken out of `others`, or their unchecked values would be copied
  // along: a `maxAttachmentBytes` of "5" becomes undefined below.
  const { status, appEnv, attachmentBackend, maxAttachmentBytes, ...others } = reply;
  return {
    ...others,
    status: textOr(status),
    ...presentFields({
      appEnv: textOrAbsent(appEnv),
      attachmentBackend: textOrAbsent(attachmentBackend),
      maxAttachmentBytes: isFiniteNumber(maxAttachmentBytes) ? maxAttachmentBytes : undefined,
    }),
  };
}

export function readStatusReport(reply: PlainObject): SyncStatusReport {
  const { recentRuns } = storedFields<SyncStatusReport>(reply);
  return {
    recentRuns: readRecords(recentRuns, (value) => {
      const run = storedFields<SyncRunSummary>(value);
      return {
        ...readFields(run, ['id', 'trigger', 'startedAt', 'finishedAt'], (field) => textOr(field)),
        ...readFields(run, ['acceptedItems', 'conflictItems', 'failedItems'], countOf),
      };
    }),
  };
}

/**
 * Binds the fallback to 0, so that a run without a count still adds up as a number.
 */
function countOf(value: unknown): number {
  return numberOr(value, 0);
}
