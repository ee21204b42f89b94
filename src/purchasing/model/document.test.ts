/*
 * Checks how an invoice's status, line defaults, manual fingerprint and revisions are worked out,
 * without a store or a screen. Plain records go straight into the model's functions, and the
 * expected values are written out in full. The fingerprint and the Portuguese messages are
 * compared as exact text, so a change in wording, key order or rounding fails here. The revision
 * tests share one previous document, and the last of them edits it in place, so a test added after
 * it would see that edit.
 */
import { describe, expect, it } from 'vitest';
import { createEmptyPurchaseDocument, createPurchaseInstallment } from './document.ts';
import { computeManualSemanticFingerprint } from './document-duplicates.ts';
import { createEmptyPurchaseDocumentItem } from './document-item.ts';
import { buildPurchaseDocumentDiff, buildPurchaseRevisionSnapshot } from './document-revisions.ts';
import {
  assertPurchaseDocumentTransition,
  canonicalPurchaseDocumentStatus,
  purchaseDocumentStatusLabel,
  resolvePurchaseDocumentStatus,
} from './document-status.ts';

describe('the status of a stored invoice', () => {
  // Case, outer blanks and the choice of hyphen or underscore do not matter. A word that is no
  // known status gives null, as does a number, so the caller can tell "unreadable" from a real
  // status.
  it.each([
    ['finalizada', 'FINALIZADO'],
    [' Finalizado operacionalmente ', 'FINALIZADO'],
    ['reaberto-operacionalmente', 'REABERTO'],
    ['estornado', 'ESTORNADO_COMPENSATORIAMENTE'],
    ['em_analise', 'EM_ANALISE'],
    ['rascunho', null],
    [3, null],
  ])('reads %s as %s', (written, status) => {
    expect(canonicalPurchaseDocumentStatus(written)).toBe(status);
  });

  // Evidence of an effect comes before the origin. A blank effectiveAt counts as none, so the
  // second row is final through financialApplied alone. The text 'true' is not the boolean true,
  // so the third row falls back to its XML origin. Either origin or sourceType is enough to show
  // that origin.
  it.each([
    [{ effectiveAt: '2026-03-05' }, 'FINALIZADO'],
    [{ effectiveAt: ' ', downstreamImpact: { financialApplied: true } }, 'FINALIZADO'],
    [{ origin: 'xml_nfe', downstreamImpact: { inventoryApplied: 'true' } }, 'EM_ANALISE'],
    [{ sourceType: 'nfe-xml' }, 'EM_ANALISE'],
    [{ origin: 'manual' }, 'EM_DIGITACAO'],
  ])('tells an unreadable one from what the document did: %o', (record, status) => {
    expect(resolvePurchaseDocumentStatus('?', record)).toBe(status);
    // The label gets only the written status and no record, so it has nothing to infer from and
    // says so.
    expect(purchaseDocumentStatusLabel('?')).toBe('Status não reconhecido');
  });

  it('is final only by way of an approval', () => {
    expect(() => assertPurchaseDocumentTransition('FINALIZADO', 'REABERTO')).not.toThrow();
    expect(() => assertPurchaseDocumentTransition('EM_ANALISE', 'FINALIZADO')).toThrow(
      'Transição de status inválida: EM_ANALISE -> FINALIZADO.',
    );
  });
});

it('fills a line from what is known of it', () => {
  // The purchase unit and quantity stand in for the stock and tax ones that were not given, and a
  // null barcode becomes empty text.
  const line = createEmptyPurchaseDocumentItem({ purchaseUnit: 'CX', quantityPurchase: 2, ean: null });
  expect(line).toMatchObject({ stockUnit: 'CX', tributaryUnit: 'CX', quantityTributary: 2, ean: '' });
  // A unit given as empty text stays empty; only an absent one is filled in.
  expect(createEmptyPurchaseDocumentItem({ stockUnit: '' }).stockUnit).toBe('');
});

