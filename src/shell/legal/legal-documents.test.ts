/*
 * Checks the finished legal texts for a provider that is set in full, in part or not at all: names
 * that are set appear, and no bracket, brace or broken punctuation is left.
 */
import { expect, it } from 'vitest';
import { createLegalDocuments } from './legal-documents.ts';

const PROVIDER = {
  legalName: 'Exemplo Sistemas S/A',
  tradeName: 'Exemplo',
  taxIdLabel: 'CNPJ',
  taxId: '00.000.000/0001-91',
  city: 'Campinas',
  stateCode: 'SP',
  site: 'exemplo.example',
  contactEmail: 'privacidade@exemplo.example',
};

it('names the provider with what is set', () => {
  const text = JSON.stringify(createLegalDocuments(PROVIDER));
  for (const value of Object.values(PROVIDER)) expect(text).toContain(value);
  // A blank name counts as unset, just like a missing one.
  const unnamed = JSON.stringify(createLegalDocuments({ ...PROVIDER, legalName: ' ', taxId: undefined }));
  expect(unnamed).toContain('foro de Campinas/SP');
  expect(unnamed).not.toContain('CNPJ 00');
});

it.each([
  ['nothing', {}],
  ['everything', PROVIDER],
  ['only a name', { legalName: 'Exemplo Ltda.' }],
  ['a name without its number', { ...PROVIDER, taxId: '' }],
])('reads as a whole text with %s set', (_known, provider) => {
  const documents = createLegalDocuments(provider);
  // Terms of use first, then the privacy policy.
  expect(documents.map(({ sections }) => sections.length)).toEqual([9, 10]);
  for (const { summary, sections } of documents) {
    for (const paragraph of [summary, ...sections.flatMap(({ paragraphs }) => paragraphs)]) {
      expect(paragraph).toMatch(/^[A-ZÀ-Ú][^[\]{}]+[.]$/);
      // Traces of a part left out: a space before a comma, two marks in a row, or a sentence run
      // into the next.
      expect(paragraph).not.toMatch(/ [,.:;]|[,.:;]{2}|[.:;][A-ZÀ-Ú]|undefined/);
    }
  }
});
