import type { PurchaseDocument } from '@/purchasing/model/document.ts';
import type { Stores } from '@/store/types.ts';
import { asSent, recordsOf, type SyncedRecords } from './table-records.ts';

export function syncedPurchaseDocuments(documents: Stores['xmlImportsKV']): SyncedRecords {
  const store = {
    getById: async (id: string) => documents.get(id, undefined),
    upsert: (document: PurchaseDocument) => documents.put(document.documentKey || document.id, document),
  };
  const records = recordsOf<PurchaseDocument>('xmlImports', store, asSent);
  return {
    ...records,
    onPulledDeletion: 'ignore',
    whileUnsent: 'apply',
    async storePulled(record) {
      const { documentKey, id, updatedAt } = asSent<PurchaseDocument>(record);
      const stored = await store.getById(documentKey || id);
      if (!stored || stored.updatedAt <= updatedAt) await records.storePulled(record);
    },
  };
}
