import type { RecordWriters, Stores, TransactionRunner } from '@/store/types.ts';
import type { EncounterCharges } from './encounter-charges.ts';
import type { EncounterInventoryReconciler } from './encounter-inventory.ts';
import type { EncounterRecords } from './encounter-records.ts';
import type { VisitVaccinations } from './visit-vaccinations.ts';

/** What every operation that moves a visit on works with. */
export interface EncounterSurroundings {
  stores: Stores;
  records: RecordWriters;
  encounterRecords: EncounterRecords;
  inventory: EncounterInventoryReconciler;
  charges: EncounterCharges;
  vaccinations: VisitVaccinations;
  /** Over visits, their lines, stock, money and vaccinations. Whatever decides what is written is read inside it. */
  transaction: TransactionRunner;
}
