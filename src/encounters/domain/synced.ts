import { ChargeLedger } from '@/finance/use-cases/charge-ledger.ts';
import { writingTo } from '@/store/transactions.ts';
import type { Foundation } from '@/store/types.ts';
import { onRowsWritten } from '@/store/written-rows.ts';
import { EncounterCharges } from './use-cases/encounter-charges.ts';
import { EncounterRecords } from './use-cases/encounter-records.ts';
import { BatchCloseReconciliation } from './use-cases/reconcile-batch-closes.ts';

export function buildBatchCloseReconciliation({ stores, createRecordWriters }: Foundation) {
  // It writes audit events of its own.
  const records = createRecordWriters();
  const transaction = writingTo(
    'encounters',
    'charges',
    'installments',
    'payments',
    'clientCredits',
    'batchCloses',
  );
  const reconciliation = new BatchCloseReconciliation({
    stores,
    records,
    transaction,
    encounterRecords: new EncounterRecords(stores, records),
    charges: new EncounterCharges(stores, records, new ChargeLedger(stores, records, transaction)),
  });
  onRowsWritten('batchCloses', (ids) => reconciliation.notice(ids));
  onRowsWritten('charges', (ids) => reconciliation.noticeCharges(ids));
  return reconciliation;
}
