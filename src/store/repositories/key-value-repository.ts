import type { Table } from 'dexie';
import { getDatabase } from '../database.ts';
import type { KeyValueRow } from '../rows.ts';
import type { StoreName } from '../tables.ts';

type KeyValueStoreName = Extract<
  StoreName,
  'company' | 'catalogs' | 'appState' | 'reproducaoFichas' | 'fiscalConfigs'
>;

/** Values may be large, as a stay with all its doses. */
const PAGE_ROWS = 100;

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

  /** The rows whose keys begin so, each page read by itself. */
  async *pagesUnder(prefix: string): AsyncGenerator<KeyValueRow[]> {
    const end = `${prefix}\uffff`;
    let page = await this.table.where('key').startsWith(prefix).limit(PAGE_ROWS).toArray();
    while (page.length > 0) {
      yield page;
      const last = page.at(-1)?.key ?? end;
      if (page.length < PAGE_ROWS) return;
      page = await this.table.where('key').between(last, end, false).limit(PAGE_ROWS).toArray();
    }
  }

  async put(key: string, value: unknown): Promise<void> {
    await this.table.put({ key, value, updatedAt: new Date().toISOString() });
  }

  async remove(key: string): Promise<void> {
    await this.table.delete(key);
  }
}
