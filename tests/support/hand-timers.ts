interface PendingTimer {
  at: number;
  action: () => void;
}

/** Timers that go off only when the test moves their time; everything else runs as usual. */
export function createHandTimers() {
  let now = 0;
  const pending = new Set<PendingTimer>();
  return {
    startTimer(delayMs: number, action: () => void): () => void {
      const timer = { at: now + delayMs, action };
      pending.add(timer);
      return () => pending.delete(timer);
    },
    /** How long each running timer still takes. */
    remaining: () => [...pending].map(({ at }) => at - now).sort((a, b) => a - b),
    async advance(ms: number): Promise<void> {
      const end = now + ms;
      for (;;) {
        const next = [...pending].sort((a, b) => a.at - b.at)[0];
        if (next === undefined || next.at > end) break;
        pending.delete(next);
        now = next.at;
        next.action();
        await settle();
      }
      now = end;
    },
  };
}

/** Lets everything that needs no timer run to its end. */
export async function settle(): Promise<void> {
  for (let round = 0; round < 5; round += 1) await new Promise((resolve) => setImmediate(resolve));
}
