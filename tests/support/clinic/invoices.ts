/*
 * Derives supplier invoices and the debts they cause from purchase orders whose goods have
 * arrived. For each such order createInvoice writes the XML and a finished purchase document from
 * the same items, so file and record describe the same goods. The document and its supplier then
 * go to planInvoiceTitles, and titles already due are marked as paid. Nothing is drawn at random
 * here: the same orders give the same invoices.
 */
import type { PayableTitle } from '@/finance/model/payable-title.ts';
import { isOneOf } from '@/lib/values.ts';
import type { PurchaseDocument } from '@/purchasing/model/document.ts';
import { createEmptyPurchaseDocumentItem } from '@/purchasing/model/document-item.ts';
import { planInvoiceTitles } from '@/purchasing/model/invoice-titles.ts';
import type { PurchaseOrder } from '@/purchasing/model/order.ts';
import type { Supplier } from '@/purchasing/model/supplier.ts';
import { toSupplierPayload } from '@/purchasing/model/supplier-lookup.ts';
import { fromPurchaseDocumentRow, toPurchaseDocumentRow } from '@/store/purchase-document-row.ts';
import { accessKeyOf, writeNfe } from '../nfe.ts';

/**
 * Counted from the order's last update: 5 January 2026 gives an installment due on 2 February
 * 2026.
 */
const DAYS_TO_PAY = 28;
const DAY = 86_400_000;

/** The invoices that came with the goods of received orders, and what was owed for them. */
export function createInvoices(
  orders: readonly PurchaseOrder[],
  suppliers: readonly Supplier[],
  today: Date,
) {
  // An order without the supplier's document digits gets no invoice, even if its goods were
  // received.
  const received = orders.filter(
    ({ status, supplierDocumentDigits }) =>
      isOneOf(['received', 'closed'], status) && supplierDocumentDigits !== '',
  );
  // Numbers follow the filtered list, so they have no gaps: the third received order gets 10002.
  const invoices = received.map((order, place) => createInvoice(order, String(10_000 + place), suppliers));
  // Titles are planned against an empty list, as none exist yet. Due dates are compared with today
  // as YYYY-MM-DD text, so a title due today is still open.
  return {
    xmlImports: invoices.map(({ document }) => toPurchaseDocumentRow(document.documentKey, document)),
    payableTitles: invoices.flatMap(({ document, supplier }) =>
      planInvoiceTitles({ document, supplier, titles: [], now: document.updatedAt }).changed.map((title) =>
        title.dueAt < today.toISOString().slice(0, 10) ? settle(title) : title,
      ),
    ),
  };
}

function createInvoice(order: PurchaseOrder, number: string, suppliers: readonly Supplier[]) {
  const supplier = suppliers.find(({ id }) => id === order.supplierId);
  // Stops the whole generation, since neither the document nor its titles can be made without a
  // supplier.
  if (!supplier) throw new Error('The order has no supplier.');
  // The order's last update serves as the moment of issue, entry and completion alike.
  const { updatedAt: time, items, totalAmount } = order;
  // Made from the number alone, and the document's other identifiers build on it, so two invoices
  // must never share a number.
  const accessKey = accessKeyOf(number);
  // Renames the order's fields to those writeNfe takes; the document's items below read the same
  // order lines.
  const lines = items.map(({ productName: name, quantityOrdered: quantity, unitCost }) => ({
    name,
    quantity,
    unitCost,
  }));
  // Written before the document, which stores this text and its length as evidence of the file.
  const rawContent = writeNfe({ number, issued: time, lines });
  // The spread supplies defaults and must stay on top, or it would overwrite the values set after
  // it.
  const document: PurchaseDocument = {
    // Whatever is left out gets what rows without it are read with.
    ...fromPurchaseDocumentRow({ key: accessKey, sourceType: 'NFE_XML', createdAt: time, updatedAt: time }),
    accessKey,
    correlationId: `purchase-correlation:${accessKey}`,
    idempotencyKey: `${accessKey}:revision:1:finalize`,
    revisionNumber: 1,
    invoiceNumber: number,
    issuedAt: time,
    documentDate: time,
    entryDate: time,
    enteredAt: time,
    supplierDocumentDigits: supplier.documentDigits,
    supplierPayload: toSupplierPayload(supplier),
    totals: {
      productsAmount: totalAmount,
      freightAmount: 0,
      discountAmount: 0,
      otherAmount: 0,
      insuranceAmount: 0,
      taxAmount: 0,
      totalAmount,
    },
    installments: [
      {
        id: `${accessKey}:1`,
        number: '001',
        dueAt: new Date(Date.parse(time) + DAYS_TO_PAY * DAY).toISOString().slice(0, 10),
        amount: totalAmount,
        source: 'xml',
        editable: true,
      },
    ],
    items: items.map((item, place) =>
      createEmptyPurchaseDocumentItem({
        lineNumber: place + 1,
        description: item.productName.toUpperCase(),
        productId: item.productId,
        selectedProductName: item.productName,
        purchaseUnit: item.unit,
        quantityPurchase: item.quantityOrdered,
        quantityStock: item.quantityOrdered,
        xmlUnitCost: item.unitCost,
        realUnitCost: item.unitCost,
        grossTotal: item.totalAmount,
        resolutionStatus: 'AUTO_VINCULADO',
      }),
    ),
    fileEvidence: {
      sourceFileId: accessKey,
      sha256: accessKey,
      originalFileName: `${accessKey}.xml`,
      fileSizeBytes: rawContent.length,
      ingestedAt: time,
      parserVersion: 'nfe-dom-v2',
      parseStatus: 'parsed',
      rejectionReason: '',
      rawContent,
    },
    status: 'FINALIZADO',
    downstreamImpact: { inventoryApplied: true, financialApplied: true, partialPaymentsDetected: false },
    finalizedAt: time,
    effectiveAt: time,
  };
  // The supplier goes along because planning the titles needs both.
  return { document, supplier };
}

/**
 * Paid in full and on the due date itself, so the history shows no late or partial payments to
 * suppliers.
 */
function settle(title: PayableTitle): PayableTitle {
  return {
    ...title,
    paidAmount: title.netAmount,
    lastPaymentAt: title.dueAt,
    lastPaymentMethod: 'boleto',
    status: 'paid',
  };
}
