import type { SyncMonitorSnapshot, SyncStatus } from './monitor.ts';
import type { ServerHealth } from './server.ts';
import type { SyncSummary } from './sync-summary.ts';

/** What sync writes into the state that all screens share. */
export interface SyncStatePatch {
  online?: boolean;
  syncStatus?: SyncStatus;
  syncSummary?: SyncSummary;
  syncMonitor?: SyncMonitorSnapshot;
  health?: ServerHealth | null;
  healthError?: string;
}

export type PatchSyncState = (patch: SyncStatePatch) => void;
