/*
 * Pins down how a literature query is worded, which sentences of an abstract are quoted and in
 * which order works are listed.
 */
import { expect, it } from 'vitest';
import {
  buildLiteratureQuery,
  compareLiteratureHits,
  extractDoseSentences,
  readLiteratureHit,
} from './literature.ts';

it('asks in English for the species of the clinic', () => {
  expect(buildLiteratureQuery(' Flunixin ', 'Equino', 2021)).toBe(
    '(Flunixin) AND (horse OR horses OR equine) AND (dose OR dosage OR posology OR pharmacokinetics) AND (FIRST_PDATE:[2021-01-01 TO 3000-12-31])',
  );
  expect(buildLiteratureQuery('Flunixin', 'Suíno')).toContain('swine');
  // The word begins with no known species, so the query goes without that clause.
  expect(buildLiteratureQuery('Flunixin', 'Cavalo')).not.toContain('horse');
});

it('quotes the sentences that give a dose by weight', () => {
  const abstract = 'A <i>study</i>. Horses got 1,1 mg/kg daily. Others got 50 mg/mL. Foals: 0.25 MG / KG.';
  // 50 mg/mL is a concentration, not a dose by weight.
  expect(extractDoseSentences(abstract)).toEqual(['Horses got 1,1 mg/kg daily.', 'Foals: 0.25 MG / KG.']);
});

it('lists what weighs most first, then the latest', () => {
  const read = (id: string, pubYear: string, ...pubType: string[]) =>
    readLiteratureHit({ id, pubYear, pubTypeList: { pubType } }, { doi: 'd', article: 'a' });
  const hits = [
    read('trial', '2025', 'Randomized Controlled Trial'),
    read('old', '2020', 'Journal Article'),
    read('undated', ''),
    read('meta', '2019', 'Review', 'Meta-Analysis'),
    read('systematic', '2018', 'Systematic Review'),
  ].sort(compareLiteratureHits);
  // The meta-analysis is tagged as a review too, yet its stronger type counts. The last two share
  // a rank, where a missing year counts as 0.
  expect(hits.map(({ id }) => id)).toEqual(['systematic', 'meta', 'trial', 'old', 'undated']);
  // Without a DOI the article address is used, with MED for the missing source.
  expect(hits[0]?.url).toBe('a/MED/systematic');
});
