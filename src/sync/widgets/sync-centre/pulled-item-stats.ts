import { isFiniteNumber } from '@/lib/values.ts';
import { onSyncApplied } from '@/platform/window-events.ts';

/** What this page has received of other devices' changes. */
export interface PulledItemStats {
  lastReceived: number;
  /** Since the page was loaded. */
  sessionReceived: number;
  lastReceivedAt: string | null;
}

let stats: PulledItemStats = { lastReceived: 0, sessionReceived: 0, lastReceivedAt: null };
const subscribers = new Set<() => void>();

/** From the start of the page: most changes arrive before anybody opens the sync centre, which is loaded only then. */
export function countPulledItems(): void {
  onSyncApplied(({ detail }) => {
    const itemCount = detail?.itemCount;
    if (!isFiniteNumber(itemCount) || itemCount <= 0) return;
    stats = {
      lastReceived: itemCount,
      sessionReceived: stats.sessionReceived + itemCount,
      lastReceivedAt: new Date().toISOString(),
    };
    for (const notify of subscribers) notify();
  });
}

export function getPulledItemStats(): PulledItemStats {
  return stats;
}

export function subscribePulledItemStats(listener: () => void): () => void {
  subscribers.add(listener);
  return () => subscribers.delete(listener);
}
