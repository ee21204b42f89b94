/*
 * Keeps open conflicts as one list and their tally as one object, each under its own key of a
 * key-value table. Each change reads the whole value, alters it and writes it back inside a
 * transaction. Reading filters out damaged entries and counts, so the methods above it work with
 * checked values. Taking a conflict off the list and counting how it ended are separate calls.
 */
import { compareCodeUnits } from '@/lib/sorting.ts';
import { isFiniteNumber, optionalString, storedFields } from '@/lib/values.ts';
import type { Stores, TransactionRunner } from '@/store/types.ts';
import {
  type ConflictResolution,
  type DetectedConflict,
  EMPTY_CONFLICT_TELEMETRY,
  isAboutTexts,
  isStoredSyncConflict,
  type SyncConflictRecord,
  type SyncConflictRecorder,
  type SyncConflictTelemetry,
  syncConflictId,
} from '@/sync/model/conflict.ts';

export const SYNC_CONFLICTS_KEY = 'sync:conflicts';
export const SYNC_CONFLICT_TELEMETRY_KEY = 'sync:conflicts:telemetry';

/**
 * A resolution without a counter here does not compile, so a new kind cannot go uncounted
 * unnoticed.
 */
const RESOLUTION_COUNTERS = {
  keepLocal: 'resolvedKeepLocal',
  acceptRemote: 'resolvedAcceptRemote',
  dismissed: 'resolvedDismissed',
} as const satisfies Record<ConflictResolution, keyof SyncConflictTelemetry>;

export interface SyncConflictStoreDependencies {
  values: Pick<Stores['appStateKV'], 'get' | 'put'>;
  /** Over the table of `values`: two changes made at once, even in two tabs, would otherwise lose one. */
  transaction: TransactionRunner;
}

/** The edits that wait for a person's choice, and the tally of how earlier ones ended. */
export class SyncConflictStore implements SyncConflictRecorder {
  private readonly deps: SyncConflictStoreDependencies;

  constructor(deps: SyncConflictStoreDependencies) {
    this.deps = deps;
  }

  /**
   * A conflict has one id per record, so a later one takes the place of the earlier. A revision
   * that is left out is stored as null.
   */
  async record({ remoteRevision = null, ...detected }: DetectedConflict): Promise<SyncConflictRecord> {
    const id = syncConflictId(detected.aggregateType, detected.aggregateId);
    const conflict = { ...detected, id, remoteRevision, detectedAt: new Date().toISOString() };
    await this.deps.transaction.run(async () => {
      // Must be read inside the transaction: a list read before it could lack what another call
      // has just added.
      const held = await this.readList();
      const others = held.filter((other) => other.id !== id);
      await this.writeList([...others, conflict]);
      // A shorter list means that the record was already in conflict: the entry is renewed, but
      // neither the tally nor `lastDetectedAt` moves.
      if (others.length < held.length) return;
      await this.updateTelemetry(({ detected: count }) => ({
        detected: count + 1,
        lastDetectedAt: conflict.detectedAt,
      }));
    });
    return conflict;
  }

  /**
   * Leaves the list alone; removing the entry is up to `resolve`.
   */
  async recordResolution(resolution: ConflictResolution): Promise<void> {
    const counter = RESOLUTION_COUNTERS[resolution];
    await this.deps.transaction.run(async () =>
      this.updateTelemetry((telemetry) => ({
        [counter]: telemetry[counter] + 1,
        lastResolvedAt: new Date().toISOString(),
      })),
    );
  }

  async telemetry(): Promise<SyncConflictTelemetry> {
    const value = await this.deps.values.get(SYNC_CONFLICT_TELEMETRY_KEY, EMPTY_CONFLICT_TELEMETRY);
    const stored = storedFields<SyncConflictTelemetry>(value);
    return {
      detected: countOf(stored.detected),
      resolvedKeepLocal: countOf(stored.resolvedKeepLocal),
      resolvedAcceptRemote: countOf(stored.resolvedAcceptRemote),
      resolvedDismissed: countOf(stored.resolvedDismissed),
      lastDetectedAt: optionalString(stored.lastDetectedAt),
      lastResolvedAt: optionalString(stored.lastResolvedAt),
    };
  }

  /** Newest first. */
  async list(): Promise<SyncConflictRecord[]> {
    const conflicts = await this.readList();
    // `toISOString` writes times in UTC and at a fixed width, so comparing the text compares the
    // times. The list is a fresh array, which makes sorting in place harmless.
    return conflicts.sort((a, b) => compareCodeUnits(b.detectedAt, a.detectedAt));
  }

  async get(aggregateType: string, aggregateId: string): Promise<SyncConflictRecord | undefined> {
    const id = syncConflictId(aggregateType, aggregateId);
    return (await this.readList()).find((conflict) => conflict.id === id);
  }

  /**
   * Tells whether there was anything to remove: a second call for the same record gives false and
   * writes nothing.
   */
  async resolve(aggregateType: string, aggregateId: string): Promise<boolean> {
    const id = syncConflictId(aggregateType, aggregateId);
    return this.deps.transaction.run(async () => {
      const held = await this.readList();
      const others = held.filter((conflict) => conflict.id !== id);
      if (others.length === held.length) return false;
      await this.writeList(others);
      return true;
    });
  }

  async count(): Promise<number> {
    return (await this.readList()).length;
  }

  /** Nothing of them waits in the queue: they are on this device alone. */
  async countTexts(): Promise<number> {
    return (await this.readList()).filter(isAboutTexts).length;
  }

  private async readList(): Promise<SyncConflictRecord[]> {
    const value = await this.deps.values.get(SYNC_CONFLICTS_KEY, []);
    // Damaged entries are skipped here and thereby vanish from storage with the next `writeList`.
    return Array.isArray(value) ? value.filter(isStoredSyncConflict) : [];
  }

  private async writeList(conflicts: readonly SyncConflictRecord[]): Promise<void> {
    await this.deps.values.put(SYNC_CONFLICTS_KEY, conflicts);
  }

  /**
   * Call it inside a transaction, as it reads before it writes. `change` returns just the fields
   * that differ; the others are written back as `telemetry` read them, a damaged count therefore
   * as 0.
   */
  private async updateTelemetry(
    change: (telemetry: SyncConflictTelemetry) => Partial<SyncConflictTelemetry>,
  ): Promise<void> {
    const telemetry = await this.telemetry();
    await this.deps.values.put(SYNC_CONFLICT_TELEMETRY_KEY, { ...telemetry, ...change(telemetry) });
  }
}

/**
 * Keeps the tally usable: adding 1 to a stored '3' would otherwise give the text '31'.
 */
function countOf(value: unknown): number {
  return isFiniteNumber(value) && value >= 0 ? value : 0;
}
