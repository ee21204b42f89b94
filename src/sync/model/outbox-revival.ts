import type { OutboxItem } from './outbox.ts';
import { withoutOutcome } from './outbox-transitions.ts';

const STALE_PROCESSING_MS = 300_000;
/** Longer than any wait between two attempts. */
const MAX_BACKOFF_MS = 3_600_000;
const STALE_PROCESSING_MESSAGE = 'Item reencaminhado após expiração do estado processing.';

/**
 * Rows that a closed tab left half-way. Whether the server got them is unknown: they go out again. So do rows with
 * a time far ahead: the device's clock was put right since, and they would wait until that day comes.
 */
export function reviveStaleItems(items: readonly OutboxItem[], now: string): OutboxItem[] {
  return items
    .filter((item) => isStale(item, now))
    .map((item) => ({
      ...item,
      status: 'failed',
      updatedAt: now,
      nextRetryAt: now,
      errorMessage: item.errorMessage || STALE_PROCESSING_MESSAGE,
      failureKind: item.failureKind ?? 'unavailable',
    }));
}

function isStale({ status, updatedAt, createdAt, nextRetryAt }: OutboxItem, now: string): boolean {
  const timeUntil = (time: string) => Date.parse(time) - Date.parse(now);
  if (status === 'failed') return timeUntil(nextRetryAt ?? now) > MAX_BACKOFF_MS;
  return status === 'processing' && Math.abs(timeUntil(updatedAt || createdAt || now)) >= STALE_PROCESSING_MS;
}

/** What a person who asks for a sync expects to be tried at once; what the server refused for good stays. */
export function retryNow(items: readonly OutboxItem[], now: string): OutboxItem[] {
  return items.flatMap((item): OutboxItem[] => {
    const due = { status: 'failed', updatedAt: now, nextRetryAt: now } as const;
    if (item.status === 'failed' && (item.nextRetryAt ?? '') > now) return [{ ...item, ...due }];
    const isGivenUp = item.status === 'dead_letter' && !isRefused(item);
    return isGivenUp ? [{ ...withoutOutcome(item), ...due, retryCount: 0 }] : [];
  });
}

/** The server answers again: what only lacked a way to it is due, and so is what earlier versions gave up for that. */
export function retryUnreached(items: readonly OutboxItem[], now: string): OutboxItem[] {
  return items
    .filter(
      ({ status, failureKind }) =>
        failureKind === 'unavailable' && (status === 'failed' || status === 'dead_letter'),
    )
    .map((item) => ({
      ...withoutOutcome(item),
      status: 'failed',
      updatedAt: now,
      nextRetryAt: now,
      retryCount: 0,
    }));
}

function isRefused({ failureKind }: OutboxItem): boolean {
  return failureKind === 'permanent' || failureKind === 'conflict';
}
