import { isNonBlankText, type PlainObject, storedFields } from '@/lib/values.ts';
import type { StoreName } from '@/store/types.ts';
import type { SyncedEntity } from './synced-entity.ts';

export interface RecordStore<Entity> {
  getById(id: string): Promise<Entity | undefined>;
  upsert(entity: Entity): Promise<void>;
}

/** Names under which earlier versions queued changes that may still wait here; pulled ones never bear them. */
const EARLIER_NAMES: Readonly<Record<string, readonly string[]>> = {
  clients: ['client'],
  animals: ['animal'],
  encounters: ['encounter'],
  encounterItems: ['encounteritem'],
  vaccineRecords: ['vaccinerecord'],
  products: ['product'],
  services: ['service'],
  exams: ['exam'],
  inventoryMovements: ['inventorymovement', 'inventorymovements'],
  purchaseOrders: ['purchaseorder', 'purchaseorders'],
  xmlImports: ['xmlimports'],
  suppliers: ['supplier'],
  payableTitles: ['payabletitle'],
  charges: ['charge'],
  payments: ['payment'],
  batchCloses: ['batchcloses'],
  clientCredits: ['clientcredits'],
  notasFiscais: ['notasfiscais'],
  notasFiscaisItems: ['notasfiscaisitems'],
  reproducao: ['reproducaoequina'],
};

/** How most kinds sync; the others lay over it what differs. Most tables bear the name of their kind. */
export function recordsOf<Entity extends { id: string; updatedAt: string }>(
  table: StoreName,
  store: RecordStore<Entity>,
  read: (record: PlainObject) => Entity,
  name: string = table,
): SyncedEntity {
  return {
    pulledAs: [name],
    settledAs: [name, ...(EARLIER_NAMES[name] ?? [])],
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
