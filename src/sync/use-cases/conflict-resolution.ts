import { type PlainObject, readStringField } from '@/lib/values.ts';
import type { Stores, TransactionOver } from '@/store/types.ts';
import {
  type ConflictResolution,
  normalizeEntityTypeName,
  type SyncConflictRecord,
} from '../model/conflict.ts';
import type { OutboxEnqueueInput, OutboxItem, OutboxWriter } from '../model/outbox.ts';
import { isOfKind, sendAgain } from '../model/quarantine.ts';
import type { SyncConflictStore } from './conflict-store.ts';
import { byEnqueueOrder } from './enqueue-order.ts';
import { storeVersionOfServer } from './pulled-changes.ts';
import type { SyncedEntity } from './synced-entity.ts';

/** Besides those whose versions are joined: there two people may have written the same text. */
const REVIEWED_TYPES = ['client', 'animal', 'purchaseorder'];

export interface ConflictResolutionDependencies {
  stores: Pick<Stores, 'outbox' | 'syncRecords'>;
  /** Without an audit trail: its table is in none of the transactions here. */
  outbox: OutboxWriter;
  conflicts: SyncConflictStore;
  entities: readonly SyncedEntity[];
  transactionOver: TransactionOver;
}

/** What a person decides about an edit that crossed a newer one of another device. */
export class ConflictResolutionService {
  private readonly deps: ConflictResolutionDependencies;

  constructor(deps: ConflictResolutionDependencies) {
    this.deps = deps;
  }

  /** Sends what this device sent before, on top of the server's version; a later edit that waits goes instead. */
  async keepLocal(conflict: SyncConflictRecord): Promise<void> {
    if (this.findEntity(conflict.aggregateType).sendChosen) return this.sendChosen(conflict, 'keepLocal');
    const { stores, outbox, transactionOver } = this.deps;
    await transactionOver('outbox', 'appState').run(async () => {
      await this.readHeld(conflict);
      const laterEdits = await this.releaseChanges(conflict);
      if (laterEdits.length === 0) await outbox.enqueue(localVersionOf(conflict));
      const givenUp = laterEdits.filter(({ status }) => status === 'dead_letter');
      const now = new Date().toISOString();
      await stores.outbox.putMany(givenUp.map((item) => sendAgain(item, now)));
      await this.close(conflict, 'keepLocal');
    });
  }

  /** The local version stays; its change waits in the quarantine until the record is edited again. */
  async dismiss(conflict: SyncConflictRecord): Promise<void> {
    await this.deps.transactionOver('appState').run(async () => {
      await this.readHeld(conflict);
      await this.close(conflict, 'dismissed');
    });
  }

  /** Takes over what the server has by now: a pull may have brought a newer version than the one that was seen. */
  async acceptRemote(seen: SyncConflictRecord): Promise<void> {
    const entity = this.findEntity(seen.aggregateType);
    if (entity.sendChosen) return this.sendChosen(seen, 'acceptRemote');
    const transaction = this.deps.transactionOver(...entity.tables, 'outbox', 'syncRecords', 'appState');
    await transaction.run(async () => {
      const conflict = await this.readHeld(seen);
      if (conflict.remoteRecord) await this.storeRemoteVersion(entity, conflict, conflict.remoteRecord);
      await this.close(conflict, 'acceptRemote');
    });
  }

  /** Either version holds more than the server's. An edit that followed goes instead, and is judged by itself. */
  private async sendChosen(seen: SyncConflictRecord, choice: 'keepLocal' | 'acceptRemote'): Promise<void> {
    const entity = this.findEntity(seen.aggregateType);
    const transaction = this.deps.transactionOver(...entity.tables, 'outbox', 'syncRecords', 'appState');
    await transaction.run(async () => {
      const conflict = await this.readHeld(seen);
      const version = choice === 'keepLocal' ? conflict.localRecord : conflict.remoteRecord;
      const laterEdits = await this.releaseChanges(conflict);
      if (laterEdits.length === 0 && version) await entity.sendChosen?.(version);
      await this.close(conflict, choice);
    });
  }

  private async storeRemoteVersion(
    entity: SyncedEntity,
    conflict: SyncConflictRecord,
    remoteRecord: PlainObject,
  ): Promise<void> {
    const laterEdits = await this.releaseChanges(conflict);
    // Whoever chose between the two versions did not see the edit that followed: it stays, and is sent.
    if (laterEdits.length > 0) return;
    const record = { ...remoteRecord, id: conflict.aggregateId };
    const change = { aggregateType: conflict.aggregateType, operation: 'upsert', record } as const;
    const accepted = await storeVersionOfServer(entity, change);
    await this.markRemoteAccepted(conflict, readStringField(accepted ?? record, 'updatedAt'));
  }

