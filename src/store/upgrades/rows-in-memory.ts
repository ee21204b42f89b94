/*
 * Stands in for the database: keeps tables as maps from key to row and offers them through the
 * same asynchronous interface that steps and repairs use. Rows go in with `replace`, are changed
 * through `table` and come out in key order with `list`. Beneath, a table keeps its rows and their
 * indexes in step, since `put` and `delete` change both.
 */
import { compareCodeUnits } from '@/lib/sorting.ts';
import { type PlainObject, storedFields } from '@/lib/values.ts';
import { BACKUP_STORE_KEY_FIELD, isStoreName, type StoreName, type StoreRows } from '../tables.ts';
import { textOr } from './stored-values.ts';
import type { UpgradeTable, UpgradeTransaction } from './transaction.ts';

/** Tables that lie in memory, for the steps and repairs that usually go over the database. */
export class RowsInMemory implements UpgradeTransaction {
  private readonly tables = new Map<string, TableInMemory>();

  /** Rows need a key of text, each its own. */
  replace(name: string, rows: readonly PlainObject[]): void {
    const table = new TableInMemory(name);
    for (const row of rows) table.put(row);
    this.tables.set(name, table);
  }

  drop(name: string): void {
    this.tables.delete(name);
  }

  list(name: string): PlainObject[] {
    return this.tableOf(name).list();
  }

  /**
   * The handle holds on to the table it found, so one taken before `replace` or `drop` goes on
   * working with the old rows. Writes store a shallow copy: fields set on the caller's object
   * afterwards don't reach the table.
   */
  table<Name extends StoreName>(name: Name): UpgradeTable<Name> {
    const table = this.tableOf(name);
    const read = (row: PlainObject) => storedFields<StoreRows[Name]>(row);
    return {
      get: async (key) => {
        const row = table.get(key);
        return row && read(row);
      },
      toArray: async () => table.list().map(read),
      uniqueKeys: async (index) => table.valuesOf(index),
      whereAnyOf: async (index, values) => table.findAnyOf(index, values).map(read),
      put: async (row) => table.put({ ...row }),
      bulkPut: async (rows) => {
        for (const row of rows) table.put({ ...row });
      },
      delete: async (key) => table.delete(key),
      rewrite: async (change) => {
        // `list` gives a new array, so rows put during the loop don't disturb it.
        for (const row of table.list()) {
          const changed = change(read(row));
          if (changed) table.put({ ...changed });
        }
      },
    };
  }

  private tableOf(name: string): TableInMemory {
    const table = this.tables.get(name) ?? new TableInMemory(name);
    this.tables.set(name, table);
    return table;
  }
}

class TableInMemory {
  private readonly keyField: string;
  private readonly rows = new Map<string, PlainObject>();
  /** The keys of the rows by each value of a field. Made when first asked for, then kept up. */
  private readonly indexes = new Map<string, Map<string, Set<string>>>();

  constructor(name: string) {
    this.keyField = isStoreName(name) ? BACKUP_STORE_KEY_FIELD[name] : 'id';
  }

  get(key: string): PlainObject | undefined {
    return this.rows.get(key);
  }

  /** In the order of their keys, as the database gives them. */
  list(): PlainObject[] {
    return [...this.rows].sort(([a], [b]) => compareCodeUnits(a, b)).map(([, row]) => row);
  }

  put(row: PlainObject): void {
    const key = textOr(row[this.keyField]);
    // Takes the former row's values out of the indexes first: when a status goes from `open` to
    // `paid`, the key must leave the set of `open`, or `findAnyOf` would still find the row there.
    this.delete(key);
    this.rows.set(key, row);
    for (const [field, index] of this.indexes) enter(index, row[field], key);
  }

  delete(key: string): void {
    const row = this.rows.get(key);
    if (!row) return;
    this.rows.delete(key);
    for (const [field, index] of this.indexes) {
      for (const value of textsOf(row[field])) index.get(value)?.delete(key);
    }
  }

  valuesOf(field: string): string[] {
    // `delete` leaves empty sets behind, and a value that no row has any more must not be listed.
    return [...this.indexOf(field)].filter(([, keys]) => keys.size > 0).map(([value]) => value);
  }

  findAnyOf(field: string, values: readonly string[]): PlainObject[] {
    const index = this.indexOf(field);
    // A set, because a row with a list in the field can match several values and must come back
    // once.
    const keys = new Set(values.flatMap((value) => [...(index.get(value) ?? [])]));
    return [...keys].map((key) => this.rows.get(key)).filter((row) => row !== undefined);
  }

  private indexOf(field: string): Map<string, Set<string>> {
    const known = this.indexes.get(field);
    if (known) return known;
    const index = new Map<string, Set<string>>();
    for (const [key, row] of this.rows) enter(index, row[field], key);
    this.indexes.set(field, index);
    return index;
  }
}

function enter(index: Map<string, Set<string>>, value: unknown, key: string): void {
  for (const text of textsOf(value)) {
    const keys = index.get(text);
    if (keys) keys.add(key);
    else index.set(text, new Set([key]));
  }
}

/**
 * A list counts with each text in it, like a multi-entry index. Numbers, null and missing fields
 * give no entry, so a row can't be found by them.
 */
function textsOf(value: unknown): string[] {
  const values: unknown[] = Array.isArray(value) ? value : [value];
  return values.filter((entry) => typeof entry === 'string');
}
