import { presentFields, readRecords } from '@/lib/stored-values.ts';
import {
  asPlainObject,
  finiteNumberOr,
  isNonBlankText,
  type PlainObject,
  readNumberField,
  readStringField,
  type Stored,
  storedFields,
} from '@/lib/values.ts';
import { createEmptyPurchaseDocument, type PurchaseDocument } from '@/purchasing/model/document.ts';
import { readPurchaseDocumentItem } from '@/purchasing/model/document-item.ts';
import {
  purchaseDocumentOriginOf,
  resolvePurchaseDocumentStatus,
} from '@/purchasing/model/document-status.ts';
import { normalizeSupplier } from '@/purchasing/model/supplier.ts';
import { toSupplierPayload } from '@/purchasing/model/supplier-lookup.ts';

/**
 * A supplier invoice as its table holds it: the document itself, with the fields of the indexes on top.
 * Three of them stand under an English and a Portuguese name, so that a look-up by either finds the row.
 */
export interface PurchaseDocumentRow extends Partial<Omit<PurchaseDocument, 'origin'>> {
  key: string;
  id: string;
  documentKey: string;
  aggregateId: string;
  correlationId: string;
  idempotencyKey: string;
  revisionNumber: number;
  origin: string;
  sourceType: string;
  ingestionSource: string;
  tipoOrigem: string;
  sourceFileName: string;
  sourceFileId: string;
  hashSha256: string;
  accessKey: string;
  chaveAcesso: string;
  internalDocumentNumber: string;
  numeroInterno: string;
  supplierDocumentDigits: string;
  fornecedorId: string;
  invoiceNumber: string;
  documentDate: string;
  entryDate: string;
  enteredAt: string;
  status: PurchaseDocument['status'];
  createdAt: string;
  updatedAt: string;
  /** Only in rows of the older shape: the whole document, under its key. */
  value?: PlainObject;
}

export function toPurchaseDocumentRow(key: string, document: unknown): PurchaseDocumentRow {
  const own = asPlainObject(document);
  const flat = { ...asPlainObject(own['value']), ...own };
  const text = (field: string, fallback = '') => readStringField(flat, field, fallback);
  const documentKey = text('documentKey', key);
  const accessKey = text('accessKey', text('chaveAcesso'));
  const internalDocumentNumber = text('internalDocumentNumber', text('numeroInterno'));
  const supplierDocumentDigits = text('supplierDocumentDigits', text('fornecedorId'));
  const updatedAt = text('updatedAt', new Date().toISOString());
  // Left in the copy, a blank date would be stored and read back as that of a finished document.
  if (!isNonBlankText(flat['effectiveAt'])) delete flat['effectiveAt'];
  return {
    ...flat,
    key,
    id: text('id', documentKey),
    documentKey,
    aggregateId: text('aggregateId', documentKey),
    correlationId: text('correlationId'),
    idempotencyKey: text('idempotencyKey'),
    revisionNumber: readNumberField(flat, 'revisionNumber'),
    origin: text('origin'),
    sourceType: text('sourceType'),
    ingestionSource: text('ingestionSource'),
    tipoOrigem: text('tipoOrigem', text('sourceType')),
    sourceFileName: text('sourceFileName'),
    sourceFileId: text('sourceFileId'),
    hashSha256: readStringField(asPlainObject(flat['fileEvidence']), 'sha256', text('hashSha256')),
    accessKey,
    chaveAcesso: accessKey,
    internalDocumentNumber,
    numeroInterno: internalDocumentNumber,
    supplierDocumentDigits,
    fornecedorId: supplierDocumentDigits,
    invoiceNumber: text('invoiceNumber'),
    documentDate: text('documentDate'),
    entryDate: text('entryDate'),
    enteredAt: text('enteredAt'),
    status: resolvePurchaseDocumentStatus(text('status'), flat),
    createdAt: text('createdAt', updatedAt),
    updatedAt,
  };
}

