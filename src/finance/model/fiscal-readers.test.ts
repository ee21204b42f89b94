/*
 * Checks that the two ways of reading a fiscal note differ where they should, in defaults and
 * conversion, and agree on values that are already well formed.
 */
import { expect, it } from 'vitest';
import {
  normalizeNotaFiscal,
  normalizeNotaFiscalItem,
  notaFiscalFromServer,
  notaFiscalItemFromServer,
} from './fiscal-readers.ts';

// The number is sent as the text "12" on purpose: a stored row rejects it by its type and gets 0,
// while the server's copy converts it to 12.
it('gives a stored note and the server copy each their own defaults', () => {
  expect(normalizeNotaFiscal({ id: 'nf1', number: '12' })).toMatchObject({
    schemaVersion: 1,
    type: 'nfse',
    ambiente: '2',
    serie: '001',
    number: 0,
    status: 'draft',
    createdAt: '',
  });
  // The missing time becomes the present one, so only its form can be compared.
  expect(notaFiscalFromServer({ id: 'nf1', number: '12' })).toMatchObject({
    schemaVersion: 1,
    type: 'nfe',
    ambiente: '1',
    serie: '',
    number: 12,
    status: 'draft',
    createdAt: expect.stringMatching(/^\d{4}-/),
  });
});

it('keeps what a note says on both ways', () => {
  const note = { type: 'nfse', ambiente: '2', serie: 'A1', status: 'authorized', valorIss: 6.67 };
  expect(normalizeNotaFiscal(note)).toMatchObject(note);
  expect(notaFiscalFromServer(note)).toMatchObject(note);
});

it('takes a withheld tax for true only where it is stored as such, or sent in any form', () => {
  expect(normalizeNotaFiscalItem({ issRetido: 'true' })).toMatchObject({ issRetido: false, unidade: 'UN' });
  expect(notaFiscalItemFromServer({ issRetido: 'true' })).toMatchObject({ issRetido: true, unidade: 'UN' });
});
