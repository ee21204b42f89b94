import type { PlainObject } from '@/lib/values.ts';
import type { StoreName } from '@/store/types.ts';
import type { OutboxItem } from '../model/outbox.ts';

export interface VersionChoice {
  localRecord: PlainObject;
  remoteRecord: PlainObject;
}

/** How one kind of record, changed on another device or held in a newer version by the server, is stored here. */
export interface SyncedEntity {
  /** Names under which the feed sends it, compared exactly. */
  pulledAs: readonly string[];
  /**
   * Names under which a refused push is settled, compared exactly. They differ from `pulledAs` on purpose:
   * earlier versions queued some kinds under names that the feed never sends.
   */
  settledAs: readonly string[];
  /** What a deletion made on another device does to the record here. */
  onPulledDeletion: 'store-as-deleted' | 'remove' | 'ignore';
  /** What a pulled change does to a record whose own change hasn't been sent yet. */
  whileUnsent: 'skip' | 'merge' | 'apply';
  /**
   * The tables that storing it writes. The unsent changes are checked in the same transaction, or a record
   * saved during the pull would be overwritten.
   */
  tables: readonly StoreName[];
  /** Each of another record. */
  storePulled(records: readonly PlainObject[]): Promise<void>;
  /** Stores the server's version after a refused push. */
  storeServerVersion(record: PlainObject): Promise<void>;
  readUpdatedAt(id: string): Promise<string | undefined>;
  /** For `merge`: the record to store, from the pulled one and what this device holds. */
  merge?(pulled: PlainObject, unsent: boolean): Promise<PlainObject>;
  /** After a refused push both versions become one, and nobody has to choose between them. */
  isMergedAfterRefusal?: boolean;
  /** Unless two people wrote the same text: then both versions, merged in all else. */
  findChoice?(remoteRecord: PlainObject): Promise<VersionChoice | undefined>;
  remove?(id: string): Promise<void>;
  /** Adds to a queued record what this device has learned since of where the server keeps its files. */
  completeFiles?(queued: PlainObject): Promise<PlainObject>;
  /** For records whose screens show whether the server has them. */
  markSynced?(id: string): Promise<void>;
}

export function findEntityOf(
  { aggregateType }: OutboxItem,
  entities: readonly SyncedEntity[],
): SyncedEntity | undefined {
  return entities.find(({ settledAs }) => settledAs.includes(aggregateType));
}

/** For kinds whose use case decides by itself what to take over, and which the server never refuses. */
export function takenInBy(
  storePulled: SyncedEntity['storePulled'],
  kind: Pick<SyncedEntity, 'pulledAs' | 'tables' | 'whileUnsent'> & Partial<SyncedEntity>,
): SyncedEntity {
  return {
    settledAs: kind.pulledAs,
    onPulledDeletion: 'ignore',
    storePulled,
    storeServerVersion: (record) => storePulled([record]),
    readUpdatedAt: async () => undefined,
    ...kind,
  };
}

/** One after the other: each of them may change the same stored value. */
export function eachOf(store: (record: PlainObject) => Promise<void>): SyncedEntity['storePulled'] {
  return async (records) => {
    for (const record of records) await store(record);
  };
}
