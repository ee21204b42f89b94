import { localDateOf, toLocalDateString } from '@/lib/dates.ts';
import { sumMoney } from '@/lib/money.ts';
import { findsWords, searchedBy } from '@/lib/search-text.ts';
import type { Charge } from './charge.ts';
import type { ChargeStatus } from './receivable-labels.ts';
import { compareDueDates, type ReceivableRow } from './receivable-row.ts';
import { listEffectivePayments } from './receivable-rules.ts';
import type { Payment } from './receivables.ts';
import { receivedAmountOf } from './received-amounts.ts';

export interface ReceivableFilters {
  search: string;
  clientName: string;
  /** Empty for any. */
  status: ChargeStatus | '';
  /** Calendar dates; both count by the day on which the charge was made. */
  dateFrom: string;
  dateTo: string;
  overdue: boolean;
}

export const NO_RECEIVABLE_FILTERS: ReceivableFilters = {
  search: '',
  clientName: '',
  status: '',
  dateFrom: '',
  dateTo: '',
  overdue: false,
};

export interface ReceivablesSummary {
  totalPending: number;
  totalOverdue: number;
  totalPaid: number;
  countPending: number;
  countOverdue: number;
  countPaid: number;
}

/** By the present day, not by that on which the list was read: it may stay open overnight. */
export function isReceivableOverdue(row: ReceivableRow, today: string): boolean {
  return listLateParts(row, today).length > 0;
}

function listLateParts({ openParts }: ReceivableRow, today: string) {
  return openParts.filter(({ dueDay }) => dueDay !== '' && dueDay < today);
}

/**
 * One row for each visit or batch, overdue ones first. A visit billed twice shows the charge changed last; each
 * owner of a shared animal has a row, or their debt would be on no list.
 */
export function buildReceivableRows(rows: readonly ReceivableRow[], today: string): ReceivableRow[] {
  const shown = withoutDuplicates(rows);
  const overdue = shown.filter((row) => isReceivableOverdue(row, today)).sort(compareDueDates);
  return [...overdue, ...shown.filter((row) => !isReceivableOverdue(row, today))];
}

type BilledOnce = Pick<Charge, 'id' | 'batchCloseId' | 'encounterId' | 'updatedAt'> & {
  ownerSplitGroupId?: string | null | undefined;
};

/** Of several charges for one visit or batch the one that was changed last. */
export function withoutDuplicates<Billed extends BilledOnce>(charges: readonly Billed[]): Billed[] {
  const latest = new Map<string, Billed>();
  for (const charge of charges) {
    const key = groupKey(charge);
    const known = latest.get(key);
    if (!known || isLater(charge, known)) latest.set(key, charge);
  }
  return charges.filter((charge) => latest.get(groupKey(charge)) === charge);
}

/** By its id where the time can't tell: lists of another order must show the same one. */
function isLater(charge: BilledOnce, other: BilledOnce): boolean {
  return charge.updatedAt === other.updatedAt ? charge.id < other.id : charge.updatedAt > other.updatedAt;
}

/** Imported charges may name a visit or batch by an empty text: each of them is one of its own. */
function groupKey({ id, batchCloseId, encounterId, ownerSplitGroupId }: BilledOnce): string {
  if (ownerSplitGroupId) return id;
  return batchCloseId || encounterId || id;
}

const isOfClient = searchedBy(({ clientName }: ReceivableRow) => [clientName]);

export function filterReceivableRows(
  rows: readonly ReceivableRow[],
  filters: ReceivableFilters,
  today: string,
): ReceivableRow[] {
  const isFound = findsWords(filters.search);
  const isWanted = isOfClient(filters.clientName);
  const { status, dateFrom, dateTo, overdue } = filters;
  return rows.filter(
    (row) =>
      (status === '' || row.status === status) &&
      (!overdue || isReceivableOverdue(row, today)) &&
      isFound(row.searchText) &&
      isWanted(row) &&
      (dateFrom === '' || localDateOf(row.createdAt) >= dateFrom) &&
      (dateTo === '' || localDateOf(row.createdAt) <= dateTo),
  );
}

/** `payments` are those that count, at least of this month. */
export function computeReceivablesSummary(
  rows: readonly ReceivableRow[],
  payments: readonly Payment[],
  now = new Date(),
): ReceivablesSummary {
  const today = toLocalDateString(now);
  const open = rows.filter(({ status }) => status === 'pending' || status === 'partial');
  const overdue = open.filter((row) => isReceivableOverdue(row, today));
  const ofThisMonth = payments.filter(
    ({ receivedAt }) => localDateOf(receivedAt).slice(0, 7) === today.slice(0, 7),
  );
  const received = listEffectivePayments(ofThisMonth).filter((payment) => receivedAmountOf(payment) > 0);
  return {
    totalPending: sumMoney(open.map(({ remaining }) => remaining)),
    // Of a bill in installments only those that are late, as on the dashboard.
    totalOverdue: sumMoney(overdue.flatMap((row) => listLateParts(row, today)).map(({ amount }) => amount)),
    // Less what was given back, also of earlier months, as on the dashboard and in the cash book.
    totalPaid: sumMoney(ofThisMonth.map(receivedAmountOf)),
    countPending: open.length,
    countOverdue: overdue.length,
    countPaid: new Set(received.map(({ chargeId }) => chargeId)).size,
  };
}
