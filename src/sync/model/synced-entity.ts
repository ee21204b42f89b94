import type { PlainObject } from '@/lib/values.ts';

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
   * saved during the pull would be overwritten. Empty: it has a write queue of its own and is called outside.
   */
  tables: readonly string[];
  storePulled(record: PlainObject): Promise<void>;
  /** Stores the server's version after a refused push. */
  storeServerVersion(record: PlainObject): Promise<void>;
  readUpdatedAt(id: string): Promise<string | undefined>;
  /** For `merge`: the record to store, from the pulled one and what this device holds. */
  merge?(pulled: PlainObject, unsent: boolean): Promise<PlainObject>;
  remove?(id: string): Promise<void>;
}
