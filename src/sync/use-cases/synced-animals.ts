import type { PlainObject } from '@/lib/values.ts';
import { normalizeAnimal } from '@/patients/model/animal.ts';
import type { Stores } from '@/store/types.ts';
import { mergePulledPhoto } from '@/sync/model/pulled-files.ts';
import type { SyncedEntity } from './synced-entity.ts';
import { recordsOf } from './table-records.ts';

/** The photo's picture lies on the device that took it until it has been uploaded. */
export function syncedAnimals(animals: Stores['animals']): SyncedEntity {
  const records = recordsOf('animals', animals, normalizeAnimal);
  const merge = async (record: PlainObject, unsent: boolean): Promise<PlainObject> => {
    const pulled = normalizeAnimal(record);
    const own = await animals.getById(pulled.id);
    if (!own) return record;
    return { ...(unsent ? own : pulled), photo: mergePulledPhoto(pulled.photo, own.photo, unsent) };
  };
  return {
    ...records,
    whileUnsent: 'merge',
    merge,
    storeServerVersion: async (record) => records.storeServerVersion(await merge(record, false)),
  };
}
