import { presentFields } from '@/lib/stored-values.ts';
import { firstNonBlankText, isNonBlankText, type PlainObject } from '@/lib/values.ts';
import { type EncounterAttachment, readAttachments } from './attachment.ts';
import type { Encounter } from './encounter.ts';

/** What came of sending an attachment. A permanent failure is never tried again. */
export type AttachmentOutcome =
  | { uploadStatus: 'uploaded'; storageKey: string; publicUrl: string }
  | { uploadStatus: 'failed' | 'failed_permanent'; uploadError: string };

export const ATTACHMENT_ELSEWHERE_MESSAGE =
  'Arquivo não está neste aparelho. Sincronize no aparelho onde o anexo foi criado, ou reanexe.';

const FAILURE_TEXTS: Readonly<Record<number, string>> = {
  413: 'Arquivo excede o limite configurado para anexos.',
  415: 'Tipo de arquivo não permitido para este campo.',
  422: 'Não foi possível validar o arquivo enviado.',
};

export function attachmentNeedsUpload(attachment: EncounterAttachment): boolean {
  const isSettled = attachment.uploadStatus === 'uploaded' || attachment.uploadStatus === 'failed_permanent';
  return !isSettled && !isOnServer(attachment);
}

export function attachmentHasNoSource(attachment: EncounterAttachment): boolean {
  const { localBlobKey, content, storageKey, publicUrl } = attachment;
  return ![localBlobKey, content, storageKey, publicUrl].some(isNonBlankText);
}

export function isPermanentUploadStatus(status: number): boolean {
  return [400, 413, 415, 422].includes(status);
}

export function describeAttachmentUploadFailure(status: number, serverError: unknown): string {
  const ownText =
    status >= 500
      ? 'Falha temporária ao enviar o anexo. O sistema tentará novamente.'
      : `Falha ao enviar anexo do atendimento (${status}).`;
  return firstNonBlankText(serverError, FAILURE_TEXTS[status], ownText);
}

/** The file may be replaced under the same id while it is on its way. */
export function isSameFile(a: EncounterAttachment, b: EncounterAttachment): boolean {
  return a.id === b.id && a.contentHash === b.contentHash;
}

export function addOutcome(
  { uploadError: _outdated, ...attachment }: EncounterAttachment,
  outcome: AttachmentOutcome,
): EncounterAttachment {
  const now = new Date().toISOString();
  return {
    ...attachment,
    ...outcome,
    uploadAttempts: (attachment.uploadAttempts ?? 0) + 1,
    lastUploadAttemptAt: now,
    ...(outcome.uploadStatus === 'uploaded' && { uploadedAt: now }),
  };
}

/** Whether the server would read something else about the file than before. */
export function isNewsToServer(before: EncounterAttachment, after: EncounterAttachment): boolean {
  const [known, sent] = [toSentAttachment(before), toSentAttachment(after)];
  return (['uploadStatus', 'uploadError', 'storageKey', 'publicUrl'] as const).some(
    (field) => known[field] !== sent[field],
  );
}

/**
 * An encounter about to be sent. It may have been queued before its files went up: what the stored attachments
 * have gained since is added.
 */
export function completeSentEncounter(queued: PlainObject, stored: Encounter | undefined): PlainObject {
  const known = stored?.attachments ?? [];
  const { attachments, deletedAt } = queued;
  if (Array.isArray(attachments)) return { ...queued, attachments: completeAttachments(attachments, known) };
  // Some events name only what they change. An empty list would take the files from every other device; but to a
  // deletion the server adds what it has itself, and this device may know less.
  return deletedAt ? queued : { ...queued, attachments: known.map(toSentAttachment) };
}

function completeAttachments(
  queued: readonly unknown[],
  stored: readonly EncounterAttachment[],
): EncounterAttachment[] {
  return readAttachments(queued).map((attachment) => {
    const own = stored.find((candidate) => isSameFile(candidate, attachment));
    return toSentAttachment({ ...own, ...attachment });
  });
}

/** Without what concerns only this device: where its copy lies, or that it has none. */
export function toSentAttachment(attachment: EncounterAttachment): EncounterAttachment {
  const { content: _content, localBlobKey: _key, uploadError, ...sent } = attachment;
  if (isOnServer(attachment)) return { ...sent, uploadStatus: 'uploaded' };
  const { uploadStatus = 'pending' } = attachment;
  if (uploadStatus !== 'failed_permanent' && attachmentHasNoSource(attachment)) {
    return { ...sent, uploadStatus: 'pending' };
  }
  return { ...sent, uploadStatus, ...presentFields({ uploadError }) };
}

export function isOnServer({ storageKey, publicUrl }: EncounterAttachment): boolean {
  return isNonBlankText(storageKey) && isNonBlankText(publicUrl);
}
