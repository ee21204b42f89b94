import { textFields, usableFields } from '@/lib/stored-values.ts';
import {
  finiteNumberOr,
  isNonBlankText,
  isOneOf,
  storedFields,
  UPLOAD_STATUSES,
  type UploadStatus,
} from '@/lib/values.ts';

/** The picture itself lies in the blob store. */
export interface AnimalPhoto {
  fileName: string;
  mimeType: string;
  /** Bytes; 0 when unknown. */
  size: number;
  /** The picture inline, in records from older data: an address or bare base64 text. */
  content?: string;
  updatedAt: string;
  localBlobKey?: string;
  /** The server's copy, once uploaded. */
  storageKey?: string;
  publicUrl?: string;
  uploadStatus?: UploadStatus;
  uploadAttempts?: number;
  uploadError?: string;
  uploadedAt?: string;
  lastUploadAttemptAt?: string;
}

export function toAnimalPhotoRow(photo: unknown): AnimalPhoto {
  const stored = storedFields<AnimalPhoto>(photo);
  return {
    ...textFields(stored, ['fileName', 'mimeType', 'updatedAt']),
    size: finiteNumberOr(stored.size, 0),
    ...usableFields(stored, ['content', 'localBlobKey', 'storageKey', 'publicUrl'], isNonBlankText),
    ...usableFields(stored, ['uploadStatus'], isUploadStatus),
    ...usableFields(stored, ['uploadAttempts'], isNumber),
    ...usableFields(stored, ['uploadError', 'uploadedAt', 'lastUploadAttemptAt'], isText),
  };
}

/** A photo that the server knows by key has been uploaded, even if its row never said so. */
export function toAnimalPhotoEntity(photo: unknown): AnimalPhoto {
  const row = toAnimalPhotoRow(photo);
  const isUploaded = row.uploadStatus === undefined && row.storageKey !== undefined;
  return isUploaded ? { ...row, uploadStatus: 'uploaded' } : row;
}

/** What travels with the animal's record: everything but the picture. */
export function toAnimalPhotoMeta(photo: AnimalPhoto | null): AnimalPhoto | null {
  if (photo === null) return null;
  const { content, ...meta } = toAnimalPhotoRow(photo);
  return meta;
}

function isUploadStatus(value: unknown): value is UploadStatus {
  return isOneOf(UPLOAD_STATUSES, value);
}

function isNumber(value: unknown): value is number {
  return typeof value === 'number';
}

function isText(value: unknown): value is string {
  return typeof value === 'string';
}
