/*
 * Assembles the use cases that carry a visit from its creation to closing or cancelling. One set
 * of record writers and one transaction are made first, then the helpers for charges, stock and
 * vaccinations over them, and most use cases receive that whole set. Creating a visit and saving a
 * draft get narrower transactions of their own. Nothing is read or written here by the code
 * itself; work begins when a use case is called.
 */
import { StockLedger } from '@/catalog/use-cases/stock-ledger.ts';
import { ChargeLedger } from '@/finance/use-cases/charge-ledger.ts';
import { transactionOver, writingTo } from '@/store/transactions.ts';
import type { Foundation } from '@/store/types.ts';
import { ApplyEncounterItemInventoryUseCase } from './use-cases/apply-encounter-item-inventory.ts';
import { BatchCloseUseCase } from './use-cases/batch-close.ts';
import { CancelEncounterUseCase } from './use-cases/cancel-encounter.ts';
import { CheckMarginUseCase } from './use-cases/check-margin.ts';
import { CreateEncounterUseCase } from './use-cases/create-encounter.ts';
import { EncounterCharges } from './use-cases/encounter-charges.ts';
import { EncounterInventoryReconciler } from './use-cases/encounter-inventory.ts';
import { EncounterRecords } from './use-cases/encounter-records.ts';
import { FinalizeEncounterUseCase } from './use-cases/finalize-encounter.ts';
import { LoadAlreadyPaidUseCase } from './use-cases/load-already-paid.ts';
import { MutateEncounterItemUseCase } from './use-cases/mutate-encounter-item.ts';
import { PersistEncounterDraftUseCase } from './use-cases/persist-encounter-draft.ts';
import { SendEncounterToBatchUseCase } from './use-cases/send-encounter-to-batch.ts';
import type { EncounterSurroundings } from './use-cases/surroundings.ts';
import { TransitionEncounterStatusUseCase } from './use-cases/transition-encounter-status.ts';
import { VisitVaccinations } from './use-cases/visit-vaccinations.ts';

export function buildEncountersUseCases({ stores, createRecordWriters }: Foundation) {
  // They write audit events of their own.
  const records = createRecordWriters();
  // The tables of the shared transaction. The const assertions keep each name a literal type,
  // where plain arrays would widen to string.
  const tables = [
    ...(['encounters', 'encounterItems', 'charges', 'installments', 'payments', 'clientCredits'] as const),
    ...(['batchCloses', 'products', 'exams', 'inventoryMovements', 'vaccineRecords'] as const),
  ];
  const transaction = writingTo(...tables);
  // The charge ledger gets the same transaction as the use cases that call on it, and both ledgers
  // the same records, so that charges and stock are written by the same means as the visit.
  const shared: EncounterSurroundings = {
    stores,
    records,
    transaction,
    encounterRecords: new EncounterRecords(stores, records),
    charges: new EncounterCharges(stores, records, new ChargeLedger(stores, records, transaction)),
    inventory: new EncounterInventoryReconciler(stores, records, new StockLedger(stores, records)),
    vaccinations: new VisitVaccinations(stores, records),
  };
  // Saving a draft names its transaction after the spread, and the later property wins. Put before
  // it, the shared one with its eleven tables would replace the three that a draft needs.
  return {
    encountersUseCases: {
      createEncounter: new CreateEncounterUseCase({
        stores,
        transaction: transactionOver('encounters', 'appState'),
      }),
      persistEncounterDraft: new PersistEncounterDraftUseCase({
        ...shared,
        transaction: writingTo('encounters', 'encounterItems', 'vaccineRecords'),
      }),
      applyEncounterItemInventory: new ApplyEncounterItemInventoryUseCase(shared),
      mutateEncounterItem: new MutateEncounterItemUseCase(shared),
      checkMargin: new CheckMarginUseCase(stores),
      finalizeEncounter: new FinalizeEncounterUseCase(shared),
      loadAlreadyPaid: new LoadAlreadyPaidUseCase(shared),
      transitionEncounterStatus: new TransitionEncounterStatusUseCase(shared),
      batchClose: new BatchCloseUseCase(shared),
      cancelEncounter: new CancelEncounterUseCase(shared),
      sendEncounterToBatch: new SendEncounterToBatchUseCase(shared),
    },
  };
}
