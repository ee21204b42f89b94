/*
 * Gathers the figures that the sync monitor shows from the outbox, the sync records, the audit
 * trail and the conflict store. `read` starts its queries together and fails if one of them fails.
 * The trouble counts are worked out apart from the rest, by matching refused records against the
 * choices still open for a person. The lists of recent entries are cut to a fixed length, while
 * the counts cover everything found.
 */
import { compareCodeUnits } from '@/lib/sorting.ts';
import type { Stores } from '@/store/types.ts';
import { isAboutTexts, syncConflictId } from '@/sync/model/conflict.ts';
import {
  type AuditTrailSummary,
  createZeroEntityCounts,
  ENTITY_COUNT_KEYS,
  type EntityCounts,
  type SyncConflictSummary,
} from '@/sync/model/monitor.ts';
import { QUEUED_TYPE_NAMES } from '@/sync/model/monitor-entities.ts';
import type { OutboxItemStatus } from '@/sync/model/outbox.ts';
import type { SyncRecord } from '@/sync/model/sync-record.ts';
import type { SyncConflictStore } from '../outbox/conflict-store.ts';

const RECENT_CONFLICTS = 8;
const RECENT_AUDIT_EVENTS = 12;

type FigureStores = Pick<Stores, 'outbox' | 'syncRecords' | 'audit'>;

/**
 * A failed outbox item still counts as waiting. `failedCount` is taken from the sync records
 * instead, so the two figures must not be added up.
 */
const WAITING = ['pending', 'processing', 'failed'] as const satisfies readonly OutboxItemStatus[];

export interface LocalSyncState {
  pendingByEntity: EntityCounts;
  pendingCount: number;
  failedCount: number;
  conflictCount: number;
  deadLetterCount: number;
  undecidedTextCount: number;
  discardedCount: number;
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
  private readonly conflicts: Pick<SyncConflictStore, 'list'>;

  constructor(stores: FigureStores, conflicts: Pick<SyncConflictStore, 'list'>) {
    this.stores = stores;
    this.conflicts = conflicts;
  }

  async read(): Promise<LocalSyncState> {
    const { syncRecords, audit } = this.stores;
    // The names follow the order of the queries below; a query inserted in one list needs its name
    // at the same place in the other.
    const [pendingByEntity, pendingCount, failedCount, discardedCount, troubles, latest, events] =
      await Promise.all([
        this.countByEntity(),
        this.countWaitingItems(),
        syncRecords.countByStatus('failed'),
        syncRecords.countByStatus('discarded'),
        this.readTroubles(),
        syncRecords.page({ index: 'lastSuccessAt', limit: 1, descending: true }),
        audit.listLatest(RECENT_AUDIT_EVENTS),
      ]);
    // The full list of refused records stays out of the state; only the summaries of its newest
    // entries go in.
    const { givenUp, ...troubleCounts } = troubles;
    return {
      pendingByEntity,
      pendingCount,
      failedCount,
      discardedCount,
      ...troubleCounts,
      lastSuccessAt: latest[0]?.lastSuccessAt,
      recentConflicts: givenUp.slice(0, RECENT_CONFLICTS).map(toConflictSummary),
      recentAuditTrail: events.map(({ id, eventType, entityName, entityId, occurredAt }) => {
        return { id, eventType, entityName, entityId, occurredAt, summary: `${entityName}:${entityId}` };
      }),
    };
  }

  /** What needs a person: a choice, or a change that was given up. No record is counted as both. */
  async readTroubles() {
    const [choices, refused] = await Promise.all([
      this.conflicts.list(),
      listRefusedSyncRecords(this.stores.syncRecords),
    ]);
    const choicesById = new Map(choices.map((choice) => [choice.id, choice]));
    // A refused record without a choice stays. With a choice about texts it stays only as a dead
    // letter, and with another kind of choice it drops out, since that choice already counts it.
    const givenUp = refused.filter(({ entityName, entityId, syncStatus }) => {
      const choice = choicesById.get(syncConflictId(entityName, entityId));
      // Nothing else waits for a text: what the server refused besides it has to be told.
      return !choice || (isAboutTexts(choice) && syncStatus === 'dead_letter');
    });
    const deadLetterCount = givenUp.filter(({ syncStatus }) => syncStatus === 'dead_letter').length;
    const undecidedTextCount = choices.filter(isAboutTexts).length;
    // Choices that are not about texts, plus refused records that are not dead letters. With 3
    // choices, 1 of them about texts, and 4 records of which 2 are dead letters: 3 - 1 + 4 - 2 =
    // 4.
    const conflictCount = choices.length - undecidedTextCount + givenUp.length - deadLetterCount;
    return { givenUp, conflictCount, deadLetterCount, undecidedTextCount };
  }

  private async countByEntity(): Promise<EntityCounts> {
    const counts = createZeroEntityCounts();
    const countType = (name: string) => this.stores.outbox.countByAggregateType(name);
    await Promise.all(
      ENTITY_COUNT_KEYS.map(async (key) => {
        // Several queued type names can add up under one key. Each key fills its own slot, so the
        // order in which the counts arrive does not matter.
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

/**
 * Counts all values at the same time; an empty list gives 0.
 */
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

/** Newest first. */
export async function listRefusedSyncRecords(
  syncRecords: Pick<Stores['syncRecords'], 'listByStatus'>,
): Promise<SyncRecord[]> {
  const [conflicts, givenUp] = [
    await syncRecords.listByStatus('conflict'),
    await syncRecords.listByStatus('dead_letter'),
  ];
  const refused = [...conflicts, ...givenUp];
  // The swapped arguments put the greatest `updatedAt` first. This is the newest only while the
  // text sorts in time order, and the cut to recent conflicts relies on it.
  return refused.sort((a, b) => compareCodeUnits(b.updatedAt, a.updatedAt));
}
