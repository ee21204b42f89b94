export type UploadOutcome = 'succeeded' | 'failed' | 'skipped';

/** How a run over the files of one kind went. `skipped` counts only records that were looked at. */
export type UploadRunCounters = Record<UploadOutcome | 'attempted', number>;

export function createUploadRunCounters(): UploadRunCounters {
  return { attempted: 0, succeeded: 0, failed: 0, skipped: 0 };
}
