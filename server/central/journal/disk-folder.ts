/*
 * Keeps a journal and a set of named files in one folder on the disk, locked from construction to
 * close. The journal goes through one open descriptor: appends and cuts are synchronous and adjust
 * the tracked size, while syncing is a separate step, so an append alone may not survive a power
 * cut. Content that replaces a whole file is written to a draft, synced and then renamed, so the
 * name leads to the old or the new content.
 */
import fs from 'node:fs';
import { open, readFile, rename } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { randomId } from '@/lib/ids.ts';
import type { DataFolder } from './data-folder.ts';
import { lockFolder } from './folder-lock.ts';

const syncData = promisify(fs.fdatasync);

export class DiskFolder implements DataFolder {
  readonly #path: string;
  readonly #unlock: () => void;
  #journal: number;
  #journalSize: number;

  constructor(path: string) {
    this.#path = path;
    fs.mkdirSync(join(path, 'files'), { recursive: true });
    // The folder must exist by now, since the lock is a file in it; the journal is opened only
    // once the lock is held.
    this.#unlock = lockFolder(path);
    this.#journal = fs.openSync(this.#journalPath, 'a+');
    this.#journalSize = fs.fstatSync(this.#journal).size;
    syncFolder(path);
  }

  get #journalPath(): string {
    return join(this.#path, 'journal.jsonl');
  }

  get journalSize(): number {
    return this.#journalSize;
  }

  readJournal(position: number, length: number): Buffer {
    const buffer = Buffer.allocUnsafe(length);
    const size = fs.readSync(this.#journal, buffer, 0, length, position);
    // Near the journal's end fewer bytes come back than were asked for, and none at its end. The
    // cut also hides what `allocUnsafe` left in the rest of the buffer.
    return buffer.subarray(0, size);
  }

  appendToJournal(lines: Buffer): void {
    try {
      fs.appendFileSync(this.#journal, lines);
    } catch (failure) {
      // A full disk takes part of a line; the next one would be glued to it.
      fs.ftruncateSync(this.#journal, this.#journalSize);
      throw failure;
    }
    this.#journalSize += lines.length;
  }

  cutJournal(size: number): void {
    fs.ftruncateSync(this.#journal, size);
    this.#journalSize = size;
  }

  replaceJournal(lines: Iterable<Buffer>): void {
    const draftPath = `${this.#journalPath}.new`;
    const draft = fs.openSync(draftPath, 'w');
    for (const line of lines) fs.appendFileSync(draft, line);
    fs.fsyncSync(draft);
    fs.closeSync(draft);
    // Not before the loop is done: the lines may still be read from the old journal while the
    // draft is written. The old descriptor would go on pointing at the replaced file, hence the
    // new one below.
    fs.closeSync(this.#journal);
    fs.renameSync(draftPath, this.#journalPath);
    syncFolder(this.#path);
    this.#journal = fs.openSync(this.#journalPath, 'a+');
    this.#journalSize = fs.fstatSync(this.#journal).size;
  }

  syncJournal(): Promise<void> {
    return syncData(this.#journal);
  }

  async saveFile(name: string, content: Uint8Array): Promise<void> {
    const path = join(this.#path, 'files', name);
    // Two devices can send one file at the same moment.
    const draftPath = `${path}.${randomId()}`;
    const draft = await open(draftPath, 'w');
    try {
      await draft.writeFile(content);
      await draft.sync();
    } finally {
      await draft.close();
    }
    await rename(draftPath, path);
    syncFolder(join(this.#path, 'files'));
  }

  async readFile(name: string): Promise<Uint8Array | null> {
    try {
      return await readFile(join(this.#path, 'files', name));
    } catch {
      return null;
    }
  }

  close(): void {
    // The journal is closed before the lock goes, so the next owner never shares it with this one.
    fs.closeSync(this.#journal);
    this.#unlock();
  }
}

/** Without this a power cut can take back a file's new name although its content was synced. */
function syncFolder(path: string): void {
  if (process.platform === 'win32') return;
  const folder = fs.openSync(path, 'r');
  fs.fsyncSync(folder);
  fs.closeSync(folder);
}
