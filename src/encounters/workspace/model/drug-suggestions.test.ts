import { aProduct } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { normalizePosology } from '@/catalog/model/posology.ts';
import {
  applyPosology,
  findNamedDrug,
  listPosologies,
  renameDrug,
  suggestDrugs,
} from './drug-suggestions.ts';
import { createEmptyPrescriptionItem } from './prescription-form.ts';

const colic = normalizePosology({
  id: 'colic',
  species: 'Equino',
  indication: 'Cólica',
  minMgPerKg: 1.1,
  maxMgPerKg: 2.2,
  route: 'intravenosa',
});
const drug = (name: string, concentracao = '', posologies = [colic], principioAtivo = 'Flunixina') =>
  aProduct({ id: name, name, concentracao, principioAtivo, posologies });
const products = [
  drug('Banamine', '50 mg/mL'),
  drug('Flumax', '100 mg/mL', [{ ...colic, species: 'equino ' }]),
  drug('Soro', '', [], ''),
  { ...drug('Banamine velho'), status: 'INATIVO' as const },
];

it('offers active products by name or active ingredient, from the second letter', () => {
  const offer = (typed: string) => suggestDrugs(products, typed, 'Equino').map(({ label }) => label);
  expect(offer('flu')).toEqual(['Flumax · 100 mg/mL', 'Banamine · 50 mg/mL']);
  expect(offer('BANA')).toEqual(['Banamine · 50 mg/mL']);
  expect(offer('b')).toEqual([]);
});

it('fills in the drug that is chosen, and its dose from any brand of the same ingredient', () => {
  const chosen = findNamedDrug(products, 'Flumax · 100 mg/mL', 'Equino');
  const medicine = renameDrug(createEmptyPrescriptionItem(), 'Flumax · 100 mg/mL', chosen);
  expect(medicine).toMatchObject({ drugName: 'Flumax', concentration: '100 mg/mL', catalogItemId: 'Flumax' });
  expect(listPosologies(products, medicine, 'Equino')).toEqual([colic]);
  expect(listPosologies(products, medicine, 'Bovino')).toEqual([]);
  expect(applyPosology({ ...medicine, frequency: 'uma vez' }, colic)).toMatchObject({
    dose: '1,1 mg/kg',
    route: 'intravenosa',
    frequency: 'uma vez',
  });
});

it('forgets the registered dose when another drug takes its place', () => {
  const medicine = applyPosology({ ...createEmptyPrescriptionItem(), catalogItemId: 'Banamine' }, colic);
  const written = renameDrug(medicine, 'Dipirona', undefined);
  expect(written).toMatchObject({ posology: null, dose: '1,1 mg/kg' });
  expect(written).not.toHaveProperty('catalogItemId');
  expect(renameDrug(medicine, 'Banamine', findNamedDrug(products, 'Banamine', '')).posology).toBe(colic);
});
