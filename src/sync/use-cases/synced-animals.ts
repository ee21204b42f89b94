import { presentFields } from '@/lib/stored-values.ts';
import type { PlainObject } from '@/lib/values.ts';
import { normalizeAnimal } from '@/patients/model/animal.ts';
import type { Stores } from '@/store/types.ts';
import type { FollowUpWriter } from '@/sync/model/outbox.ts';
import { mergePulledPhoto } from '@/sync/model/pulled-files.ts';
import { buildRecordUpsert } from '@/sync/model/record-upsert.ts';
import type { SyncedEntity } from './synced-entity.ts';
import { recordsOf } from './table-records.ts';

/** The photo's picture lies on the device that took it until it has been uploaded. */
export function syncedAnimals(animals: Stores['animals'], outbox: FollowUpWriter): SyncedEntity {
  const records = recordsOf('animals', animals, normalizeAnimal);
  const merge = async (record: PlainObject, unsent: boolean): Promise<PlainObject> => {
    const pulled = normalizeAnimal(record);
    const own = await animals.getById(pulled.id);
    if (!own) return record;
    const photo = mergePulledPhoto(pulled.photo, own.photo, unsent);
    const known = own.photo;
    const isForgotten =
      !unsent && photo && !photo.storageKey && known?.storageKey && known.updatedAt === photo.updatedAt;
    if (!isForgotten) return { ...(unsent ? own : pulled), photo };
    const { storageKey, publicUrl, uploadedAt } = known;
    const updatedAt = new Date(Date.parse(pulled.updatedAt) + 1).toISOString();
    const healed = {
      ...pulled,
      updatedAt,
      photo: {
        ...photo,
        ...presentFields({ storageKey, publicUrl, uploadedAt }),
        uploadStatus: 'uploaded' as const,
      },
    };
    await outbox.enqueueFollowUp(buildRecordUpsert('animals', healed));
    return { ...healed };
  };
  return {
    ...records,
    whileUnsent: 'merge',
    merge,
    storeServerVersion: async (record) => records.storeServerVersion(await merge(record, false)),
  };
}
