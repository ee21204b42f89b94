import type { Table } from 'dexie';
import type { PlainObject } from '@/lib/values.ts';
import { getDatabase } from './database.ts';
import { isRowWithId, type RowWithId, readPages } from './row-pages.ts';
import type { StoreName } from './tables.ts';
import { onRowsWritten } from './written-rows.ts';

export interface WatchedRows {
  list(): Promise<RowWithId[]>;
}

/** Beyond this, reading the whole table is quicker than fetching one row after the other. */
const MANY_ROWS = 2_000;

/** The rows of a table that a test picks out. Reads them all once, and from then on only what has changed. */
export function watchRows(name: StoreName, isWanted: (row: PlainObject) => boolean): WatchedRows {
  return new TableWatch(name, isWanted);
}

class TableWatch implements WatchedRows {
  private readonly name: StoreName;
  private readonly isWanted: (row: PlainObject) => boolean;
  /** Rows that may be wanted: those of the last reading and all that changed since. Null: any row may be. */
  private candidates: Set<string> | null = null;
  private isListening = false;
  private lastReading: Promise<unknown> = Promise.resolve();

  constructor(name: StoreName, isWanted: (row: PlainObject) => boolean) {
    this.name = name;
    this.isWanted = isWanted;
  }

  /** One reading after the other: two at once would each know only half of the changes. */
  list(): Promise<RowWithId[]> {
    const reading = this.lastReading.then(() => this.read());
    this.lastReading = reading.catch(() => {});
    return reading;
  }

  private async read(): Promise<RowWithId[]> {
    this.listen();
    const { candidates } = this;
    this.candidates = new Set();
    try {
      const rows = candidates === null ? await this.readAll() : await this.readSome(candidates);
      for (const { id } of rows) this.candidates?.add(id);
      return rows;
    } catch (error) {
      this.candidates = null;
      throw error;
    }
  }

  private listen(): void {
    if (this.isListening) return;
    this.isListening = true;
    onRowsWritten(this.name, (ids) => this.noteChanges(ids));
  }

  private noteChanges(ids: readonly string[] | null): void {
    if (ids === null) this.candidates = null;
    else for (const id of ids) this.candidates?.add(id);
    if (this.candidates && this.candidates.size > MANY_ROWS) this.candidates = null;
  }

  private get table(): Table<unknown, string> {
    return getDatabase().table(this.name);
  }

  private async readSome(ids: ReadonlySet<string>): Promise<RowWithId[]> {
    return (await this.table.bulkGet([...ids])).filter(isRowWithId).filter(this.isWanted);
  }

  private async readAll(): Promise<RowWithId[]> {
    const picked: RowWithId[] = [];
    for await (const page of readPages(this.table))
      picked.push(...page.filter(isRowWithId).filter(this.isWanted));
    return picked;
  }
}
