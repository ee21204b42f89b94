import { withIds } from '@/lib/ids.ts';
import { readRecords } from '@/lib/stored-values.ts';
import {
  isNonBlankText,
  isOneOf,
  type PlainObject,
  storedFields,
  UPLOAD_STATUSES,
  type UploadStatus,
} from '@/lib/values.ts';

/** A file of an encounter: an exam result, an image, a report. Its content lies in the device's blob store. */
export interface EncounterAttachment {
  /** Stays when the file is replaced. */
  id: string;
  fileName: string;
  mimeType: string;
  /** Bytes. */
  size: number;
  description: string;
  /** Null when the file concerns the whole encounter. */
  animalId: string | null;
  authorId?: string;
  authorName?: string;
  /** "sha256:" and the digest of the file in lower-case hexadecimal. */
  contentHash: string;
  /** Pages of a PDF to print; without them and without `printMaxPages`, all. */
  printPageNumbers?: number[];
  printMaxPages?: number;
  /** The file inline, as older records hold it; the next save moves it to the blob store. */
  content?: string;
  /** Key of the content in this device's blob store; never sent to the server. */
  localBlobKey?: string;
  /** Absent counts as pending. */
  uploadStatus?: UploadStatus;
  uploadAttempts?: number;
  uploadError?: string;
  uploadedAt?: string;
  lastUploadAttemptAt?: string;
  /** The server's key and address of its copy. */
  storageKey?: string;
  publicUrl?: string;
  remoteChecksum?: string;
  createdAt: string;
}

const isText = (value: unknown) => typeof value === 'string';

const OPTIONAL_FIELD_CHECKS = {
  content: isText,
  localBlobKey: isNonBlankText,
  storageKey: isText,
  publicUrl: isText,
  uploadStatus: (value) => isOneOf(UPLOAD_STATUSES, value),
  uploadAttempts: (value) => typeof value === 'number',
  uploadError: isText,
  uploadedAt: isText,
  lastUploadAttemptAt: isText,
  remoteChecksum: isText,
} satisfies { [Field in keyof EncounterAttachment]?: (value: unknown) => boolean };

export function readAttachments(values: unknown): EncounterAttachment[] {
  return withIds(readRecords(values, readAttachment), 'attach');
}

/** Unusable fields are left out, so that whoever needs a key or an address only asks whether it is there. */
export function readAttachment(value: unknown): EncounterAttachment {
  const read: PlainObject = { ...storedFields<EncounterAttachment>(value) };
  for (const [field, isUsable] of Object.entries(OPTIONAL_FIELD_CHECKS)) {
    if (!isUsable(read[field])) delete read[field];
  }
  // Records from before the upload states: what the server has a key for, it holds.
  if (!read['uploadStatus'] && read['storageKey']) read['uploadStatus'] = 'uploaded';
  return storedFields<EncounterAttachment>(read) as EncounterAttachment;
}
