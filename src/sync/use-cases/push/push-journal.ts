/*
 * Translates the result of a sending attempt into the record's sync state and an audit event.
 * `saveAcknowledged` and `saveFailed` work out which status applies and pass it to
 * `saveSyncRecord`, which builds the row from the change, the given details and what was stored
 * before. `recordStep` is independent of these and writes only to the audit trail. No transaction
 * is opened here, so callers that need the writes to stand or fall together must wrap them, as
 * `OutcomeSettlement` does.
 */
import type { AuditOutcome, AuditWriter } from '@/audit/model/event.ts';
import { presentFields } from '@/lib/stored-values.ts';
import type { PlainObject } from '@/lib/values.ts';
import type { SyncRecordsRepository } from '@/store/types.ts';
import type { OutboxFailureKind, OutboxItem } from '@/sync/model/outbox.ts';
import { readOutboxRecordUpdatedAt } from '@/sync/model/outbox-change.ts';
import type { SyncRecordStatus } from '@/sync/model/sync-record.ts';

interface SyncRecordDetails {
  remoteRevision?: string | undefined;
  localRevisionOverride?: string | undefined;
  failureKind?: OutboxFailureKind | undefined;
  errorMessage?: string | undefined;
}

/**
 * Used only for rows that lie as failed or dead. 'unavailable' maps to 'pending' because the
 * server hasn't judged the change.
 */
const STATUS_AFTER_FAILURE: Readonly<Record<OutboxFailureKind, SyncRecordStatus>> = {
  transient: 'failed',
  permanent: 'dead_letter',
  unavailable: 'pending',
  conflict: 'conflict',
};

/** Writes down how sending a change went: in the record's sync state and in the audit trail. */
export class PushJournal {
  private readonly syncRecords: SyncRecordsRepository;
  private readonly audit: AuditWriter;

  constructor(syncRecords: SyncRecordsRepository, audit: AuditWriter) {
    this.syncRecords = syncRecords;
    this.audit = audit;
  }

  async saveSyncRecord(
    { aggregateType, aggregateId, correlationId, payload }: OutboxItem,
    syncStatus: SyncRecordStatus,
    { remoteRevision, localRevisionOverride, failureKind, errorMessage }: SyncRecordDetails = {},
  ): Promise<void> {
    // The earlier row supplies what this attempt doesn't know. If '3' was stored and the answer
    // names no revision, '3' is passed on, whereas `failureKind` and `errorMessage` come from this
    // call alone. A first save gets an id such as 'clients:ana'.
    const previous = await this.syncRecords.getByEntity(aggregateType, aggregateId);
    const now = new Date().toISOString();
    const isSynced = syncStatus === 'synced';
    await this.syncRecords.save({
      id: previous?.id ?? `${aggregateType}:${aggregateId}`,
      entityName: aggregateType,
      entityId: aggregateId,
      syncStatus,
      updatedAt: now,
      lastAttemptAt: now,
      correlationId,
      ...presentFields({
        lastSuccessAt: isSynced ? now : previous?.lastSuccessAt,
        lastErrorAt: isSynced ? previous?.lastErrorAt : now,
        localRevision: localRevisionOverride || readOutboxRecordUpdatedAt(payload) || previous?.localRevision,
        remoteRevision: remoteRevision ?? previous?.remoteRevision,
        failureKind,
        errorMessage,
      }),
    });
  }

  /** With later edits waiting, the record's state is that of the newest: one that was refused stays in view. */
  async saveAcknowledged(
    item: OutboxItem,
    laterEdits: readonly OutboxItem[],
    details: SyncRecordDetails,
  ): Promise<void> {
    // Relies on the edits being ordered from oldest to newest.
    const newest = laterEdits.at(-1);
    if (newest === undefined) return this.saveSyncRecord(item, 'synced', details);
    const { status, failureKind, errorMessage } = newest;
    const isRefused = status === 'conflict' || status === 'dead_letter';
    // The revision is that of the acknowledged change, the error that of the refused edit. If the
    // server answers '4' while the newest edit is in conflict, the state reads 'conflict' with
    // revision '4' and that edit's message.
    await this.saveSyncRecord(item, isRefused ? status : 'pending', {
      ...details,
      ...(isRefused && { failureKind, errorMessage }),
    });
  }

  /** Takes the row as it lies after the failure: newer content that waits in it has not failed. */
  async saveFailed(row: OutboxItem, details: SyncRecordDetails): Promise<void> {
    if (row.status !== 'failed' && row.status !== 'dead_letter') return this.saveSyncRecord(row, 'pending');
    const { failureKind = 'transient' } = details;
    // A transient failure normally gives 'failed', but on a row that is already 'dead_letter' it
    // gives 'dead_letter'. A conflict on such a row still reads 'conflict'.
    const isGivenUp = row.status === 'dead_letter' && failureKind !== 'conflict';
    await this.saveSyncRecord(row, isGivenUp ? 'dead_letter' : STATUS_AFTER_FAILURE[failureKind], details);
  }

  /**
   * The event is about the queue row, so `entityId` is the row's id; the record it belongs to is
   * found through `aggregateId`.
   */
  async recordStep(
    { id, aggregateId, correlationId }: OutboxItem,
    eventType: string,
    outcome: AuditOutcome,
    syncStatus: string,
    payload: PlainObject,
  ): Promise<void> {
    await this.audit.capture({
      entityName: 'sync_outbox',
      entityId: id,
      eventType,
      actor: { id: 'sync.worker' },
      origin: 'offline-sync',
      module: 'sync',
      aggregateId,
      correlationId,
      outcome,
      payload: presentFields(payload),
      syncStatus,
    });
  }
}
