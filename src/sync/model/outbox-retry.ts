const BASE_DELAYS_MS = [0, 5_000, 15_000, 30_000, 60_000, 120_000, 300_000, 900_000] as const;

export const MAX_RETRY_ATTEMPTS = 8;

/** Spread by 15 %, or all devices of a clinic would return at once when its server does. */
export function computeOutboxRetryDelay(attempt: number): number {
  const step = Math.min(Math.max(attempt, 0), BASE_DELAYS_MS.length - 1);
  return Math.round((BASE_DELAYS_MS[step] ?? 0) * (0.85 + Math.random() * 0.3));
}
