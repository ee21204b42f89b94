/*
 * Supplies purchase documents for tests by two routes. `analyzeNfe` writes an invoice as XML and
 * has the real analyzer read it back against the clinic's products, while `typeEntry` fills in the
 * manual form. `withItem` then changes a line of an analyzed document.
 */
import type { ActingUser } from '@/identity/model/user.ts';
import type { PurchaseDocument } from '@/purchasing/model/document.ts';
import type { PurchaseDocumentItem } from '@/purchasing/model/document-item.ts';
import { PURCHASE_DOCUMENT_PERMISSIONS } from '@/purchasing/model/document-status.ts';
import { createManualEntryForm, createManualEntryItem } from '@/purchasing/model/manual-entry-form.ts';
import { NfeXmlAnalyzer } from '@/purchasing/use-cases/analyze-nfe.ts';
import { CATALOG_MASTER } from './catalog-at-work.ts';
import type { ClinicContainer } from './clinic-container.ts';
import { type Nfe, writeNfe } from './nfe.ts';
import { readXml } from './xml.ts';

/** May do everything with products and suppliers' invoices. */
export const BUYER = {
  ...CATALOG_MASTER,
  permissionSnapshot: [...CATALOG_MASTER.permissionSnapshot, ...Object.values(PURCHASE_DOCUMENT_PERMISSIONS)],
} satisfies ActingUser;

/** The invoice as its file tells it, against the clinic's catalog. */
export function analyzeNfe(clinic: Pick<ClinicContainer, 'products'>, nfe: Nfe): Promise<PurchaseDocument> {
  const analyzer = new NfeXmlAnalyzer(clinic.products, readXml);
  return analyzer.analyzeXml({ xmlContent: writeNfe(nfe), fileName: 'nota.xml' });
}

/** With one change in one of its lines, as a reviewer makes it. */
export function withItem(
  document: PurchaseDocument,
  place: number,
  change: Partial<PurchaseDocumentItem>,
): PurchaseDocument {
  // `place` counts from zero. One outside the list changes nothing, and the original document is
  // left as it was in either case.
  const items = document.items.map((item, each) => (each === place ? { ...item, ...change } : item));
  return { ...document, items };
}

/**
 * Quantities and costs are text, as a form's fields hold them.
 */
interface TypedLine {
  description: string;
  quantity: string;
  unitCost: string;
  purchaseUnit?: string;
  supplierItemCode?: string;
  ean?: string;
}

/** What somebody typed from paper. */
export function typeEntry(
  lines: readonly TypedLine[],
  known: Partial<ReturnType<typeof createManualEntryForm>> = {},
) {
  // Each line gets a new empty item beneath it. `known` comes last, so `items` given there replace
  // the lines altogether. The supplier's document has the same digits as the one in `nfe.ts`, with
  // punctuation.
  return {
    ...createManualEntryForm(),
    supplierLegalName: 'Casa do Campo',
    supplierDocument: '12.884.310/0001-57',
    items: lines.map((line) => ({ ...createManualEntryItem(), ...line })),
    ...known,
  };
}
