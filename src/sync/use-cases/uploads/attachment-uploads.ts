/*
 * Goes through the encounters with open files, sends what this device can send and notes in each
 * attachment how it went. A file is first marked as uploading, then posted, and then given its
 * outcome; files that only another device has get a message instead. Requests take time, so each
 * write goes through `change`, which looks for the same file in the encounter as it is by then and
 * drops the result if it's gone. An encounter is queued for the server only when the outcome is
 * news to it.
 */
import type { EncounterAttachment } from '@/encounters/domain/model/attachment.ts';
import {
  ATTACHMENT_ELSEWHERE_MESSAGE,
  type AttachmentOutcome,
  addOutcome,
  attachmentHasNoSource,
  attachmentNeedsUpload,
  isNewsToServer,
  isSameFile,
} from '@/encounters/domain/model/attachment-upload.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { failureMessage } from '@/lib/failures.ts';
import type { SyncCycleWatch } from '@/sync/model/cycle-watch.ts';
import type { AttachmentBackendLimits } from '@/sync/model/server.ts';
import { postEncounterAttachment } from './attachment-endpoint.ts';
import { type FileContents, findFileOf } from './file-contents.ts';
import { type ChangedOwner, changeFile, type FileOwners } from './file-owners.ts';
import type { OpenFiles } from './open-files.ts';

export interface AttachmentUploadsDependencies {
  openFiles: Pick<OpenFiles, 'listEncounters'>;
  encounters: FileOwners<Encounter>;
  files: FileContents;
  /** Null as long as the server hasn't said what it takes. */
  getAttachmentBackendLimits: () => Promise<AttachmentBackendLimits | null>;
}

/** Sends the files of the encounters, one after the other. */
export class AttachmentUploads {
  private readonly deps: AttachmentUploadsDependencies;

  constructor(deps: AttachmentUploadsDependencies) {
    this.deps = deps;
  }

  /** Gives how many encounters were queued, so that the server learns how their files stand. */
  async uploadPendingEncounterAttachments({ signal, progressed }: SyncCycleWatch): Promise<number> {
    // A set, because an encounter with three uploaded files is queued for each but counts once.
    const queued = new Set<string>();
    for (const { id, attachments } of await this.deps.openFiles.listEncounters()) {
      for (const attachment of attachments.filter(attachmentNeedsUpload)) {
        // Checked before each file, so a sync told to end starts no further one; what was queued
        // until then still counts.
        if (signal.aborted) return queued.size;
        if (!(await this.isOursToSend(id, attachment))) await this.noteElsewhere(id, attachment);
        else if (await this.uploadEncounterAttachment(id, attachment, signal)) queued.add(id);
        progressed();
      }
    }
    return queued.size;
  }

  /**
   * An entry that names a source is taken as ours without a look at the files; if the file is
   * missing after all, `findFile` says so. Only an entry without one costs a search under its
   * derived key.
   */
  private async isOursToSend(encounterId: string, attachment: EncounterAttachment): Promise<boolean> {
    if (!attachmentHasNoSource(attachment)) return true;
    return (await findFileOf(this.deps.files, attachment, this.keyOf(encounterId, attachment))) !== null;
  }

  /** Tells the user of this device; the server knows from the device that has the file. */
  private async noteElsewhere(encounterId: string, attachment: EncounterAttachment): Promise<void> {
    const { uploadStatus, uploadError } = attachment;
    // Otherwise each run would write the same message into the encounter again.
    if (uploadStatus === 'failed' && uploadError === ATTACHMENT_ELSEWHERE_MESSAGE) return;
    await this.store(encounterId, attachment, fail(ATTACHMENT_ELSEWHERE_MESSAGE));
  }

  /** True when its encounter was queued. */
  private async uploadEncounterAttachment(
    encounterId: string,
    attachment: EncounterAttachment,
    signal: AbortSignal,
  ): Promise<boolean> {
    // Catches whatever goes wrong in `send`, from asking for the limits to the request, so one
    // file can't stop those after it. `||` also replaces an empty message.
    const outcome = await this.send(encounterId, attachment, signal).catch((error: unknown) =>
      fail(failureMessage(error) || 'Falha ao enviar anexo do atendimento.'),
    );
    // A sync that was told to end says nothing about the file: the next one takes it up again.
    if (outcome === null || (signal.aborted && outcome.uploadStatus === 'failed')) return false;
    return this.store(encounterId, attachment, outcome);
  }

