import { isNonBlankText, type PlainObject, storedFields } from '@/lib/values.ts';
import { keepStamps } from '@/sync/model/version-stamps.ts';
import type { Kind, RecordStore, SharedRecord } from './kind.ts';
import type { SyncedEntity } from './synced-entity.ts';

/** How most kinds sync; the others lay over it what differs. Most tables bear the name of their kind. */
export function recordsOf<Entity extends SharedRecord>({
  table,
  name = table,
  earlierNames = [],
  label,
  versions,
  store,
  read,
}: Kind<Entity>): SyncedEntity {
  return {
    label,
    versions: typeof versions === 'string' ? versions : 'merged',
    pulledAs: [name],
    settledAs: [name, ...earlierNames],
    onPulledDeletion: 'store-as-deleted',
    whileUnsent: 'skip',
    tables: [table],
    async storePulled(records) {
      await Promise.all(records.map((record) => store.upsert(read(record))));
    },
    async storeServerVersion(record) {
      const entity = read(asAcknowledged(record));
      if (isNonBlankText(entity.id)) await store.upsert(entity);
    },
    readUpdatedAt: async (id) => (await store.getById(id))?.updatedAt,
    async putBack(id, replaced) {
      const stored = await store.getById(id);
      if (!replaced) await store.remove?.(id);
      else if (stored) await store.upsert(keepStamps(read)({ ...stored, ...replaced }));
    },
  };
}

/** For records whose screens show whether the server has them. */
export function markSyncedIn<Entity extends { syncStatus: string }>(store: RecordStore<Entity>) {
  return async (id: string): Promise<void> => {
    const entity = await store.getById(id);
    if (entity) await store.upsert({ ...entity, syncStatus: 'synced' });
  };
}

/** For kinds that are stored as they come; whoever reads them bears with missing fields. */
export function asSent<Entity>(record: PlainObject): Entity {
  return storedFields<Entity>(record) as Entity;
}

function asAcknowledged(record: PlainObject): PlainObject {
  return 'syncStatus' in record ? { ...record, syncStatus: 'synced' } : record;
}
