/*
 * Turns the instalments of a purchase invoice into payable titles and reconciles them with the
 * titles it already has. Stored titles are first paired with instalments; a paired one is updated,
 * an unpaired instalment gets a new title, and a title left over is closed. Nothing is saved here:
 * the plan lists what differs. That rests on object identity, as updating and closing hand back
 * the very same object when nothing is different.
 */
import { derivePayableStatus } from '@/finance/model/payable-status.ts';
import { type PayableTitle, readDueDate, unpaidTitle } from '@/finance/model/payable-title.ts';
import { localDateOf } from '@/lib/dates.ts';
import { createId } from '@/lib/ids.ts';
import { toCents } from '@/lib/money.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { isOneOf } from '@/lib/values.ts';
import type { PurchaseDocument, PurchaseInstallment } from './document.ts';
import type { Supplier } from './supplier.ts';

interface InvoiceDebt {
  document: PurchaseDocument;
  supplier: Pick<Supplier, 'id' | 'legalName'>;
  /** The titles that the invoice has already. */
  titles: readonly PayableTitle[];
  now: string;
}

/** What the clinic owes for an invoice: one title for each instalment. A payment stays with the one it was made on. */
export function planInvoiceTitles(debt: InvoiceDebt) {
  const { document, titles, now } = debt;
  const paired = pairTitles(document, titles);
  // Ids of all stored titles, also of those paired with another instalment, so that a new title
  // can't take over the id of an old one.
  const taken = new Set(titles.map(({ id }) => id));
  const current = document.installments.map((installment, place) => {
    const old = paired.get(installment);
    return old
      ? updateTitle(old, buildTitle(debt, installment, place, old.id), now)
      : buildTitle(debt, installment, place, newTitleId(document, place, taken));
  });
  const kept = new Set(paired.values());
  // Pairing ends with a sign that fits any title, so some are left over only when titles outnumber
  // instalments: with three titles and two instalments, one is closed.
  const surplus = titles.filter((title) => !kept.has(title)).map(closeTitle);
  // Compares by reference, so a copy with equal fields would count as changed and be written.
  const isStored = (title: PayableTitle) => titles.includes(title);
  return {
    count: current.length,
    surplusCount: surplus.length,
    hasPayments: [...current, ...surplus].some(({ paidAmount }) => paidAmount > 0),
    /** A title that says what it said isn't written: that could undo another device's payment. */
    changed: [...current, ...surplus].filter((title) => !isStored(title)),
  };
}

/** Asks for no more money. What was paid in part stays in sight. */
export function closeTitle(title: PayableTitle): PayableTitle {
  const status = title.paidAmount > 0 ? 'blocked' : 'cancelled';
  return title.status === status ? title : { ...title, status };
}

/**
 * Built alike for pairing and for new titles; if the two differed, a stored title would no longer
 * be found by its key.
 */
function payableKey(documentKey: string, installmentNumber: string): string {
  return `${documentKey}:payable:${installmentNumber}`;
}

export function dueDayOf(dueAt: string): string {
  return localDateOf(readDueDate(dueAt));
}

type Matches = (title: PayableTitle, installment: PurchaseInstallment, place: number) => boolean;

/** Numbers can repeat, and older versions wrote other keys: the surest signs go first. */
export function pairTitles(
  { documentKey, installments }: Pick<PurchaseDocument, 'documentKey' | 'installments'>,
  titles: readonly PayableTitle[],
): Map<PurchaseInstallment, PayableTitle> {
  const pairs = new Map<PurchaseInstallment, PayableTitle>();
  // In order of due day, so that among several titles that fit a sign equally the earliest due is
  // taken first.
  const left = new Set([...titles].sort((a, b) => compareCodeUnits(dueDayOf(a.dueAt), dueDayOf(b.dueAt))));
  const hasKey: Matches = (title, { number }, place) =>
    title.idempotencyKey === payableKey(documentKey, number || String(place + 1));
  const hasLabel: Matches = (title, { number }) => number !== '' && title.installmentLabel === number;
  const hasDay: Matches = (title, { dueAt }) => dueDayOf(title.dueAt) === dueDayOf(dueAt);
  // Each sign is tried on every instalment before a weaker one gets its turn, so a loose match
  // can't take a title that another instalment has the key of. Key and day together come first
  // because a repeated number gives two instalments the same key.
  const signs: Matches[] = [
    (title, installment, place) => hasKey(title, installment, place) && hasDay(title, installment, place),
    hasKey,
    hasLabel,
    hasDay,
    () => true,
  ];
  // The place in the document, not in the order by day: an instalment without a number gets its
  // key from it, the second one ending in ":payable:2".
  const places = new Map(installments.map((installment, place) => [installment, place]));
  const byDay = [...installments].sort((a, b) => compareCodeUnits(dueDayOf(a.dueAt), dueDayOf(b.dueAt)));
  for (const matches of signs) {
    for (const installment of byDay) {
      if (pairs.has(installment)) continue;
      const title = [...left].find((each) => matches(each, installment, places.get(installment) ?? 0));
      if (!title) continue;
      pairs.set(installment, title);
      left.delete(title);
    }
  }
  return pairs;
}

