import type { RecordSource } from '@/app/live-records.ts';
import { managementReports } from '@/container/reports.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import type { Receipt } from '@/reports/model/receipt.ts';

/** All money that clients ever paid: what a cash book opens with. */
export const RECEIPTS: RecordSource<Receipt> = {
  table: 'payments',
  related: [{ table: 'charges', findRecords: (id) => managementReports.receipts.findReceiptsOf(id) }],
  listInPages: () => managementReports.receipts.pages(),
  getById: (id) => managementReports.receipts.getById(id),
  isListed: ({ amount }) => amount !== 0,
  compare: (a, b) => compareCodeUnits(a.dateKey, b.dateKey) || compareCodeUnits(a.id, b.id),
};

/** Stands for them while the report itself is being read: ten years of payments come after what is to be seen. */
export const NO_RECEIPTS_YET: RecordSource<Receipt> = {
  ...RECEIPTS,
  related: [],
  async *listInPages() {},
};
