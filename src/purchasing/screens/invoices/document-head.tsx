/*
 * Lays out one purchase document as a description list of four blocks: supplier, origin, status
 * and totals. It keeps no state and changes nothing, so what it shows follows from its props at
 * each render. Labels, tones and amounts come from the shared helpers.
 */
import { formatDocument } from '@/lib/input-masks.ts';
import type { PurchaseDocument } from '@/purchasing/model/document.ts';
import {
  purchaseDocumentStatusLabel,
  purchaseDocumentStatusTone,
} from '@/purchasing/model/document-status.ts';
import { Badge } from '@/ui/index.ts';
import { formatInvoiceAmount, ORIGIN_LABELS } from './entry-figures.ts';

/** Whose invoice it is, where it came from, how far it got and what it asks for. */
export function DocumentHead({
  document,
  pendingCount,
}: {
  document: PurchaseDocument;
  /**
   * Counted by the caller and shown as it comes; nothing here derives it from the document.
   */
  pendingCount: number;
}) {
  // Name and tax number are read from the supplier data inside the document, with no lookup in the
  // registry. `origin` has to be a key of `ORIGIN_LABELS`, or its badge would stay empty.
  const { supplierPayload, origin, documentKey, totals, status } = document;
  return (
    <dl className="invoice-head">
      <div>
        <dt>Fornecedor</dt>
        <dd className="invoice-head__value">
          <b title={supplierPayload.legalName}>{supplierPayload.legalName}</b>
        </dd>
        <dd>{formatDocument(supplierPayload.document)}</dd>
      </div>
      <div>
        <dt>Origem</dt>
        <dd className="invoice-head__value">
          <Badge tone="info">{ORIGIN_LABELS[origin]}</Badge>
        </dd>
        <dd>Chave: {documentKey}</dd>
      </div>
      <div>
        <dt>Status</dt>
        <dd className="invoice-head__value">
          <Badge tone={purchaseDocumentStatusTone(status)}>{purchaseDocumentStatusLabel(status)}</Badge>
        </dd>
        <dd>Pendências: {pendingCount}</dd>
      </div>
      <div className="right">
        <dt>Totais</dt>
        <dd className="invoice-head__value">
          <b>{formatInvoiceAmount(totals.totalAmount)}</b>
        </dd>
        <dd>Produtos: {formatInvoiceAmount(totals.productsAmount)}</dd>
      </div>
    </dl>
  );
}
