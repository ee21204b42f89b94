import type { PurchaseDocument } from '@/purchasing/model/document.ts';
import type { Stores } from '@/store/types.ts';
import { eachOf, type SyncedEntity } from './synced-entity.ts';
import { asSent, recordsOf } from './table-records.ts';

export function syncedPurchaseDocuments(documents: Stores['xmlImportsKV']): SyncedEntity {
  const store = {
    getById: async (id: string) => documents.get(id, undefined),
    upsert: (document: PurchaseDocument) => documents.put(document.documentKey || document.id, document),
  };
  const records = recordsOf<PurchaseDocument>('xmlImports', store, asSent);
  return {
    ...records,
    onPulledDeletion: 'ignore',
    whileUnsent: 'apply',
    storePulled: eachOf(async (record) => {
      const document = asSent<PurchaseDocument>(record);
      const stored = await store.getById(document.documentKey || document.id);
      if (!stored || stored.updatedAt <= document.updatedAt) await store.upsert(document);
    }),
  };
}
