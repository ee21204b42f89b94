import { isFiniteNumber } from '@/lib/values.ts';
import { WatchedValue } from '@/lib/watched-value.ts';
import { onSyncApplied } from '@/platform/window-events.ts';

/** What this page has received of other devices' changes. */
export interface PulledItemStats {
  lastReceived: number;
  /** Since the page was loaded. */
  sessionReceived: number;
  lastReceivedAt: string | null;
}

const stats = new WatchedValue<PulledItemStats>({
  lastReceived: 0,
  sessionReceived: 0,
  lastReceivedAt: null,
});

export const getPulledItemStats = stats.read;
export const subscribePulledItemStats = stats.subscribe;

/** From the start of the page: most changes arrive before anybody opens the sync centre, which is loaded only then. */
export function countPulledItems(): void {
  onSyncApplied(({ detail }) => {
    const itemCount = detail?.itemCount;
    if (!isFiniteNumber(itemCount) || itemCount <= 0) return;
    stats.write({
      lastReceived: itemCount,
      sessionReceived: stats.read().sessionReceived + itemCount,
      lastReceivedAt: new Date().toISOString(),
    });
  });
}
