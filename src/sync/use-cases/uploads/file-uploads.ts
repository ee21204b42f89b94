import { completeSentEncounter } from '@/encounters/domain/model/attachment-upload.ts';
import type { Stores } from '@/store/types.ts';
import type { SyncCycleWatch } from '@/sync/model/cycle-watch.ts';
import type { SyncEventEnvelope } from '@/sync/model/envelope.ts';
import type { SyncCycleSteps } from '../cycle/sync-cycle.ts';
import type { StartTimer } from '../cycle/timers.ts';
import { AttachmentUploads, type AttachmentUploadsDependencies } from './attachment-uploads.ts';
import { CompanyLogos, type CompanyProfileStore } from './company-logos.ts';
import type { FileContents } from './file-contents.ts';
import { FileOwners, type FileOwnersDependencies } from './file-owners.ts';
import { MissingFiles } from './missing-files.ts';
import { OpenFiles, type WatchRows } from './open-files.ts';
import { PhotoUploads } from './photo-uploads.ts';
import { ProductImageUploads } from './product-image-uploads.ts';

export interface FileUploadsDependencies extends Omit<FileOwnersDependencies, 'syncRecords'> {
  stores: Pick<Stores, 'animals' | 'products' | 'encounters' | 'syncRecords'>;
  files: FileContents;
  company: CompanyProfileStore;
  watchRows: WatchRows;
  getAttachmentBackendLimits: AttachmentUploadsDependencies['getAttachmentBackendLimits'];
  startTimer: StartTimer;
}

type FileSteps = Pick<SyncCycleSteps, 'uploadEncounterAttachments' | 'uploadImages' | 'downloadCompanyLogos'>;

export interface FileUploads {
  steps: FileSteps;
  missingFiles: MissingFiles;
  /** Completes an encounter about to be pushed with the server keys that its files have gained since. */
  prepareEnvelopeAttachments(envelope: SyncEventEnvelope): Promise<SyncEventEnvelope>;
}

/** The files' part of the sync, put together. */
export function createFileUploads(deps: FileUploadsDependencies): FileUploads {
  const { stores, files, company, getAttachmentBackendLimits, startTimer } = deps;
  const ownersDeps = { ...deps, syncRecords: stores.syncRecords };
  const openFiles = new OpenFiles(deps.watchRows);
  const logos = new CompanyLogos(company, files, deps.transactionOver);
  const attachments = new AttachmentUploads({
    openFiles,
    encounters: new FileOwners('encounters', stores.encounters, ownersDeps),
    files,
    getAttachmentBackendLimits,
  });
  const photos = new PhotoUploads({
    openFiles,
    animals: new FileOwners('animals', stores.animals, ownersDeps),
    files,
    startTimer,
  });
  const productImages = new ProductImageUploads({
    openFiles,
    products: new FileOwners('products', stores.products, ownersDeps),
    files,
  });
  const sendImages = async (watch: SyncCycleWatch) => {
    const runs = [
      await photos.processUploadQueue(watch),
      await productImages.uploadProductAssets(watch),
      await logos.uploadCompanyLogos(watch),
    ];
    return runs.reduce((sum, { succeeded }) => sum + succeeded, 0);
  };
  const sendAlone = createTurnstile();
  return {
    steps: {
      uploadEncounterAttachments: (watch) =>
        sendAlone(() => attachments.uploadPendingEncounterAttachments(watch)),
      uploadImages: (watch) => sendAlone(() => sendImages(watch)),
      async downloadCompanyLogos(watch) {
        await logos.downloadCompanyLogos(watch);
      },
    },
    missingFiles: new MissingFiles(openFiles, files, company),
    async prepareEnvelopeAttachments(envelope) {
      if (envelope.aggregate.type !== 'encounters') return envelope;
      const { record } = envelope.payload;
      const stored = await stores.encounters.getById(envelope.aggregate.id);
      const completed = completeSentEncounter(record, stored);
      return { ...envelope, payload: { ...envelope.payload, record: completed } };
    },
  };
}

/**
 * A file on a slow connection outlasts its sync. The next one then leaves the sending to it: the same file sent
 * twice at once takes twice as long, and the vet pays for both.
 */
function createTurnstile() {
  let isSending = false;
  return async (send: () => Promise<number>): Promise<number> => {
    if (isSending) return 0;
    isSending = true;
    try {
      return await send();
    } finally {
      isSending = false;
    }
  };
}
