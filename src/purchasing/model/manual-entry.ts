/*
 * Turns the texts of the form into a purchase document with status EM_ANALISE. The lines are built
 * first, because the products amount is summed from them; the total follows, and both the cost
 * allocation and the instalments take it. The date of issue is settled next, as the fingerprint
 * and the due days depend on it.
 */
import { parseMoneyInput } from '@/lib/money-input.ts';
import { taxNumberOf } from '@/lib/tax-numbers.ts';
import { roundTo } from '@/lib/values.ts';
import {
  createEmptyPurchaseDocument,
  createEmptyPurchaseTotals,
  createPurchaseInstallment,
  owedAtOnce,
  type PurchaseDocument,
  type PurchaseInstallment,
  purchaseCorrelationKey,
  purchaseRevisionIdempotencyKey,
} from './document.ts';
import { computeManualSemanticFingerprint } from './document-duplicates.ts';
import { createEmptyPurchaseDocumentItem, type PurchaseDocumentItem } from './document-item.ts';
import { allocatePurchaseCosts } from './item-costs.ts';
import type { ManualEntryForm, ManualEntryItemInput, ManualInstallmentInput } from './manual-entry-form.ts';
import { createDefaultSupplierPayload, type SupplierPayload } from './supplier.ts';
import { digitsOnly } from './values.ts';

/** An invoice typed from paper, ready for review. */
export function buildManualPurchaseDocument(form: ManualEntryForm): PurchaseDocument {
  // Identity, document key, correlation and idempotency key all come from this number, so the same
  // typed number gives the same keys. Left blank, each call generates one from the clock.
  const number = form.internalDocumentNumber.trim() || generateManualDocumentNumber();
  const lines = form.items.filter(({ description }) => description.trim()).map(buildLine);
  const amounts = {
    productsAmount: roundTo(
      lines.reduce((sum, { grossTotal }) => sum + grossTotal, 0),
      2,
    ),
    freightAmount: parseMoneyInput(form.freightAmount),
    discountAmount: parseMoneyInput(form.discountAmount),
    otherAmount: parseMoneyInput(form.otherAmount),
  };
  const { productsAmount, freightAmount, otherAmount, discountAmount } = amounts;
  // Products of 100 with freight 10, other 0 and discount 5 make 105. Amounts the form doesn't ask
  // for keep their empty values.
  const totals = {
    ...createEmptyPurchaseTotals(),
    ...amounts,
    totalAmount: roundTo(productsAmount + freightAmount + otherAmount - discountAmount, 2),
  };
  const supplierDocumentDigits = taxNumberOf(form.supplierDocument);
  const document: PurchaseDocument = {
    ...createEmptyPurchaseDocument('manual'),
    id: number,
    aggregateId: number,
    documentKey: number,
    internalDocumentNumber: number,
    correlationId: purchaseCorrelationKey(number),
    idempotencyKey: purchaseRevisionIdempotencyKey(number, 0),
    invoiceNumber: form.invoiceNumber.trim() || number,
    supplierDocumentDigits,
    supplierPayload: buildManualSupplierPayload(form, supplierDocumentDigits),
    totals,
    items: allocatePurchaseCosts(lines, totals),
    status: 'EM_ANALISE',
  };
  const documentDate = form.issuedAt || document.documentDate;
  // The fingerprint is computed from this copy, which has the final date but not yet the typed
  // instalments.
  const dated = { ...document, issuedAt: documentDate, documentDate };
  return {
    ...dated,
    installments: buildInstallments(form.installments, documentDate, totals.totalAmount),
    manualSemanticFingerprint: computeManualSemanticFingerprint(dated),
  };
}

/** "MAN-20260310130000-4711" */
function generateManualDocumentNumber(): string {
  // The 14 digits are the UTC time to the second; the last four of the epoch milliseconds tell
  // apart numbers made within one second.
  const now = new Date();
  return `MAN-${digitsOnly(now.toISOString()).slice(0, 14)}-${String(now.getTime()).slice(-4)}`;
}

function buildLine(row: ManualEntryItemInput, place: number): PurchaseDocumentItem {
  const description = row.description.trim();
  const unit = row.purchaseUnit.trim() || 'UN';
  const quantity = parseMoneyInput(row.quantity);
  const unitCost = parseMoneyInput(row.unitCost);
  // Each line is rounded before the products are summed: 1.25 at 1.15 is 1.4375 and counts as
  // 1.44.
  return createEmptyPurchaseDocumentItem({
    lineNumber: place + 1,
    supplierItemCode: row.supplierItemCode.trim(),
    description,
    rawDescription: description,
    xmlComplement: description,
    ean: row.ean.trim(),
    ncm: row.ncm.trim(),
    cfop: row.cfop.trim(),
    purchaseUnit: unit,
    quantityPurchase: quantity,
    quantityStock: quantity,
    xmlUnitCost: unitCost,
    grossTotal: roundTo(quantity * unitCost, 2),
    rawPayload: { source: 'manual' },
  });
}

function buildManualSupplierPayload(
  { supplierPayload, supplierLegalName, supplierDocument }: ManualEntryForm,
  digits: string,
): SupplierPayload {
  // Without a picked supplier the spread of null adds nothing and the defaults stand. Below, typed
  // text wins over these values, and a blank field falls back to them.
  const known = { ...createDefaultSupplierPayload(), ...supplierPayload };
  return {
    ...known,
    legalName: supplierLegalName.trim() || known.legalName,
    document: supplierDocument.trim() || known.document,
    documentDigits: digits || known.documentDigits,
    notes: known.notes || 'Fornecedor cadastrado via entrada manual de compras.',
  };
}

/** What was left at 0 is no instalment; without any, all is due on the day that was chosen, or on that of issue. */
export function buildInstallments(
  typed: readonly ManualInstallmentInput[],
  issuedAt: string,
  total: number,
): PurchaseInstallment[] {
  // Places are counted before the zeros are filtered out: with both numbers blank, amounts 0 and
  // 50 leave one instalment numbered "2".
  const installments = typed
    .map(({ id, number, dueAt, amount }, place) =>
      createPurchaseInstallment({
        id,
        number: number || String(place + 1),
        dueAt: dueAt || issuedAt,
        amount: parseMoneyInput(amount),
      }),
    )
    .filter(({ amount }) => amount > 0);
  if (installments.length > 0) return installments;
  // An untouched row carries today as its day, so only one marked as dated may move the due day
  // away from that of issue.
  const dueAt = typed.find(({ isDated }) => isDated)?.dueAt || issuedAt;
  return owedAtOnce({ dueAt, amount: total, source: 'manual' });
}
