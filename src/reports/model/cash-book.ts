/*
 * Builds the cash book of a period: money received from clients, reversals and payments to
 * suppliers, in order of day with a running balance. Payments and payable titles are first turned
 * into movements of one shape, and those without an amount or a readable day are left out.
 * Movements before the period only add up to the opening balance; those inside it get a sync
 * status and are sorted before openCashBookWith runs through them. That function also serves
 * callers who know the earlier balance from elsewhere, with sumSettledBefore giving the suppliers'
 * part of it.
 */
import { positiveOrZero } from '@/catalog/model/quantity.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { Charge } from '@/finance/model/charge.ts';
import {
  PAYABLE_PAYMENT_METHODS,
  type PayableSettlement,
  type PayableTitle,
} from '@/finance/model/payable-title.ts';
import { PAYMENT_METHOD_LABELS } from '@/finance/model/receivable-labels.ts';
import type { Payment } from '@/finance/model/receivables.ts';
import { receivedAmountOf } from '@/finance/model/received-amounts.ts';
import { keepsPayments } from '@/finance/model/supersession.ts';
import { fromCents, toCents } from '@/lib/money.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { isNonBlankText } from '@/lib/values.ts';
import type { OutboxItem } from '@/sync/model/outbox.ts';
import { roundCents, sumAmounts } from './amounts.ts';
import { competenceDateOf } from './competence.ts';
import { type DayRange, dayKeyOf, isWithin } from './day-keys.ts';
import type { WaitingChange } from './report.ts';

export const CASH_SOURCE_LABELS = {
  receivable_payment: 'Recebimento',
  receivable_reversal: 'Estorno de recebimento',
  payable_settlement_snapshot: 'Pagamento a fornecedor',
} as const;
type CashSource = keyof typeof CASH_SOURCE_LABELS;

export type CashSyncStatus = 'synced' | 'pending' | 'failed' | 'conflict';

/** Money that moved: a payment of a client, its reversal, or a payment to a supplier. */
export interface CashBookEntry {
  id: string;
  direction: 'in' | 'out';
  date: string;
  /**
   * The day that decides the period and the order; date keeps the stored text, which may be a bare
   * day or an instant.
   */
  dateKey: string;
  competenceDate: string;
  counterpartyName: string;
  description: string;
  sourceType: CashSource;
  sourceId: string;
  sourceDocument: string;
  /** What people call that document. */
  documentLabel: string;
  paymentMethod: string;
  amount: number;
  /** Below 0 for what went out. */
  signedAmount: number;
  /**
   * Depends on the opening balance and on the entries before this one, so openCashBookWith sets it
   * anew each time.
   */
  runningBalance: number;
  syncStatus: CashSyncStatus;
  /** Of a supplier's bill earlier programs kept only the sum and the last payment: a snapshot, not a ledger. */
  integrityLevel: 'ledger' | 'snapshot';
}

export interface CashBookSummary {
  openingBalance: number;
  totalInflow: number;
  totalOutflow: number;
  netCashFlow: number;
  closingBalance: number;
  entryCount: number;
  pendingSyncCount: number;
  /**
   * Counts conflicts as well as failures.
   */
  failedSyncCount: number;
  snapshotOutflowCount: number;
}

export interface CashBook {
  summary: CashBookSummary;
  entries: CashBookEntry[];
}

export interface CashBookInput {
  /** Active or not. */
  charges: readonly Charge[];
  encounters: readonly Encounter[];
  payments: readonly Payment[];
  payableTitles: readonly PayableTitle[];
  outboxItems: readonly WaitingChange[];
  period: DayRange;
}

type Movement = Omit<CashBookEntry, 'runningBalance' | 'syncStatus'>;

export function buildCashBook(input: CashBookInput): CashBook {
  const { period, payableTitles, outboxItems } = input;
  // Movements of all days are needed here, not just those of the period, because the earlier ones
  // make up the opening balance.
  const movements = [...listReceipts(input), ...payableTitles.flatMap(listSettlements)];
  const syncStatusOf = readSyncStatuses(outboxItems);
  const entries = movements
    .filter(({ dateKey }) => isWithin(dateKey, period))
    .sort(byDay)
    .map((movement) => ({ ...movement, syncStatus: syncStatusOf(movement), runningBalance: 0 }));
  // Days compare as text, and the start day itself belongs to the period. The sort above worked on
  // the filtered copy, so this list is still whole.
  const earlier = movements.filter(({ dateKey }) => dateKey < period.startDate);
  return openCashBookWith(sumAmounts(earlier.map(({ signedAmount }) => signedAmount)), entries);
}

