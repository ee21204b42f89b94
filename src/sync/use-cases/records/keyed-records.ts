import { HOSPITALIZATIONS_KEY, hospitalizationRowKey } from '@/clinical/model/hospitalization.ts';
import {
  type Hospitalization,
  normalizeHospitalizationList,
} from '@/clinical/model/hospitalization-record.ts';
import { normalizeReproductionFicha, type ReproductionFicha } from '@/clinical/model/reproduction.ts';
import { isNonBlankText, isPlainObject } from '@/lib/values.ts';
import type { PurchaseDocument } from '@/purchasing/model/document.ts';
import type { Stores } from '@/store/types.ts';
import type { RecordStore } from './kind.ts';

/* Records that lie in tables of named values. */

export function fichasIn(values: Stores['reproducaoKV']): RecordStore<ReproductionFicha> {
  return {
    async getById(id) {
      const value = await values.get(id);
      return isPlainObject(value) ? normalizeReproductionFicha(value) : undefined;
    },
    upsert: (ficha) => values.put(ficha.id, ficha),
  };
}

/** To be called in a transaction: the first call after an earlier version ran moves its list. */
export function staysIn(values: Stores['appStateKV']): RecordStore<Hospitalization> {
  return {
    async getById(id) {
      await moveStaysIntoRows(values);
      return normalizeHospitalizationList([await values.get(hospitalizationRowKey(id))])[0];
    },
    upsert: (stay) => values.put(hospitalizationRowKey(stay.id), stay),
    remove: (id) => values.remove(hospitalizationRowKey(id)),
  };
}

/**
 * Earlier versions, and their backups, hold all stays in one value. To be called in a transaction: half of them
 * moved would be half of them lost.
 */
export async function moveStaysIntoRows(values: Stores['appStateKV']): Promise<void> {
  const list = await values.get(HOSPITALIZATIONS_KEY);
  if (list === null) return;
  for (const stay of normalizeHospitalizationList(list)) {
    const key = hospitalizationRowKey(stay.id);
    const [known] = normalizeHospitalizationList([await values.get(key)]);
    if (!known || known.updatedAt < stay.updatedAt) await values.put(key, stay);
  }
  await values.remove(HOSPITALIZATIONS_KEY);
}

/** By their document key. */
export function purchaseDocumentsIn(documents: Stores['xmlImportsKV']): RecordStore<PurchaseDocument> {
  return {
    getById: (key) => documents.get(key, undefined),
    upsert: (document) => documents.put(keyOf(document), document),
    remove: (key) => documents.remove(key),
  };
}

/** Under anything but a text the database refuses it, and its page would come again at every sync. */
export function keyOf({ documentKey, id }: PurchaseDocument): string {
  return isNonBlankText(documentKey) ? documentKey : id;
}
