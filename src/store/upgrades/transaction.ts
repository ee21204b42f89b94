import type { Stored } from '@/lib/values.ts';
import type { IndexName, StoreName, StoreRows } from '../tables.ts';

/** A row as an earlier version, an import or another device left it: known fields, unknown contents. */
export type StoredRow<Name extends StoreName> = Stored<StoreRows[Name]>;

/** The little that upgrade steps and data repairs need of a table. */
export interface UpgradeTable<Name extends StoreName> {
  get(key: string): Promise<StoredRow<Name> | undefined>;
  /** The whole table in memory, in key order; `whereAnyOf` and `rewrite` spare that. */
  toArray(): Promise<StoredRow<Name>[]>;
  /** Every value that an indexed field takes, once, read from the index without the rows. */
  uniqueKeys(index: IndexName<Name>): Promise<string[]>;
  whereAnyOf(index: IndexName<Name>, values: readonly string[]): Promise<StoredRow<Name>[]>;
  put(row: StoredRow<Name>): Promise<void>;
  bulkPut(rows: readonly StoredRow<Name>[]): Promise<void>;
  delete(key: string): Promise<void>;
  /** Passes every row through `change`, a few at a time; a row for which it gives nothing stays as it is. */
  rewrite(change: (row: StoredRow<Name>) => StoredRow<Name> | undefined): Promise<void>;
}

/**
 * What an upgrade step or a data repair works on: the open transaction of the database, or the records of a
 * backup in memory. Inside it await nothing but these tables: a timer, a fetch or a lazy import lets the
 * browser commit the first half.
 */
export interface UpgradeTransaction {
  table<Name extends StoreName>(name: Name): UpgradeTable<Name>;
}

/** Corrects records that an earlier version or an import left wrong. One that throws keeps the clinic out. */
export type DataRepairRoutine = (transaction: UpgradeTransaction) => Promise<void>;
