import { localDateOf } from '@/lib/dates.ts';
import { formatDateBR, MISSING_VALUE } from '@/lib/formats.ts';
import { fromCents, toCents } from '@/lib/money.ts';
import { foldSearchText } from '@/lib/search-text.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import type { BatchClose } from './batch-close.ts';
import type { Charge } from './charge.ts';
import { type ChargeBalance, openPartOf } from './charge-balance.ts';
import {
  formatInstallmentDueSummary,
  formatInstallmentPlanSummary,
  formatInstallmentStatusSummary,
} from './installment-texts.ts';
import type { ChargeStatus } from './receivable-labels.ts';
import { buildReceivableProjection } from './receivable-projection.ts';
import { isInForce } from './supersession.ts';

/** One line of the receivables. Ten years of them fit in a phone's memory: all else is read with the charge. */
export interface ReceivableRow
  extends Pick<
    Charge,
    | 'id'
    | 'encounterId'
    | 'batchCloseId'
    | 'clientId'
    | 'clientName'
    | 'totalAmount'
    | 'billingType'
    | 'createdAt'
    | 'updatedAt'
  > {
  ownerSplitGroupId: string | null;
  /** How people call the visit: its number, else its date. */
  encounterNumber: string;
  /** Never above the total. */
  paidAmount: number;
  remaining: number;
  status: ChargeStatus;
  /** Of the next installment that is still owed. */
  dueAt: string | null;
  /** What is still owed, and from which day on it is late. Whether that is past changes by the day. */
  openParts: readonly { dueDay: string; amount: number }[];
  /** The visit's name and the client's, folded: made at each letter, it would hold up the typing. */
  searchText: string;
  /** Of a batch's installments. */
  batchTexts: { plan: string; due: string; status: string } | null;
}

export interface VisitName {
  encounterNumber: string;
  encounterDate?: string;
  createdAt?: string;
}

export function buildReceivableRow(balance: ChargeBalance, visit: VisitName | undefined): ReceivableRow {
  const { charge, installments } = balance;
  const projection = buildReceivableProjection(charge, installments);
  const paidCents = Math.min(toCents(balance.paidAmount), toCents(charge.totalAmount));
  const encounterNumber = nameVisit(charge, visit);
  const isBatch = Boolean(charge.batchCloseId) && installments.length > 0;
  return {
    id: charge.id,
    encounterId: charge.encounterId,
    batchCloseId: charge.batchCloseId,
    ownerSplitGroupId: charge.ownerSplitGroupId ?? null,
    encounterNumber,
    searchText: foldSearchText(`${encounterNumber}\n${charge.clientName}`),
    clientId: charge.clientId,
    clientName: charge.clientName,
    totalAmount: charge.totalAmount,
    billingType: charge.billingType,
    paidAmount: fromCents(paidCents),
    remaining: projection.remainingAmount,
    status: charge.status,
    dueAt: projection.nextOutstandingDueAt ?? charge.dueAt,
    openParts: projection.outstandingInstallments.map((installment) => ({
      dueDay: installment.dueAt.trim().slice(0, 10),
      amount: openPartOf(installment),
    })),
    batchTexts: isBatch
      ? {
          plan: formatInstallmentPlanSummary(installments),
          due: formatInstallmentDueSummary(installments),
          status: formatInstallmentStatusSummary(installments),
        }
      : null,
    createdAt: charge.createdAt,
    updatedAt: charge.updatedAt,
  };
}

/** Whether the clinic still follows the charge. One of a batch counts as long as its batch does. */
export function isReceivable(charge: Charge, batchClose: BatchClose | undefined): boolean {
  if (!isInForce(charge)) return false;
  return !charge.batchCloseId || (batchClose !== undefined && isInForce(batchClose));
}

const UUID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i;

/** Visits of the first versions carry a bare identifier for a number: those go by their date. */
export function isVisitNumber(text: string): boolean {
  return text.trim() !== '' && !UUID.test(text.trim());
}

function nameVisit({ batchCloseId }: Charge, visit: VisitName | undefined): string {
  if (!visit) return batchCloseId ? 'Fechamento em lote' : MISSING_VALUE;
  return formatVisitNumber(visit);
}

/** How people call a visit: by its number, else by its date. */
export function formatVisitNumber(visit: VisitName): string {
  if (isVisitNumber(visit.encounterNumber)) return visit.encounterNumber.trim();
  return formatDateBR(localDateOf(visit.encounterDate || visit.createdAt || ''));
}

const STATUS_RANK: Readonly<Record<ChargeStatus, number>> = { pending: 0, partial: 1, paid: 3, cancelled: 4 };

/** Unpaid ones first, by due date. */
export function compareReceivables(a: ReceivableRow, b: ReceivableRow): number {
  return STATUS_RANK[a.status] - STATUS_RANK[b.status] || compareDueDates(a, b);
}

export function compareDueDates(a: ReceivableRow, b: ReceivableRow): number {
  return compareCodeUnits(a.dueAt ?? a.createdAt, b.dueAt ?? b.createdAt) || compareCodeUnits(a.id, b.id);
}
