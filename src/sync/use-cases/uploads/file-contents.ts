import type { LocalFiles } from '../outdated-files.ts';

/** The part of the blob store that sending and fetching files needs. */
export interface FileContents extends Omit<LocalFiles, 'deleteOutdatedBlob'> {
  getBlob(key: string): Promise<Blob | null>;
  putBlob(key: string, content: Blob): Promise<void>;
  base64ToBlob(text: string, mimeType?: string): Blob;
}

/** An empty file is none: nobody could open it, and the server refuses it. */
export async function findContent(files: FileContents, key: string | undefined): Promise<Blob | null> {
  const content = key?.trim() ? await files.getBlob(key) : null;
  return content && content.size > 0 ? content : null;
}