/** Reads rows of both shapes; where both hold a field, the row's own outweighs that of its `value`. */
export function fromPurchaseDocumentRow(row: unknown): PurchaseDocument {
  const { key, value, ...own } = asPlainObject(row);
  const outer = storedFields<PurchaseDocumentRow>(own);
  const inner = storedFields<PurchaseDocument>(value);
  const sources = { origin: outer.origin || inner.origin, sourceType: outer.sourceType || inner.sourceType };
  return {
    ...withoutContent(),
    ...presentFields(asPlainObject(value)),
    ...presentFields(own),
    ...readParts(outer, inner),
    id: textOf(outer.id || outer.documentKey || key),
    documentKey: textOf(outer.documentKey || key),
    aggregateId: textOf(outer.aggregateId || outer.documentKey || key),
    correlationId: textOf(outer.correlationId || inner.correlationId),
    idempotencyKey: textOf(outer.idempotencyKey || inner.idempotencyKey),
    revisionNumber: finiteNumberOr(outer.revisionNumber ?? inner.revisionNumber, 0),
    origin: purchaseDocumentOriginOf(sources),
    sourceType: textOf(sources.sourceType),
    ingestionSource: textOf(outer.ingestionSource || inner.ingestionSource),
    sourceFileName: textOf(outer.sourceFileName ?? inner.sourceFileName),
    sourceFileId: textOf(outer.sourceFileId ?? inner.sourceFileId),
    invoiceNumber: textOf(outer.invoiceNumber ?? inner.invoiceNumber),
    documentDate: textOf(outer.documentDate ?? inner.documentDate),
    entryDate: textOf(outer.entryDate ?? inner.entryDate),
    enteredAt: textOf(outer.enteredAt ?? inner.enteredAt),
    accessKey: textOf(outer.accessKey ?? outer.chaveAcesso ?? inner.accessKey),
    internalDocumentNumber: textOf(
      outer.internalDocumentNumber ?? outer.numeroInterno ?? inner.internalDocumentNumber,
    ),
    supplierDocumentDigits: textOf(
      outer.supplierDocumentDigits ?? outer.fornecedorId ?? inner.supplierDocumentDigits,
    ),
    status: resolvePurchaseDocumentStatus(outer.status ?? inner.status, {
      ...sources,
      finalizedAt: outer.finalizedAt ?? inner.finalizedAt,
      effectiveAt: outer.effectiveAt ?? inner.effectiveAt,
      downstreamImpact: outer.downstreamImpact ?? inner.downstreamImpact,
    }),
    createdAt: textOf(outer.createdAt ?? inner.createdAt ?? outer.updatedAt),
    updatedAt: textOf(outer.updatedAt ?? inner.updatedAt),
  };
}

/** Rows of early versions, and of newer devices, lack fields that screens go through, or hold null in them. */
function readParts(outer: Stored<PurchaseDocumentRow>, inner: Stored<PurchaseDocument>) {
  const { totals, downstreamImpact } = createEmptyPurchaseDocument();
  const supplier = outer.supplierPayload ?? inner.supplierPayload;
  return {
    items: readRecords(outer.items ?? inner.items, readPurchaseDocumentItem),
    supplierPayload: { ...asPlainObject(supplier), ...toSupplierPayload(normalizeSupplier(supplier)) },
    totals: { ...totals, ...presentFields(asPlainObject(outer.totals ?? inner.totals)) },
    downstreamImpact: {
      ...downstreamImpact,
      ...asPlainObject(outer.downstreamImpact ?? inner.downstreamImpact),
    },
  };
}

/** What stands in for fields that a row lacks, so that no list is missing where a screen goes through it. */
function withoutContent(): PurchaseDocument {
  return { ...createEmptyPurchaseDocument(), issuedAt: '', installments: [], items: [] };
}

function textOf(value: unknown): string {
  return String(value ?? '');
}
