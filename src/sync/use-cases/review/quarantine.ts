import { normalizeCatalogEntityName } from '@/catalog/model/catalog-review.ts';
import type { Stores, TransactionOver, UnsettledRows } from '@/store/types.ts';
import type { KindNames } from '@/sync/model/kind-names.ts';
import type { OutboxItem } from '@/sync/model/outbox.ts';
import {
  hasFailed,
  isOfKind,
  isRefused,
  listGivenUp,
  type QuarantinedRecord,
  type SyncCenterCounts,
  sendAgain,
  toQuarantinedRecord,
  toWaitingSyncRecord,
} from '@/sync/model/quarantine.ts';
import type { SyncRecord } from '@/sync/model/sync-record.ts';
import type { LocalSyncFigures } from '../cycle/local-sync-figures.ts';
import type { SyncConflictStore } from '../outbox/conflict-store.ts';
import { byEnqueueOrder } from '../outbox/enqueue-order.ts';
import { findEntityOf, type SyncedEntity } from '../records/synced-entity.ts';

export type RequestManualSync = (mode: 'incremental', reason: string) => Promise<void>;

export interface QuarantineDependencies {
  stores: Pick<Stores, 'outbox' | 'syncRecords'>;
  figures: Pick<LocalSyncFigures, 'countWaitingItems' | 'readTroubles'>;
  kindNames: KindNames;
  entities: readonly SyncedEntity[];
  conflicts: Pick<SyncConflictStore, 'resolve'>;
  unsettled: Pick<UnsettledRows, 'note'>;
  transactionOver: TransactionOver;
  requestManualSync: RequestManualSync;
}

/** `id` is that of the sync record: older ones bear other names than their changes. */
type QuarantinedEntity = Pick<QuarantinedRecord, 'id' | 'entityName' | 'entityId'>;

/** Changes that were given up, and what a person does about them. */
export class Quarantine {
  private readonly deps: QuarantineDependencies;

  constructor(deps: QuarantineDependencies) {
    this.deps = deps;
  }

  async readSyncCenterCounts(): Promise<SyncCenterCounts> {
    const { figures } = this.deps;
    const [pendingCount, { conflictCount, deadLetterCount }] = await Promise.all([
      figures.countWaitingItems(),
      figures.readTroubles(),
    ]);
    return { pendingCount, conflictCount, deadLetterCount };
  }

  async listQuarantinedRecords(): Promise<QuarantinedRecord[]> {
    const { givenUp } = await this.deps.figures.readTroubles();
    return givenUp
      .filter(({ entityName }) => normalizeCatalogEntityName(entityName) === undefined)
      .map((record) => toQuarantinedRecord(record, this.deps.kindNames.syncEntityLabel(record.entityName)));
  }

  /** When the server still has a newer version, the choice between the two comes back. */
  async requeueQuarantinedRecord(entity: QuarantinedEntity): Promise<void> {
    const { stores, requestManualSync } = this.deps;
    const now = new Date().toISOString();
    await this.settle(entity, async (changes, syncRecord) => {
      await stores.outbox.putMany(changes.filter(hasFailed).map((item) => sendAgain(item, now)));
      if (syncRecord) await stores.syncRecords.save(toWaitingSyncRecord(syncRecord, now));
    });
    await requestManualSync('incremental', `manual-requeue-${entity.entityName}`);
  }

  /** Sends nothing: this device shows what all others do. A later change that still waits holds the whole record, and stands. */
  async dismissQuarantinedRecord(entity: QuarantinedEntity): Promise<void> {
    const { stores } = this.deps;
    const now = new Date().toISOString();
    await this.settle(entity, async (changes, syncRecord) => {
      const givenUp = listGivenUp(changes);
      await stores.outbox.deleteMany(givenUp.map(({ id }) => id));
      const isOver = givenUp.length === changes.length;
      const isPutBack = isOver && (await this.putBack(givenUp.at(-1), now));
      // Settled since the list was read, there is nothing to discard.
      if (!syncRecord || !isRefused(syncRecord)) return;
      const status = isPutBack ? 'synced' : 'discarded';
      const discarded = { ...syncRecord, syncStatus: status, status, updatedAt: now } as const;
      await stores.syncRecords.save(isOver ? discarded : toWaitingSyncRecord(syncRecord, now));
    });
  }

  /** False for what an earlier program queued, which didn't note the record as it was before. */
  private async putBack(givenUp: OutboxItem | undefined, now: string): Promise<boolean> {
    const kind = givenUp && findEntityOf(givenUp, this.deps.entities);
    if (!kind?.putBack || givenUp?.replaced === undefined) return false;
    const { aggregateType, aggregateId, replaced } = givenUp;
    const isMarked = kind.onPulledDeletion === 'store-as-deleted';
    await kind.putBack(aggregateId, replaced ?? (isMarked ? { deletedAt: now } : null));
    // Of two texts, the own one was given up with the rest.
    await this.deps.conflicts.resolve(aggregateType, aggregateId);
    // What followed from the change is worked out anew, as after a change of another device.
    const [table] = kind.tables;
    if (table) await this.deps.unsettled.note({ [table]: [aggregateId] });
    return true;
  }

  /** All that waits for the record, in the order in which it was saved. */
  private async settle(
    { id, entityName, entityId }: QuarantinedEntity,
    change: (changes: OutboxItem[], syncRecord: SyncRecord | undefined) => Promise<void>,
  ): Promise<void> {
    const { stores, entities, transactionOver } = this.deps;
    const tables = entities
      .filter(({ settledAs }) => settledAs.some((aggregateType) => isOfKind({ aggregateType }, entityName)))
      .flatMap((kind) => kind.tables);
    await transactionOver('outbox', 'syncRecords', 'appState', ...tables).run(async () => {
      const items = await stores.outbox.listByAggregateId(entityId);
      const changes = items.filter((item) => item.status !== 'synced' && isOfKind(item, entityName));
      await change(changes.sort(byEnqueueOrder), await stores.syncRecords.getById(id));
    });
  }
}
