/** The reply of the server's health check; servers add fields of their own. */
export interface ServerHealth {
  status: string;
  appEnv?: string;
  attachmentBackend?: string;
  maxAttachmentBytes?: number;
  [field: string]: unknown;
}

export interface AttachmentBackendLimits {
  attachmentBackend: 'r2' | 'd1';
  maxAttachmentBytes: number;
}

/** One push run as the server recorded it. */
export interface SyncRunSummary {
  id: string;
  trigger: string;
  acceptedItems: number;
  conflictItems: number;
  failedItems: number;
  startedAt: string;
  finishedAt: string;
}

export interface SyncStatusReport {
  recentRuns: SyncRunSummary[];
}