  /** Null when the file was replaced or removed before it could be sent. */
  private async send(
    encounterId: string,
    attachment: EncounterAttachment,
    signal: AbortSignal,
  ): Promise<AttachmentOutcome | null> {
    const limits = await this.deps.getAttachmentBackendLimits();
    // A file of exactly the limit is still sent: with 2,000,000 bytes, 2,000,001 is the first size
    // refused. While the limits are unknown, the server decides.
    if (limits && attachment.size > limits.maxAttachmentBytes) return refuse(describeLimit(limits));
    const localBlobKey = this.keyOf(encounterId, attachment);
    const content = await this.findFile(localBlobKey, attachment);
    if (typeof content === 'string') return refuse(content);
    // Marked before the request and without queueing, since an upload under way is no news to the
    // server. The key is written down too, so an entry that came without one has it from now on.
    const started = await this.change(encounterId, attachment, ({ uploadError: _outdated, ...current }) => {
      return {
        ...current,
        localBlobKey,
        uploadStatus: 'uploading',
        lastUploadAttemptAt: new Date().toISOString(),
      };
    });
    // `started` is null when the file is no longer in the encounter; then nothing is posted and
    // the null goes on to the caller.
    return started && postEncounterAttachment(encounterId, attachment, content, signal);
  }

  private keyOf(encounterId: string, { id, localBlobKey }: EncounterAttachment): string {
    return localBlobKey ?? this.deps.files.encounterAttachmentBlobKey(encounterId, id);
  }

  /** The file, or why there is none to send. */
  private async findFile(key: string, { content, mimeType }: EncounterAttachment): Promise<Blob | string> {
    const { files } = this.deps;
    const stored = await files.getBlob(key);
    // An empty stored file counts as missing as long as the entry carries its content inline.
    if (stored && stored.size > 0) return stored;
    if (!content) {
      return stored
        ? 'Arquivo local vazio. Reanexe o arquivo original para reenviar.'
        : 'Arquivo local não está mais disponível. Reanexe o arquivo para reenviar.';
    }
    const inline = files.base64ToBlob(content, mimeType || undefined);
    if (inline.size === 0) return 'Arquivo vazio. Reanexe o arquivo original para reenviar.';
    // Kept under the key, so that the next attempt finds the file without decoding it again.
    await files.putBlob(key, inline);
    return inline;
  }

  private async store(
    encounterId: string,
    sent: EncounterAttachment,
    outcome: AttachmentOutcome,
  ): Promise<boolean> {
    // Compared with the entry as it was before this attempt, not with the stored one, which has
    // since been marked as uploading and lost its error. A second 503 with the same message is
    // thus recognised as no news.
    const isNews = isNewsToServer(sent, addOutcome(sent, outcome));
    // Applied to the current entry, so what was changed in it during the upload stays.
    const changed = await this.change(encounterId, sent, (current) => addOutcome(current, outcome), isNews);
    return changed?.isQueued ?? false;
  }

  private change(
    encounterId: string,
    sent: EncounterAttachment,
    change: (attachment: EncounterAttachment) => EncounterAttachment,
    isNews = false,
  ): Promise<ChangedOwner<Encounter> | null> {
    // Gets the encounter from the store and not from the list of this run. It gives null when
    // `changeFile` finds no entry with the same file, and then there is nothing to write.
    const changeEncounter = (encounter: Encounter): Encounter | null => {
      const attachments = changeFile(encounter.attachments, (current) => isSameFile(current, sent), change);
      return attachments && { ...encounter, attachments };
    };
    return this.deps.encounters.change(encounterId, changeEncounter, isNews);
  }
}

/**
 * For failures that may pass: the next run tries the file again.
 */
function fail(uploadError: string): AttachmentOutcome {
  return { uploadStatus: 'failed', uploadError };
}

/**
 * For failures that another attempt can't mend: the file isn't tried again as it stands.
 */
function refuse(uploadError: string): AttachmentOutcome {
  return { uploadStatus: 'failed_permanent', uploadError };
}

function describeLimit({ attachmentBackend, maxAttachmentBytes }: AttachmentBackendLimits): string {
  return `Arquivo excede o limite do backend ${attachmentBackend.toUpperCase()} (${maxAttachmentBytes} bytes).`;
}
