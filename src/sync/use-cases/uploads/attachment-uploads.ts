import type { EncounterAttachment } from '@/encounters/domain/model/attachment.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import {
  ATTACHMENT_ELSEWHERE_MESSAGE,
  type AttachmentOutcome,
  attachmentHasNoSource,
  attachmentNeedsUpload,
  isNewsToServer,
  isSameFile,
} from '@/sync/model/attachment-upload.ts';
import type { SyncCycleWatch } from '@/sync/model/cycle-watch.ts';
import type { AttachmentBackendLimits } from '@/sync/model/server.ts';
import { postEncounterAttachment } from './attachment-endpoint.ts';
import { type FileContents, findContent } from './file-contents.ts';
import type { FileOwners } from './file-owners.ts';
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

  /** Gives the encounters that were queued, so that the server learns how their files stand. */
  async uploadPendingEncounterAttachments({ signal, progressed }: SyncCycleWatch): Promise<string[]> {
    const queued = new Set<string>();
    for (const { id, attachments } of await this.deps.openFiles.listEncounters()) {
      for (const attachment of attachments.filter(attachmentNeedsUpload)) {
        if (signal.aborted) return [...queued];
        if (await this.uploadEncounterAttachment(id, attachment, signal)) queued.add(id);
        progressed();
      }
    }
    return [...queued];
  }

  /** True when its encounter was queued. */
  private async uploadEncounterAttachment(
    encounterId: string,
    attachment: EncounterAttachment,
    signal: AbortSignal,
  ): Promise<boolean> {
    const outcome = await this.send(encounterId, attachment, signal).catch(describeFailure);
    // A sync that was told to end says nothing about the file: the next one takes it up again.
    if (outcome === null || (signal.aborted && outcome.uploadStatus !== 'uploaded')) return false;
    ...
  }
}
