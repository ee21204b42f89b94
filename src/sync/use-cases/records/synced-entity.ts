import type { PlainObject } from '@/lib/values.ts';
import type { StoreName } from '@/store/types.ts';
import type { SyncConflictRecord, VersionChoice } from '@/sync/model/conflict.ts';
import type { StandsWhole } from '@/sync/model/merge-rules.ts';
import type { OutboxItem } from '@/sync/model/outbox.ts';
import type { ReplacedFields } from '@/sync/model/replaced-fields.ts';

/** How one kind of record, changed on another device or held in a newer version by the server, is stored here. */
export interface SyncedEntity {
  /** What people call such a record. */
  label: string;
  versions: 'merged' | StandsWhole;
  /** Names under which the feed sends it, compared exactly. */
  pulledAs: readonly string[];
  /**
   * Names under which a refused push is settled, compared exactly. They differ from `pulledAs` on purpose:
   * earlier versions queued some kinds under names that the feed never sends.
   */
  settledAs: readonly string[];
  /** What a deletion made on another device does to the record here. */
  onPulledDeletion: 'store-as-deleted' | 'ignore';
  /** What a pulled change does to a record whose own change hasn't been sent yet. */
  whileUnsent: 'skip' | 'apply';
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
  /** Gives the record these fields again, as all others have them; null: nobody else has the record. */
  putBack?(id: string, replaced: ReplacedFields): Promise<void>;
  /** The waiting change as it has to go out at this moment. */
  prepare?(waiting: OutboxItem): Promise<OutboxItem>;
  /** The server has taken what `prepare` gave. */
  noteAccepted?(sent: OutboxItem): Promise<void>;
  /**
   * For kinds of which no version wins: after a refused push makes one of the server's and this device's, stores
   * it, and queues it if it says more than the server's.
   */
  join?(servers: PlainObject): Promise<void>;
  /** Joins the version that somebody chose with the stored one and sends it. */
  sendChosen?(version: PlainObject): Promise<void>;
  /** For texts that two people wrote: both as they now stand. */
  renewQuestion?(question: SyncConflictRecord): Promise<SyncConflictRecord>;
  /** The chosen one goes out. */
  settleTexts?(question: SyncConflictRecord, choice: VersionChoice): Promise<void>;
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
  kind: Pick<SyncedEntity, 'label' | 'versions' | 'pulledAs' | 'tables' | 'whileUnsent'> &
    Partial<SyncedEntity>,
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
