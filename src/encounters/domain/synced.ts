/*
 * Wires up the two settlements that bring visits and bills into line after a pull, and can run
 * them for given visits as well. Both work with the same record writers, transaction runner and
 * charge and vaccination helpers. The visit settlement also calls back into the batch
 * reconciliation to move money and to relink a visit.
 */
import { StockLedger } from '@/catalog/use-cases/stock-ledger.ts';
import { ChargeLedger } from '@/finance/use-cases/charge-ledger.ts';
import { getOrCreateDeviceId } from '@/platform/device-values.ts';
import { takeSteps } from '@/store/pulled-rows.ts';
import { writingTo } from '@/store/transactions.ts';
import type { Foundation, Settlement } from '@/store/types.ts';
import { EncounterCharges } from './use-cases/encounter-charges.ts';
import { EncounterInventoryReconciler } from './use-cases/encounter-inventory.ts';
import { EncounterRecords } from './use-cases/encounter-records.ts';
import { BatchCloseReconciliation } from './use-cases/reconcile-batch-closes.ts';
import { VisitSettlement } from './use-cases/settle-visits.ts';
import { VisitVaccinations } from './use-cases/visit-vaccinations.ts';

/** What other devices did with the visits and their bills: the batches first, as they decide which bill stands. */
export function buildVisitSettlements({ stores, createRecordWriters }: Foundation): Settlement[] {
  // It writes audit events of its own.
  const records = createRecordWriters();
  // One runner for both settlements and the charge ledger. A table that their steps come to write
  // belongs in this list too.
  const transaction = writingTo(
    'encounters',
    'charges',
    'installments',
    'payments',
    'clientCredits',
    'batchCloses',
    'encounterItems',
    'products',
    'inventoryMovements',
    'vaccineRecords',
  );
  const shared = {
    stores,
    records,
    transaction,
    encounterRecords: new EncounterRecords(stores, records),
    charges: new EncounterCharges(stores, records, new ChargeLedger(stores, records, transaction)),
    vaccinations: new VisitVaccinations(stores, records),
  };
  const reconciliation = new BatchCloseReconciliation(shared);
  const settlement = new VisitSettlement({
    ...shared,
    inventory: new EncounterInventoryReconciler(stores, records, new StockLedger(stores, records)),
    // Wrapped in functions, as a method handed over bare would lose its `this`.
    moveMoney: (...given) => reconciliation.moveMoney(...given),
    relink: (visitId) => reconciliation.relink(visitId),
    getDeviceId: getOrCreateDeviceId,
  });
  return [(pulled) => reconciliation.settle(pulled), (pulled) => settlement.settle(pulled)];
}

/** For visits of which earlier programs left more than one bill. */
export async function settleVisits(foundation: Foundation, ids: readonly string[]): Promise<void> {
  // Waits for the batch settlement to end before the visit settlement starts. The ids are given as
  // if they had been pulled for `encounters`; any other table answers with an empty list.
  for (const settle of buildVisitSettlements(foundation))
    await takeSteps(settle((table) => (table === 'encounters' ? ids : [])));
}
