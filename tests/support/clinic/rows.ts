import type { User } from '@/identity/model/user.ts';
import type { StoreName, StoreRows } from '@/store/tables.ts';
import type { Catalog } from './catalog.ts';
import type { SeededRandom } from './random.ts';

/** Rows ready for their tables. */
export type ClinicRows = { [Name in StoreName]?: StoreRows[Name][] };

type VisitStore =
  | 'encounters'
  | 'encounterItems'
  | 'vaccineRecords'
  | 'inventoryMovements'
  | 'charges'
  | 'installments'
  | 'payments';

/** The clinic while its history is being written. */
export interface ClinicAtWork {
  readonly random: SeededRandom;
  readonly catalog: Catalog;
  readonly veterinarians: readonly User[];
  readonly today: Date;
  /** The last encounter number of each year. */
  readonly lastNumbers: Map<number, number>;
  /** What the latest visits left behind. */
  rows: { [Name in VisitStore]: StoreRows[Name][] };
}

export function noVisitRows(): ClinicAtWork['rows'] {
  return {
    encounters: [],
    encounterItems: [],
    vaccineRecords: [],
    inventoryMovements: [],
    charges: [],
    installments: [],
    payments: [],
  };
}
