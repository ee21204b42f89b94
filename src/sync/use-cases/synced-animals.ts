import { presentFields } from '@/lib/stored-values.ts';
import { normalizeAnimal } from '@/patients/model/animal.ts';
import type { AnimalPhoto } from '@/patients/model/animal-photo.ts';
import { animalSearchText } from '@/patients/model/owner-shares.ts';
import { mergePulledPhoto } from '@/patients/model/pulled-photo.ts';
import type { Stores } from '@/store/types.ts';
import type { OutboxWriter } from '../model/outbox.ts';
import { joinedRecords } from './joined-records.ts';
import type { SyncedEntity } from './synced-entity.ts';

/** The photo's picture lies on the device that took it until it has been uploaded. */
export function syncedAnimals(stores: Stores, outbox: OutboxWriter): SyncedEntity {
  return joinedRecords(
    {
      table: 'animals',
      store: stores.animals,
      read: normalizeAnimal,
      complete: (merged, { own, servers }) => ({
        ...merged,
        photo: [servers.photo, own.photo].reduce(withKnownAddress, mergePulledPhoto(merged.photo, own.photo)),
      }),
      finish: (animal) => ({ ...animal, normalizedSearch: animalSearchText(animal) }),
      readShared: ({ photo, ...animal }) => ({ ...animal, photo: asShown(photo) }),
    },
    { stores, outbox },
  );
}

/** Somebody may have edited the animal as it was before the upload; the device that took the picture may be gone. */
function withKnownAddress(photo: AnimalPhoto | null, known: AnimalPhoto | null): AnimalPhoto | null {
  if (!photo || photo.storageKey || !known?.storageKey || known.updatedAt !== photo.updatedAt) return photo;
  const { storageKey, publicUrl, uploadedAt } = known;
  return { ...photo, ...presentFields({ storageKey, publicUrl, uploadedAt }), uploadStatus: 'uploaded' };
}

/** Without what only concerns the device that holds the picture. */
function asShown(photo: AnimalPhoto | null) {
  if (!photo) return null;
  const { fileName, mimeType, size, updatedAt, storageKey, publicUrl } = photo;
  return { fileName, mimeType, size, updatedAt, storageKey, publicUrl };
}
