import { isNonBlankText } from '@/lib/values.ts';
import type { PurchaseDocument } from '@/purchasing/model/document.ts';
import type { Stores } from '@/store/types.ts';
import { eachOf, type SyncedEntity } from './synced-entity.ts';
import { asSent, recordsOf } from './table-records.ts';

export function syncedPurchaseDocuments(documents: Stores['xmlImportsKV']): SyncedEntity {
  const store = {
    getById: async (id: string) => documents.get(id, undefined),
    upsert: (document: PurchaseDocument) => documents.put(keyOf(document), document),
  };
  const records = recordsOf<PurchaseDocument>('xmlImports', store, asSent);
  return {
    ...records,
    onPulledDeletion: 'ignore',
    whileUnsent: 'apply',
    storePulled: eachOf(async (record) => {
      const document = asSent<PurchaseDocument>(record);
      const stored = await store.getById(keyOf(document));
      const isOutdated = stored && stored.updatedAt > document.updatedAt;
      if (!isOutdated) await store.upsert(document);
    }),
  };
}

/** Under anything but a text the database refuses it, and its page would come again at every sync. */
function keyOf({ documentKey, id }: PurchaseDocument): string {
  return isNonBlankText(documentKey) ? documentKey : id;
}
