import type { Table } from 'dexie';
import { getDatabase, type LocalDatabase } from '../database.ts';
import type { KeyValueRow } from '../rows.ts';
import type { StoreName } from '../tables.ts';

export type KeyValueStoreName = Extract<
  StoreName,
  'company' | 'catalogs' | 'appState' | 'xmlImports' | 'reproducaoFichas' | 'fiscalConfigs'
>;

export function getKeyValueTable(
  database: LocalDatabase,
  name: KeyValueStoreName,
): Table<KeyValueRow, string> {
  return database.table(name);
}

/** Named values, several owners to a table. Whoever reads a value checks its shape. */
export class KeyValueRepository {
  private readonly storeName: KeyValueStoreName;

  /** Purchase documents lie in rows of their own shape and have a repository of their own. */
  constructor(storeName: Exclude<KeyValueStoreName, 'xmlImports'>) {
    this.storeName = storeName;
  }

  protected get table(): Table<KeyValueRow, string> {
    return getKeyValueTable(getDatabase(), this.storeName);
  }

  /** A stored null is a value: the fallback is for a key without a row. */
  async get(key: string, fallback: unknown = null): Promise<unknown> {
    const row = await this.table.get(key);
    return row === undefined ? fallback : row.value;
  }

  async list(): Promise<KeyValueRow[]> {
    return this.table.toArray();
  }

  async put(key: string, value: unknown): Promise<void> {
    await this.table.put({ key, value, updatedAt: new Date().toISOString() });
  }

  async remove(key: string): Promise<void> {
    await this.table.delete(key);
  }
}
