import Dexie, { liveQuery, type ObservabilitySet, RangeSet } from 'dexie';
import { useEffect, useState } from 'react';
import { logger } from '@/platform/log.ts';
import { onSyncApplied } from '@/platform/window-events.ts';

export interface QueryObserver<T> {
  next: (result: T) => void;
  error?: (error: unknown) => void;
}

/** Runs the query now, whenever a table it read changes, and after a sync applied changes of other devices. */
export function subscribeLocalQuery<T>(
  query: () => Promise<T>,
  observer: QueryObserver<T>,
): { unsubscribe: () => void } {
  let closed = false;
  const next = (result: T) => {
    if (!closed) observer.next(result);
  };
  const error = (reason: unknown) => {
    if (!closed) observer.error?.(reason);
  };
  const subscription = liveQuery(query).subscribe({ next, error });
  const stopListening = onSyncApplied(() => {
    query().then(next, error);
  });
  return {
    unsubscribe: () => {
      closed = true;
      subscription.unsubscribe();
      stopListening();
    },
  };
}

const liveQueryLogger = logger.module('live-query');

export interface LiveResult<T> {
  /** Undefined until this very query has answered: one patient's records never show under another's name. */
  result: T | undefined;
  /** Then an empty result would say what nobody knows. */
  hasFailed: boolean;
}

const UNANSWERED = { result: undefined, hasFailed: false };

/** A read of the local database, kept current. Wrap it in `useCallback`: a new function is a new query. */
export function useLiveQuery<T>(query: () => Promise<T>): LiveResult<T> {
  const [answer, setAnswer] = useState<LiveResult<T> & { query: typeof query }>();
  useEffect(() => {
    const subscription = subscribeLocalQuery(query, {
      next: (result) => setAnswer({ query, result, hasFailed: false }),
      error: (error) => {
        setAnswer({ query, result: undefined, hasFailed: true });
        liveQueryLogger.error('Falha ao ler os dados locais', { error: String(error) });
      },
    });
    return subscription.unsubscribe;
  }, [query]);
  return answer?.query === query ? answer : UNANSWERED;
}

/** Hears which records of a table were written, in this tab or another. Null: any of them may have been. */
export function onRecordsWritten(
  table: string,
  listener: (ids: readonly string[] | null) => void,
): () => void {
  const hear = (parts: ObservabilitySet) => {
    for (const [part, keys] of Object.entries(parts)) {
      // "all" comes when the browser wakes a page that it kept asleep, and that heard nothing meanwhile.
      if (part === 'all' || part.endsWith(`/${table}/`)) listener(singleIds(new RangeSet().add(keys)));
    }
  };
  Dexie.on('storagemutated', hear);
  return () => Dexie.on('storagemutated').unsubscribe(hear);
}

function singleIds(ranges: Iterable<{ from: unknown; to: unknown }>): string[] | null {
  const ids: string[] = [];
  for (const { from, to } of ranges) {
    if (typeof from !== 'string' || from !== to) return null;
    ids.push(from);
  }
  return ids;
}
