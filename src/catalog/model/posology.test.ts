import { expect, it } from 'vitest';
import { filterPosologiesBySpecies, formatDoseRange, normalizePosology } from './posology.ts';

it.each([
  [{ minMgPerKg: '1,1', maxMgPerKg: 2.2 }, '1,1 a 2,2 mg/kg'],
  [{ minMgPerKg: 0.5, maxMgPerKg: '0.5' }, '0,5 mg/kg'],
  [{ maxMgPerKg: 1000, doseUnit: 'UI/kg' }, '1.000 UI/kg'],
  [{ minMgPerKg: '0', maxMgPerKg: -1 }, ''],
])('writes the dose of %o as "%s"', (stored, text) => {
  expect(formatDoseRange(normalizePosology(stored))).toBe(text);
});

it('offers what serves the species', () => {
  const posologies = ['equino', 'equ', 'Equino adulto', '', 'canino'].map((species) => ({ species }));
  const offered = (species: string) =>
    filterPosologiesBySpecies(posologies, species).map((entry) => entry.species);
  expect(offered(' Equino ')).toEqual(['equino', 'equ', 'Equino adulto', '']);
  expect(offered('')).toHaveLength(5);
});
