import type { OutboxItem } from './outbox.ts';
import { withoutOutcome } from './outbox-transitions.ts';

const STALE_PROCESSING_MS = 300_000;
const STALE_PROCESSING_MESSAGE = 'Item reencaminhado após expiração do estado processing.';

/** Rows that a closed tab left half-way. Whether the server got them is unknown: they go out again. */
export function reviveStaleItems(items: readonly OutboxItem[], now: string): OutboxItem[] {
  const latest = Date.parse(now) - STALE_PROCESSING_MS;
  return items
    .filter((item) => item.status === 'processing')
    .filter((item) => Date.parse(item.updatedAt || item.createdAt || now) <= latest)
    .map((item) => ({
      ...item,
      status: 'failed',
      updatedAt: now,
      nextRetryAt: now,
      errorMessage: item.errorMessage || STALE_PROCESSING_MESSAGE,
      failureKind: item.failureKind ?? 'unavailable',
    }));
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

function isRefused({ failureKind }: OutboxItem): boolean {
  return failureKind === 'permanent' || failureKind === 'conflict';
}
