/*
 * Takes in purchase documents from other devices, replacing a stored one only when `givesWay`
 * allows it. They are looked up by `keyOf` and stored one by one, so two pulled documents with one
 * key are compared with each other as well.
 */
import type { PurchaseDocument } from '@/purchasing/model/document.ts';
import type { Stores } from '@/store/types.ts';
import { keyOf, purchaseDocumentsIn } from './keyed-records.ts';
import { eachOf, type SyncedEntity } from './synced-entity.ts';
import { asSent, recordsOf } from './table-records.ts';

export function syncedPurchaseDocuments(documents: Stores['xmlImportsKV']): SyncedEntity {
  const store = purchaseDocumentsIn(documents);
  const records = recordsOf<PurchaseDocument>('xmlImports', store, asSent);
  return {
    ...records,
    onPulledDeletion: 'ignore',
    whileUnsent: 'apply',
    storePulled: eachOf(async (record) => {
      const document = asSent<PurchaseDocument>(record);
      const stored = await store.getById(keyOf(document));
      if (!stored || givesWay(stored, document)) await store.upsert(document);
    }),
  };
}

/** A reopening is never sent: what another device did with the invoice since outweighs one that was left here. */
function givesWay(stored: PurchaseDocument, pulled: PurchaseDocument): boolean {
  // Left open at revision 3, a document yields to a pulled revision 3 even if that one is older by
  // its time; revision 2 has to win by time.
  const isLeftOpen = stored.status === 'REABERTO' && pulled.revisionNumber >= stored.revisionNumber;
  // At equal times the pulled one wins.
  return isLeftOpen || stored.updatedAt <= pulled.updatedAt;
}
