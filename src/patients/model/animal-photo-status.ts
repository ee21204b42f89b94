import { firstNonBlankText, isNonBlankText } from '@/lib/values.ts';
import type { AnimalPhoto } from './animal-photo.ts';

/**
 * `failed`: its upload did; `unavailable`: there should be a picture, but it can't be shown; `pending-sync`: it
 * is on its way; `missing`: the animal has none.
 */
export type AnimalPhotoStatus = 'available' | 'failed' | 'unavailable' | 'pending-sync' | 'missing';

/** How far finding the picture got. */
export type PhotoLoadStatus = 'idle' | 'loading' | 'ready' | 'missing' | 'error';

export function resolveAnimalPhotoStatus(
  photo: AnimalPhoto | null | undefined,
  hasAddress: boolean,
  loadStatus: PhotoLoadStatus = 'idle',
  hasImageFailed = false,
): AnimalPhotoStatus {
  if (hasAddress && !hasImageFailed) return 'available';
  if (!photo) return 'missing';
  const { uploadStatus, content, localBlobKey, storageKey, publicUrl } = photo;
  if (uploadStatus === 'failed' || uploadStatus === 'failed_permanent') return 'failed';
  if (hasImageFailed || loadStatus === 'error') return 'unavailable';
  if (uploadStatus === 'pending' || uploadStatus === 'uploading' || loadStatus === 'loading') {
    return 'pending-sync';
  }
  return [content, localBlobKey, storageKey, publicUrl].some(isNonBlankText) ? 'unavailable' : 'missing';
}

/** The address of a picture that the record itself holds. Older records hold it as bare base64 text. */
export function photoInlineUrl({ content, mimeType }: AnimalPhoto): string | null {
  if (!isNonBlankText(content)) return null;
  if (/^(blob:|data:|https?:)/i.test(content)) return content;
  return `data:${firstNonBlankText(mimeType, 'image/png')};base64,${content}`;
}

export function photoDisplayUrl(photo: AnimalPhoto): string | null {
  return photoInlineUrl(photo) ?? (firstNonBlankText(photo.publicUrl) || null);
}

/** For an avatar without a picture. */
export function animalInitials(name: string): string {
  const words = name.split(/\s+/).filter(isNonBlankText);
  return (
    words
      .slice(0, 2)
      .map((word) => [...word][0]?.toUpperCase())
      .join('') || 'AN'
  );
}
