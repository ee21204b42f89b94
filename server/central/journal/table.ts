import type { PlainObject } from '@/lib/values.ts';
import type { Change, Entry, Journal } from './journal.ts';

/** The current value of every key, held in memory; a body stays on the disk until it is asked for. */
export class Table<T> {
  readonly #journal: Journal;
  readonly #name: string;
  readonly #entries: Map<string, Entry>;

  constructor(journal: Journal, name: string, entries: Map<string, Entry>) {
    this.#journal = journal;
    this.#name = name;
    this.#entries = entries;
  }

  get size(): number {
    return this.#entries.size;
  }

  get(key: string): T | undefined {
    const entry = this.#entries.get(key);
    return entry && typedValue<T>(entry);
  }

  *values(): Iterable<T> {
    for (const entry of this.#entries.values()) yield typedValue<T>(entry);
  }

  *entries(): Iterable<[key: string, value: T]> {
    for (const [key, entry] of this.#entries) yield [key, typedValue<T>(entry)];
  }

  readBody(key: string): PlainObject {
    const entry = this.#entries.get(key);
    return entry ? this.#journal.readBody(entry) : {};
  }

  put(key: string, value: T): void {
    this.#journal.write([this.change(key, value)]);
  }

  /** For `Journal.write`, which stores several changes together or not at all. */
  change(key: string, value: T): Change {
    return [this.#name, key, value];
  }
}

/** A table's entries were all written by `change` of the same table. */
function typedValue<T>(entry: Entry): T {
  return entry.value as T;
}
