import type { Stores } from '@/store/types.ts';
import {
  type AuditTrailSummary,
  createZeroEntityCounts,
  ENTITY_COUNT_KEYS,
  type EntityCountKey,
  type EntityCounts,
  type SyncConflictSummary,
} from '@/sync/model/monitor.ts';
import { QUEUED_TYPE_NAMES } from '@/sync/model/monitor-entities.ts';
import type { OutboxItemStatus } from '@/sync/model/outbox.ts';
import type { SyncRecord, SyncRecordStatus } from '@/sync/model/sync-record.ts';

const RECENT_CONFLICTS = 8;
const RECENT_AUDIT_EVENTS = 12;

type CountedStores = Pick<Stores, Exclude<EntityCountKey, 'services'> | 'serviceRecords'>;

/**
 * Questions to the sync tables that their indexes answer. The rows hold whole records: reading them all would
 * take longer than the sync that is being watched.
 */
export interface SyncTableIndexes {
  countOutboxByStatus(status: OutboxItemStatus): Promise<number>;
  countOutboxByAggregateType(aggregateType: string): Promise<number>;
  countSyncRecords(status: SyncRecordStatus): Promise<number>;
  listSyncRecords(status: SyncRecordStatus): Promise<SyncRecord[]>;
}

const WAITING = ['pending', 'processing', 'failed'] as const satisfies readonly OutboxItemStatus[];

export interface LocalSyncState {
  localCounts: EntityCounts;
  pendingByEntity: EntityCounts;
  pendingCount: number;
  failedCount: number;
  conflictCount: number;
  deadLetterCount: number;
  lastSuccessAt: string | undefined;
  recentConflicts: SyncConflictSummary[];
  recentAuditTrail: AuditTrailSummary[];
}

/** The monitor's share of the local database. */
export class LocalSyncFigures {
  private readonly stores: CountedStores & Pick<Stores, 'syncRecords' | 'audit'>;
  private readonly indexes: SyncTableIndexes;

  constructor(stores: CountedStores & Pick<Stores, 'syncRecords' | 'audit'>, indexes: SyncTableIndexes) {
    this.stores = stores;
    this.indexes = indexes;
  }

  async read(): Promise<LocalSyncState> {
    const { indexes, stores } = this;
    const [localCounts, pendingByEntity, pendingCount, failedCount, conflicts, deadLetters, latest, audit] =
      await Promise.all([
        countEach((key) => stores[key === 'services' ? 'serviceRecords' : key].count()),
        countEach((key) => sumOf(QUEUED_TYPE_NAMES[key], (name) => indexes.countOutboxByAggregateType(name))),
        this.countWaitingItems(),
        indexes.countSyncRecords('failed'),
        indexes.listSyncRecords('conflict'),
        indexes.listSyncRecords('dead_letter'),
        stores.syncRecords.page({ index: 'lastSuccessAt', limit: 1, descending: true }),
        stores.audit.listLatest(RECENT_AUDIT_EVENTS),
      ]);
    return {
      localCounts,
      pendingByEntity,
      pendingCount,
      failedCount,
      conflictCount: conflicts.length,
      deadLetterCount: deadLetters.length,
      lastSuccessAt: latest[0]?.lastSuccessAt,
      recentConflicts: [...conflicts, ...deadLetters]
        .sort((a, b) => Number(a.updatedAt < b.updatedAt) - Number(a.updatedAt > b.updatedAt))
        .slice(0, RECENT_CONFLICTS)
        .map(toConflictSummary),
      recentAuditTrail: audit.map(({ id, eventType, entityName, entityId, occurredAt }) => {
        return { id, eventType, entityName, entityId, occurredAt, summary: `${entityName}:${entityId}` };
      }),
    };
  }

  /** Changes that will still be sent without anybody's help. */
  countWaitingItems(): Promise<number> {
    return sumOf(WAITING, (status) => this.indexes.countOutboxByStatus(status));
  }
}

/** A query for each entity, all at once. */
async function countEach(count: (key: EntityCountKey) => Promise<number>): Promise<EntityCounts> {
  const counts = createZeroEntityCounts();
  await Promise.all(
    ENTITY_COUNT_KEYS.map(async (key) => {
      counts[key] = await count(key);
    }),
  );
  return counts;
}

async function sumOf<Value>(
  values: readonly Value[],
  count: (value: Value) => Promise<number>,
): Promise<number> {
  const counts = await Promise.all(values.map(count));
  return counts.reduce((sum, each) => sum + each, 0);
}

function toConflictSummary(record: SyncRecord): SyncConflictSummary {
  return {
    id: record.id,
    entityName: record.entityName,
    entityId: record.entityId,
    syncStatus: record.syncStatus === 'dead_letter' ? 'dead_letter' : 'conflict',
    updatedAt: record.updatedAt,
    errorMessage: record.errorMessage ?? '',
  };
}
