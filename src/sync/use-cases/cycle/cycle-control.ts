import { isCriticalRestoreInProgress } from '@/platform/restore-marker.ts';
import type { SyncCycleWatch } from '@/sync/model/cycle-watch.ts';
import type { SyncLeaderChannel } from './leader-lease.ts';
import type { StartTimer } from './timers.ts';

export const SYNC_CYCLE_TIMEOUT_MS = 120_000;

/** Ends a cycle that has stood still for too long, or in whose place another page works on the data. */
export class CycleControl implements SyncCycleWatch {
  /** Fails when the time limit is reached. */
  readonly expiry: Promise<never>;
  /**
   * The time limit starts anew. A cycle that reached it ends here, not before: a file on a slow connection
   * would never arrive if it were cut off each time.
   */
  readonly progressed = (): void => {
    if (this.hasExpired || this.isDisplaced()) this.stop();
    else this.restartTimeLimit();
  };
  private readonly startTimer: StartTimer;
  private readonly leader: SyncLeaderChannel | null;
  private readonly ending = new AbortController();
  private reportExpiry: (error: Error) => void = () => {};
  private cancelTimer = () => {};
  private hasExpired = false;

  constructor(start: StartTimer, leader: SyncLeaderChannel | null) {
    this.startTimer = start;
    this.leader = leader;
    this.expiry = new Promise((_resolve, reject) => {
      this.reportExpiry = reject;
    });
    this.restartTimeLimit();
  }

  get signal(): AbortSignal {
    return this.ending.signal;
  }

  get isOver(): boolean {
    return this.hasExpired || this.signal.aborted;
  }

  /** Awaits a step, and goes no further once the cycle is over: it would write beside the next one. */
  async complete<Result>(step: Promise<Result>): Promise<Result> {
    const result = await step;
    if (this.isDisplaced()) this.stop();
    if (this.isOver) throw new Error('Sincronização interrompida.');
    return result;
  }

  /** Ends the cycle at once, files under way included. */
  stop(): void {
    this.ending.abort();
  }

  /** The cycle has ended. */
  release(): void {
    this.cancelTimer();
  }

  /**
   * A restore rewrites the data, or another page has taken over the syncing while the browser kept this one asleep:
   * what the server sent before would replace newer versions.
   */
  private isDisplaced(): boolean {
    return isCriticalRestoreInProgress() || (this.leader?.isAnotherLeading() ?? false);
  }

  private restartTimeLimit(): void {
    this.cancelTimer();
    this.cancelTimer = this.startTimer(SYNC_CYCLE_TIMEOUT_MS, () => {
      this.hasExpired = true;
      this.reportExpiry(new Error('Sincronização excedeu o tempo limite.'));
    });
  }
}
