import { textOr } from '@/lib/stored-values.ts';
import type { PlainObject } from '@/lib/values.ts';
import type { StoreName, Stores, TransactionOver, UnsettledRows } from '@/store/types.ts';
import type { OutboxItem } from '@/sync/model/outbox.ts';
import { readOutboxRecordUpdatedAt } from '@/sync/model/outbox-change.ts';
import { notePassedOver } from '@/sync/model/passed-over-change.ts';
import { readPulledItem, type SyncPullItem, toSoftDeletedRecord } from '@/sync/model/pull.ts';
import type { SyncedEntity } from '../records/synced-entity.ts';

export interface PulledChangesDependencies {
  entities: readonly SyncedEntity[];
  outbox: Pick<Stores['outbox'], 'listByAggregateId' | 'putMany'>;
  transactionOver: TransactionOver;
  unsettled: Pick<UnsettledRows, 'note'>;
}

/** Writes pulled changes into the local database without touching what this device has yet to send. */
export class PulledChanges {
  private readonly deps: PulledChangesDependencies;
  private readonly entities: ReadonlyMap<string, SyncedEntity>;

  constructor(deps: PulledChangesDependencies) {
    this.deps = deps;
    this.entities = new Map(deps.entities.flatMap((entity) => entity.pulledAs.map((name) => [name, entity])));
  }

  /** All of them or none. Applying a change a second time changes nothing. */
  async apply(items: readonly unknown[]): Promise<void> {
    const groups = this.groupByEntity(items);
    if (groups.size === 0) return;
    const tables = new Set([...groups.keys()].flatMap((entity) => entity.tables));
    // One transaction: a first sync brings ten years of records, and each transaction more takes as long as them.
    await this.deps.transactionOver(...tables, 'outbox', 'appState').run(async () => {
      const rows: Partial<Record<StoreName, string[]>> = {};
      for (const [entity, changes] of groups) {
        await this.store(entity, [...changes.values()]);
        const [table] = entity.tables;
        if (table) rows[table] = [...(rows[table] ?? []), ...changes.keys()];
      }
      await this.deps.unsettled.note(rows);
    });
  }

  /** The latest change of each record: they come in their order, and hold it whole. */
  private groupByEntity(items: readonly unknown[]): Map<SyncedEntity, Map<string, SyncPullItem>> {
    const groups = new Map<SyncedEntity, Map<string, SyncPullItem>>();
    for (const item of items.map(readPulledItem)) {
      const entity = item && this.entities.get(item.aggregateType);
      if (!entity) continue;
      const group = groups.get(entity) ?? new Map<string, SyncPullItem>();
      groups.set(entity, group.set(item.record.id, item));
    }
    return groups;
  }

  private async store(entity: SyncedEntity, changes: readonly SyncPullItem[]): Promise<void> {
    // All questions at once: they take most of the time.
    const unsent = await Promise.all(changes.map(({ record }) => this.listUnsent(entity, record.id)));
    const stored: PlainObject[] = [];
    for (const [index, change] of changes.entries()) {
      const waiting = unsent[index] ?? [];
      const isPassedOver = waiting.length > 0 && hasToWait(entity, change, waiting);
      const record = isPassedOver ? undefined : takeIn(entity, change);
      if (record) stored.push(record);
      // The refused push brings both versions together, whatever was pulled meanwhile.
      if (!entity.join) await this.deps.outbox.putMany(notePassedOver(waiting, change));
    }
    await entity.storePulled(stored);
  }

  private async listUnsent({ pulledAs, settledAs }: SyncedEntity, id: string): Promise<OutboxItem[]> {
    const items = await this.deps.outbox.listByAggregateId(id);
    const isOfEntity = ({ aggregateType }: OutboxItem) =>
      pulledAs.includes(aggregateType) || settledAs.includes(aggregateType);
    return items.filter((item) => item.status !== 'synced' && isOfEntity(item));
  }
}

/** Takes over the server's version. Gives what it stored. */
export async function storeVersionOfServer(
  entity: SyncedEntity,
  change: SyncPullItem,
): Promise<PlainObject | undefined> {
  const record = takeIn(entity, change);
  if (record) await entity.storePulled([record]);
  return record;
}

/** Whether the pulled change leaves the record as it is until this device's own changes have been sent. */
function hasToWait(
  { whileUnsent, join }: SyncedEntity,
  { operation, record }: SyncPullItem,
  waiting: readonly OutboxItem[],
): boolean {
  if (whileUnsent === 'apply') return false;
  if (operation !== 'delete' || join) return true;
  // Somebody took the deletion back here, or edited the record without knowing of it.
  const { updatedAt } = toSoftDeletedRecord(record);
  return waiting.some(({ payload }) => readOutboxRecordUpdatedAt(payload) > textOr(updatedAt));
}

/** Gives the record that has to be stored, if any. */
function takeIn(
  { onPulledDeletion }: SyncedEntity,
  { operation, record }: SyncPullItem,
): PlainObject | undefined {
  if (operation !== 'delete') return record;
  return onPulledDeletion === 'store-as-deleted' ? toSoftDeletedRecord(record) : undefined;
}
