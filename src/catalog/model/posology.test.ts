/*
 * Checks how doses are read from storage and from typing, how a range is written, and which
 * guidelines are offered for a species.
 */
import { expect, it } from 'vitest';
import { filterPosologiesBySpecies, formatDoseRange, normalizePosology, parseDoseInput } from './posology.ts';

// 0.5 and "0.5" become the same number and are written once. Neither "0" nor −1 is a dose, so
// nothing is left to write.
it.each([
  [{ minMgPerKg: '1,1', maxMgPerKg: 2.2 }, '1,1 a 2,2 mg/kg'],
  [{ minMgPerKg: 0.5, maxMgPerKg: '0.5' }, '0,5 mg/kg'],
  [{ maxMgPerKg: 1000, doseUnit: 'UI/kg' }, '1.000 UI/kg'],
  [{ minMgPerKg: '0', maxMgPerKg: -1 }, ''],
])('writes the dose of %o as "%s"', (stored, text) => {
  expect(formatDoseRange(normalizePosology(stored))).toBe(text);
});

// "22.000" could mean two amounts, and "22.000,5" has two separators; both give NaN rather than a
// guess.
it.each([
  ['1,1', 1.1],
  ['2.2', 2.2],
  ['0.125', 0.125],
  ['22000', 22000],
  ['22.000', Number.NaN],
  ['22.000,5', Number.NaN],
  ['1,1 mg/kg', Number.NaN],
  [' 1,1 ', 1.1],
  ['', null],
])('takes "%s" as a dose of %s', (typed, dose) => {
  expect(parseDoseInput(typed)).toBe(dose);
});

it('offers what serves the species', () => {
  const posologies = ['equino', 'equ', 'Equino adulto', '', 'canino'].map((species) => ({ species }));
  const offered = (species: string) =>
    filterPosologiesBySpecies(posologies, species).map((entry) => entry.species);
  // "equ" is a beginning of "equino", which is itself one of "equino adulto". A guideline without
  // a species serves every animal, as any text begins with an empty one.
  expect(offered(' Equino ')).toEqual(['equino', 'equ', 'Equino adulto', '']);
  expect(offered('')).toHaveLength(5);
});
