import { listMonthsBack } from '@/lib/dates.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { findsWords } from '@/lib/search-text.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { isOneOf } from '@/lib/values.ts';
import type { NotaFiscal, NotaFiscalStatus } from './fiscal.ts';
import { formatDueDay } from './installment-texts.ts';
import { isNoteOut } from './nota-fiscal-rules.ts';
import { BILLING_TYPE_LABELS } from './receivable-labels.ts';
import type { ReceivableRow } from './receivable-row.ts';

export interface NotaFiscalFilters {
  /** Empty for all, as the others. */
  status: NotaFiscalStatus | '';
  /** "2026-03" */
  periodo: string;
  tipo: NotaFiscal['type'] | '';
}

export const NO_NOTE_FILTERS: NotaFiscalFilters = { status: '', periodo: '', tipo: '' };

export function filterNotes(notes: readonly NotaFiscal[], filters: NotaFiscalFilters): NotaFiscal[] {
  const { status, periodo, tipo } = filters;
  return notes.filter(
    (note) =>
      (status === '' || note.status === status) &&
      (periodo === '' || note.competencia === periodo) &&
      (tipo === '' || note.type === tipo),
  );
}

export function countNotes(notes: readonly NotaFiscal[]) {
  const count = (...statuses: readonly NotaFiscalStatus[]) =>
    notes.filter(({ status }) => isOneOf(statuses, status)).length;
  return {
    total: notes.length,
    pending: count('draft', 'pending_transmission', 'transmitted', 'cancellation_pending'),
    authorized: count('authorized'),
    rejected: count('rejected'),
  };
}

/** "NFSE • 001/12" */
export function nameNote({ type, serie, number }: NotaFiscal, separator = ' • '): string {
  return `${type.toUpperCase()}${separator}${serie}/${number}`;
}

/** "03/2026" of "2026-03" */
export function formatMonth(month: string): string {
  return month.split('-').reverse().join('/');
}

/** The months in which the notes count, the last one first. */
export function listMonthsOf(notes: readonly NotaFiscal[]): Record<string, string> {
  const months = [...new Set(notes.map(({ competencia }) => competencia))].filter(Boolean).sort().reverse();
  return Object.fromEntries(months.map((month) => [month, formatMonth(month)]));
}

const OFFERED_MONTHS = 24;

/** The months in which a service may count, with their names; the browser's own month field follows its language. */
export function listMonths(today: string): Record<string, string> {
  return Object.fromEntries(
    listMonthsBack(today, OFFERED_MONTHS).map((month) => [month, formatMonth(month)]),
  );
}

/** More would only be scrolled past: an older charge is found by its client. */
const OFFERED_CHARGES = 100;

/** The charges that may get an invoice and match the search, the last changed first. */
export function listChargesToInvoice(
  charges: readonly ReceivableRow[],
  notes: readonly NotaFiscal[],
  search: string,
): ReceivableRow[] {
  // A draft that nobody sent gives way to a new one.
  const invoiced = new Set(notes.filter(isNoteOut).map(({ chargeId }) => chargeId));
  const isFound = findsWords(search);
  return charges
    .filter((charge) => charge.totalAmount > 0 && !invoiced.has(charge.id) && isFound(charge.searchText))
    .sort((a, b) => compareCodeUnits(b.updatedAt, a.updatedAt))
    .slice(0, OFFERED_CHARGES);
}

export function describeChargeToInvoice(charge: ReceivableRow): string {
  const { clientName, billingType, dueAt, totalAmount } = charge;
  const due = dueAt ? formatDueDay(dueAt) : 'sem vencimento';
  return `${clientName} • ${BILLING_TYPE_LABELS[billingType] ?? billingType} • Venc. ${due} • ${formatCurrencyBRL(totalAmount)}`;
}
