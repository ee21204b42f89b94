import type { PlainObject } from '@/lib/values.ts';
import type { Stores } from '@/store/types.ts';
import type { OutboxItem } from '@/sync/model/outbox.ts';
import {
  type PulledEntity,
  readPulledItem,
  type SyncPullItem,
  toSoftDeletedRecord,
} from '@/sync/model/pull.ts';
import type { SyncConflictStore } from './conflict-store.ts';
import type { TransactionOver } from './push-transaction.ts';

export interface PulledChangesDependencies {
  entities: readonly PulledEntity[];
  outbox: Pick<Stores['outbox'], 'listByAggregateId'>;
  conflicts: Pick<SyncConflictStore, 'replaceRemoteVersion'>;
  transactionOver: TransactionOver;
}

interface AppliedChange {
  record: PlainObject & { id: string };
  /** What now lies in the table; absent when the change was passed over. */
  stored?: PlainObject;
  /** The change that this device holds against the server's, if any. */
  held: OutboxItem | undefined;
}

/** Writes pulled changes into the local database without touching what this device has yet to send. */
export class PulledChanges {
  private readonly deps: PulledChangesDependencies;
  private readonly entities: ReadonlyMap<string, PulledEntity>;

  constructor(deps: PulledChangesDependencies) {
    this.deps = deps;
    this.entities = new Map(deps.entities.flatMap((entity) => entity.pulledAs.map((name) => [name, entity])));
  }

  /** Applying a change a second time changes nothing. */
  async apply(items: readonly unknown[]): Promise<void> {
    for (const [entity, changes] of this.groupByEntity(items)) {
      const applied = await this.applyTogether(entity, changes);
      for (const change of applied) await this.settle(entity, change);
    }
  }

  /** Order matters only between the changes of one record, and these stay in one group. */
  private groupByEntity(items: readonly unknown[]): Map<PulledEntity, SyncPullItem[]> {
    const groups = new Map<PulledEntity, SyncPullItem[]>();
    for (const item of items.map(readPulledItem)) {
      const entity = item && this.entities.get(item.aggregateType);
      if (!entity) continue;
      const group = groups.get(entity);
      if (group) group.push(item);
      else groups.set(entity, [item]);
    }
    return groups;
  }

  private async applyTogether(
    entity: PulledEntity,
    changes: readonly SyncPullItem[],
  ): Promise<AppliedChange[]> {
    const applyAll = async () => {
      // All questions at once: they take most of the time, and a first sync brings ten years of records.
      const asked = await Promise.all(
        changes.map(async (change) => ({ change, unsent: await this.listUnsent(entity, change.record.id) })),
      );
      const applied: AppliedChange[] = [];
      for (const { change, unsent } of asked) applied.push(await applyChange(entity, change, unsent));
      return applied;
    };
    if (entity.tables.length === 0) return applyAll();
    return this.deps.transactionOver([...entity.tables, 'outbox']).run(applyAll);
  }

  private async listUnsent({ pulledAs, settledAs }: PulledEntity, id: string): Promise<OutboxItem[]> {
    const items = await this.deps.outbox.listByAggregateId(id);
    const isOfEntity = ({ aggregateType }: OutboxItem) =>
      pulledAs.includes(aggregateType) || settledAs.includes(aggregateType);
    return items.filter((item) => item.status !== 'synced' && isOfEntity(item));
  }

  /** What lies in other tables and databases than the record's own. */
  private async settle(entity: PulledEntity, { record, stored, held }: AppliedChange): Promise<void> {
    if (stored) await entity.dropOutdatedFiles?.(stored);
    if (held) await this.deps.conflicts.replaceRemoteVersion(held.aggregateType, record.id, record);
  }
}

async function applyChange(
  entity: PulledEntity,
  { operation, record }: SyncPullItem,
  unsent: readonly OutboxItem[],
): Promise<AppliedChange> {
  const held = unsent.find(({ status }) => status === 'conflict');
  if (operation === 'delete') return { record: await applyDeletion(entity, record), held };
  if (unsent.length > 0 && entity.whileUnsent === 'skip') return { record, held };
  return { record, stored: await mergeAndStore(entity, record, unsent.length > 0), held };
}

/** Stores the server's version without losing files that only this device has. Gives what it stored. */
export async function mergeAndStore(
  entity: PulledEntity,
  record: PlainObject,
  unsent: boolean,
): Promise<PlainObject> {
  const merged = (await entity.merge?.(record, unsent)) ?? record;
  await entity.storePulled(merged);
  return merged;
}

async function applyDeletion<Deleted extends PlainObject & { id: string }>(
  entity: PulledEntity,
  record: Deleted,
): Promise<Deleted> {
  const deleted = toSoftDeletedRecord(record);
  if (entity.onPulledDeletion === 'store-as-deleted') await entity.storePulled(deleted);
  if (entity.onPulledDeletion === 'remove') await entity.remove?.(record.id);
  return deleted;
}
