/*
 * Goes through the tables a purchase touches, one after the other, and fills the keys that tie
 * their rows together. Throughout, the first non-blank candidate wins: the field itself, then its
 * older or Portuguese twin, then a key built from the row. The built keys use stored ids and no
 * random part, so the same row yields the same key again. Purchase documents are handled by
 * normalizePurchaseDocumentRecord, the other tables here.
 */
import { asPlainObject, finiteNumberOr, firstNonBlankText as first, storedFields } from '@/lib/values.ts';
import { normalizePurchaseDocumentRecord } from './26-purchase-document.ts';
import { textOr } from './stored-values.ts';
import type { StoredRow, UpgradeTransaction } from './transaction.ts';

/**
 * Versions 26 and 28: everything that a purchase leaves behind (invoice, stock, payables, audit, sync) carries
 * the keys that lead back to it. What is filled stays, so a second run only completes.
 */
export async function backfillPurchaseDocumentKeys(transaction: UpgradeTransaction): Promise<void> {
  const now = new Date().toISOString();
  await transaction.table('xmlImports').rewrite(normalizePurchaseDocumentRecord);
  await transaction.table('notasFiscais').rewrite((invoice) => completeInvoice(invoice, now));
  await transaction.table('notasFiscaisItems').rewrite((item) => completeInvoiceItem(item, now));
  await transaction.table('inventoryMovements').rewrite(completeMovement);
  await transaction.table('payableTitles').rewrite(completePayableTitle);
  await transaction.table('auditEvents').rewrite((event) => ({
    ...event,
    aggregateId: first(event.aggregateId, event.entityId),
  }));
  // An item without a correlation id takes the one in its payload's metadata before one is built
  // from its type and record.
  await transaction.table('outbox').rewrite((item) => ({
    ...item,
    correlationId: first(
      item.correlationId,
      asPlainObject(asPlainObject(item.payload)['metadata'])['correlationId'],
      `outbox:${textOr(item.aggregateType, 'generic')}:${textOr(item.aggregateId ?? item.id)}`,
    ),
  }));
  await transaction.table('syncRecords').rewrite(completeSyncRecord);
}

/** Names that these fields had, or have beside their own. */
interface InvoiceTwins {
  /**
   * These fields are read through storedFields because the row type does not promise them, so each
   * may be missing.
   */
  accessKey: string;
  numeroInterno: string;
  tipoOrigem: string;
  fornecedorId: string;
  supplierId: string;
  supplierDocumentDigits: string;
  aggregateId: string;
  correlationId: string;
  idempotencyKey: string;
  revisionNumber: number;
}

function completeInvoice(invoice: StoredRow<'notasFiscais'>, now: string) {
  const twins = storedFields<InvoiceTwins>(invoice);
  const number = first(invoice.number, twins.numeroInterno);
  // An invoice with id 'N7' and no keys of its own gets 'nota-fiscal:N7' as correlation id and,
  // without a revision, 'nota-fiscal:N7:0' as idempotency key. Its number stands in when there is
  // no id.
  const key = `nota-fiscal:${textOr(invoice.id, number)}`;
  return {
    ...invoice,
    chaveAcesso: first(invoice.chaveAcesso, twins.accessKey),
    numeroInterno: first(twins.numeroInterno, number),
    tipoOrigem: first(twins.tipoOrigem, invoice.type),
    fornecedorId: first(twins.fornecedorId, twins.supplierId, twins.supplierDocumentDigits),
    aggregateId: first(twins.aggregateId, invoice.id),
    correlationId: first(twins.correlationId, key),
    idempotencyKey: first(twins.idempotencyKey, `${key}:${textOr(twins.revisionNumber, '0')}`),
    revisionNumber: finiteNumberOr(twins.revisionNumber, 0),
    updatedAt: first(invoice.updatedAt, now),
  };
}

/**
 * Fields an invoice item may hold under one name or the other; completeInvoiceItem fills the
 * missing name from its twin.
 */
interface InvoiceItemTwins {
  documentoEntradaId: string;
  aggregateId: string;
  correlationId: string;
  produtoId: string;
  productId: string;
  ean: string;
  gtin: string;
  status: string;
}

function completeInvoiceItem(item: StoredRow<'notasFiscaisItems'>, now: string) {
  const twins = storedFields<InvoiceItemTwins>(item);
  // The link to the invoice also serves as aggregateId when the item has none. The built
  // correlation id uses notaFiscalId too, so items of one invoice share it.
  const documentoEntradaId = first(twins.documentoEntradaId, item.notaFiscalId);
  const ean = first(twins.ean);
  return {
    ...item,
    documentoEntradaId,
    aggregateId: first(twins.aggregateId, documentoEntradaId),
    correlationId: first(twins.correlationId, `nota-fiscal-item:${textOr(item.notaFiscalId ?? item.id)}`),
    produtoId: first(twins.produtoId, twins.productId),
    ean,
    gtin: first(twins.gtin, ean),
    status: first(twins.status, 'draft'),
    updatedAt: first(item.updatedAt, now),
  };
}

function completeMovement(movement: StoredRow<'inventoryMovements'>): StoredRow<'inventoryMovements'> {
  const source = first(movement.sourceDocumentId, movement.documentoEntradaId, movement.sourceId);
  // The prefix 'purchase:' is the one normalizePurchaseDocumentRecord uses, so a movement whose
  // source is the document key 'D1' gets the same 'purchase:D1' as the document. Changing it in
  // one place would part them. A movement without a source is known by its own id.
  const correlationId = source ? `purchase:${source}` : `inventory:${textOr(movement.id)}`;
  return {
    ...movement,
    sourceDocumentId: source,
    documentoEntradaId: first(movement.documentoEntradaId, source),
    aggregateId: first(movement.aggregateId, source, movement.id),
    correlationId: first(movement.correlationId, correlationId),
  };
}

function completePayableTitle(title: StoredRow<'payableTitles'>): StoredRow<'payableTitles'> {
  // Found the same way as for a movement, but with sourceKey as the last resort. If all three are
  // blank, the title's own id takes the place of the source in the keys below.
  const source = first(title.sourceDocumentId, title.documentoEntradaId, title.sourceKey);
  const id = textOr(title.id);
  return {
    ...title,
    sourceDocumentId: source,
    documentoEntradaId: first(title.documentoEntradaId, source),
    aggregateId: first(title.aggregateId, source, id),
    correlationId: first(title.correlationId, source ? `purchase:${source}` : `payable:${id}`),
    idempotencyKey: first(
      title.idempotencyKey,
      `payable:${source || id}:${textOr(title.installmentLabel, id)}`,
    ),
    dueDate: first(title.dueDate, title.dueAt),
  };
}

function completeSyncRecord(record: StoredRow<'syncRecords'>): StoredRow<'syncRecords'> {
  const entityId = textOr(record.entityId ?? record.id);
  // The revision is part of the idempotency key, so another local revision of the same entity gets
  // another key. Without one, the time of the last update is used, and '0' if that is missing too.
  const revision = textOr(record.localRevision ?? record.updatedAt, '0');
  return {
    ...record,
    aggregateType: first(record.aggregateType, record.entityName),
    aggregateId: first(record.aggregateId, record.entityId),
    operationId: first(record.operationId, record.id),
    idempotencyKey: first(
      record.idempotencyKey,
      `${textOr(record.entityName, 'sync')}:${entityId}:${revision}`,
    ),
    status: first(record.status, record.syncStatus),
    correlationId: first(record.correlationId, `sync:${textOr(record.entityName, 'entity')}:${entityId}`),
  };
}
