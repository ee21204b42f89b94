import type { OutboxItem } from './outbox.ts';
import type { OutboxChange } from './outbox-change.ts';

/**
 * The waiting row takes the newest content of its record. A row that was ever tried takes new keys as well:
 * the server may know the old ones and would answer for the old content.
 */
export function reuseOutboxItem(open: OutboxItem, change: OutboxChange, now: string): OutboxItem {
  const isReset = open.status !== 'pending' && open.status !== 'parked';
  const isRekeyed =
    isReset ||
    open.retryCount > 0 ||
    open.lastAttemptAt !== undefined ||
    open.idempotencyKey !== change.idempotencyKey;
  const { lastAttemptAt, ...kept } = withoutOutcome(open);
  const merged: OutboxItem = {
    ...kept,
    ...change,
    correlationId: (!isRekeyed && open.correlationId) || change.correlationId,
    updatedAt: now,
  };
  if (isReset) return { ...merged, status: 'pending', retryCount: 0 };
  return lastAttemptAt === undefined ? merged : { ...merged, lastAttemptAt };
}

/** The row without what its last attempt left behind. */
export function withoutOutcome(item: OutboxItem): OutboxItem {
  const { nextRetryAt: _retry, errorMessage: _message, failureKind: _kind, processedAt: _at, ...rest } = item;
  return rest;
}
