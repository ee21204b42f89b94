import { transactionOver, writingTo } from '@/store/transactions.ts';
import type { Foundation } from '@/store/types.ts';
import { ApplyEncounterItemInventoryUseCase } from './use-cases/apply-encounter-item-inventory.ts';
import { CreateEncounterUseCase } from './use-cases/create-encounter.ts';
import { EncounterInventoryReconciler } from './use-cases/encounter-inventory.ts';
import { EncounterRecords } from './use-cases/encounter-records.ts';
import { MutateEncounterItemUseCase } from './use-cases/mutate-encounter-item.ts';
import { PersistEncounterDraftUseCase } from './use-cases/persist-encounter-draft.ts';

export function buildEncountersUseCases({ stores, createRecordWriters }: Foundation) {
  // They write audit events of their own.
  const records = createRecordWriters();
  const shared = {
    stores,
    records,
    encounterRecords: new EncounterRecords(stores, records),
    inventory: new EncounterInventoryReconciler(stores, records),
    transaction: writingTo(
      'encounters',
      'encounterItems',
      'charges',
      'installments',
      'payments',
      'clientCredits',
      'batchCloses',
      'products',
      'inventoryMovements',
    ),
  };
  return {
    encountersUseCases: {
      createEncounter: new CreateEncounterUseCase({
        stores,
        transaction: transactionOver('encounters', 'appState'),
      }),
      persistEncounterDraft: new PersistEncounterDraftUseCase({
        ...shared,
        transaction: writingTo('encounters', 'vaccineRecords'),
      }),
      applyEncounterItemInventory: new ApplyEncounterItemInventoryUseCase(shared),
      mutateEncounterItem: new MutateEncounterItemUseCase(shared),
    },
  };
}

export type EncountersUseCases = ReturnType<typeof buildEncountersUseCases>;
