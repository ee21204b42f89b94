/*
 * Checks both directions between a purchase document and its stored row: the fallbacks that fill
 * the index fields, the reading of null or mistyped values, and the older shape that nests the
 * document under `value`.
 */
import { expect, it } from 'vitest';
import { createEmptyPurchaseDocument } from '@/purchasing/model/document.ts';
import { fromPurchaseDocumentRow, toPurchaseDocumentRow } from './purchase-document-row.ts';

it('stores the fields of the indexes under both names', () => {
  const row = toPurchaseDocumentRow('K', {
    documentKey: ' ',
    chaveAcesso: '3526',
    fornecedorId: '112',
    numeroInterno: 'MAN-1',
    revisionNumber: '3',
    sourceType: 'NFE_XML',
    hashSha256: 'old',
    fileEvidence: { sha256: 'sha256:1' },
    status: 'finalizada',
    updatedAt: '2026-03-05T12:00:00.000Z',
  });
  // A blank documentKey counts as absent, so the key 'K' fills it, and id and aggregateId then
  // fall back to documentKey.
  expect(row).toMatchObject({ key: 'K', id: 'K', documentKey: 'K', aggregateId: 'K' });
  expect(row).toMatchObject({
    accessKey: '3526',
    supplierDocumentDigits: '112',
    internalDocumentNumber: 'MAN-1',
  });
  // The text '3' is stored as a number, tipoOrigem falls back to sourceType, and the hash in the
  // file evidence outweighs the document's own 'old'.
  expect(row).toMatchObject({ revisionNumber: 3, tipoOrigem: 'NFE_XML', hashSha256: 'sha256:1' });
  expect(row).toMatchObject({ status: 'FINALIZADO', createdAt: '2026-03-05T12:00:00.000Z' });
});

it('leaves a blank effective date out, also when it came with the document', () => {
  // The document's own fields are spread over those of `value`, so the blank hides 2026-01-01
  // before it is deleted.
  const row = toPurchaseDocumentRow('K', { effectiveAt: ' ', value: { effectiveAt: '2026-01-01' } });
  expect(row).not.toHaveProperty('effectiveAt');
  expect(row.status).toBe('EM_DIGITACAO');
});

it('gives a document back as it was stored', () => {
  // The match is partial because the document read back also carries the second names of the index
  // fields, such as chaveAcesso.
  const document = { ...createEmptyPurchaseDocument('manual'), effectiveAt: '2026-03-05T12:00:00.000Z' };
  expect(fromPurchaseDocumentRow(toPurchaseDocumentRow(document.documentKey, document))).toMatchObject(
    document,
  );
});

it('reads what is null or of another kind: one such row would keep all invoices from showing', () => {
  const emptied = { supplierPayload: { legalName: null }, totals: { totalAmount: null } };
  // Text and number are converted to the kind the field needs, an object where a date belongs
  // becomes empty, and a field this code doesn't know is kept.
  const items = [{ lotNumber: 7, expiryDate: {}, quantityStock: '12', addedLater: 1 }];
  const row = { key: 'K', ...emptied, items, installments: null, revisions: null, divergenceNotes: null };
  expect(fromPurchaseDocumentRow(row)).toMatchObject({
    items: [{ lotNumber: '7', expiryDate: '', quantityStock: 12, addedLater: 1 }],
    supplierPayload: { legalName: '', status: 'approved' },
    totals: { totalAmount: 0 },
    installments: [],
    revisions: [],
    divergenceNotes: '',
  });
});

it('reads a row of the older shape and writes it back flat', () => {
  const value = {
    id: 'nested',
    origin: 'xml_nfe',
    accessKey: '3526',
    revisionNumber: 2,
    items: [{ lineNumber: 1 }],
  };
  // The row's key gives the id: the 'nested' one inside `value` is not consulted.
  const document = fromPurchaseDocumentRow({ key: 'K', value, updatedAt: '2026-03-05T12:00:00.000Z' });
  expect(document).toMatchObject({ id: 'K', documentKey: 'K', aggregateId: 'K', status: 'EM_ANALISE' });
  expect(document).toMatchObject({
    accessKey: '3526',
    revisionNumber: 2,
    items: [{ lineNumber: 1 }],
    revisions: [],
  });
  expect(toPurchaseDocumentRow('K', document)).not.toHaveProperty('value');
});
