/*
 * Works through the animals whose photo is still open, reading each record afresh when its turn
 * comes. A photo is first moved out of the record if need be, then marked as "uploading" with the
 * time of the attempt, sent, and marked with the outcome. That time ties an answer to its photo: a
 * photo replaced during the request no longer matches, and the answer is dropped. All changes go
 * through `changePhoto`, which sets a new edit time only when the server's address was stored.
 */
import type { Animal } from '@/patients/model/animal.ts';
import type { AnimalPhoto } from '@/patients/model/animal-photo.ts';
import { photoHasLocalSource, photoNeedsUpload } from '@/patients/model/photo-upload.ts';
import { logger } from '@/platform/log.ts';
import type { SyncCycleWatch } from '@/sync/model/cycle-watch.ts';
import { timeOfEdit } from '@/sync/model/edit-time.ts';
import type { StartTimer } from '../cycle/timers.ts';
import { type FileContents, findFileOf } from './file-contents.ts';
import type { ChangedOwner, FileOwners } from './file-owners.ts';
import type { OpenFiles } from './open-files.ts';
import { type PhotoUploadResult, uploadPhoto } from './photo-endpoint.ts';
import { createUploadRunCounters, type UploadOutcome, type UploadRunCounters } from './upload-run.ts';

const UPLOAD_SPACING_MS = 300;
/**
 * Only chooses the status after a retryable failure: attempts 1 and 2 leave "pending", the third
 * and later ones "failed".
 */
const MAX_PHOTO_UPLOAD_ATTEMPTS = 3;

const log = logger.module('upload-queue');

export interface PhotoUploadsDependencies {
  openFiles: Pick<OpenFiles, 'listAnimals'>;
  animals: FileOwners<Animal>;
  files: FileContents;
  startTimer: StartTimer;
}

type FailedUpload = Extract<PhotoUploadResult, { ok: false }>;

/** Sends the photos of the animals, one after the other. */
export class PhotoUploads {
  private readonly deps: PhotoUploadsDependencies;

  constructor(deps: PhotoUploadsDependencies) {
    this.deps = deps;
  }

  /**
   * An upload that was begun but dropped raises both `attempted` and `skipped`, so `skipped` is
   * not confined to the photos passed over at the start.
   */
  async processUploadQueue({ signal, progressed }: SyncCycleWatch): Promise<UploadRunCounters> {
    const counters = createUploadRunCounters();
    for (const { id } of await this.deps.openFiles.listAnimals()) {
      if (signal.aborted) break;
      // The photos before it may have taken minutes.
      const animal = await this.deps.animals.read(id);
      if (!animal || !(await this.isOursToSend(animal))) {
        counters.skipped += 1;
        continue;
      }
      counters.attempted += 1;
      // The index is awaited before the counter is read, so the sum is made with the value after
      // the upload.
      counters[await this.uploadSafely(animal, signal)] += 1;
      progressed();
      // No pause is begun once the sync was told to end; the check at the top of the loop then
      // stops the run.
      if (!signal.aborted) await new Promise<void>((go) => this.deps.startTimer(UPLOAD_SPACING_MS, go));
    }
    if (counters.attempted > 0) log.info('UploadQueue concluída', counters);
    return counters;
  }

  /** A new photo whose picture lies on another device is that device's to send. */
  private async isOursToSend({ id, photo }: Animal): Promise<boolean> {
    // The list was made with an infinite second argument; this check uses the default, so it may
    // turn down a photo that was listed.
    if (!photo || !photoNeedsUpload(photo)) return false;
    return photoHasLocalSource(photo) || (await this.findPicture(id, photo)) !== null;
  }

  private async uploadSafely(animal: Animal, signal: AbortSignal): Promise<UploadOutcome> {
    try {
      await this.migrateInlinePhotoToBlobStore(animal);
      // The `await` keeps a rejection inside this `try`. Without it one broken photo would end the
      // run for all that follow.
      return await this.uploadRecordPhoto(animal.id, signal);
    } catch (error) {
      log.warn('UploadQueue: erro inesperado ao processar foto', { id: animal.id, error });
      return 'failed';
    }
  }

  /** Older data hold the picture in the record itself. */
  private async migrateInlinePhotoToBlobStore({ id, photo }: Animal): Promise<void> {
    if (!photo?.content) return;
    const { files } = this.deps;
    const localBlobKey = files.photoBlobKey('animals', id);
    // The blob is written before the record lets go of its content. Should the write fail, the
    // error skips the change and the picture stays in the record.
    await files.putBlob(localBlobKey, files.base64ToBlob(photo.content, photo.mimeType || 'image/jpeg'));
    // Only the content just copied is removed; a photo replaced meanwhile is left as it is.
    await this.changePhoto(id, ({ content, ...current }) =>
      content === photo.content ? { ...current, localBlobKey, uploadStatus: 'pending' } : null,
    );
  }