  /** The list on the screen may be older than a choice made in another window, or than a newer edit's arrival. */
  private async readHeld({ aggregateType, aggregateId }: SyncConflictRecord): Promise<SyncConflictRecord> {
    const conflict = await this.deps.conflicts.get(aggregateType, aggregateId);
    if (!conflict) throw new Error('Este conflito já foi resolvido.');
    return conflict;
  }

  private findEntity(aggregateType: string): SyncedEntity {
    const name = normalizeEntityTypeName(aggregateType);
    const entity = this.deps.entities.find(({ settledAs }) =>
      settledAs.some((settledName) => normalizeEntityTypeName(settledName) === name),
    );
    if (!entity || !(entity.sendChosen || REVIEWED_TYPES.includes(name.replace(/s$/, '')))) {
      throw new Error(`Tipo não suportado para aceitar versão remota: ${aggregateType}`);
    }
    return entity;
  }

  private async markRemoteAccepted(
    { aggregateType, aggregateId, remoteRevision }: SyncConflictRecord,
    localRevision: string,
  ): Promise<void> {
    const { syncRecords } = this.deps.stores;
    const now = new Date().toISOString();
    for (const entityName of new Set([aggregateType, aggregateType.replace(/s$/, '')])) {
      const record = await syncRecords.getByEntity(entityName, aggregateId);
      if (!record) continue;
      const { errorMessage: _message, failureKind: _kind, ...kept } = record;
      await syncRecords.save({
        ...kept,
        syncStatus: 'synced',
        status: 'synced',
        updatedAt: now,
        lastSuccessAt: now,
        ...(localRevision && { localRevision }),
        ...(remoteRevision && { remoteRevision }),
      });
    }
  }

  /**
   * Deletes the held change: it heads the record's changes and would hold back every later one. Those before it
   * go too, as it holds the whole record. Gives the edits that followed.
   */
  private async releaseChanges({ aggregateType, aggregateId }: SyncConflictRecord): Promise<OutboxItem[]> {
    const { outbox } = this.deps.stores;
    const items = await outbox.listByAggregateId(aggregateId);
    const changes = items.filter((item) => item.status !== 'synced' && isOfKind(item, aggregateType));
    const held = changes.filter(({ status }) => status === 'conflict').sort(byEnqueueOrder);
    const latest = held.at(-1);
    const isLater = (item: OutboxItem) =>
      !held.includes(item) && (!latest || byEnqueueOrder(item, latest) >= 0);
    await outbox.deleteMany(changes.filter((item) => !isLater(item)).map(({ id }) => id));
    return changes.filter(isLater);
  }

  private async close(
    { aggregateType, aggregateId }: SyncConflictRecord,
    resolution: ConflictResolution,
  ): Promise<void> {
    await this.deps.conflicts.resolve(aggregateType, aggregateId);
    await this.deps.conflicts.recordResolution(resolution);
  }
}

function localVersionOf(conflict: SyncConflictRecord): OutboxEnqueueInput {
  const { aggregateType, aggregateId, localRecord, remoteRevision } = conflict;
  // A deletion names little more than the record: sent as a version of it, it would empty the record everywhere.
  const operation = localRecord['deletedAt'] ? 'delete' : 'upsert';
  return {
    type: `sync.${aggregateType}.${operation}`,
    aggregateType,
    aggregateId,
    eventType: operation,
    dedupeKey: `${aggregateType}:${aggregateId}:${operation}`,
    baseRevision: remoteRevision ?? undefined,
    payload: { record: outdatingRemoteVersion(conflict) },
  };
}

/**
 * All devices go by the time, and the server too where it counts no revisions: the choice must be later than the
 * version that was seen, yet earlier than any that was not.
 */
function outdatingRemoteVersion({ localRecord, remoteRecord }: SyncConflictRecord): PlainObject {
  const remoteTime = Date.parse(readStringField(remoteRecord ?? {}, 'updatedAt'));
  const isLocalLater = Date.parse(readStringField(localRecord, 'updatedAt')) > remoteTime;
  if (Number.isNaN(remoteTime) || isLocalLater) return localRecord;
  return { ...localRecord, updatedAt: new Date(remoteTime + 1).toISOString() };
}
