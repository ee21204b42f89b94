import { KeptWork } from '@/app/kept-work.ts';
import type { PurchaseDocument, PurchaseDocumentOrigin } from '@/purchasing/model/document.ts';
import type { PurchaseDocumentItem } from '@/purchasing/model/document-item.ts';
import type { PurchaseItemEdit } from '@/purchasing/model/item-edit.ts';
import { editPurchaseItems, resolvePurchaseItems } from '@/purchasing/model/lot-lines.ts';
import { buildInstallments } from '@/purchasing/model/manual-entry.ts';
import type { ManualInstallmentInput } from '@/purchasing/model/manual-entry-form.ts';
import type { PurchaseOrder } from '@/purchasing/model/order.ts';
import { evaluatePurchaseOrderLink } from '@/purchasing/model/order-matching.ts';
import type { AlertTone } from '@/ui/index.ts';

export interface EntryFeedback {
  tone: AlertTone;
  text: string;
  /** What is good to know of single lines. */
  notes?: readonly string[];
}

/** The invoice that somebody is entering. Only its finalization stores it. */
interface EntryWork {
  origin: PurchaseDocumentOrigin;
  document: PurchaseDocument | null;
  /** What the document said of its last change when it was shown; nothing was edited as long as it still says so. */
  shownAt: string;
  /** What the form of a paper invoice said when this one was prepared of it; empty for all others. */
  typed: string;
  /** The order that the invoice names; undefined when there is none of that number. */
  order: PurchaseOrder | undefined;
  /** A stored invoice that was met again; the user decides whether to open it. */
  candidate: PurchaseDocument | null;
  feedback: EntryFeedback | null;
}

export type EntryTask = 'analysis' | 'finalization';

/** Shows that the invoice is at work for as long as the task takes. */
export type RunEntryTask = <Result>(kind: EntryTask, task: () => Promise<Result>) => Promise<Result>;

export const ENTRY = new KeptWork<EntryWork>(() => ({
  origin: 'xml_nfe',
  document: null,
  shownAt: '',
  typed: '',
  order: undefined,
  candidate: null,
  feedback: null,
}));

export function say(tone: AlertTone, text: string, notes: readonly string[] = []): void {
  ENTRY.change((work) => ({ ...work, feedback: { tone, text, notes } }));
}

export function sayFailure(text: string): void {
  say('danger', text);
}

export function silence(): void {
  ENTRY.change((work) => ({ ...work, feedback: null }));
}

/** Takes the place of the invoice that was worked on. Its lines are compared with the order that it names. */
export function showDocument(document: PurchaseDocument, order: PurchaseOrder | undefined): void {
  ENTRY.change((work) => ({
    ...work,
    document,
    shownAt: document.updatedAt,
    typed: '',
    order,
    candidate: null,
  }));
}

export function isEdited({ document, shownAt }: EntryWork): boolean {
  return document !== null && document.updatedAt !== shownAt;
}

/** Whatever changes, the order is compared anew: a line linked since may be one that nobody ordered. */
export function editDocument(change: (document: PurchaseDocument) => PurchaseDocument): void {
  ENTRY.change((work) => {
    if (!work.document) return work;
    const document = { ...change(work.document), updatedAt: new Date().toISOString() };
    const purchaseOrderLink = evaluatePurchaseOrderLink(document, work.order);
    return { ...work, document: { ...document, purchaseOrderLink } };
  });
}

/** Corrected in its form, they need no second preparation, for which each line would have to be linked anew. */
export function takeInstallments(typed: readonly ManualInstallmentInput[]): void {
  ENTRY.change((work) => {
    const { document } = work;
    if (!document || !work.typed || typed.some(({ unreadableDueAt }) => unreadableDueAt)) return work;
    const installments = buildInstallments(typed, document.documentDate, document.totals.totalAmount);
    return { ...work, document: { ...document, installments } };
  });
}

export function editItem(place: number, edit: PurchaseItemEdit): void {
  editDocument((document) => ({
    ...document,
    items: editPurchaseItems(document.items, place, edit),
  }));
}

/** Says of each lot of a line what it is. */
export type DescribeLot = (lot: PurchaseDocumentItem) => PurchaseItemEdit;

export function resolveItem(place: number, describe: DescribeLot): void {
  editDocument((document) => ({
    ...document,
    items: resolvePurchaseItems(document.items, place, describe),
  }));
}
