/** What the long steps of a sync cycle heed and report. */
export interface SyncCycleWatch {
  /** Checked before each page, file and batch: once it is aborted, the cycle must end. */
  readonly signal: AbortSignal;
  /** Told after each of them: a cycle that goes forward may take as long as it needs. */
  readonly progressed: () => void;
}
