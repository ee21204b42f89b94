import type { AnimalPhoto } from './animal-photo.ts';

/** A photo that has been on its way for longer than this was left there by a closed tab. */
const STALE_UPLOADING_MS = 60_000;

/** With a later `now`: whether it will need to be sent by then, if nothing changes. */
export function photoNeedsUpload(photo: AnimalPhoto, now = Date.now()): boolean {
  const { content, uploadStatus, storageKey } = photo;
  if (content || uploadStatus === 'pending') return true;
  const hasFailed = uploadStatus === 'failed' || uploadStatus === 'failed_permanent';
  return hasFailed ? !storageKey : isStaleUploading(photo, now);
}

function isStaleUploading({ uploadStatus, lastUploadAttemptAt = '' }: AnimalPhoto, now: number): boolean {
  // Either way: after the device's clock was put right, the beginning may lie years ahead.
  const isRecent = Math.abs(now - Date.parse(lastUploadAttemptAt)) <= STALE_UPLOADING_MS;
  return uploadStatus === 'uploading' && !isRecent;
}

export function photoHasLocalSource({ content, localBlobKey }: AnimalPhoto): boolean {
  return Boolean(content || localBlobKey);
}