/** Two devices that enter the same NF-e without a network owe it once: their titles are the same ones. */
function newTitleId(
  { origin, accessKey }: PurchaseDocument,
  place: number,
  taken: ReadonlySet<string>,
): string {
  // Built from the access key and the place alone, so it comes out the same wherever it is
  // computed; the first instalment ends in "_1". Other origins, a missing access key or an id in
  // use get a generated one.
  const id = `payable_${accessKey}_${place + 1}`;
  return origin === 'xml_nfe' && accessKey && !taken.has(id) ? id : createId('payable');
}

function buildTitle(
  { document, supplier, now }: InvoiceDebt,
  { number, dueAt: due, amount }: PurchaseInstallment,
  place: number,
  id: string,
): PayableTitle {
  const { documentKey } = document;
  const dueAt = dueDayOf(due);
  return {
    ...unpaidTitle(dueAt, amount, now),
    id,
    supplierId: supplier.id,
    supplierName: supplier.legalName,
    sourceType: document.origin,
    sourceKey: documentKey,
    sourceDocumentId: documentKey,
    documentoEntradaId: documentKey,
    aggregateId: document.aggregateId || documentKey,
    correlationId: document.correlationId,
    idempotencyKey: payableKey(documentKey, number || String(place + 1)),
    invoiceNumber: document.invoiceNumber,
    installmentLabel: number,
    issuedAt: document.issuedAt,
    notes: `Gerado pela entrada de compras ${documentKey}.${describeOrder(document)}`,
  };
}

/**
 * A difference in one of these rewrites the title but leaves its status alone. Fields outside the
 * list, such as the issue date, don't cause a write by themselves.
 */
const SHOWN = ['supplierId', 'supplierName', 'invoiceNumber', 'installmentLabel', 'notes'] as const;

function updateTitle(old: PayableTitle, next: PayableTitle, now: string): PayableTitle {
  const isClosed = isOneOf(['cancelled', 'blocked'], old.status);
  // A closed title that is paired again counts as owed anew, even with the same amount and day, so
  // its status is derived afresh from what was paid.
  const isOwedOtherwise =
    isClosed ||
    toCents(old.netAmount) !== toCents(next.netAmount) ||
    dueDayOf(old.dueAt) !== dueDayOf(next.dueAt);
  if (!isOwedOtherwise && SHOWN.every((field) => old[field] === next[field])) return old;
  const { paidAmount, lastPaymentAt, lastPaymentMethod, lastPaymentNotes, createdAt } = old;
  // The order matters: the new title is built as unpaid, so the payment fields and the creation
  // time of the old one must come after it.
  return {
    ...old,
    ...next,
    paidAmount,
    lastPaymentAt,
    lastPaymentMethod,
    lastPaymentNotes,
    createdAt,
    status: isOwedOtherwise ? derivePayableStatus(next.netAmount, paidAmount, next.dueAt, now) : old.status,
  };
}

function describeOrder({ purchaseOrderLink: link }: PurchaseDocument): string {
  const number = link?.purchaseOrderNumber.trim();
  if (!link || !number) return '';
  return ` Pedido de compra ${number}: ${describeMatch()}.`;

  function describeMatch(): string {
    if (link?.status === 'MATCHED') return 'conferido sem divergência';
    if (link?.status !== 'APPROVED_WITH_OVERRIDE') return (link?.status ?? '').toLowerCase();
    return `divergência aprovada (${link.overrideReason.trim() || 'sem motivo informado'})`;
  }
}