  private async uploadRecordPhoto(id: string, signal: AbortSignal): Promise<UploadOutcome> {
    // Whether the photo is due is asked again within the change, as it may have been altered since
    // the queue looked. The time written here later identifies this very attempt.
    const started = await this.changePhoto(id, ({ uploadError: _error, ...photo }) =>
      photoNeedsUpload(photo)
        ? { ...photo, uploadStatus: 'uploading', lastUploadAttemptAt: new Date().toISOString() }
        : null,
    );
    const photo = started?.record.photo;
    if (!photo) return 'skipped';
    const result = await this.send(id, photo, signal);
    // Success is looked at before the signal: a picture that arrived is recorded even if the sync
    // ended meanwhile.
    if (result.ok) return this.storeServerCopy(id, photo, result);
    if (!signal.aborted) return this.storeFailure(id, photo, result);
    // Nothing went wrong with the photo: the sync was told to end.
    await this.changeSentPhoto(id, photo, (current) => ({ ...current, uploadStatus: 'pending' }));
    return 'skipped';
  }

  private async send(id: string, photo: AnimalPhoto, signal: AbortSignal): Promise<PhotoUploadResult> {
    const content = await this.findPicture(id, photo);
    if (content === null) {
      const key = photo.localBlobKey?.trim() || this.deps.files.photoBlobKey('animals', id);
      const error = `Blob não encontrado no BlobStore para ${key}. Foto pode ter sido perdida.`;
      // Not retryable, so the status becomes "failed_permanent" at the first attempt.
      return { ok: false, error, retryable: false };
    }
    const fileName = photo.fileName || `${id}.jpg`;
    const mimeType = photo.mimeType || 'image/jpeg';
    return uploadPhoto('animals', id, { fileName, mimeType, content }, signal);
  }

  private async storeServerCopy(
    id: string,
    sent: AnimalPhoto,
    { storageKey, publicUrl }: Extract<PhotoUploadResult, { ok: true }>,
  ): Promise<UploadOutcome> {
    // The last argument makes this news to the server: the animal gets a new edit time, and other
    // devices can learn the address.
    const stored = await this.changeSentPhoto(
      id,
      sent,
      (photo) => ({
        ...photo,
        storageKey,
        publicUrl,
        uploadStatus: 'uploaded',
        uploadAttempts: countAttempt(photo),
        uploadedAt: new Date().toISOString(),
      }),
      true,
    );
    // The photo was replaced or removed during the request, and nothing was written.
    if (stored === null) return 'skipped';
    log.info('Foto enviada com sucesso', { entityType: 'animals', id, storageKey });
    return 'succeeded';
  }

  /** Whatever the status, the photo is tried again at every sync as long as it lies here. */
  private async storeFailure(
    id: string,
    sent: AnimalPhoto,
    { error, retryable }: FailedUpload,
  ): Promise<UploadOutcome> {
    const failed = await this.changeSentPhoto(id, sent, (photo) => {
      // Counted from the photo as it is stored now, so earlier failures add up over several syncs.
      const uploadAttempts = countAttempt(photo);
      const statusWhenRetryable = uploadAttempts < MAX_PHOTO_UPLOAD_ATTEMPTS ? 'pending' : 'failed';
      return {
        ...photo,
        uploadStatus: retryable ? statusWhenRetryable : 'failed_permanent',
        uploadAttempts,
        uploadError: error,
        lastUploadAttemptAt: new Date().toISOString(),
      };
    });
    if (failed === null) return 'skipped';
    const { uploadAttempts, uploadStatus } = failed.record.photo ?? {};
    log.warn('Falha no upload de foto', { id, error, retryable, uploadAttempts, uploadStatus });
    return 'failed';
  }

  /**
   * A photo taken meanwhile is "pending" again, or another window is already sending it: the answer that comes now
   * belongs to the one before it.
   */
  private changeSentPhoto(
    id: string,
    { lastUploadAttemptAt }: AnimalPhoto,
    change: (photo: AnimalPhoto) => AnimalPhoto,
    isNewsToServer = false,
  ) {
    // Status and time must both match. A photo sent at 13:00 and replaced by one that another
    // window marked at 12:58 is still "uploading", but the times differ and the answer is void.
    const isSent = (photo: AnimalPhoto) =>
      photo.uploadStatus === 'uploading' && photo.lastUploadAttemptAt === lastUploadAttemptAt;
    return this.changePhoto(id, (photo) => (isSent(photo) ? change(photo) : null), isNewsToServer);
  }

  private changePhoto(
    id: string,
    change: (photo: AnimalPhoto) => AnimalPhoto | null,
    isNewsToServer = false,
  ): Promise<ChangedOwner<Animal> | null> {
    const changeAnimal = (animal: Animal): Animal | null => {
      const photo = animal.photo && change(animal.photo);
      // No photo and a declined change both end here, and null leaves the animal untouched.
      if (!photo) return null;
      // A mere change of upload status keeps `updatedAt`, so it does not pass for an edit of the
      // animal.
      return isNewsToServer ? { ...animal, photo, updatedAt: timeOfEdit(animal) } : { ...animal, photo };
    };
    return this.deps.animals.change(id, changeAnimal, isNewsToServer);
  }

  private findPicture(id: string, photo: AnimalPhoto): Promise<Blob | null> {
    const { files } = this.deps;
    return findFileOf(files, photo, files.photoBlobKey('animals', id));
  }
}

function countAttempt({ uploadAttempts = 0 }: AnimalPhoto): number {
  return uploadAttempts + 1;
}
