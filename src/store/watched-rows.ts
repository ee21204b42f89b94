import Dexie, { type ObservabilitySet, RangeSet, type Table } from 'dexie';
import { isNonBlankText, isPlainObject, type PlainObject } from '@/lib/values.ts';
import { getDatabase } from './database.ts';
import type { StoreName } from './tables.ts';

export type WatchedRow = PlainObject & { id: string };

export interface WatchedRows {
  list(): Promise<WatchedRow[]>;
}

/** All encounters of ten years at once would fill a phone's memory. */
const PAGE_ROWS = 500;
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
  list(): Promise<WatchedRow[]> {
    const reading = this.lastReading.then(() => this.read());
    this.lastReading = reading.catch(() => {});
    return reading;
  }

  private async read(): Promise<WatchedRow[]> {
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

  /** Hears the writes of every open tab. */
  private listen(): void {
    if (this.isListening) return;
    this.isListening = true;
    Dexie.on('storagemutated', (parts) => this.noteChanges(parts));
  }

  private noteChanges(parts: ObservabilitySet): void {
    for (const [part, keys] of Object.entries(parts)) {
      // "all" comes when the browser wakes a page that it kept asleep, and that heard nothing meanwhile.
      if (part !== 'all' && !part.endsWith(`/${this.name}/`)) continue;
      for (const { from, to } of new RangeSet().add(keys)) {
        if (typeof from === 'string' && from === to) this.candidates?.add(from);
        else this.candidates = null;
      }
    }
    if (this.candidates && this.candidates.size > MANY_ROWS) this.candidates = null;
  }

  private get table(): Table<unknown, string> {
    return getDatabase().table(this.name);
  }

  private async readSome(ids: ReadonlySet<string>): Promise<WatchedRow[]> {
    return this.pick(await this.table.bulkGet([...ids]));
  }

  private async readAll(): Promise<WatchedRow[]> {
    const picked: WatchedRow[] = [];
    let lastId = '';
    for (;;) {
      const page = await this.table.where(':id').above(lastId).limit(PAGE_ROWS).toArray();
      picked.push(...this.pick(page));
      const last = page.at(-1);
      if (page.length < PAGE_ROWS || !isWatchedRow(last)) return picked;
      lastId = last.id;
    }
  }

  private pick(rows: readonly unknown[]): WatchedRow[] {
    return rows.filter(isWatchedRow).filter(this.isWanted);
  }
}

function isWatchedRow(row: unknown): row is WatchedRow {
  return isPlainObject(row) && isNonBlankText(row['id']);
}
