/*
 * Turns one row of the outbox into the message that the server receives. The content is
 * `payload.record` where that is a plain object, else the payload itself; the payload's metadata
 * adds the tenant and the changed fields. The clock is read once, so the sending time and the
 * times that stand in for missing ones agree. The row is only read: storing and sending are up to
 * the caller.
 */
import { randomId } from '@/lib/ids.ts';
import { listOf, nonBlankOrAbsent, textOrAbsent } from '@/lib/stored-values.ts';
import { asPlainObject, firstNonBlankText, isPlainObject, type PlainObject } from '@/lib/values.ts';
import type { OutboxItem } from './outbox.ts';
import { DEFAULT_TENANT_ID, withoutLocalAttachmentContent } from './outbox-change.ts';

const FALLBACK_DEVICE_ID = 'device-web-fallback';

export interface SyncActorContext {
  userId?: string;
  sessionId?: string;
  role?: string;
}

/** One change as the server receives it: the whole record, not what differs. */
export interface SyncEventEnvelope {
  schemaVersion: 1;
  /** New at each attempt; `idempotencyKey` is what tells a repetition. */
  operationId: string;
  idempotencyKey: string;
  correlationId: string;
  causationId: null;
  tenantId: string;
  actor: { deviceId: string; userId: string | null; sessionId: string | null; role: string | null };
  aggregate: { type: string; id: string };
  operation: 'upsert' | 'delete';
  baseRevision: string | null;
  payload: { record: PlainObject; changedFields: string[]; deletedAt: string | null };
  occurredAt: string;
  sentAt: string;
  sync: { trigger: string; attempt: number };
}

export function buildSyncEventEnvelope(
  { payload, aggregateType, aggregateId, ...item }: OutboxItem,
  deviceId: string,
  attempt = 1,
  trigger = 'outbox_processor',
  actor: SyncActorContext = {},
): SyncEventEnvelope {
  const now = new Date().toISOString();
  const content = isPlainObject(payload.record) ? payload.record : payload;
  // The record's own time comes before the clock. It goes into `occurredAt` and into the record's
  // `updatedAt`, so the two can't differ within one message.
  const occurredAt = nonBlankOrAbsent(content['updatedAt']) ?? now;
  const metadata = asPlainObject(payload.metadata);
  // Decides two fields together: an event type such as "DELETE" or "client.deleted" gives the
  // operation 'delete' and a `deletedAt`, taken from the content or else from the clock. With
  // other types the operation is 'upsert' and `deletedAt` is null.
  const isDeletion = item.eventType.toLowerCase().includes('delete');
  return {
    schemaVersion: 1,
    operationId: randomId(),
    idempotencyKey: item.idempotencyKey,
    correlationId: item.correlationId,
    causationId: null,
    tenantId: firstNonBlankText(metadata['tenantId'], content['tenantId']) || DEFAULT_TENANT_ID,
    actor: {
      deviceId: deviceId || FALLBACK_DEVICE_ID,
      userId: actor.userId ?? null,
      sessionId: actor.sessionId ?? null,
      role: actor.role ?? null,
    },
    aggregate: { type: aggregateType, id: aggregateId },
    operation: isDeletion ? 'delete' : 'upsert',
    baseRevision: nonBlankOrAbsent(item.baseRevision) ?? null,
    payload: {
      record: {
        ...withoutLocalAttachmentContent(content),
        id: nonBlankOrAbsent(content['id']) ?? aggregateId,
        updatedAt: occurredAt,
      },
      changedFields: listOf(metadata['changedFields'], textOrAbsent).filter((field) => field !== undefined),
      deletedAt: isDeletion ? (nonBlankOrAbsent(content['deletedAt']) ?? now) : null,
    },
    occurredAt,
    sentAt: now,
    sync: { trigger, attempt: Math.max(1, attempt) },
  };
}
