import type { PlainObject } from '@/lib/values.ts';
import type { SyncPullItem } from './pull.ts';
import type { ReplacedFields } from './replaced-fields.ts';

export type OutboxItemStatus =
  'pending' | 'processing' | 'failed' | 'dead_letter' | 'conflict' | 'parked' | 'synced';

export type OutboxFailureKind = 'transient' | 'permanent' | 'unavailable' | 'conflict';

export interface OutboxPayload {
  record?: unknown;
  metadata?: PlainObject;
  [field: string]: unknown;
}

/** One change that waits for the clinic's server. */
export interface OutboxItem {
  id: string;
  /** "sync.clients.upsert": the entity and the operation, as the writer names them. */
  type: string;
  payload: OutboxPayload;
  status: OutboxItemStatus;
  createdAt: string;
  updatedAt: string;
  retryCount: number;
  aggregateType: string;
  aggregateId: string;
  eventType: string;
  idempotencyKey: string;
  /** A newer change with the same key takes the place of the one that still waits. */
  dedupeKey: string;
  correlationId: string;
  baseRevision?: string;
  causalKey?: string;
  causalSequence?: number;
  lastAttemptAt?: string;
  nextRetryAt?: string;
  errorMessage?: string;
  failureKind?: OutboxFailureKind;
  processedAt?: string;
  /** Another device's change that was pulled after this one was first sent: see `passed-over-change.ts`. */
  passedOver?: SyncPullItem;
  /** What comes back once the waiting changes are given up: see `replaced-fields.ts`. */
  replaced?: ReplacedFields;
}

export interface OutboxEnqueueInput {
  type: string;
  aggregateType: string;
  aggregateId: string;
  payload?: OutboxPayload;
  eventType?: string | undefined;
  dedupeKey?: string | undefined;
  idempotencyKey?: string | undefined;
  correlationId?: string | undefined;
  baseRevision?: string | undefined;
  causalKey?: string | undefined;
  causalSequence?: number | undefined;
  replaced?: ReplacedFields | undefined;
}

/** What use cases need of the outbox; the container gives it to them. */
export interface OutboxWriter {
  enqueue(input: OutboxEnqueueInput): Promise<OutboxItem>;
}

/** Also for what a device adds to a record that nobody edited there. */
export interface FollowUpWriter extends OutboxWriter {
  /** Queues nothing where it would be in the way of what people did. */
  enqueueFollowUp(input: OutboxEnqueueInput): Promise<OutboxItem | null>;
}
