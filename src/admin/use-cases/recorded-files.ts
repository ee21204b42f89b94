import { firstNonBlankText, isNonBlankText, storedFields } from '@/lib/values.ts';
import type { BackupRows } from '@/store/types.ts';

export interface RecordedFile {
  /** Under which it lies on this device; empty where it never did. */
  key: string;
  name: string;
  /** Whoever lacks it can fetch it from the clinic's server. */
  isUploaded: boolean;
}

interface StoredFile {
  localBlobKey: string;
  fileName: string;
  uploadStatus: string;
  storageKey: string;
  /** Pictures of products have names of their own for all of it. */
  localBlobId: string;
  fileNameOriginal: string;
  remoteUrl: string;
}

/** The files that the clinic's records name. */
export function listRecordedFiles({ animals, encounters, products }: BackupRows): RecordedFile[] {
  return [
    ...animals.map(({ photo }) => photo),
    ...encounters.flatMap(({ attachments }) => attachments),
    ...products.flatMap(({ assets }) => assets),
  ].map((file) => {
    const stored = storedFields<StoredFile>(file);
    return {
      key: firstNonBlankText(stored.localBlobKey, stored.localBlobId),
      name: firstNonBlankText(stored.fileName, stored.fileNameOriginal),
      isUploaded:
        (stored.uploadStatus === 'uploaded' && isNonBlankText(stored.storageKey)) ||
        isNonBlankText(stored.remoteUrl),
    };
  });
}
