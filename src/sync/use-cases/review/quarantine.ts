import { normalizeCatalogEntityName } from '@/catalog/model/catalog-review.ts';
import type { Stores, TransactionOver } from '@/store/types.ts';
import type { KindNames } from '@/sync/model/kind-names.ts';
import type { OutboxItem } from '@/sync/model/outbox.ts';
import {
  hasFailed,
  isOfKind,
  type QuarantinedRecord,
  type SyncCenterCounts,
  sendAgain,
  toQuarantinedRecord,
  toWaitingSyncRecord,
} from '@/sync/model/quarantine.ts';
import type { SyncRecord } from '@/sync/model/sync-record.ts';
import type { LocalSyncFigures } from '../cycle/local-sync-figures.ts';

export type RequestManualSync = (mode: 'incremental', reason: string) => Promise<void>;

export interface QuarantineDependencies {
  stores: Pick<Stores, 'outbox' | 'syncRecords'>;
  figures: Pick<LocalSyncFigures, 'countWaitingItems' | 'readTroubles'>;
  kindNames: KindNames;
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
    await this.settle(entity, async (failed, syncRecord) => {
      await stores.outbox.putMany(failed.map((item) => sendAgain(item, now)));
      if (syncRecord) await stores.syncRecords.save(toWaitingSyncRecord(syncRecord, now));
    });
    await requestManualSync('incremental', `manual-requeue-${entity.entityName}`);
  }

  /** Sends nothing and leaves the record as it is on this device. */
  async dismissQuarantinedRecord(entity: QuarantinedEntity): Promise<void> {
    const { stores } = this.deps;
    const updatedAt = new Date().toISOString();
    await this.settle(entity, async (failed, syncRecord) => {
      await stores.outbox.deleteMany(failed.map(({ id }) => id));
      if (!syncRecord) return;
      const status = 'discarded';
      await stores.syncRecords.save({ ...syncRecord, syncStatus: status, status, updatedAt });
    });
  }

  private async settle(
    { id, entityName, entityId }: QuarantinedEntity,
    change: (failed: OutboxItem[], syncRecord: SyncRecord | undefined) => Promise<void>,
  ): Promise<void> {
    const { stores, transactionOver } = this.deps;
    await transactionOver('outbox', 'syncRecords').run(async () => {
      const items = await stores.outbox.listByAggregateId(entityId);
      const failed = items.filter((item) => hasFailed(item) && isOfKind(item, entityName));
      await change(failed, await stores.syncRecords.getById(id));
    });
  }
}
