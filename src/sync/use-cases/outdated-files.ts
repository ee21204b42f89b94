/** The part of the blob store that removes the files which a pulled change replaced. */
export interface LocalFiles {
  photoBlobKey(entityType: string, id: string): string;
  encounterAttachmentBlobKey(encounterId: string, attachmentId: string): string;
  /** Unless it has the given size, or was stored only just now. */
  deleteOutdatedBlob(key: string, currentSize: number): Promise<void>;
}

interface FileEntry {
  size: number;
  localBlobKey?: string;
  content?: string;
}

/**
 * An entry that names no file of this device, and yet one lies under its key: the file that it had before
 * another device replaced it. It would be shown, and sent as the new one. A file of the stated size is the
 * entry's own.
 */
export async function dropOutdatedFile(files: LocalFiles, key: string, entry: FileEntry): Promise<void> {
  if (entry.localBlobKey || entry.content || !entry.size) return;
  await files.deleteOutdatedBlob(key, entry.size);
}
