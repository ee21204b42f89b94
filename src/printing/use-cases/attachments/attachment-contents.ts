/*
 * Looks for the bytes of one attachment in four places, from the cheapest to the dearest, and
 * stops at the first that yields a file. Each place answers with a `BlobResolution` instead of
 * throwing, so a failure in one becomes a code in the detail and the search goes on. What the
 * server delivers is written under the key that the local step reads, which is how a second search
 * gets by without a network. The other public methods build on this search or on its local step.
 */
import { failureMessage } from '@/lib/failures.ts';
import { isNonBlankText } from '@/lib/values.ts';
import { withTimeout } from '@/platform/time-limit.ts';
import type { AttachmentPrintSource, BlobResolution } from '../../model/prepared-attachment.ts';
import { RemoteAttachments, type RemoteFiles, resolveAttachmentStorageKey } from './remote-attachments.ts';

const BLOB_READ_TIMEOUT_MS = 8_000;
const ENCOUNTER_FILE = /^encounters\/([^/]+)\/attachments\/([^/]+)\//;

/** The part of the blob store that attachments need. */
export interface AttachmentFiles {
  encounterAttachmentBlobKey(encounterId: string, attachmentId: string): string;
  getBlob(key: string): Promise<Blob | null>;
  putBlob(key: string, blob: Blob): Promise<void>;
  base64ToBlob(text: string, mimeType?: string): Blob;
}

/** Finds the files of encounters: on this device, in the record itself, or on the clinic's server. */
export class AttachmentContents {
  private readonly files: AttachmentFiles;
  private readonly remote: RemoteFiles;

  constructor(files: AttachmentFiles, remote: RemoteFiles) {
    this.files = files;
    this.remote = remote;
  }

  /** For what is fetched in one go; see `RemoteAttachments`. */
  openConnection(): RemoteAttachments {
    return new RemoteAttachments(this.remote);
  }

  /** What comes from the server stays on the device. */
  async resolveAttachmentBlob(
    attachment: AttachmentPrintSource,
    connection = this.openConnection(),
  ): Promise<BlobResolution> {
    // The steps are functions, so a later one doesn't start before the earlier ones came back
    // empty. A step that had nothing to look for adds no code, while one that failed does.
    const details: string[] = [];
    const steps = [
      () => readPickedFile(attachment),
      () => this.readLocalFile(attachment),
      () => this.readInlineContent(attachment),
      () => this.fetchFile(attachment, connection),
    ];
    for (const step of steps) {
      const { blob, errorDetail } = await step();
      if (errorDetail) details.push(errorDetail);
      // A file can come with codes: if the local copy was missing and the server had it, the
      // result is the blob together with "local_blob_missing".
      if (blob) return { blob, ...(details.length > 0 && { errorDetail: details.join('|') }) };
    }
    return { blob: null, errorDetail: details.join('|') || 'attachment_content_missing' };
  }

  async hasLocalAttachmentContent(attachment: AttachmentPrintSource): Promise<boolean> {
    if (isNonBlankText(attachment.content)) return true;
    return (await this.readLocalFile(attachment)).blob !== null;
  }

  /** Makes the file available without a network. */
  async ensureAttachmentContent(attachment: AttachmentPrintSource): Promise<boolean> {
    if (await this.hasLocalAttachmentContent(attachment)) return true;
    const { blob } = await this.resolveAttachmentBlob(attachment);
    // A blob alone isn't enough here: it may have been fetched without being stored, because the
    // write failed or no local key could be formed. Hence the second look at the device.
    return blob !== null && this.hasLocalAttachmentContent(attachment);
  }

  async loadImageAttachmentBlob(attachment: AttachmentPrintSource): Promise<BlobResolution> {
    const type = attachment.mimeType ?? '';
    // Checked before the search, so that a PDF costs no request.
    if (!isImageType(type)) return { blob: null, errorDetail: 'attachment_not_image' };
    const found = await this.resolveAttachmentBlob(attachment);
    // The type of the found blob outweighs the recorded one, which counts where the blob has none.
    // A record of "image/jpeg" with a "text/html" blob is refused.
    return found.blob && !isImageType(found.blob.type || type)
      ? { blob: null, errorDetail: 'attachment_blob_not_image' }
      : found;
  }

  private async readLocalFile(attachment: AttachmentPrintSource): Promise<BlobResolution> {
    const key = this.localKeyOf(attachment);
    // Without a key there was nothing to read, which is no failure and leaves no code.
    if (key === '') return { blob: null };
    try {
      const blob = await withTimeout(this.files.getBlob(key), BLOB_READ_TIMEOUT_MS, 'local_blob_timeout');
      // An outdated copy is reported like a missing one, which sends the search on to the server.
      if (blob === null || isOutdated(attachment, blob))
        return { blob: null, errorDetail: 'local_blob_missing' };
      return blob.size > 0 ? { blob } : { blob: null, errorDetail: 'local_blob_empty' };
    } catch (error) {
      return { blob: null, errorDetail: `local_blob_failed:${failureMessage(error) || 'unknown_error'}` };
    }
  }

  private readInlineContent({ content, mimeType }: AttachmentPrintSource): BlobResolution {
    if (!isNonBlankText(content)) return { blob: null };
    try {
      const blob = this.files.base64ToBlob(content, mimeType?.trim() || undefined);
      return blob.size > 0 ? { blob } : { blob: null, errorDetail: 'inline_base64_blob_empty' };
    } catch (error) {
      return { blob: null, errorDetail: `base64_blob_failed:${failureMessage(error) || 'unknown_error'}` };
    }
  }

  private async fetchFile(
    attachment: AttachmentPrintSource,
    connection: RemoteAttachments,
  ): Promise<BlobResolution> {
    const fetched = await connection.fetch(attachment);
    const key = this.localKeyOf(attachment);
    // Without a key the file still serves this call, but can't be kept.
    if (fetched.blob === null || key === '') return fetched;
    try {
      await this.files.putBlob(key, fetched.blob);
      return fetched;
    } catch (error) {
      // On a full disk it serves this once.
      const errorDetail = `remote_blob_cache_failed:${failureMessage(error) || 'unknown_error'}`;
      return { ...fetched, errorDetail };
    }
  }

  private localKeyOf(attachment: AttachmentPrintSource): string {
    if (isNonBlankText(attachment.localBlobKey)) return attachment.localBlobKey.trim();
    // From "encounters/E1/attachments/A1/laudo.pdf" come E1 and A1. Reading and storing both get
    // their key here; if they differed, a fetched file would not be found again.
    const stored = ENCOUNTER_FILE.exec(resolveAttachmentStorageKey(attachment, this.remote));
    const [, encounterId, attachmentId] = stored ?? [];
    return encounterId && attachmentId
      ? this.files.encounterAttachmentBlobKey(encounterId, attachmentId)
      : '';
  }
}

function readPickedFile({ blob }: AttachmentPrintSource): BlobResolution {
  if (!blob) return { blob: null };
  return blob.size > 0 ? { blob } : { blob: null, errorDetail: 'inline_blob_empty' };
}

/** A colleague replaced the file: what lies here under the usual key is the one before. */
function isOutdated({ localBlobKey, size = 0 }: AttachmentPrintSource, { size: storedSize }: Blob): boolean {
  // Sizes are compared under the derived key alone, and where both are known: a copy of 12 bytes
  // is outdated when the record says 4. An empty copy passes, and `readLocalFile` then reports it
  // as empty.
  return !isNonBlankText(localBlobKey) && storedSize > 0 && size > 0 && storedSize !== size;
}

function isImageType(type: string): boolean {
  return type.trim().toLowerCase().startsWith('image/');
}
