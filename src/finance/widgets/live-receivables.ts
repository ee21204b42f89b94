/*
 * Tells a live list how to load and order the charges, and which other tables bear on them.
 */
import type { RecordSource } from '@/app/live-records.ts';
import { financeiroUseCases } from '@/container/finance.ts';
import { compareReceivables, type ReceivableRow } from '@/finance/model/receivable-row.ts';

const SHOWN_BESIDE = ['installments', 'payments', 'clientCredits', 'encounters', 'batchCloses'] as const;

/** What clients owe and have paid. `buildReceivableRows` makes the list that people see of it. */
export const RECEIVABLES: RecordSource<ReceivableRow> = {
  table: 'charges',
  related: SHOWN_BESIDE.map((table) => ({
    table,
    // A row also shows data of these tables, so the id of a record in one of them has to lead back
    // to the charges it belongs to.
    findRecords: (id: string) => financeiroUseCases.receivables.findChargesOf(table, id),
  })),
  listFirst: () => financeiroUseCases.receivables.listFirst(),
  listInPages: () => financeiroUseCases.receivables.pages(),
  getById: (id) => financeiroUseCases.receivables.getById(id),
  isListed: () => true,
  compare: compareReceivables,
};
