/*
 * Stores changes as lines appended to a journal and keeps the latest value of each key in memory.
 * A write goes to the folder first and to the maps after it; the maps are rebuilt at construction
 * by replaying the lines. Bodies aren't kept in memory: an entry holds the place of its line, from
 * which the body is read on demand. Writing doesn't sync, so a caller must await `durable` before
 * it tells anyone of a change.
 */
import { asPlainObject, type PlainObject } from '@/lib/values.ts';
import type { DataFolder } from './data-folder.ts';
import { Table } from './table.ts';

export type Change = readonly [table: string, key: string, value: unknown];

export interface Entry {
  value: unknown;
  position: number;
  /** Of the line, counted for its first change only: that one owns the line's body. */
  length: number;
}

/**
 * Used both to read the journal and to gather lines for its replacement. It doesn't limit a line,
 * which may span several blocks.
 */
const BLOCK_SIZE = 1 << 20;
const LINE_END = '\n'.charCodeAt(0);
const BODY_START = '\t'.charCodeAt(0);

/**
 * Everything the server knows, as a file that only grows. A line holds changes that belong together and at
 * most one body, behind a tab: `[["clients","c1",{…}]]⇥{…}`. JSON text contains neither tabs nor line ends.
 */
export class Journal {
  readonly #folder: DataFolder;
  readonly #tables = new Map<string, Map<string, Entry>>();
  /**
   * Grows by an entry's length when its key is written again. A line's later changes count as 0,
   * so this is an estimate of what compacting would free.
   */
  #supersededBytes = 0;
  #latestSync = Promise.resolve();
  #isSyncWaiting = false;
  #hasUnsynced = false;

  constructor(folder: DataFolder) {
    this.#folder = folder;
    this.#replay();
    // With a journal of 300 bytes, 160 superseded ones lead to a rewrite and 150 don't.
    if (this.#supersededBytes > folder.journalSize / 2) this.#compact();
  }

  table<T>(name: string): Table<T> {
    return new Table<T>(this, name, this.#entriesOf(name));
  }

  write(changes: readonly Change[], body?: PlainObject): void {
    const line = toLine(changes, body && JSON.stringify(body));
    // Taken before the append, which moves the size on: the old end is where this line starts.
    const position = this.#folder.journalSize;
    this.#folder.appendToJournal(line);
    // Comes after the append, so that a failed one leaves the maps as they were.
    this.#apply(changes, position, line.length);
    this.#hasUnsynced = true;
  }

  readBody(entry: Entry): PlainObject {
    const line = this.#folder.readJournal(entry.position, entry.length);
    // An entry of length 0 reads an empty buffer, finds no tab and so gives an empty body.
    const bodyAt = line.indexOf(BODY_START) + 1;
    return bodyAt === 0 ? {} : asPlainObject(JSON.parse(line.toString('utf8', bodyAt)));
  }

  /**
   * Resolves once all that was written before is safe. Requests that come while the disk is busy share the
   * next sync; after a failed one nothing is acknowledged any more.
   */
  durable(): Promise<void> {
    if (this.#hasUnsynced && !this.#isSyncWaiting) {
      this.#isSyncWaiting = true;
      this.#latestSync = this.#latestSync.then(() => {
        // Both flags fall before the sync starts. A write that arrives while it runs may not be
        // covered by it, and so has to queue another one.
        this.#isSyncWaiting = false;
        this.#hasUnsynced = false;
        return this.#folder.syncJournal();
      });
    }
    return this.#latestSync;
  }

  #entriesOf(table: string): Map<string, Entry> {
    let entries = this.#tables.get(table);
    if (!entries) {
      entries = new Map();
      this.#tables.set(table, entries);
    }
    return entries;
  }

  #apply(changes: readonly Change[], position: number, lineLength: number): void {
    changes.forEach(([table, key, value], index) => {
      const entries = this.#entriesOf(table);
      this.#supersededBytes += entries.get(key)?.length ?? 0;
      entries.set(key, { value, position, length: index === 0 ? lineLength : 0 });
    });
  }

  #replay(): void {
    let wholeLinesEnd = 0;
    for (const { position, line } of this.#lines()) {
      this.#apply(readChanges(line, position), position, line.length);
      wholeLinesEnd = position + line.length;
    }
    // A kill in the middle of a write leaves a torn line that nobody was told about.
    if (wholeLinesEnd < this.#folder.journalSize) this.#folder.cutJournal(wholeLinesEnd);
  }

  #compact(): void {
    // The lines are produced lazily from the old journal and filtered by the old entries, so the
    // maps can be cleared only afterwards. The replay then finds the new positions.
    this.#folder.replaceJournal(inBlocks(this.#currentLines()));
    this.#tables.clear();
    this.#supersededBytes = 0;
    this.#replay();
  }

  *#currentLines(): Iterable<Buffer> {
    for (const { position, line } of this.#lines()) {
      const changes = readChanges(line, position);
      // A change is current if its key's entry still points at this very line.
      const isCurrent = ([table, key]: Change) => this.#entriesOf(table).get(key)?.position === position;
      const current = changes.filter(isCurrent);
      if (current.length === changes.length) yield line;
      else if (current.length > 0)
        yield toLine(current, current[0] === changes[0] ? bodyOf(line) : undefined);
    }
  }

  *#lines(): Iterable<{ position: number; line: Buffer }> {
    let position = 0;
    let rest = Buffer.alloc(0);
    for (;;) {
      // Continues behind the unfinished line. If the first read gives `ab⏎cd`, the line at 0 is
      // yielded, position becomes 3 and rest `cd`, so the next read starts at 5. A last line
      // without its end is never yielded.
      const read = this.#folder.readJournal(position + rest.length, BLOCK_SIZE);
      if (read.length === 0) return;
      const block = Buffer.concat([rest, read]);
      let start = 0;
      for (let end = block.indexOf(LINE_END); end >= 0; end = block.indexOf(LINE_END, start)) {
        yield { position: position + start, line: block.subarray(start, end + 1) };
        start = end + 1;
      }
      position += start;
      rest = block.subarray(start);
    }
  }
}

function toLine(changes: readonly Change[], body?: string): Buffer {
  return Buffer.from(`${JSON.stringify(changes)}${body === undefined ? '' : `\t${body}`}\n`);
}

function bodyOf(line: Buffer): string | undefined {
  const bodyAt = line.indexOf(BODY_START) + 1;
  // Leaves out the line end, because `toLine` adds one again.
  return bodyAt === 0 ? undefined : line.toString('utf8', bodyAt, line.length - 1);
}

function readChanges(line: Buffer, position: number): Change[] {
  // Only the part before the tab is parsed, so a replay doesn't pay for the bodies.
  const bodyAt = line.indexOf(BODY_START);
  try {
    return JSON.parse(line.toString('utf8', 0, bodyAt === -1 ? line.length : bodyAt));
  } catch {
    throw new Error(`O diário do servidor está danificado na posição ${position}: restaure uma cópia dele.`);
  }
}

function* inBlocks(lines: Iterable<Buffer>): Iterable<Buffer> {
  let block: Buffer[] = [];
  let size = 0;
  for (const line of lines) {
    block.push(line);
    size += line.length;
    if (size < BLOCK_SIZE) continue;
    yield Buffer.concat(block);
    block = [];
    size = 0;
  }
  // The remainder, which may be empty.
  yield Buffer.concat(block);
}
