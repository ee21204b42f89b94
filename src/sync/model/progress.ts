/*
 * Makes the snapshots that a sync run reports, each a new object: a low bar at the start, a rise
 * with every page received, and an end that takes its start time from the snapshot before it.
 */
import type { SyncProgress } from './monitor.ts';

export function createRunningSyncProgress(trigger: string, totalItems: number): SyncProgress {
  return {
    status: 'running',
    trigger,
    totalItems,
    processedItems: 0,
    percent: 5,
    startedAt: new Date().toISOString(),
    finishedAt: null,
    message: 'Sincronização em andamento.',
  };
}

/** Nobody knows how many changes will come: the bar nears its end without reaching it. */
export function advancePullProgress(progress: SyncProgress, pages: number, items: number): SyncProgress {
  // The first page gives 15 percent, and from page 17 on it stays at 95. A bar that already stands
  // higher is never pulled back.
  return {
    ...progress,
    status: 'running',
    processedItems: items,
    percent: Math.max(progress.percent, Math.min(95, 10 + 5 * pages)),
    message: `Recebendo do servidor: ${items} ${items === 1 ? 'item' : 'itens'}…`,
  };
}

export interface SyncOutcome {
  status: 'success' | 'error' | 'warning';
  message: string;
  processedItems?: number;
  totalItems?: number;
}

export function createFinishedSyncProgress(
  trigger: string,
  previous: SyncProgress,
  { status, message, processedItems = 0, totalItems = 0 }: SyncOutcome,
): SyncProgress {
  const now = new Date().toISOString();
  // A warning fills the bar like a success; an error empties it.
  return {
    status,
    trigger,
    totalItems,
    processedItems,
    percent: status === 'error' ? 0 : 100,
    startedAt: previous.startedAt ?? now,
    finishedAt: now,
    message,
  };
}