/** The book of the same entries over another balance: what was received in ten years is added up elsewhere. */
export function openCashBookWith(earlierBalance: number, periodEntries: readonly CashBookEntry[]): CashBook {
  // The entries must come sorted by day, since each balance builds on the one before. Whatever
  // runningBalance they bring is replaced in copies.
  const openingBalance = roundCents(earlierBalance);
  let balance = openingBalance;
  const entries = periodEntries.map((entry) => {
    // Rounded at each step, so that floating-point remainders don't pile up over a long list.
    balance = roundCents(balance + entry.signedAmount);
    return { ...entry, runningBalance: balance };
  });
  const sumOf = (direction: CashBookEntry['direction']) =>
    sumAmounts(entries.filter((entry) => entry.direction === direction).map(({ amount }) => amount));
  const count = (isCounted: (entry: CashBookEntry) => boolean) => entries.filter(isCounted).length;
  // Both sums are of unsigned amounts. A reversal is an 'out' entry and so raises the outflow
  // instead of lowering the inflow.
  const [totalInflow, totalOutflow] = [sumOf('in'), sumOf('out')];
  const netCashFlow = roundCents(totalInflow - totalOutflow);
  return {
    entries,
    summary: {
      openingBalance,
      totalInflow,
      totalOutflow,
      netCashFlow,
      closingBalance: roundCents(openingBalance + netCashFlow),
      entryCount: entries.length,
      pendingSyncCount: count(({ syncStatus }) => syncStatus === 'pending'),
      failedSyncCount: count(({ syncStatus }) => syncStatus === 'failed' || syncStatus === 'conflict'),
      snapshotOutflowCount: count(({ integrityLevel }) => integrityLevel === 'snapshot'),
    },
  };
}

/** What was paid to suppliers before a day. */
export function sumSettledBefore(titles: readonly PayableTitle[], day: string): number {
  // Uses the same split by day as the book, so both place a payment alike. The day itself is
  // excluded, and the result is unsigned: a caller has to subtract it from a balance.
  const earlier = titles.flatMap(listSettlements).filter(({ dateKey }) => dateKey < day);
  return sumAmounts(earlier.map(({ amount }) => amount));
}

function listReceipts({ charges, encounters, payments }: CashBookInput): Movement[] {
  // Charges that don't keep their payments are left out here, and a payment whose charge isn't
  // found below disappears from the book with it.
  const chargesById = new Map(charges.filter(keepsPayments).map((charge) => [charge.id, charge]));
  const encountersById = new Map(encounters.map((encounter) => [encounter.id, encounter]));
  return payments.flatMap((payment) => {
    const charge = chargesById.get(payment.chargeId);
    const encounter = encountersById.get(charge?.encounterId ?? '');
    return charge ? toReceipt(payment, charge, encounter) : [];
  });
}

/**
 * Gives one movement or none, as a list for flatMap.
 */
function toReceipt(payment: Payment, charge: Charge, encounter: Encounter | undefined): Movement[] {
  const signedAmount = roundCents(receivedAmountOf(payment));
  const dateKey = dayKeyOf(payment.receivedAt);
  // An empty day has to go: as text it sorts before any start date and would slip into the opening
  // balance.
  if (signedAmount === 0 || dateKey === '') return [];
  // The sign of the amount alone tells a receipt from a reversal, and with it the direction, the
  // texts and the source type.
  const isReceipt = signedAmount > 0;
  return [
    {
      id: `payment:${payment.id}`,
      direction: isReceipt ? 'in' : 'out',
      date: payment.receivedAt,
      dateKey,
      competenceDate: (encounter && competenceDateOf(encounter)) || charge.createdAt,
      counterpartyName: charge.clientName || 'Cliente não identificado',
      description: isReceipt ? 'Recebimento de conta a receber' : 'Estorno de recebimento',
      sourceType: isReceipt ? 'receivable_payment' : 'receivable_reversal',
      sourceId: payment.id,
      sourceDocument: encounter?.encounterNumber || charge.id,
      documentLabel: charge.batchCloseId ? 'Fechamento em lote' : (encounter?.encounterNumber ?? ''),
      paymentMethod: payment.method,
      amount: Math.abs(signedAmount),
      signedAmount,
      integrityLevel: 'ledger',
    },
  ];
}

