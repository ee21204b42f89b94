/*
 * Tells a live list how to load and order the payable titles, none of which it filters out.
 */
import type { RecordSource } from '@/app/live-records.ts';
import { payableTitlesRepository } from '@/container/index.ts';
import type { PayableTitle } from '@/finance/model/payable-title.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';

/** What the clinic owes, by due date. */
export const PAYABLES: RecordSource<PayableTitle> = {
  table: 'payableTitles',
  listInPages: () => payableTitlesRepository.pages(),
  getById: (id) => payableTitlesRepository.getById(id),
  isListed: () => true,
  // Earlier due dates come first, and the id settles ties, so the order doesn't vary.
  compare: (a, b) => compareCodeUnits(a.dueAt, b.dueAt) || compareCodeUnits(a.id, b.id),
};
