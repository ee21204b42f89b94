import type { Bytes } from './web-crypto.ts';

const FILE_ON_DISK = 'one-file';

/** A file that grows beyond what fits in memory. */
export interface GrowingFile {
  append(bytes: Bytes): Promise<void>;
  /** Writes over the first bytes. */
  replaceStart(bytes: Bytes): Promise<void>;
  finish(): Promise<Blob>;
  /** For one that won't be finished. */
  discard(): Promise<void>;
}

/**
 * In the browser's private file system, where the finished file stays until `removePrivateFile`. Browsers without
 * one keep it in memory.
 */
export async function createGrowingFile(name: string): Promise<GrowingFile> {
  const folder = await openPrivateFolder();
  if (!folder) return new FileInMemory();
  // An earlier file would stay until this one is finished, and a full device has no room for both.
  await folder.removeEntry(name).catch(() => {});
  const handle = await folder.getFileHandle(name, { create: true });
  // For as long as this page lives: the browser may still be copying the finished file to where the user wants it.
  void navigator.locks?.request(name, { mode: 'shared' }, () => new Promise(() => {}));
  return new PrivateFile(folder, handle, await handle.createWritable());
}

/** Leaves it where another window works with it. */
export async function removePrivateFile(name: string): Promise<void> {
  const folder = await openPrivateFolder();
  await navigator.locks?.request(name, { ifAvailable: true }, async (lock) => {
    if (!lock) return;
    await folder?.removeEntry(name).catch((error: unknown) => {
      if (!(error instanceof DOMException && error.name === 'NotFoundError')) throw error;
    });
  });
}

/**
 * Hands over the bytes as a file that lies on the disk. One made in memory stays there until the browser happens to
 * tidy up, and a thousand pictures in a row would fill it.
 */
export async function withFileOnDisk<Result>(
  bytes: Bytes,
  type: string,
  work: (file: Blob) => Promise<Result>,
): Promise<Result> {
  const folder = await openPrivateFolder();
  if (!folder) return work(new Blob([bytes], { type }));
  const handle = await folder.getFileHandle(FILE_ON_DISK, { create: true });
  try {
    const writable = await handle.createWritable();
    await writable.write(bytes);
    await writable.close();
    const file = await handle.getFile();
    return await work(file.slice(0, file.size, type));
  } finally {
    await folder.removeEntry(FILE_ON_DISK).catch(() => {});
  }
}

async function openPrivateFolder(): Promise<FileSystemDirectoryHandle | undefined> {
  // Some browsers offer the folder but no way to write from a page.
  if (!('createWritable' in (globalThis.FileSystemFileHandle?.prototype ?? {}))) return undefined;
  // Refused in private windows.
  return navigator.storage.getDirectory().catch(() => undefined);
}

class PrivateFile implements GrowingFile {
  private readonly folder: FileSystemDirectoryHandle;
  private readonly handle: FileSystemFileHandle;
  private readonly writable: FileSystemWritableFileStream;

  constructor(
    folder: FileSystemDirectoryHandle,
    handle: FileSystemFileHandle,
    writable: FileSystemWritableFileStream,
  ) {
    this.folder = folder;
    this.handle = handle;
    this.writable = writable;
  }

  append(bytes: Bytes): Promise<void> {
    return this.writable.write(bytes);
  }

  replaceStart(bytes: Bytes): Promise<void> {
    return this.writable.write({ type: 'write', position: 0, data: bytes });
  }

  async finish(): Promise<Blob> {
    await this.writable.close();
    return this.handle.getFile();
  }

  async discard(): Promise<void> {
    // A write that failed has already ended the stream.
    await this.writable.abort().catch(() => {});
    await this.folder.removeEntry(this.handle.name);
  }
}

class FileInMemory implements GrowingFile {
  private pieces: Bytes[] = [];

  async append(bytes: Bytes): Promise<void> {
    this.pieces.push(bytes);
  }

  async replaceStart(bytes: Bytes): Promise<void> {
    this.pieces[0]?.set(bytes);
  }

  async finish(): Promise<Blob> {
    return new Blob(this.pieces);
  }

  async discard(): Promise<void> {
    this.pieces = [];
  }
}
