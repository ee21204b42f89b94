import type { PlainObject } from '@/lib/values.ts';
import type { Change, Journal } from '../journal/journal.ts';
import type { Table } from '../journal/table.ts';
import { EncounterNumbers } from './encounter-numbers.ts';
import type { StoredVersion } from './verdict.ts';

export interface StoredRecord extends StoredVersion {
  type: string;
  operation: 'upsert' | 'delete';
  encounterNumber?: string;
  /** The clinic's running number of the latest change: the record's place in the feed. */
  change: number;
}

export interface FeedPage {
  items: { aggregateType: string; operation: 'upsert' | 'delete'; record: PlainObject }[];
  lastChange: number;
  hasMore: boolean;
}

/** All records of one clinic, and the order in which they changed. */
export class ClinicRecords {
  readonly encounterNumbers = new EncounterNumbers();
  readonly #journal: Journal;
  readonly #records: Table<StoredRecord>;
  /** Keys by change number; a record that changed again leaves a gap at its earlier place. */
  readonly #feed: (string | undefined)[] = [undefined];
  readonly #counts = new Map<string, number>();

  constructor(journal: Journal, tenantId: string) {
    this.#journal = journal;
    this.#records = journal.table(`records of ${tenantId}`);
    const inOrder = [...this.#records.entries()].sort(([, a], [, b]) => a.change - b.change);
    for (const [key, record] of inOrder) this.#enter(key, record);
  }

  get(type: string, id: string): StoredRecord | undefined {
    return this.#records.get(keyOf(type, id));
  }

  read(type: string, id: string): PlainObject {
    return this.#records.readBody(keyOf(type, id));
  }

  count(type: string): number {
    return this.#counts.get(type) ?? 0;
  }

  /** Moves the record to the feed's end. The other change is stored with it or not at all. */
  save(id: string, version: Omit<StoredRecord, 'change'>, content: PlainObject, other: Change): void {
    const key = keyOf(version.type, id);
    const previous = this.#records.get(key);
    const record = { ...version, change: this.#feed.length };
    this.#journal.write([this.#records.change(key, record), other], content);
    if (previous) this.#leave(previous);
    this.#enter(key, record);
  }

  readFeed(afterChange: number, limit: number): FeedPage {
    // A number that was never given comes from a server whose data were replaced by older ones.
    let lastChange = afterChange < this.#feed.length ? afterChange : 0;
    const items: FeedPage['items'] = [];
    for (let change = lastChange + 1; change < this.#feed.length; change++) {
      const key = this.#feed[change];
      const record = key === undefined ? undefined : this.#records.get(key);
      if (key === undefined || !record) continue;
      if (items.length === limit) return { items, lastChange, hasMore: true };
      const { type: aggregateType, operation } = record;
      items.push({ aggregateType, operation, record: this.#records.readBody(key) });
      lastChange = change;
    }
    return { items, lastChange, hasMore: false };
  }

  #enter(key: string, { type, change, encounterNumber }: StoredRecord): void {
    while (this.#feed.length < change) this.#feed.push(undefined);
    this.#feed.push(key);
    this.#counts.set(type, this.count(type) + 1);
    if (encounterNumber) this.encounterNumbers.remember(key.slice(keyOf(type, '').length), encounterNumber);
  }

  #leave({ type, change }: StoredRecord): void {
    this.#feed[change] = undefined;
    this.#counts.set(type, this.count(type) - 1);
  }
}

function keyOf(type: string, id: string): string {
  return `${type}/${id}`;
}