/** Each payment in its own month; what the title doesn't list by day is one, on the last day known of it. */
function listSettlements(title: PayableTitle): Movement[] {
  // What is paid but not yet placed on a day. Whole cents keep the subtractions below exact.
  let left = toCents(positiveOrZero(title.paidAmount));
  // Settlements without a day aren't listed, so their money stays in the rest. The id breaks ties,
  // so that the cap below falls on the same settlement whatever order they are stored in.
  const dated = (title.settlements ?? [])
    .filter(({ paidAt }) => isNonBlankText(paidAt))
    .toSorted((a, b) => compareCodeUnits(a.paidAt ?? '', b.paidAt ?? '') || compareCodeUnits(a.id, b.id));
  const movements = dated.flatMap(({ id, amount, paidAt = '', method = '' }) => {
    // Two devices' payments can exceed what counts as paid: it was one, entered twice.
    const counted = Math.min(toCents(amount), left);
    // With 1000 paid and two settlements of 1000, the first takes it all and the second gets 0,
    // which toSettlement drops.
    left -= counted;
    return toSettlement(title, {
      id: `payable:${title.id}:${id}`,
      ...{ date: paidAt, paymentMethod: method, amount: fromCents(counted), integrityLevel: 'ledger' },
    });
  });
  // A payment may be entered late: what went before it on the title can be one that is listed.
  const days = dated.map(({ paidAt }) => paidAt);
  const isAfterUnlisted = ({ previousPaidAt }: PayableSettlement) =>
    isNonBlankText(previousPaidAt) && !days.includes(previousPaidAt);
  // The settlement whose previousPaidAt dates the rest: the first that names a day not in the
  // list, else the earliest one.
  const first = dated.find(isAfterUnlisted) ?? dated[0];
  // With 750 paid, 50 listed on 1 February and 300 on 9 March, the rest is 400. If the 300 names
  // 10 February as the payment before it and that day isn't listed, the 400 goes there. Where no
  // such day is known, the title's last payment day serves, and a rest of 0 yields no entry.
  return [
    ...movements,
    ...toSettlement(title, {
      id: `payable:${title.id}`,
      date: (first ? first.previousPaidAt : title.lastPaymentAt) || title.lastPaymentAt || '',
      paymentMethod: title.lastPaymentMethod ?? '',
      amount: fromCents(left),
      integrityLevel: 'snapshot',
    }),
  ];
}

type Settled = Pick<Movement, 'id' | 'date' | 'paymentMethod' | 'amount' | 'integrityLevel'>;

function toSettlement(title: PayableTitle, settled: Settled): Movement[] {
  const dateKey = dayKeyOf(settled.date);
  // Drops settlements capped to nothing, an empty rest and money without a known day, which could
  // be put in no period.
  if (settled.amount === 0 || dateKey === '') return [];
  // The first of these that isn't empty serves both as the reference and as the label people see.
  const sourceDocument = title.invoiceNumber || title.sourceKey || title.id;
  return [
    {
      ...settled,
      direction: 'out',
      dateKey,
      competenceDate: title.issuedAt || title.dueAt,
      counterpartyName: title.supplierName || 'Fornecedor não identificado',
      description: `Baixa de conta a pagar ${title.installmentLabel ?? ''}`.trim(),
      sourceType: 'payable_settlement_snapshot',
      sourceId: title.id,
      sourceDocument,
      documentLabel: sourceDocument,
      paymentMethod: settled.paymentMethod || 'não informado',
      signedAmount: -settled.amount,
    },
  ];
}

/** In the words of the forms; files for the accountant keep the codes. */
export function nameMethod({ sourceType, paymentMethod }: CashBookEntry): string {
  const labels: Partial<Record<string, string>> =
    sourceType === 'payable_settlement_snapshot' ? PAYABLE_PAYMENT_METHODS : PAYMENT_METHOD_LABELS;
  // A method without a label is shown as it is stored.
  return labels[paymentMethod] ?? paymentMethod;
}

/** By the clinic's day first: a bare date and an instant of the evening before are in no order as text. */
function byDay(a: Movement, b: Movement): number {
  // As text, '2026-04-01' comes before '2026-04-01T01:30:00.000Z', although that instant can still
  // be 31 March for the clinic. The id comes last and gives movements of the same moment a fixed
  // order.
  return (
    compareCodeUnits(a.dateKey, b.dateKey) || compareCodeUnits(a.date, b.date) || compareCodeUnits(a.id, b.id)
  );
}

/**
 * Typed over all statuses of the outbox, so a new one doesn't compile until it is given a place
 * here.
 */
const SYNC_STATUSES: Readonly<Record<OutboxItem['status'], CashSyncStatus>> = {
  conflict: 'conflict',
  failed: 'failed',
  dead_letter: 'failed',
  pending: 'pending',
  processing: 'pending',
  parked: 'pending',
  synced: 'synced',
};

/** The first trouble counts, then whatever still waits. */
function readSyncStatuses(outboxItems: readonly WaitingChange[]) {
  const known = new Map<string, CashSyncStatus>();
  for (const { aggregateType, aggregateId, status } of outboxItems) {
    const key = `${aggregateType}:${aggregateId}`;
    const [before, now] = [known.get(key) ?? 'synced', SYNC_STATUSES[status]];
    // A synced state gives way to anything and a pending one to trouble; a failure or conflict
    // stays. Parked and then conflict gives 'conflict', failed and then conflict stays 'failed'.
    if (before === 'synced' || (before === 'pending' && now !== 'synced')) known.set(key, now);
  }
  // Changes to a supplier's payment are recorded on its title, so all entries of one title share a
  // status. An entry without a change in the outbox counts as synced.
  return ({ sourceId, sourceType }: Movement): CashSyncStatus => {
    const kind = sourceType === 'payable_settlement_snapshot' ? 'payableTitles' : 'payments';
    return known.get(`${kind}:${sourceId}`) ?? 'synced';
  };
}
