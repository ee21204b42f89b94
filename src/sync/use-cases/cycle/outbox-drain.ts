/*
 * Each `schedule` counts the waiting items and, when online with work left, arms one timer whose
 * delay depends on the count before. `stop` and a newer `schedule` cancel that timer and outdate a
 * count still under way.
 */
import type { StartTimer } from './timers.ts';

const OUTBOX_DRAIN_MIN_MS = 5_000;
const OUTBOX_DRAIN_MAX_MS = 60_000;

export interface OutboxDrainDependencies {
  countWaitingItems: () => Promise<number>;
  isOnline: () => boolean;
  startTimer: StartTimer;
}

/** Comes back to changes that still wait after a cycle, more and more rarely while none of them gets through. */
export class OutboxDrain {
  private readonly deps: OutboxDrainDependencies;
  private cancelTimer = () => {};
  private delayMs = 0;
  private lastWaiting = Number.POSITIVE_INFINITY;
  private turn = 0;

  constructor(deps: OutboxDrainDependencies) {
    this.deps = deps;
  }

  async schedule(drain: () => void): Promise<void> {
    this.cancelTimer();
    // Cancelling can't reach a call that still awaits its count; the raised turn makes that one
    // return without a timer.
    this.turn += 1;
    const { turn } = this;
    const waiting = await this.deps.countWaitingItems().catch(() => null);
    // Stopped or scheduled again during the count.
    if (waiting === null || turn !== this.turn) return;
    const hasWork = this.deps.isOnline() && waiting > 0;
    // With 10 items stuck the delays run 5, 10, 20, 40, 60, 60 s; a fall to 9 brings back 5 s.
    this.delayMs = hasWork ? nextDrainDelay(this.delayMs, waiting < this.lastWaiting) : 0;
    this.lastWaiting = hasWork ? waiting : Number.POSITIVE_INFINITY;
    if (hasWork) this.cancelTimer = this.deps.startTimer(this.delayMs, drain);
  }

  stop(): void {
    this.cancelTimer();
    this.turn += 1;
    this.delayMs = 0;
    this.lastWaiting = Number.POSITIVE_INFINITY;
  }
}

function nextDrainDelay(previousMs: number, isShrinking: boolean): number {
  if (isShrinking || previousMs === 0) return OUTBOX_DRAIN_MIN_MS;
  return Math.min(previousMs * 2, OUTBOX_DRAIN_MAX_MS);
}
