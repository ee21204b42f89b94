/*
 * Prepares payable titles for a list: the status of the day, the filtered rows, the totals and a
 * name. Titles should pass through `withShownStatus` first, because `summarizePayables` and the
 * `status` filter compare the status as it stands and would miss a late title that still says
 * "approved". Nothing here changes the titles it is given; a changed status comes on a copy.
 */
import { sumMoney } from '@/lib/money.ts';
import { searchedBy } from '@/lib/search-text.ts';
import { isOneOf } from '@/lib/values.ts';
import { payableOpenBalance } from './payable-settlement.ts';
import { isPayableDueToday, isPayableOverdue } from './payable-status.ts';
import type { PayableStatus, PayableTitle } from './payable-title.ts';

/**
 * Except for `all` and `xml`, a key is compared with `status` directly, so it must be spelled like
 * a `PayableStatus`.
 */
export const PAYABLE_QUICK_FILTERS = {
  all: 'Todos',
  approved: 'Aprovados',
  overdue: 'Vencidos',
  partial: 'Parciais',
  paid: 'Pagos',
  blocked: 'Bloqueados',
  xml: 'XML',
} as const;
export type PayableQuickFilter = keyof typeof PAYABLE_QUICK_FILTERS;

export interface PayableFilters {
  search: string;
  /** Empty for all. */
  status: PayableStatus | '';
  overdueOnly: boolean;
  quick: PayableQuickFilter;
}

export const NO_PAYABLE_FILTERS: PayableFilters = {
  search: '',
  status: '',
  overdueOnly: false,
  quick: 'all',
};

/** Lateness comes with the day, not with a write: the stored status stays "approved". */
export function withShownStatus(title: PayableTitle, now: Date): PayableTitle {
  // A blocked title keeps its status past the due day, although `isPayableOverdue` holds for it
  // too.
  const canBeLate = isOneOf(['approved', 'partial'], title.status);
  return canBeLate && isPayableOverdue(title.dueAt, title.status, now)
    ? { ...title, status: 'overdue' }
    : title;
}

const findsPayable = searchedBy(({ supplierName, invoiceNumber }: PayableTitle) => [
  supplierName,
  invoiceNumber,
]);

export function filterPayables(
  titles: readonly PayableTitle[],
  { search, status, overdueOnly, quick }: PayableFilters,
  now: Date,
): PayableTitle[] {
  const isFound = findsPayable(search);
  const isLate = (title: PayableTitle) => isPayableOverdue(title.dueAt, title.status, now);
  const passesQuick = (title: PayableTitle) => {
    if (quick === 'all') return true;
    if (quick === 'xml') return title.sourceType === 'xml_nfe';
    // Lateness is tested beside the status, so a late title passes "overdue" even while it is
    // stored as "approved", "partial" or "blocked".
    return title.status === quick || (quick === 'overdue' && isLate(title));
  };
  return titles.filter(
    (title) =>
      (status === '' || title.status === status) &&
      (!overdueOnly || isLate(title)) &&
      isFound(title) &&
      passesQuick(title),
  );
}

/** Over titles with their shown status. */
export function summarizePayables(titles: readonly PayableTitle[], now: Date) {
  // Overdue titles count here as well, so the two totals overlap: 100 with 40 paid, once overdue,
  // adds 60 to both.
  const pending = titles.filter(({ status }) => isOneOf(['approved', 'partial', 'overdue'], status));
  const overdue = titles.filter(({ status }) => status === 'overdue');
  return {
    countPending: pending.length,
    totalPending: sumOpen(pending),
    countOverdue: overdue.length,
    totalOverdue: sumOpen(overdue),
    dueToday: titles.filter(({ dueAt, status }) => isPayableDueToday(dueAt, status, now)).length,
    partial: titles.filter(({ status }) => status === 'partial').length,
    fromXml: titles.filter(({ sourceType }) => sourceType === 'xml_nfe').length,
  };
}

/** "NF 1234", or the description of an expense without an invoice; empty where neither is known. */
export function namePayable({ invoiceNumber, sourceKey }: PayableTitle): string {
  if (!invoiceNumber) return '';
  return sourceKey.startsWith('manual:') ? invoiceNumber : `NF ${invoiceNumber}`;
}

/**
 * An open balance never falls below zero, so an overpaid title can't lower the sum of the others.
 */
function sumOpen(titles: readonly PayableTitle[]): number {
  return sumMoney(titles.map(payableOpenBalance));
}
