import type { EncounterAttachment } from '@/encounters/domain/model/attachment.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { logger } from '@/platform/log.ts';

const log = logger.module('encounter-form-persistence');

export interface VisitFileStore {
  keyOf(encounterId: string, attachmentId: string): string;
  has(key: string): Promise<boolean>;
  put(key: string, content: Blob): Promise<void>;
  delete(key: string): Promise<void>;
  base64ToBlob(text: string, mimeType?: string): Blob;
}

/** The contents of a visit's attachments on this device. */
export class VisitFiles {
  private readonly files: VisitFileStore;

  constructor(files: VisitFileStore) {
    this.files = files;
  }

  /**
   * Records of early versions hold their files as text, some of them beside a key under which nothing lies. Gives the
   * keys under which these now lie, by attachment; one that can't be read stays where it is, and keeps nobody from
   * saving the visit.
   */
  async storeInlineFiles({ id, attachments }: Encounter): Promise<ReadonlyMap<string, string>> {
    const keys = new Map<string, string>();
    for (const { id: fileId, content, mimeType, localBlobKey } of attachments) {
      if (!content) continue;
      try {
        const isStored = localBlobKey !== undefined && (await this.files.has(localBlobKey));
        const key = isStored ? localBlobKey : this.files.keyOf(id, fileId);
        if (!isStored) await this.files.put(key, this.files.base64ToBlob(content, mimeType || undefined));
        keys.set(fileId, key);
      } catch (error) {
        log.warn('Falha ao mover anexo antigo para o armazenamento de arquivos.', {
          attachmentId: fileId,
          error: String(error),
        });
      }
    }
    return keys;
  }

  /** Only after a save: one that fails leaves the visit with the files it had. */
  async deleteUnused(before: Encounter, saved: Encounter): Promise<void> {
    const used = this.listKeys(saved);
    for (const key of this.listKeys(before).filter((stored) => !used.includes(stored))) {
      await this.files.delete(key).catch((error: unknown) => {
        log.warn('Falha ao remover blob local de anexo clínico.', {
          localBlobKey: key,
          error: String(error),
        });
      });
    }
  }

  private listKeys({ id, attachments }: Encounter): string[] {
    return attachments.map((file) => file.localBlobKey ?? this.files.keyOf(id, file.id));
  }
}

/** What lies in the store needs no text in the record. */
export function dropInlineFile(
  file: EncounterAttachment,
  storedKeys: ReadonlyMap<string, string>,
): EncounterAttachment {
  const { content, ...named } = file;
  const localBlobKey = storedKeys.get(file.id);
  return content && localBlobKey ? { ...named, localBlobKey } : file;
}
