import { liveQuery } from 'dexie';
import { useCallback, useEffect, useRef, useState } from 'react';
import { logger } from '@/platform/log.ts';
import { onSyncApplied } from '@/platform/window-events.ts';

export interface QueryObserver<T> {
  next: (result: T) => void;
  error?: (error: unknown) => void;
}

export interface QuerySubscription {
  /** Asks once more, also when nothing seems to have changed. */
  refresh: () => void;
  unsubscribe: () => void;
}

/**
 * Runs the query now, whenever a table it read changes, and after a sync applied changes of other devices. One run
 * after the other: a run that has begun ends and tells, and what changed meanwhile starts one more.
 */
export function subscribeLocalQuery<T>(
  query: () => Promise<T>,
  { next, error }: QueryObserver<T>,
): QuerySubscription {
  let isClosed = false;
  let isRunning = false;
  let isOutdated = false;
  let stopWatching = () => {};

  function refresh() {
    isOutdated = true;
    if (!isRunning && !isClosed) run();
  }

  function run() {
    stopWatching();
    isRunning = true;
    isOutdated = false;
    stopWatching = runWatched(query, { answered, changed: refresh });
  }

  function answered(answer: Promise<T>) {
    answer.then(
      (result) => !isClosed && next(result),
      (reason) => !isClosed && error?.(reason),
    );
    isRunning = false;
    if (isOutdated) refresh();
  }

  run();
  const stopListening = onSyncApplied(refresh);
  return {
    refresh,
    unsubscribe: () => {
      isClosed = true;
      stopWatching();
      stopListening();
    },
  };
}

interface RunObserver<T> {
  answered: (answer: Promise<T>) => void;
  /** Something that the run has read is no longer as it was; also told when that happened during the run. */
  changed: () => void;
}

/** Dexie itself gives up a run when others write meanwhile: during a long sync it would never answer. */
function runWatched<T>(query: () => Promise<T>, { answered, changed }: RunObserver<T>): () => void {
  let hasRun = false;
  const watch = liveQuery(async () => {
    if (hasRun) return changed();
    hasRun = true;
    const answer = query();
    await answer.catch(() => {});
    // Told in here, it would have Dexie watch whatever the listener goes on to read.
    setTimeout(answered, 0, answer);
  });
  const subscription = watch.subscribe(() => {});
  return () => subscription.unsubscribe();
}

export interface LiveResult<T> {
  /** Undefined until this very query has answered: one patient's records never show under another's name. */
  result: T | undefined;
  /** The last run failed: without a result, an empty list would say what nobody knows. */
  hasFailed: boolean;
  reload: () => void;
}

const log = logger.module('live-query');

/** A read of the local database, kept current. Wrap it in `useCallback`: a new function is a new query. */
export function useLiveQuery<T>(query: () => Promise<T>): LiveResult<T> {
  const [answer, setAnswer] = useState<{ query: typeof query; result: T | undefined; hasFailed: boolean }>();
  const subscription = useRef<QuerySubscription>(undefined);
  useEffect(() => {
    subscription.current = subscribeLocalQuery(query, {
      next: (result) => setAnswer({ query, result, hasFailed: false }),
      error: (error) => {
        setAnswer((last) => ({
          query,
          result: last?.query === query ? last.result : undefined,
          hasFailed: true,
        }));
        log.error('Falha ao ler os dados locais', { error: String(error) });
      },
    });
    return subscription.current.unsubscribe;
  }, [query]);
  const isAnswered = answer?.query === query;
  return {
    result: isAnswered ? answer.result : undefined,
    hasFailed: isAnswered && answer.hasFailed,
    reload: useCallback(() => subscription.current?.refresh(), []),
  };
}

/**
 * The same for figures that people compare: the last answer stays in sight until the next query has its own. What
 * it was asked for must therefore stand in the answer, not be taken from the present choice.
 */
export function useSteadyQuery<T>(query: () => Promise<T>): LiveResult<T> & { isOutdated: boolean } {
  const live = useLiveQuery(query);
  const [last, keep] = useState(live.result);
  if (live.result !== undefined && live.result !== last) keep(live.result);
  return {
    ...live,
    result: live.result ?? last,
    isOutdated: live.result === undefined && last !== undefined,
  };
}
