/*
 * Computes the next form of an outbox row at each step of its life: created as 'pending', taken as
 * 'processing', then 'synced', 'conflict', 'failed' or 'dead_letter'. Each function returns a new
 * row and stores nothing. Every step after creation starts from the row without its last outcome
 * and adds what the new state needs, so no old error or retry time lingers. The caller passes
 * `now`, which keeps the times of one step equal.
 */
import { createId } from '@/lib/ids.ts';
import { presentFields } from '@/lib/stored-values.ts';
import { asPlainObject, type PlainObject } from '@/lib/values.ts';
import { normalizeLegacyOutboxItem } from './legacy-outbox-item.ts';
import type { OutboxFailureKind, OutboxItem } from './outbox.ts';
import type { OutboxChange } from './outbox-change.ts';
import { computeOutboxRetryDelay, MAX_RETRY_ATTEMPTS } from './outbox-retry.ts';

/** The row without what its last attempt left behind. */
export function withoutOutcome(item: OutboxItem): OutboxItem {
  const { nextRetryAt: _retry, errorMessage: _message, failureKind: _kind, processedAt: _at, ...rest } = item;
  return rest;
}

export function createItem(change: OutboxChange, now: string): OutboxItem {
  return {
    ...change,
    id: createId('outbox'),
    status: 'pending',
    createdAt: now,
    updatedAt: now,
    retryCount: 0,
  };
}

/**
 * The waiting row takes the newest content of its record. A row that was ever tried takes new keys as well:
 * the server may know the old ones and would answer for the old content.
 */
export function reuseItem(open: OutboxItem, change: OutboxChange, now: string): OutboxItem {
  // Waiting and parked rows keep their status and their count of attempts; a row in any other
  // status starts over as 'pending' with a count of 0.
  const isReset = open.status !== 'pending' && open.status !== 'parked';
  // Matters for the `correlationId` alone, as the other keys arrive with `...change` anyway. The
  // old one survives only in a row that was never tried and whose `idempotencyKey` is unchanged.
  const isRekeyed =
    isReset ||
    open.retryCount > 0 ||
    open.lastAttemptAt !== undefined ||
    open.idempotencyKey !== change.idempotencyKey;
  const { lastAttemptAt, passedOver: _judgedAnew, ...kept } = withoutOutcome(open);
  const merged: OutboxItem = {
    ...kept,
    ...change,
    correlationId: (!isRekeyed && open.correlationId) || change.correlationId,
    updatedAt: now,
  };
  if (isReset) return { ...merged, status: 'pending', retryCount: 0 };
  // A waiting row that was tried before keeps the time of that attempt, so the next reuse still
  // sees that the server may know it.
  return lastAttemptAt === undefined ? merged : { ...merged, lastAttemptAt };
}

export function takeItem(item: OutboxItem, now: string): OutboxItem {
  // The kind of the last failure is put back after the outcome is dropped, because `failItem`
  // needs it to tell whether the server had been out of reach until now.
  return {
    ...withoutOutcome(normalizeLegacyOutboxItem(item)),
    ...presentFields({ failureKind: item.failureKind }),
    status: 'processing',
    updatedAt: now,
    lastAttemptAt: now,
  };
}

export function acknowledgeItem(
  item: OutboxItem,
  remoteRevision: string | undefined,
  now: string,
): OutboxItem {
  return {
    ...withoutOutcome(item),
    payload: withMetadata(item, { ...presentFields({ remoteRevision }), lastAckAt: now }),
    status: 'synced',
    updatedAt: now,
    processedAt: now,
  };
}

export function holdItem(
  item: OutboxItem,
  errorMessage: string,
  remoteRevision: string | undefined,
  now: string,
): OutboxItem {
  // No retry time is set, and neither `retryNow` nor `retryUnreached` picks up the status
  // 'conflict'. The revision goes into the metadata beside what was there.
  return {
    ...withoutOutcome(item),
    payload: withMetadata(item, presentFields({ remoteRevision })),
    status: 'conflict',
    updatedAt: now,
    errorMessage,
    failureKind: 'conflict',
  };
}

export function failItem(
  item: OutboxItem,
  errorMessage: string,
  failureKind: OutboxFailureKind,
  now: string,
): OutboxItem {
  // Without a way to the server nothing is known against the change, however often it was tried.
  const isUnreached = failureKind === 'unavailable';
  // Attempts that never reached the server don't count against the change: after five of them the
  // first real failure sets the count to 1, not 6.
  const isFirstAnswer = !isUnreached && item.failureKind === 'unavailable';
  const retryCount = (isFirstAnswer ? 0 : item.retryCount || 0) + 1;
  // With a limit of 8, a row at 7 counted failures is given up at the next one. A 'permanent'
  // failure gives it up at once, and 'unavailable' never does.
  const hasTriedEnough = !isUnreached && retryCount >= MAX_RETRY_ATTEMPTS;
  const isGivenUp = failureKind === 'permanent' || hasTriedEnough;
  // The count is at least 1 here, so the first wait is about 5 seconds (4.25 to 5.75). From the
  // seventh failure on it stays at about 15 minutes.
  const nextRetryAt = new Date(Date.parse(now) + computeOutboxRetryDelay(retryCount)).toISOString();
  return {
    ...withoutOutcome(item),
    status: isGivenUp ? 'dead_letter' : 'failed',
    updatedAt: now,
    retryCount,
    errorMessage,
    failureKind,
    ...(!isGivenUp && { nextRetryAt }),
  };
}

function withMetadata({ payload }: OutboxItem, metadata: PlainObject) {
  // New entries replace old ones of the same name, and the rest, such as `clientMutationId` and
  // `tenantId`, stays.
  return { ...payload, metadata: { ...asPlainObject(payload.metadata), ...metadata } };
}
