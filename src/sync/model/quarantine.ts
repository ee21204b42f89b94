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

export function isOfKind({ aggregateType }: Pick<OutboxItem, 'aggregateType'>, entityName: string): boolean {
  return singularOf(aggregateType) === singularOf(entityName);
}

/** Its last attempt went wrong, or it waits for a person. */
export function hasFailed({ status }: OutboxItem): boolean {
  return status === 'dead_letter' || status === 'failed' || status === 'conflict';
}

/** Of all that waits for a record. What only waits for its next attempt is tried by itself, unless it is all there is. */
export function listGivenUp(changes: readonly OutboxItem[]): OutboxItem[] {
  const refused = changes.filter(({ status }) => status === 'dead_letter' || status === 'conflict');
  return refused.length > 0 ? refused : changes.filter(hasFailed);
}

export function isRefused({ syncStatus }: SyncRecord): boolean {
  return syncStatus === 'conflict' || syncStatus === 'dead_letter';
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
