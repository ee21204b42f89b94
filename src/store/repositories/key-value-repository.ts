import type { Table } from 'dexie';
import { getDatabase } from '../database.ts';
import type { KeyValueRow } from '../rows.ts';
import type { StoreName } from '../tables.ts';

type KeyValueStoreName = Extract<
  StoreName,
  'company' | 'catalogs' | 'appState' | 'reproducaoFichas' | 'fiscalConfigs'
>;

/** Named values, several owners to a table. Whoever reads a value checks its shape. */
export class KeyValueRepository {
  private readonly storeName: KeyValueStoreName;

  constructor(storeName: KeyValueStoreName) {
    this.storeName = storeName;
  }

  private get table(): Table<KeyValueRow, string> {
    return getDatabase().table(this.storeName);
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
