/*
 * Gathers the figures of a sync monitor from three local stores in one call of `read`. Counts and
 * lists are requested side by side, then shaped into one plain `LocalSyncState`. What waits is
 * counted in the outbox, while failures, conflicts, dead letters and the last success come from
 * the sync records. Nothing is written or kept between calls, so each `read` starts from the
 * stores again.
 */
import { compareCodeUnits } from '@/lib/sorting.ts';
import type { Stores } from '@/store/types.ts';
import {
  type AuditTrailSummary,
  createZeroEntityCounts,
  ENTITY_COUNT_KEYS,
  type EntityCounts,
  type SyncConflictSummary,
} from '../model/monitor.ts';
import { QUEUED_TYPE_NAMES } from '../model/monitor-entities.ts';
import type { OutboxItemStatus } from '../model/outbox.ts';
import type { SyncRecord } from '../model/sync-record.ts';

/**
 * One limit for conflicts and dead letters together: of 6 conflicts and 5 dead letters the list
 * keeps the 8 latest by `updatedAt`, while the two counts still say 6 and 5.
 */
const RECENT_CONFLICTS = 8;
const RECENT_AUDIT_EVENTS = 12;

type FigureStores = Pick<Stores, 'outbox' | 'syncRecords' | 'audit'>;

/**
 * A failed row still counts as waiting, unlike one that is parked, in conflict or a dead letter.
 */
const WAITING = ['pending', 'processing', 'failed'] as const satisfies readonly OutboxItemStatus[];

export interface LocalSyncState {
  pendingByEntity: EntityCounts;
  pendingCount: number;
  /**
   * Counts sync records, not outbox rows: a failed outbox row is part of `pendingCount` instead.
   */
  failedCount: number;
  conflictCount: number;
  deadLetterCount: number;
  lastSuccessAt: string | undefined;
  recentConflicts: SyncConflictSummary[];
  recentAuditTrail: AuditTrailSummary[];
}

/**
 * The monitor's share of the local database. Everything comes from indexes: the rows hold whole records, and
 * reading them all would take longer than the sync that is being watched.
 */
export class LocalSyncFigures {
  private readonly stores: FigureStores;

  constructor(stores: FigureStores) {
    this.stores = stores;
  }

  async read(): Promise<LocalSyncState> {
    const { syncRecords, audit } = this.stores;
    // The names must follow the order of the calls below. If one read fails, the whole result is
    // rejected rather than shown with a gap.
    const [pendingByEntity, pendingCount, failedCount, conflicts, deadLetters, latest, events] =
      await Promise.all([
        this.countByEntity(),
        this.countWaitingItems(),
        syncRecords.countByStatus('failed'),
        syncRecords.listByStatus('conflict'),
        syncRecords.listByStatus('dead_letter'),
        syncRecords.page({ index: 'lastSuccessAt', limit: 1, descending: true }),
        audit.listLatest(RECENT_AUDIT_EVENTS),
      ]);
    return {
      pendingByEntity,
      pendingCount,
      failedCount,
      conflictCount: conflicts.length,
      deadLetterCount: deadLetters.length,
      lastSuccessAt: latest[0]?.lastSuccessAt,
      recentConflicts: [...conflicts, ...deadLetters]
        .sort((a, b) => compareCodeUnits(b.updatedAt, a.updatedAt))
        .slice(0, RECENT_CONFLICTS)
        .map(toConflictSummary),
      recentAuditTrail: events.map(({ id, eventType, entityName, entityId, occurredAt }) => {
        return { id, eventType, entityName, entityId, occurredAt, summary: `${entityName}:${entityId}` };
      }),
    };
  }

  private async countByEntity(): Promise<EntityCounts> {
    const counts = createZeroEntityCounts();
    const countType = (name: string) => this.stores.outbox.countByAggregateType(name);
    await Promise.all(
      ENTITY_COUNT_KEYS.map(async (key) => {
        // The counts finish in no fixed order; that does no harm, since each key writes its own
        // slot.
        counts[key] = await sumOf(QUEUED_TYPE_NAMES[key], countType);
      }),
    );
    return counts;
  }

  /** Changes that will still be sent without anybody's help. */
  countWaitingItems(): Promise<number> {
    return sumOf(WAITING, (status) => this.stores.outbox.countByStatus(status));
  }
}

async function sumOf<Value>(
  values: readonly Value[],
  count: (value: Value) => Promise<number>,
): Promise<number> {
  // An empty list gives 0, because the sum starts there; counts of 2, 0 and 1 give 3.
  const counts = await Promise.all(values.map(count));
  return counts.reduce((sum, each) => sum + each, 0);
}

/**
 * Expects a row in conflict or a dead letter: a record of another status would be shown as a
 * conflict.
 */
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
