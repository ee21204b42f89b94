/*
 * Lays the rules for invoices over the usual way of syncing a record. Pulled documents and the
 * server's version after a refused push both pass `keepReversed` first, so on neither path does a
 * version that isn't reversed replace a stored reversal. What gets past it is stored: a pulled
 * document if `givesWay` agrees, the server's version by the usual path.
 */
import type { PurchaseDocument } from '@/purchasing/model/document.ts';
import { timeOfEdit } from '@/sync/model/edit-time.ts';
import type { FollowUpWriter } from '@/sync/model/outbox.ts';
import { buildRecordUpsert } from '@/sync/model/record-upsert.ts';
import { keyOf } from './keyed-records.ts';
import type { RecordStore } from './kind.ts';
import { eachOf, type SyncedEntity } from './synced-entity.ts';
import { asSent } from './table-records.ts';

export function syncedPurchaseDocuments(
  usual: SyncedEntity,
  store: RecordStore<PurchaseDocument>,
  outbox: FollowUpWriter,
): SyncedEntity {
  /** Its goods went back to the supplier: whoever corrected the invoice meanwhile didn't know. */
  async function keepReversed(document: PurchaseDocument): Promise<boolean> {
    const stored = await store.getById(keyOf(document));
    if (!stored || !isReversed(stored) || isReversed(document)) return false;
    // An older correction is dropped and nothing is sent. One of the same time or later makes the
    // reversal go out again, with a time taken from that correction.
    if (document.updatedAt < stored.updatedAt) return true;
    const kept = { ...stored, updatedAt: timeOfEdit(document) };
    await store.upsert(kept);
    await outbox.enqueueFollowUp(buildRecordUpsert('xmlImports', { ...kept, id: keyOf(kept) }));
    return true;
  }

  return {
    ...usual,
    onPulledDeletion: 'ignore',
    whileUnsent: 'apply',
    storePulled: eachOf(async (record) => {
      const document = asSent<PurchaseDocument>(record);
      if (await keepReversed(document)) return;
      const stored = await store.getById(keyOf(document));
      if (!stored || givesWay(stored, document)) await store.upsert(document);
    }),
    async storeServerVersion(record) {
      if (!(await keepReversed(asSent(record)))) await usual.storeServerVersion(record);
    },
  };
}

/** A reopening is never sent: what another device did with the invoice since outweighs one that was left here. */
function givesWay(stored: PurchaseDocument, pulled: PurchaseDocument): boolean {
  // A stored reopening at revision 2 yields to a pulled revision 2 even if that was edited
  // earlier, but to an unreversed revision 1 only if that isn't older.
  const isLeftOpen = stored.status === 'REABERTO' && pulled.revisionNumber >= stored.revisionNumber;
  return isReversed(pulled) || isLeftOpen || stored.updatedAt <= pulled.updatedAt;
}

function isReversed({ status }: PurchaseDocument): boolean {
  return status === 'ESTORNADO_COMPENSATORIAMENTE';
}
