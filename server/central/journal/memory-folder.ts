/*
 * Holds the journal in one growing buffer and the files in a map, with the same methods as a
 * folder on the disk. It also remembers how much of the journal was synced, from which a copy can
 * be made as a crash would leave it.
 */
import type { DataFolder } from './data-folder.ts';

/** For tests: as fast as memory, and it can crash. */
export class MemoryFolder implements DataFolder {
  /**
   * Bytes in use; the buffer behind it is usually longer, so its own length says nothing about the
   * journal.
   */
  journalSize = 0;
  #journal = Buffer.alloc(64 * 1024);
  #syncedSize = 0;
  readonly #files = new Map<string, Uint8Array>();

  readJournal(position: number, length: number): Buffer {
    return this.#journal.subarray(position, Math.min(position + length, this.journalSize));
  }

  appendToJournal(lines: Buffer): void {
    const size = this.journalSize + lines.length;
    if (size > this.#journal.length) {
      // At 65,000 bytes in use, 1,000 more don't fit into 65,536: the new buffer gets 132,000, so
      // that growing stays rare.
      this.#journal = Buffer.concat([this.#journal.subarray(0, this.journalSize)], size * 2);
    }
    lines.copy(this.#journal, this.journalSize);
    this.journalSize = size;
  }

  cutJournal(size: number): void {
    this.journalSize = size;
    // Bytes that were cut off can't count as synced, or a later append would seem synced at once.
    this.#syncedSize = Math.min(this.#syncedSize, size);
  }

  replaceJournal(lines: Iterable<Buffer>): void {
    this.#journal = Buffer.concat([...lines]);
    this.journalSize = this.#journal.length;
    // Counts as synced without a further call, as a replacement on the disk does.
    this.#syncedSize = this.journalSize;
  }

  async syncJournal(): Promise<void> {
    this.#syncedSize = this.journalSize;
  }

  async saveFile(name: string, content: Uint8Array): Promise<void> {
    this.#files.set(name, content);
  }

  async readFile(name: string): Promise<Uint8Array | null> {
    return this.#files.get(name) ?? null;
  }

  close(): void {}

  /** What a power cut at this moment leaves, with `tornBytes` of what was not synced yet. */
  afterCrash(tornBytes = 0): MemoryFolder {
    const left = new MemoryFolder();
    left.appendToJournal(this.readJournal(0, this.#syncedSize + tornBytes));
    left.#syncedSize = left.journalSize;
    for (const [name, content] of this.#files) left.#files.set(name, content);
    return left;
  }
}
