import { searchedBy } from '@/lib/search-text.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import type { PurchaseDocument, PurchaseDocumentOrigin } from './document.ts';
import { awaitsFactor, type PurchaseDocumentItem } from './document-item.ts';
import {
  hasDownstreamImpact,
  isPurchaseDocumentEffective,
  isPurchaseDocumentEnded,
  type PurchaseDocumentStatus,
} from './document-status.ts';
import { listMissingTraces } from './missing-lots.ts';

/** A stored invoice as lists need it: ten years of them with their files would fill a phone's memory. */
export interface PurchaseHistoryEntry {
  /** The document's key. */
  id: string;
  /** Its number, or what else names it. */
  name: string;
  invoiceNumber: string;
  supplierName: string;
  supplierDocumentDigits: string;
  origin: PurchaseDocumentOrigin;
  status: PurchaseDocumentStatus;
  updatedAt: string;
  hasDuplicate: boolean;
  isOrderDivergent: boolean;
  lacksTraces: boolean;
  awaitsInspection: boolean;
}

export interface PurchaseHistoryFilters {
  key: string;
  supplier: string;
  invoiceNumber: string;
  origin: PurchaseDocumentOrigin | '';
  status: PurchaseDocumentStatus | '';
}

export const NO_HISTORY_FILTERS: PurchaseHistoryFilters = {
  key: '',
  supplier: '',
  invoiceNumber: '',
  origin: '',
  status: '',
};

export function toHistoryEntry(document: PurchaseDocument): PurchaseHistoryEntry {
  const { documentKey, invoiceNumber, internalDocumentNumber, items, status } = document;
  return {
    id: documentKey,
    name: invoiceNumber || internalDocumentNumber || documentKey,
    invoiceNumber,
    supplierName: document.supplierPayload.legalName,
    supplierDocumentDigits: document.supplierDocumentDigits,
    origin: document.origin,
    status,
    updatedAt: document.updatedAt,
    hasDuplicate: document.manualDuplicateCheck !== null,
    isOrderDivergent: document.purchaseOrderLink?.status === 'DIVERGENT',
    lacksTraces: items.some((item) => listMissingTraces(item).length > 0),
    awaitsInspection:
      status === 'AGUARDANDO_INSPECAO' ||
      items.some(({ inspectionStatus }) => inspectionStatus === 'PENDING'),
  };
}

/** The last changed first. */
export function compareHistory(a: PurchaseHistoryEntry, b: PurchaseHistoryEntry): number {
  return compareCodeUnits(b.updatedAt, a.updatedAt) || compareCodeUnits(a.id, b.id);
}

const hasKey = searchedBy(({ id }: PurchaseHistoryEntry) => [id]);
const hasNumber = searchedBy(({ invoiceNumber }: PurchaseHistoryEntry) => [invoiceNumber]);
const isFromSupplier = searchedBy(({ supplierName }: PurchaseHistoryEntry) => [supplierName]);

export function filterHistory(
  history: readonly PurchaseHistoryEntry[],
  filters: PurchaseHistoryFilters,
): readonly PurchaseHistoryEntry[] {
  const { origin, status } = filters;
  const searches = [hasKey(filters.key), hasNumber(filters.invoiceNumber), isFromSupplier(filters.supplier)];
  return history.filter(
    (entry) =>
      searches.every((isFound) => isFound(entry)) &&
      (!origin || entry.origin === origin) &&
      (!status || entry.status === status),
  );
}

/**
 * Another entry that counts, of the same supplier and number: the paper of an invoice whose file came later would be
 * stocked and owed twice. Numbers can repeat, so it is only worth a look.
 */
export function findSameNumber(
  document: PurchaseDocument,
  history: readonly PurchaseHistoryEntry[],
): PurchaseHistoryEntry | undefined {
  const { documentKey, supplierDocumentDigits } = document;
  const number = normalizeInvoiceNumber(document.invoiceNumber);
  if (hasDownstreamImpact(document) || !number || !supplierDocumentDigits) return undefined;
  return history.find(
    (entry) =>
      entry.supplierDocumentDigits === supplierDocumentDigits &&
      entry.id !== documentKey &&
      !isPurchaseDocumentEnded(entry.status) &&
      normalizeInvoiceNumber(entry.invoiceNumber) === number,
  );
}

/** "000.048.213", as it is printed, is the 48213 of the file. */
export function normalizeInvoiceNumber(number: string): string {
  return number.replace(/[\s.]/g, '').replace(/^0+/, '').toUpperCase();
}

/** Over all invoices, with the one that is being worked on as it now stands. */
export function computePurchaseEntryMetrics(
  history: readonly PurchaseHistoryEntry[],
  worked: PurchaseHistoryEntry | null,
) {
  const all = worked ? [worked, ...history.filter(({ id }) => id !== worked.id)] : history;
  const count = (counts: (entry: PurchaseHistoryEntry) => boolean) => all.filter(counts).length;
  return {
    totalDocuments: all.length,
    finalizedDocuments: count(({ status }) => status === 'FINALIZADO'),
    blockedDuplicates: count(({ hasDuplicate }) => hasDuplicate),
    matchingDivergences: count(({ isOrderDivergent }) => isOrderDivergent),
    lotOrExpiryPending: count(({ lacksTraces }) => lacksTraces),
    awaitingInspection: count(({ awaitsInspection }) => awaitsInspection),
  };
}

/** Whether the reviewer still has to do something about the line. */
export function isPendingItem(item: PurchaseDocumentItem): boolean {
  const isOpen =
    item.resolutionStatus === 'PENDENTE_SEM_VINCULO' ||
    item.resolutionStatus === 'SUGERIDO_PENDENTE_CONFIRMACAO' ||
    item.resolutionStatus === 'CRIACAO_PENDENTE_CONFIRMACAO';
  return isOpen || awaitsFactor(item) || listMissingTraces(item).length > 0;
}

/** Whether the invoice counts already, here or as another window stored it. */
export function isEffectiveEntry(
  { documentKey, status }: PurchaseDocument,
  history: readonly PurchaseHistoryEntry[],
): boolean {
  const stored = history.find(({ id }) => id === documentKey);
  return isPurchaseDocumentEffective(status) || isPurchaseDocumentEffective(stored?.status);
}
