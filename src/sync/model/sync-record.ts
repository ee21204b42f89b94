import type { OutboxFailureKind } from './outbox.ts';

export type SyncRecordStatus =
  | ('pending' | 'processing' | 'synced' | 'conflict' | 'failed' | 'dead_letter')
  /** Given up for good: only this device has the change. */
  | 'discarded';

/** Where the last change of one entity stands with the server. */
export interface SyncRecord {
  id: string;
  entityName: string;
  entityId: string;
  syncStatus: SyncRecordStatus;
  status?: SyncRecordStatus;
  updatedAt: string;
  lastAttemptAt?: string;
  lastSuccessAt?: string;
  lastErrorAt?: string;
  localRevision?: string;
  /** The last revision the server gave: the base of the entity's next change. */
  remoteRevision?: string;
  correlationId?: string;
  failureKind?: OutboxFailureKind;
  errorMessage?: string;
  aggregateType?: string;
  aggregateId?: string;
  operationId?: string;
  idempotencyKey?: string;
}
