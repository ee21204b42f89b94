import { isNonBlankText } from '@/lib/values.ts';
import type { AnimalPhoto } from './animal-photo.ts';

/**
 * Records travel without their pictures. What the pulled photo lacks is taken over from this device's as long as
 * both mean the same picture: the key of another one would show the old picture, and send it.
 */
export function mergePulledPhoto(pulled: AnimalPhoto | null, local: AnimalPhoto | null): AnimalPhoto | null {
  if (!pulled || !local) return pulled;
  const isOtherPicture = pulled.size && local.size && pulled.size !== local.size;
  if (isOtherPicture) return pulled;
  const { localBlobKey, content } = local;
  return {
    ...pulled,
    ...(isNonBlankText(localBlobKey) && { localBlobKey }),
    ...(isNonBlankText(content) && pulled.content === undefined && { content }),
  };
}
