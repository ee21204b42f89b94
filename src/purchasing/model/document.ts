import { createId } from '@/lib/ids.ts';
import { createEmptyPurchaseDocumentItem, type PurchaseDocumentItem } from './document-item.ts';
import type { PurchaseDocumentDiff, PurchaseRevisionSnapshot } from './document-revisions.ts';
import type { PurchaseDocumentStatus } from './document-status.ts';
import { createDefaultSupplierPayload, type SupplierPayload } from './supplier.ts';

/** Read from an NF-e file, or typed by hand. */
export type PurchaseDocumentOrigin = 'xml_nfe' | 'manual';

/** One supplier invoice with its revisions. While it is reviewed it lives in memory only. */
export interface PurchaseDocument {
  id: string;
  aggregateId: string;
  correlationId: string;
  idempotencyKey: string;
  /** 0 until it is first stored, then one more with every stored change. */
  revisionNumber: number;
  /** The NF-e's access key, or the manual entry's own number: the key of the stored row. */
  documentKey: string;
  origin: PurchaseDocumentOrigin;
  sourceType: string;
  ingestionSource: string;
  sourceFileName: string;
  /** "sha256:" and the digest of the file. */
  sourceFileId: string;
  accessKey: string;
  internalDocumentNumber: string;
  invoiceNumber: string;
  issuedAt: string;
  documentDate: string;
  entryDate: string;
  enteredAt: string;
  supplierDocumentDigits: string;
  supplierPayload: SupplierPayload;
  totals: PurchaseTotals;
  installments: PurchaseInstallment[];
  items: PurchaseDocumentItem[];
  status: PurchaseDocumentStatus;
  reviewNotes: string;
  /** A divergence that the reviewer left open: the document can't be finalized with it. */
  divergenceNotes: string;
  purchaseOrderLink: PurchaseOrderLink | null;
  manualDuplicateCheck: ManualDuplicateCheck | null;
  lotExpiryOverrideReason: string;
  inspectionNotes: string;
  inspectionOverrideReason: string;
  manualSemanticFingerprint: string;
  fileEvidence: PurchaseFileEvidence | null;
  /** One for every stored change, the oldest first. */
  revisions: PurchaseRevisionSnapshot[];
  lastReprocessDiff: PurchaseDocumentDiff | null;
  downstreamImpact: DownstreamImpact;
  finalizedAt?: string;
  effectiveAt?: string;
  lastReprocessedAt?: string;
  reversedAt?: string;
  createdAt: string;
  updatedAt: string;
}

export interface PurchaseTotals {
  productsAmount: number;
  freightAmount: number;
  discountAmount: number;
  otherAmount: number;
  insuranceAmount: number;
  taxAmount: number;
  totalAmount: number;
}

/** One instalment of what the clinic owes the supplier; finalizing makes a payable title of it. */
export interface PurchaseInstallment {
  id: string;
  number: string;
  dueAt: string;
  amount: number;
  source: 'manual' | 'xml';
  editable: boolean;
}

/** The NF-e file as it came, kept as proof. */
export interface PurchaseFileEvidence {
  sourceFileId: string;
  sha256: string;
  originalFileName: string;
  fileSizeBytes: number;
  ingestedAt: string;
  parserVersion: string;
  parseStatus: string;
  rejectionReason: string;
  rawContent: string;
}

export type PurchaseOrderLinkStatus = 'NOT_LINKED' | 'MATCHED' | 'APPROVED_WITH_OVERRIDE' | 'DIVERGENT';

/** The purchase order that the invoice answers, and how well they agree. */
export interface PurchaseOrderLink {
  purchaseOrderNumber: string;
  supplierDocumentDigits: string;
  expectedTotalAmount: number;
  toleranceQuantity: number;
  tolerancePrice: number;
  toleranceTotal: number;
  matched: boolean;
  approvedOverride: boolean;
  overrideReason: string;
  status: PurchaseOrderLinkStatus;
  divergenceReason: string;
}

export interface ManualDuplicateCheck {
  fingerprint: string;
  matchedDocumentKey: string;
  matchedRevisionNumber: number;
  policy: 'OVERRIDE_ALLOWED' | 'HARD_BLOCK';
  approvedOverride: boolean;
  overrideReason: string;
}

/** What the document has done to stock and money so far. */
export interface DownstreamImpact {
  inventoryApplied: boolean;
  financialApplied: boolean;
  partialPaymentsDetected: boolean;
}

export function purchaseSourceTypeForOrigin(origin: PurchaseDocumentOrigin): string {
  return origin === 'manual' ? 'ENTRADA_MANUAL' : 'NFE_XML';
}

export function purchaseIngestionSourceForOrigin(origin: PurchaseDocumentOrigin): string {
  return origin === 'manual' ? 'lancamento_manual_assistido' : 'upload_local';
}

export function purchaseCorrelationKey(documentKey: string): string {
  return `purchase-correlation:${documentKey}`;
}

export function purchaseRevisionIdempotencyKey(documentKey: string, revisionNumber: number): string {
  return `purchase-document:${documentKey}:rev:${revisionNumber}`;
}

export function createPurchaseInstallment(known: Partial<PurchaseInstallment> = {}): PurchaseInstallment {
  return {
    id: createId('purchase-installment'),
    number: '1',
    dueAt: new Date().toISOString(),
    amount: 0,
    source: 'manual',
    editable: true,
    ...known,
  };
}

/** Free goods are no debt: one of R$ 0 can't be paid, and would be overdue for good. */
export function owedAtOnce(owed: Pick<PurchaseInstallment, 'dueAt' | 'amount' | 'source'>) {
  return owed.amount > 0 ? [createPurchaseInstallment(owed)] : [];
}

export function createEmptyPurchaseDocument(origin: PurchaseDocumentOrigin = 'xml_nfe'): PurchaseDocument {
  const id = createId('purchase-draft');
  const now = new Date().toISOString();
  return {
    id,
    aggregateId: id,
    correlationId: purchaseCorrelationKey(id),
    idempotencyKey: purchaseRevisionIdempotencyKey(id, 0),
    revisionNumber: 0,
    documentKey: id,
    origin,
    sourceType: purchaseSourceTypeForOrigin(origin),
    ingestionSource: purchaseIngestionSourceForOrigin(origin),
    sourceFileName: '',
    sourceFileId: '',
    accessKey: '',
    internalDocumentNumber: '',
    invoiceNumber: '',
    issuedAt: now,
    documentDate: now,
    entryDate: now,
    enteredAt: now,
    supplierDocumentDigits: '',
    supplierPayload: createDefaultSupplierPayload(),
    totals: createEmptyPurchaseTotals(),
    installments: [createPurchaseInstallment()],
    items: [createEmptyPurchaseDocumentItem()],
    status: 'EM_DIGITACAO',
    reviewNotes: '',
    divergenceNotes: '',
    purchaseOrderLink: null,
    manualDuplicateCheck: null,
    lotExpiryOverrideReason: '',
    inspectionNotes: '',
    inspectionOverrideReason: '',
    manualSemanticFingerprint: '',
    fileEvidence: null,
    revisions: [],
    lastReprocessDiff: null,
    downstreamImpact: {
      inventoryApplied: false,
      financialApplied: false,
      partialPaymentsDetected: false,
    },
    createdAt: now,
    updatedAt: now,
  };
}

export function createEmptyPurchaseTotals(): PurchaseTotals {
  return {
    productsAmount: 0,
    freightAmount: 0,
    discountAmount: 0,
    otherAmount: 0,
    insuranceAmount: 0,
    taxAmount: 0,
    totalAmount: 0,
  };
}
