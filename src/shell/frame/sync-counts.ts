import type { AppState } from '@/app/app-state.tsx';

/** What sync still has to do or to ask, as both bars of the frame tell it. */
export interface SyncCounts {
  pending: number;
  conflicts: number;
  /** Somebody has to choose between two people's. */
  texts: number;
  /** Attachments the server lacks, among them the irrecoverable ones, whose file is gone from this device too. */
  failedAttachments: number;
  irrecoverableAttachments: number;
}

export function readSyncCounts({
  syncSummary,
  syncMonitor,
}: Pick<AppState, 'syncSummary' | 'syncMonitor'>): SyncCounts {
  const pendingByEntity = Object.values(syncMonitor.pendingByEntity);
  return {
    pending: syncSummary.pendingCount || pendingByEntity.reduce((sum, count) => sum + count, 0),
    conflicts: syncMonitor.conflictCount + syncMonitor.deadLetterCount,
    texts: syncMonitor.undecidedTextCount,
    failedAttachments: syncMonitor.attachmentReuploadCount,
    irrecoverableAttachments: syncMonitor.irrecoverableAttachmentCount,
  };
}
