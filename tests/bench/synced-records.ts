import { generateClinic } from '@tests/support/clinic/generate-clinic.ts';
import { SeededRandom } from '@tests/support/clinic/random.ts';
import { TEN_YEAR_CLINIC } from '@tests/support/clinic/ten-year-clinic.ts';

export const SYNCED_RECORDS = 50_000;

/** The tables that a first sync fills, by the name that the server has for their records. */
const STORES = {
  clients: 'clients',
  animals: 'animals',
  encounters: 'encounters',
  encounterItems: 'encounterItems',
  vaccineRecords: 'vaccineRecords',
  charges: 'charges',
  installments: 'installments',
  payments: 'payments',
  products: 'products',
  inventoryMovements: 'inventoryMovements',
  services: 'serviceRecords',
  exams: 'exams',
} as const;

type SyncedType = keyof typeof STORES;

export interface SyncedRecord {
  type: SyncedType;
  store: (typeof STORES)[SyncedType];
  record: { id: string };
}

/** A tenth of the ten-year clinic, shuffled: every stretch of the feed should cost the same. */
export function listSyncedRecords(): SyncedRecord[] {
  const records: SyncedRecord[] = [];
  for (const rows of generateClinic({ ...TEN_YEAR_CLINIC, clients: 600 })) {
    for (const type of Object.keys(STORES) as SyncedType[]) {
      const store = STORES[type];
      for (const record of rows[store] ?? []) records.push({ type, store, record });
    }
  }
  const random = new SeededRandom(1);
  const places = new Map(records.map((record) => [record, random.next()]));
  const shuffled = records.sort((a, b) => (places.get(a) ?? 0) - (places.get(b) ?? 0));
  return shuffled.slice(0, SYNCED_RECORDS);
}