describe('the fingerprint of a manual entry', () => {
  const soro = { description: 'Soro 500 ml', supplierItemCode: 'S1', quantityPurchase: 2, xmlUnitCost: 4.5 };
  const agulha = { description: 'Agulha', supplierItemCode: '', quantityPurchase: 100, xmlUnitCost: 0.1 };
  const entry = {
    supplierDocumentDigits: '11222333000181',
    documentDate: '2026-03-05T12:00:00.000Z',
    totals: { totalAmount: 19.001 },
    items: [soro, agulha],
  };

  // Stored fingerprints are compared as text, so the key order matters too. The time is cut from
  // the date, 19.001 is rounded to 19, texts are put in lower case, and the needle moves ahead of
  // the saline although it was entered second.
  it('is the text that stored entries and other devices hold', () => {
    expect(computeManualSemanticFingerprint(entry)).toBe(
      '{"supplierDocumentDigits":"11222333000181","documentDate":"2026-03-05","totalAmount":19,"items":[' +
        '{"description":"agulha","supplierItemCode":"","quantityPurchase":100,"xmlUnitCost":0.1},' +
        '{"description":"soro 500 ml","supplierItemCode":"s1","quantityPurchase":2,"xmlUnitCost":4.5}]}',
    );
  });

  // By character code "1" comes before ":", which would put "soro1:" ahead of "soro:". The order
  // asked for here is the opposite one.
  it('sorts lines as people do: the colon after a description comes before digits', () => {
    const items = [
      { ...soro, description: 'Soro1' },
      { ...soro, description: 'soro ' },
    ];
    // Array reverse works in place, so it gets a copy; otherwise both fingerprints would be taken
    // from the same order.
    const reversed = { ...entry, items: [...items].reverse() };
    expect(computeManualSemanticFingerprint({ ...entry, items })).toBe(
      computeManualSemanticFingerprint(reversed),
    );
    expect(computeManualSemanticFingerprint(reversed)).toMatch(/"soro".*"soro1"/);
  });
});

describe('revisions', () => {
  const previous = {
    ...createEmptyPurchaseDocument('manual'),
    revisionNumber: 2,
    downstreamImpact: { inventoryApplied: true, financialApplied: true, partialPaymentsDetected: false },
    installments: [
      createPurchaseInstallment({ number: '1', amount: 100 }),
      createPurchaseInstallment({ number: '2', amount: 100 }),
    ],
    items: [createEmptyPurchaseDocumentItem({ productId: 'p1', quantityStock: 5 })],
  };

  // The instalments are created anew with other ids, so they have to be paired by number. 100
  // against 100.01 is not reported, while 100 against 150 is, under installmentChanges and not in
  // changedFields.
  it('lists what differs from the revision before', () => {
    const next = {
      ...previous,
      installments: [
        createPurchaseInstallment({ number: '1', amount: 100.01 }),
        createPurchaseInstallment({ number: '2', amount: 150 }),
      ],
      items: [
        createEmptyPurchaseDocumentItem({ productId: 'p1', quantityStock: 5 }),
        createEmptyPurchaseDocumentItem({ lineNumber: 2, productId: 'p2', quantityStock: 1 }),
      ],
    };
    expect(buildPurchaseDocumentDiff(previous, next)).toMatchObject({
      nextRevisionNumber: 3,
      changedFields: ['items'],
      compensationRequired: true,
      installmentChanges: [{ installmentNumber: '2', previousAmount: 100, nextAmount: 150 }],
      itemChanges: [{ lineNumber: 2, previousProductId: '', nextProductId: 'p2', nextQuantityStock: 1 }],
    });
  });

  it('keeps a snapshot that later edits do not reach', () => {
    const snapshot = buildPurchaseRevisionSnapshot(previous, {
      revisionNumber: 3,
      status: 'FINALIZADO',
      capturedAt: '2026-03-05T12:00:00.000Z',
      actorId: 'user_1',
      actorLogin: 'ana',
      reason: '',
    });
    // This changes the nested object itself, so a snapshot that had copied only the outer item
    // would show the edit.
    for (const item of previous.items) item.rawPayload['source'] = 'edited';
    expect(snapshot.items[0]?.rawPayload).toEqual({});
    // The draft has no effectiveAt, and the snapshot must not carry the key even with an undefined
    // value.
    expect(snapshot).not.toHaveProperty('effectiveAt');
  });
});
