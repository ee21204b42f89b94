import type { EncounterAttachment } from '@/encounters/domain/model/attachment.ts';
import { createId } from '@/lib/ids.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import { sha256Hex } from '@/platform/web-crypto.ts';
import { findAttachmentRefusal } from '../model/attachment-files.ts';

export interface AttachFileInput {
  encounterId: string;
  file: File;
  maxBytes: number;
  author: { id: string; fullName: string } | null;
  /** The attachment whose file this one takes the place of. */
  replaced?: EncounterAttachment | undefined;
}

interface AttachmentStore {
  keyOf(encounterId: string, attachmentId: string): string;
  put(key: string, content: Blob): Promise<void>;
}

/** Checks a file and stores it on the device; the visit knows of it once it is saved. */
export class AttachFileUseCase {
  private readonly files: AttachmentStore;

  constructor(files: AttachmentStore) {
    this.files = files;
  }

  execute({ encounterId, file, maxBytes, author, replaced }: AttachFileInput) {
    return answer(async () => {
      const firstBytes = new Uint8Array(await file.slice(0, 16).arrayBuffer());
      const refusal = findAttachmentRefusal(file, firstBytes, maxBytes);
      if (refusal) refuse(refusal);
      const contentHash = `sha256:${await sha256Hex(await file.arrayBuffer())}`;
      const id = replaced?.id ?? createId('attach');
      const key = this.files.keyOf(encounterId, id);
      // The file before stays where it is until the visit is saved: whoever gives up the change still has it.
      const localBlobKey = replaced ? `${key}:${createId('version')}` : key;
      await this.files.put(localBlobKey, file);
      const content = {
        fileName: file.name,
        mimeType: file.type,
        size: file.size,
        contentHash,
        localBlobKey,
        uploadStatus: 'pending' as const,
      };
      return {
        attachment: replaced ? replaceContent(replaced, content) : { ...content, ...describe(id, author) },
      };
    });
  }
}

type Content = Pick<
  EncounterAttachment,
  'fileName' | 'mimeType' | 'size' | 'contentHash' | 'localBlobKey' | 'uploadStatus'
>;

function describe(id: string, author: AttachFileInput['author']) {
  return {
    id,
    description: '',
    animalId: null,
    ...(author && { authorId: author.id, authorName: author.fullName }),
    createdAt: new Date().toISOString(),
  };
}

/** Nothing remains of the upload of the file before. */
function replaceContent(replaced: EncounterAttachment, content: Content): EncounterAttachment {
  const { content: _inline, storageKey, publicUrl, uploadedAt, uploadError, ...kept } = replaced;
  return { ...kept, ...content, uploadAttempts: 0 };
}
