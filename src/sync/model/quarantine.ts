import { singularOf } from './kind-names.ts';
import type { OutboxFailureKind, OutboxItem } from './outbox.ts';
import { withoutOutcome } from './outbox-transitions.ts';
import type { SyncRecord } from './sync-record.ts';

/** A record whose change didn't reach the server and won't without a person's choice. */
export interface QuarantinedRecord {
  id: string;
  entityName: string;
  entityId: string;
  entityLabel: string;
  syncStatus: SyncRecord['syncStatus'];
  failureKind: OutboxFailureKind | undefined;
  errorMessage: string;
  updatedAt: string;
}

export interface SyncCenterCounts {
  /** Will still be sent by themselves. */
  pendingCount: number;
  conflictCount: number;
  deadLetterCount: number;
}

export function toQuarantinedRecord(record: SyncRecord, entityLabel: string): QuarantinedRecord {
  const { id, entityName, entityId, syncStatus, failureKind, errorMessage, updatedAt } = record;
  return {
    id,
    entityName,
    entityId,
    entityLabel,
    syncStatus,
    failureKind,
    errorMessage: errorMessage || 'Sem detalhe de erro disponível.',
    updatedAt,
  };
}

export function isOfKind({ aggregateType }: OutboxItem, entityName: string): boolean {
  return singularOf(aggregateType) === singularOf(entityName);
}

/** Its last attempt went wrong, or it waits for a person. */
export function hasFailed({ status }: OutboxItem): boolean {
  return status === 'dead_letter' || status === 'failed' || status === 'conflict';
}

/** The same change once more, with all its attempts before it. */
export function sendAgain(item: OutboxItem, now: string): OutboxItem {
  return { ...withoutOutcome(item), status: 'failed', retryCount: 0, nextRetryAt: now, updatedAt: now };
}

/** What the record's sync state says once its change waits again. */
export function toWaitingSyncRecord(record: SyncRecord, now: string): SyncRecord {
  const {
    lastAttemptAt: _at,
    lastErrorAt: _errorAt,
    errorMessage: _message,
    failureKind: _kind,
    ...kept
  } = record;
  return { ...kept, syncStatus: 'pending', status: 'pending', updatedAt: now };
}
