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

/**
 * Holds for every backend not named exactly 'r2', if the server states no limit.
 */
const D1_MAX_ATTACHMENT_BYTES = 2_000_000;
export const R2_MAX_ATTACHMENT_BYTES = 10_485_760;

/**
 * A health reply with only a `status` gives 'd1' and 2,000,000; one with 'r2' and a limit of 0
 * gives 'r2' and 10,485,760.
 */
export function normalizeAttachmentLimits(health: ServerHealth): AttachmentBackendLimits {
  const attachmentBackend = health.attachmentBackend === 'r2' ? 'r2' : 'd1';
  const backendDefault = attachmentBackend === 'r2' ? R2_MAX_ATTACHMENT_BYTES : D1_MAX_ATTACHMENT_BYTES;
  const { maxAttachmentBytes = 0 } = health;
  // A missing limit was made 0 above, so it falls back just as a negative or infinite one does. A
  // stated limit holds even above the default.
  const isStated = Number.isFinite(maxAttachmentBytes) && maxAttachmentBytes > 0;
  return { attachmentBackend, maxAttachmentBytes: isStated ? maxAttachmentBytes : backendDefault };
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
