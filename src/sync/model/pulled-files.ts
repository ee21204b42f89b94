import type { EncounterAttachment } from '@/encounters/domain/model/attachment.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { presentFields } from '@/lib/stored-values.ts';
import { isNonBlankText } from '@/lib/values.ts';
import type { AnimalPhoto } from '@/patients/model/animal.ts';
import { attachmentHasNoSource, attachmentNeedsUpload, isOnServer, isSameFile } from './attachment-upload.ts';

/*
 * Records travel without their files. What a pulled copy lacks is taken over from this device's copy as long
 * as both mean the same file: the key of another one would show the old file, and send it.
 */

export function mergePulledPhoto(
  pulled: AnimalPhoto | null,
  local: AnimalPhoto | null,
  isLocalChangeUnsent: boolean,
): AnimalPhoto | null {
  if (isLocalChangeUnsent) return local;
  const isOtherPicture = pulled?.size && local?.size && pulled.size !== local.size;
  return !pulled || !local || isOtherPicture ? pulled : withLocalFile(pulled, local);
}

/** The encounter once another device's version has arrived: that version, or this device's own while it is unsent. */
export function mergePulledEncounter(
  pulled: Encounter,
  own: Encounter,
  isLocalChangeUnsent: boolean,
): Encounter {
  const wasEmptied = pulled.attachments.length === 0 && hasOtherList(pulled, own);
  const attachments = wasEmptied
    ? own.attachments.filter(isLocalChangeUnsent ? isNeededHere : isWaitingForUpload)
    : mergeAttachmentUploadState(own.attachments, pulled.attachments, isLocalChangeUnsent);
  const version = isLocalChangeUnsent ? own : pulled;
  return { ...version, attachments, ...stampsOf(version, pulled, attachments) };
}

/** Whoever changes the list leaves a stamp; an encounter that was sent without it bears the old one, or none. */
function hasOtherList(pulled: Encounter, own: Encounter): boolean {
  const stamp = pulled.fieldHlc?.['attachments'];
  return stamp !== undefined && stamp !== own.fieldHlc?.['attachments'];
}

/**
 * The list bears the stamp of the version that it comes from. One mixed from two versions has none: either of
 * them, when it comes from the server, is another list.
 */
function stampsOf(
  { fieldHlc, attachments: ownList }: Encounter,
  pulled: Encounter,
  attachments: readonly EncounterAttachment[],
): Pick<Encounter, 'fieldHlc'> {
  if (!fieldHlc || isSameList(ownList, attachments)) return {};
  const { attachments: _outdated, ...stamps } = fieldHlc;
  const stamp = isSameList(pulled.attachments, attachments) ? pulled.fieldHlc?.['attachments'] : undefined;
  return { fieldHlc: { ...stamps, ...presentFields({ attachments: stamp }) } };
}

function isSameList(one: readonly EncounterAttachment[], other: readonly EncounterAttachment[]): boolean {
  return one.map(({ id }) => id).join() === other.map(({ id }) => id).join();
}

export function mergeAttachmentUploadState(
  local: readonly EncounterAttachment[],
  pulled: readonly EncounterAttachment[],
  isLocalChangeUnsent: boolean,
): EncounterAttachment[] {
  // Some writers send an encounter without its list, which the server then holds as empty.
  if (pulled.length === 0) return [...local];
  const merged = pulled.map((attachment) => {
    const own = local.find(({ id }) => id === attachment.id);
    return own ? mergeAttachment(attachment, own, isLocalChangeUnsent) : attachment;
  });
  if (!isLocalChangeUnsent) return merged;
  const others = local.filter((own) => !pulled.some(({ id }) => id === own.id));
  return [...merged, ...others.filter(isNeededHere)];
}

/** The unsent change names the file, and only this device can say where it lies. */
function isNeededHere({ storageKey, localBlobKey }: EncounterAttachment): boolean {
  return !storageKey || isNonBlankText(localBlobKey);
}

function isWaitingForUpload(attachment: EncounterAttachment): boolean {
  return attachmentNeedsUpload(attachment) && !attachmentHasNoSource(attachment);
}

/** Whether this device knows where the server keeps a file, and the server's own record no longer does. */
export function hasRecoveredServerKeys(
  merged: readonly EncounterAttachment[],
  pulled: readonly EncounterAttachment[],
): boolean {
  return merged.some(
    (own) => isOnServer(own) && pulled.some((sent) => isSameFile(sent, own) && !isOnServer(sent)),
  );
}

function mergeAttachment(
  pulled: EncounterAttachment,
  own: EncounterAttachment,
  isLocalChangeUnsent: boolean,
): EncounterAttachment {
  if (!isSameFile(pulled, own)) {
    // A file that was replaced here and isn't sent yet exists nowhere else.
    return isLocalChangeUnsent && !own.storageKey ? own : pulled;
  }
  const merged = withLocalFile(pulled, own);
  if (isOnServer(pulled)) return merged;
  const { storageKey, publicUrl, uploadedAt, uploadStatus = 'pending', uploadAttempts, uploadError } = own;
  if (isOnServer(own)) {
    return { ...merged, ...presentFields({ storageKey, publicUrl, uploadedAt }), uploadStatus: 'uploaded' };
  }
  const isWaitingHere = !pulled.storageKey && !pulled.publicUrl && own.localBlobKey;
  return isWaitingHere
    ? { ...merged, uploadStatus, ...presentFields({ uploadAttempts, uploadError }) }
    : merged;
}

interface LocalFile {
  localBlobKey?: string;
  content?: string;
}

function withLocalFile<File extends LocalFile>(pulled: File, { localBlobKey, content }: LocalFile): File {
  return {
    ...pulled,
    ...(isNonBlankText(localBlobKey) && { localBlobKey }),
    ...(isNonBlankText(content) && pulled.content === undefined && { content }),
  };
}
