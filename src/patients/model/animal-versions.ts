import { presentFields } from '@/lib/stored-values.ts';
import type { Animal } from './animal.ts';
import type { AnimalPhoto } from './animal-photo.ts';
import { mergePulledPhoto } from './pulled-photo.ts';

/** The photo's picture lies on the device that took it until it has been uploaded. */
export function joinAnimalVersions(
  merged: Animal,
  { own, servers }: Record<'own' | 'servers', Animal>,
): Animal {
  const photo = mergePulledPhoto(merged.photo, own.photo);
  return { ...merged, photo: [servers.photo, own.photo].reduce(withKnownAddress, photo) };
}

/** Without what of the photo only concerns the device that holds the picture. */
export function asOthersReadAnimal({ photo, ...animal }: Animal) {
  return { ...animal, photo: photo && asShown(photo) };
}

/** Somebody may have edited the animal as it was before the upload; the device that took the picture may be gone. */
function withKnownAddress(photo: AnimalPhoto | null, known: AnimalPhoto | null): AnimalPhoto | null {
  if (!photo || photo.storageKey || !known?.storageKey || known.updatedAt !== photo.updatedAt) return photo;
  const { storageKey, publicUrl, uploadedAt } = known;
  return { ...photo, ...presentFields({ storageKey, publicUrl, uploadedAt }), uploadStatus: 'uploaded' };
}

function asShown({ fileName, mimeType, size, updatedAt, storageKey, publicUrl }: AnimalPhoto) {
  return { fileName, mimeType, size, updatedAt, storageKey, publicUrl };
}
