import { useCallback } from 'react';
import { syncEngine } from '@/container/index.ts';
import { withTimeout } from '@/platform/time-limit.ts';
import { useAppStateOperations } from './app-state.tsx';

/** On a bad line, nobody waits longer for what colleagues changed. */
const NEWS_PATIENCE_MS = 3_000;

/** Fetches what colleagues changed a moment ago, before an act that mustn't miss it. Never fails. */
export function useColleaguesNews(): (reason: string) => Promise<void> {
  const { patchState } = useAppStateOperations();
  return useCallback(
    (reason) =>
      withTimeout(
        syncEngine.awaitNews(patchState, reason),
        NEWS_PATIENCE_MS,
        'As alterações de outros aparelhos demoram.',
      ).catch(() => undefined),
    [patchState],
  );
}
