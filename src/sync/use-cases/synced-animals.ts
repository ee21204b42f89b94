import { presentFields } from '@/lib/stored-values.ts';
import { type Animal, normalizeAnimal } from '@/patients/model/animal.ts';
import type { AnimalPhoto } from '@/patients/model/animal-photo.ts';
import { mergePulledPhoto } from '@/patients/model/pulled-photo.ts';
import type { Stores } from '@/store/types.ts';
import type { FollowUpWriter } from '../model/outbox.ts';
import { buildRecordUpsert } from '../model/record-upsert.ts';
import type { SyncedEntity } from './synced-entity.ts';
import { recordsOf } from './table-records.ts';

/** The photo's picture lies on the device that took it until it has been uploaded. */
export function syncedAnimals(animals: Stores['animals'], outbox: FollowUpWriter): SyncedEntity {
  const store = {
    getById: (id: string) => animals.getById(id),
    async upsert(pulled: Animal) {
      const known = (await animals.getById(pulled.id))?.photo ?? null;
      // A deletion may name little more than the animal; whoever takes it back needs the picture.
      const photo = mergePulledPhoto(pulled.deletedAt ? (pulled.photo ?? known) : pulled.photo, known);
      const address = photo && known && findForgottenAddress(photo, known);
      if (!address) return animals.upsert({ ...pulled, photo });
      // At the same time the server would take it for a repetition.
      const updatedAt = new Date(Date.parse(pulled.updatedAt) + 1).toISOString();
      const completed: Animal = { ...pulled, updatedAt, photo: { ...photo, ...address } };
      await animals.upsert(completed);
      await outbox.enqueueFollowUp(buildRecordUpsert('animals', completed));
    },
  };
  return recordsOf('animals', store, normalizeAnimal);
}

/**
 * Where the server keeps the same picture, if only this device still knows it: somebody edited the animal as it was
 * before the upload. The device that took the picture may be gone.
 */
function findForgottenAddress(photo: AnimalPhoto, known: AnimalPhoto): Partial<AnimalPhoto> | null {
  const { storageKey, publicUrl, uploadedAt } = known;
  if (photo.storageKey || !storageKey || known.updatedAt !== photo.updatedAt) return null;
  return { ...presentFields({ storageKey, publicUrl, uploadedAt }), uploadStatus: 'uploaded' };
}
