import type { ReproductionFicha } from '@/clinical/model/reproduction.ts';
import { isNonBlankText, isPlainObject } from '@/lib/values.ts';
import type { PurchaseDocument } from '@/purchasing/model/document.ts';
import type { Stores } from '@/store/types.ts';
import { asSent, type RecordStore } from './table-records.ts';

/* Records that lie in tables of named values. */

export function fichasIn(values: Stores['reproducaoKV']): RecordStore<ReproductionFicha> {
  return {
    async getById(id) {
      const value = await values.get(id);
      return isPlainObject(value) ? asSent<ReproductionFicha>(value) : undefined;
    },
    upsert: (ficha) => values.put(ficha.id, ficha),
  };
}

/** By their document key. */
export function purchaseDocumentsIn(documents: Stores['xmlImportsKV']): RecordStore<PurchaseDocument> {
  return {
    getById: (key) => documents.get(key, undefined),
    upsert: (document) => documents.put(keyOf(document), document),
  };
}

/** Under anything but a text the database refuses it, and its page would come again at every sync. */
export function keyOf({ documentKey, id }: PurchaseDocument): string {
  return isNonBlankText(documentKey) ? documentKey : id;
}
