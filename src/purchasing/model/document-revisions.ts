/*
 * Turns a change to a purchase document into plain records: a snapshot of the document after the
 * change, and a diff between two of its states. The snapshot takes the revision's number, status
 * and author from the caller's meta and the contents from the document. The diff pairs
 * installments by number and items by line number, looking up each entry of the next state in the
 * previous one. Neither builder alters the documents it is given.
 */
import { roundTo } from '@/lib/values.ts';
import type { PurchaseDocument, PurchaseInstallment, PurchaseTotals } from './document.ts';
import type { PurchaseDocumentItem } from './document-item.ts';
import type { PurchaseDocumentStatus } from './document-status.ts';

/** Who stored the change, when and why. */
export interface PurchaseRevisionMeta {
  revisionNumber: number;
  status: PurchaseDocumentStatus;
  capturedAt: string;
  actorId: string;
  actorLogin: string;
  reason: string;
}

/** The document as it stood after one stored change. */
export interface PurchaseRevisionSnapshot extends PurchaseRevisionMeta {
  correlationId: string;
  /**
   * Present only when the document has one: the builder leaves the key out instead of storing
   * undefined.
   */
  effectiveAt?: string;
  documentDate: string;
  entryDate: string;
  supplierDocumentDigits: string;
  supplierName: string;
  totals: PurchaseTotals;
  installments: PurchaseInstallment[];
  items: PurchaseDocumentItem[];
}

/**
 * Totals, installments, items and each item's raw payload are copied, so a later edit of those
 * fields in the document leaves the snapshot as it was. The copies are shallow: objects nested
 * deeper, such as an item's price review units, are still shared with the document and must not be
 * changed in place.
 */
export function buildPurchaseRevisionSnapshot(
  document: PurchaseDocument,
  meta: PurchaseRevisionMeta,
): PurchaseRevisionSnapshot {
  const { revisionNumber, status, capturedAt, actorId, actorLogin, reason } = meta;
  return {
    revisionNumber,
    status,
    capturedAt,
    actorId,
    actorLogin,
    reason,
    correlationId: document.correlationId,
    ...(document.effectiveAt !== undefined && { effectiveAt: document.effectiveAt }),
    documentDate: document.documentDate,
    entryDate: document.entryDate,
    supplierDocumentDigits: document.supplierDocumentDigits,
    supplierName: document.supplierPayload.legalName,
    totals: { ...document.totals },
    installments: document.installments.map((installment) => ({ ...installment })),
    items: document.items.map((item) => ({ ...item, rawPayload: { ...item.rawPayload } })),
  };
}

interface PurchaseInstallmentChange {
  installmentNumber: string;
  previousAmount: number;
  nextAmount: number;
}

interface PurchaseItemChange {
  lineNumber: number;
  previousProductId: string;
  nextProductId: string;
  previousQuantityStock: number;
  nextQuantityStock: number;
  previousRealUnitCost: number;
  nextRealUnitCost: number;
}

export interface PurchaseDocumentDiff {
  previousRevisionNumber: number;
  nextRevisionNumber: number;
  /**
   * For installments and items this tells only that their count differs; changes within entries
   * that stay are in the two change lists.
   */
  changedFields: ('supplier' | 'totals' | 'installments' | 'items')[];
  compensationRequired: boolean;
  downstreamImpactDetected: boolean;
  totalsChanged: { previous: PurchaseTotals; next: PurchaseTotals };
  installmentChanges: PurchaseInstallmentChange[];
  itemChanges: PurchaseItemChange[];
  affectedPayableTitleIds: string[];
  affectedInventoryMovementIds: string[];
}

export function buildPurchaseDocumentDiff(
  previous: PurchaseDocument,
  next: PurchaseDocument,
): PurchaseDocumentDiff {
  // What was already applied is read from the previous state, since that is what a change would
  // have to undo. Posted titles without a partial payment count as downstream impact but don't by
  // themselves require compensation.
  const { inventoryApplied, financialApplied, partialPaymentsDetected } = previous.downstreamImpact;
  const changedFields: PurchaseDocumentDiff['changedFields'] = [];
  if (previous.supplierDocumentDigits !== next.supplierDocumentDigits) changedFields.push('supplier');
  if (previous.totals.totalAmount !== next.totals.totalAmount) changedFields.push('totals');
  if (previous.installments.length !== next.installments.length) changedFields.push('installments');
  if (previous.items.length !== next.items.length) changedFields.push('items');
  return {
    previousRevisionNumber: previous.revisionNumber,
    nextRevisionNumber: previous.revisionNumber + 1,
    changedFields,
    compensationRequired: inventoryApplied || partialPaymentsDetected,
    downstreamImpactDetected: inventoryApplied || financialApplied,
    totalsChanged: { previous: { ...previous.totals }, next: { ...next.totals } },
    installmentChanges: listInstallmentChanges(previous.installments, next.installments),
    itemChanges: listItemChanges(previous.items, next.items),
    affectedPayableTitleIds: [],
    affectedInventoryMovementIds: [],
  };
}

function listInstallmentChanges(
  previous: readonly PurchaseInstallment[],
  next: readonly PurchaseInstallment[],
): PurchaseInstallmentChange[] {
  // Only amounts are compared, and a difference of up to one cent is ignored: 100 to 100.01 gives
  // nothing, 100 to 100.02 gives an entry. A number that the previous state lacks is listed with a
  // previous amount of 0.
  return next.flatMap(({ number, amount }) => {
    const before = previous.find((installment) => installment.number === number);
    // Rounded first: 100.01 - 100 is a little more than a cent.
    if (before && roundTo(Math.abs(amount - before.amount), 4) <= 0.01) return [];
    return [{ installmentNumber: number, previousAmount: before?.amount ?? 0, nextAmount: amount }];
  });
}

function listItemChanges(
  previous: readonly PurchaseDocumentItem[],
  next: readonly PurchaseDocumentItem[],
): PurchaseItemChange[] {
  return next.flatMap((item) => {
    const before = previous.find((candidate) => candidate.lineNumber === item.lineNumber);
    // For a new line `before` is undefined, so the first comparison fails and the others never
    // read from it. The figures are compared exactly, without the cent of tolerance that
    // installments get.
    const isUnchanged =
      before?.productId === item.productId &&
      before.quantityStock === item.quantityStock &&
      before.realUnitCost === item.realUnitCost;
    if (isUnchanged) return [];
    return {
      lineNumber: item.lineNumber,
      previousProductId: before?.productId ?? '',
      nextProductId: item.productId,
      previousQuantityStock: before?.quantityStock ?? 0,
      nextQuantityStock: item.quantityStock,
      previousRealUnitCost: before?.realUnitCost ?? 0,
      nextRealUnitCost: item.realUnitCost,
    };
  });
}
