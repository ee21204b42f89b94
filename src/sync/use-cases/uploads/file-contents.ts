/** The part of the blob store that sending and fetching files needs. */
export interface FileContents {
  photoBlobKey(entityType: string, id: string): string;
  encounterAttachmentBlobKey(encounterId: string, attachmentId: string): string;
  getBlob(key: string): Promise<Blob | null>;
  putBlob(key: string, content: Blob): Promise<void>;
  base64ToBlob(text: string, mimeType?: string): Blob;
}

interface FileEntry {
  size: number;
  localBlobKey?: string;
}

/** An empty file is none: nobody could open it, and the server refuses it. */
export async function findContent(files: FileContents, key: string | undefined): Promise<Blob | null> {
  const content = key?.trim() ? await files.getBlob(key) : null;
  return content && content.size > 0 ? content : null;
}

/**
 * The file that the entry means. One that came back from another device names none of this device, and yet its own
 * may still lie under the usual key; or else the one that it took the place of, which has another size.
 */
export async function findFileOf(
  files: FileContents,
  { localBlobKey, size }: FileEntry,
  usualKey: string,
): Promise<Blob | null> {
  if (localBlobKey?.trim()) return findContent(files, localBlobKey);
  const content = await findContent(files, usualKey);
  return size > 0 && content?.size !== size ? null : content;
}
