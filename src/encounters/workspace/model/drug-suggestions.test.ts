/*
 * Checks how a prescribed medicine follows the name typed for it: what is suggested, what a chosen
 * product or indication fills in, and what is dropped or given back when the name changes. Most
 * tests pass a medicine through findNamedDrug and renameDrug, as picking or typing a name does,
 * and through leaveDrugName once the name is finished. The functions return a new medicine, which
 * is handed to the next call, so values set aside for an earlier drug travel with it. The last
 * tests carry medicines over to another animal, where species and weight decide what remains.
 */
import { aProduct } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { normalizePosology } from '@/catalog/model/posology.ts';
import {
  applyPosology,
  findNamedDrug,
  leaveDrugName,
  listPosologies,
  prescribeFor,
  renameDrug,
  suggestDrugs,
} from './drug-suggestions.ts';
import { amountOf, createEmptyPrescriptionItem, type PrescribedMedicine } from './prescription-form.ts';

/**
 * A range of doses: the lower end, 1,1 mg/kg, is what the tests expect to be filled in. Frequency
 * and duration are left out, so what was typed there can stay.
 */
const colic = normalizePosology({
  id: 'colic',
  species: 'Equino',
  indication: 'Cólica',
  minMgPerKg: 1.1,
  maxMgPerKg: 2.2,
  route: 'intravenosa',
});
/**
 * The name doubles as id, and flunixin is the default ingredient, so Banamine and Flumax count as
 * two brands of one drug.
 */
const drug = (name: string, concentracao = '', posologies = [colic], principioAtivo = 'Flunixina') =>
  aProduct({ id: name, name, concentracao, principioAtivo, posologies });
/**
 * The odd entries are there on purpose: a species with other case and a trailing space, a product
 * without ingredient or doses, and an inactive one that must not be offered.
 */
const products = [
  drug('Banamine', '50 mg/mL'),
  drug('Flumax', '100 mg/mL', [{ ...colic, species: 'equino ' }]),
  drug('Soro', '', [], ''),
  { ...drug('Banamine velho'), status: 'INATIVO' as const },
];

it('offers active products by name or active ingredient, from the second letter', () => {
  const offer = (typed: string) => suggestDrugs(products, typed, 'Equino').map(({ label }) => label);
  // Flumax matches by its name and Banamine by its ingredient; the match by name comes first,
  // against the order of the list.
  expect(offer('flu')).toEqual(['Flumax · 100 mg/mL', 'Banamine · 50 mg/mL']);
  expect(offer('BANA')).toEqual(['Banamine · 50 mg/mL']);
  expect(offer('b')).toEqual([]);
});

it('fills in the drug that is chosen, and its dose from any brand of the same ingredient', () => {
  const chosen = findNamedDrug(products, 'Flumax · 100 mg/mL', 'Equino');
  const medicine = renameDrug(createEmptyPrescriptionItem(), 'Flumax · 100 mg/mL', chosen);
  expect(medicine).toMatchObject({ drugName: 'Flumax', concentration: '100 mg/mL', catalogItemId: 'Flumax' });
  // Both brands hold the same indication, but it is listed once.
  expect(listPosologies(products, medicine, 'Equino')).toEqual([colic]);
  expect(listPosologies(products, medicine, 'Bovino')).toEqual([]);
  expect(applyPosology({ ...medicine, frequency: 'uma vez' }, colic)).toMatchObject({
    dose: '1,1 mg/kg',
    route: 'intravenosa',
    frequency: 'uma vez',
  });
});

it('knows a product whose name is typed, but not which one where two are called so', () => {
  // Same name, two strengths: typing the name can't tell which is meant, so the concentration has
  // to stay empty.
  const xylazines = [drug('Xilazina', '20 mg/mL'), drug('Xilazina', '100 mg/mL')];
  const shelf = [...products, ...xylazines, drug('Vitamina K', '', [], '')];
  const write = (medicine: Partial<PrescribedMedicine>, typed: string) =>
    renameDrug({ ...createEmptyPrescriptionItem(), ...medicine }, typed, findNamedDrug(shelf, typed, ''));
  expect(write({}, 'banamine ')).toMatchObject({ drugName: 'Banamine', concentration: '50 mg/mL' });
  expect(write({}, 'xilazina')).toMatchObject({ drugName: 'Xilazina', concentration: '' });
  // One letter more is a correction and not another drug, so the strength written by hand stays.
  // Picking the full label, strength included, does replace it.
  const paste = { writtenFor: 'Banamin', concentration: '1 g/bisnaga' };
  expect(write(paste, 'banamine')).toMatchObject({ drugName: 'banamine', concentration: '1 g/bisnaga' });
  expect(write(paste, 'Banamine · 50 mg/mL')).toMatchObject({ concentration: '50 mg/mL' });
  // A letter changed, missing or doubled still counts as the same name, and the dose survives.
  for (const writtenFor of ['banamime', 'banamin', 'banaminee', 'bnamine']) {
    expect(write({ writtenFor, dose: '1 mg/kg' }, 'banamine')).toMatchObject({ dose: '1 mg/kg' });
  }
  // Vitamina C and Vitamina K are one letter apart as well, but are different medicines: a dose
  // kept here would be that of the wrong one.
  for (const [writtenFor, typed] of [
    ['ivermectina', 'banamine'],
    ['Vitamina C', 'Vitamina K'],
  ] as const) {
    expect(write({ writtenFor, dose: '1 mg/kg' }, typed)).toMatchObject({ dose: '' });
  }
});

it.each([
  ['Flunixina', 'Dipirona gotas', ''],
  ['Ivermectina', 'Avermectina', ''],
  ['Dip', 'Dipirona', '1 mg/kg'],
  ['Omeprazol', 'Omeprazol pasta', '1 mg/kg'],
  ['Fenilbutazoma', 'Fenilbutazona', '1 mg/kg'],
])('written over "%s", "%s" has the dose "%s"', (before, after, dose) => {
  // The state right after typing: drugName is already the new name, while writtenFor still says
  // whose dose this is.
  const medicine = { ...createEmptyPrescriptionItem(), writtenFor: before, drugName: after, dose: '1 mg/kg' };
  expect(leaveDrugName(medicine, [])).toMatchObject({ drugName: after, dose });
  // The product has no ingredient, so the names alone decide, and the outcome has to be the same
  // as for a name that isn't stocked.
  const stocked = findNamedDrug([drug(after, '', [], '')], after, '');
  expect(renameDrug(medicine, after, stocked)).toMatchObject({ drugName: after, dose });
});

it('forgets the registered dose when another drug takes its place', () => {
  const medicine = applyPosology({ ...createEmptyPrescriptionItem(), catalogItemId: 'Banamine' }, colic);
  // Without a product the link and the registered indication go at once, but the dose text stays,
  // for the name may be half typed.
  const written = renameDrug(medicine, 'Dipirona', undefined);
  expect(written).toMatchObject({ posology: null, dose: '1,1 mg/kg' });
  expect(written).not.toHaveProperty('catalogItemId');
  // The very same object is expected, not a copy: naming the same product again leaves the
  // indication alone.
  expect(renameDrug(medicine, 'Banamine', findNamedDrug(products, 'Banamine', '')).posology).toBe(colic);
});

it('begins anew when another product takes the place of the one that was filled in', () => {
  const paste = { ...drug('Omeprazol', '', [], 'Omeprazol'), viaAdministracao: 'Via oral' };
  const pick = (medicine: PrescribedMedicine, name: string) =>
    renameDrug(medicine, name, findNamedDrug([...products, paste], name, ''));
  const filled = {
    ...applyPosology(pick(createEmptyPrescriptionItem(), 'Banamine'), colic),
    isAmountComputed: true,
    instructions: 'Guardar na geladeira',
  };
  // A half-typed name clears nothing yet, so going back to Banamine finds its dose in place.
  const typedOver = renameDrug(filled, 'Omep', undefined);
  expect(pick(typedOver, 'Banamine')).toMatchObject({ dose: '1,1 mg/kg', route: 'intravenosa' });
  // Dose, route and the computed amount belonged to Banamine and go; the item's id and the
  // instructions stay.
  expect(pick(typedOver, 'Omeprazol')).toMatchObject({
    id: filled.id,
    drugName: 'Omeprazol',
    dose: '',
    route: 'oral',
    isAmountComputed: false,
    instructions: 'Guardar na geladeira',
  });
  // The dose of Banamine comes back although Omeprazol was in between, so it must have been kept
  // with the medicine.
  expect(pick(pick(typedOver, 'Omeprazol'), 'Banamine')).toMatchObject({ dose: '1,1 mg/kg' });
});

it('gives back the own dose of a product whose strength or form was typed, not that of the one between', () => {
  const shelf = [...products, drug('Dipirona', '500 mg/mL', [], 'Dipirona')];
  const write = (medicine: PrescribedMedicine, name: string, typed: Partial<PrescribedMedicine>) => ({
    ...renameDrug(medicine, name, findNamedDrug(shelf, name, '')),
    ...typed,
  });
  // The strength typed, 250 mg/mL, differs from the 500 mg/mL on the shelf. On return the typed
  // one has to win, or the dose would stand beside a strength it wasn't written for.
  const dipyrone = write(createEmptyPrescriptionItem(), 'Dipirona', {
    concentration: '250 mg/mL',
    pharmaceuticalForm: 'gotas',
    dose: '25 mg/kg',
  });
  const flunixin = write(dipyrone, 'Banamine', { dose: '1,1 mg/kg' });
  expect(write(flunixin, 'dipirona', {})).toMatchObject({ dose: '25 mg/kg', concentration: '250 mg/mL' });
});

it('begins anew with a medicine that the clinic does not stock, once its whole name stands there', () => {
  const pick = (medicine: PrescribedMedicine, name: string) =>
    renameDrug(medicine, name, findNamedDrug(products, name, ''));
  const filled = applyPosology(pick(createEmptyPrescriptionItem(), 'Banamine'), colic);
  const leave = (typed: string) => leaveDrugName(pick(filled, typed), products);

  // The product itself, its name with a word added, its ingredient with a word added and an empty
  // name are no change of medicine.
  for (const same of ['Banamine', 'Banamine injetável', 'Flunixina meglumina', '']) {
    expect(leave(same)).toMatchObject({ dose: '1,1 mg/kg', concentration: '50 mg/mL' });
  }
  const paste = leave('Omeprazol pasta');
  // The route falls back to oral, since intravenosa came with the indication for the drug before.
  expect(paste).toMatchObject({ drugName: 'Omeprazol pasta', dose: '', concentration: '', route: 'oral' });
  const written = { ...paste, dose: '4 mg/kg' };
  // Pasta and gel of the same omeprazole: the new form keeps the dose.
  expect(leaveDrugName({ ...written, drugName: 'Omeprazol gel' }, products)).toMatchObject({
    dose: '4 mg/kg',
  });
  expect(pick(written, 'Banamine')).toMatchObject({ dose: '1,1 mg/kg', route: 'intravenosa' });
});

it('begins anew with a product that is picked over another medicine written by hand', () => {
  const write = (drugName: string) => {
    // The name is left before the dose is written, so the dose belongs to this name and not to an
    // empty one.
    const named = leaveDrugName({ ...createEmptyPrescriptionItem(), drugName }, products);
    return { ...named, dose: '4 mg/kg', amountPerAdministration: '16 mL' };
  };
  const pick = (drugName: string) =>
    renameDrug(write(drugName), 'Banamine', findNamedDrug(products, 'Banamine', ''));
  expect(pick('Omeprazol pasta')).toMatchObject({ dose: '', amountPerAdministration: '' });
  // Flunixin is Banamine's ingredient, so the handwritten dose stays and the product merely adds
  // its strength.
  expect(pick('Flunixina injetável')).toMatchObject({ dose: '4 mg/kg', concentration: '50 mg/mL' });
});

it('takes back what an indication filled in once another one, or none, is chosen', () => {
  const daily = { ...colic, frequency: 'uma vez ao dia', duration: '5 dias' };
  const fever = normalizePosology({ id: 'fever', indication: 'Febre', minMgPerKg: 0.5 });
  const registered = [{ ...drug('Banamine'), viaAdministracao: 'Via intramuscular' }];
  const picked = findNamedDrug(registered, 'Banamine', '');
  const dosed = applyPosology(renameDrug(createEmptyPrescriptionItem(), 'Banamine', picked), daily);
  // Fever names no frequency, duration or route: the first two are emptied, and the route returns
  // to the product's own, not to the intravenosa of colic.
  const empty = { frequency: '', duration: '', route: 'intramuscular' };
  expect(applyPosology(dosed, fever)).toMatchObject({ ...empty, dose: '0,5 mg/kg' });
  // "3 dias" was typed over the "5 dias" filled in, so it is no longer the indication's to take
  // back.
  expect(applyPosology({ ...dosed, duration: '3 dias' }, null)).toMatchObject({
    ...empty,
    dose: '',
    duration: '3 dias',
  });
});

it('gives a dog no dose that is registered for horses', () => {
  // The dose was changed by hand but still rests on the indication for horses, so it goes along
  // with it for a dog.
  const item = { ...applyPosology(createEmptyPrescriptionItem(), colic), dose: '1 mg/kg' };
  const doseFor = (species: string) => prescribeFor({ id: 'other', species }, [item]).items[0];
  expect(doseFor('Equino')).toMatchObject({ dose: '1 mg/kg', posology: colic });
  expect(doseFor('Canino')).toMatchObject({ dose: '', posology: null, route: 'oral' });
});

// Several routes can be registered in one text. Oral wins where it is among them, and is also the
// default for none; two others without it give "outra".
it.each([
  ['', 'oral'],
  ['Via intravenosa', 'intravenosa'],
  ['Via intravenosa, Via intramuscular', 'outra'],
  ['Via oral, Via retal', 'oral'],
])('takes the route of a product registered for "%s" as %s', (viaAdministracao, route) => {
  const registered = [{ ...drug('Dipirona'), viaAdministracao }];
  const picked = findNamedDrug(registered, 'Dipirona', '');
  expect(renameDrug(createEmptyPrescriptionItem(), 'Dipirona', picked).route).toBe(route);
});

it('gives no animal the amount that was meant for another one', () => {
  const medicine = { ...createEmptyPrescriptionItem(), dose: '1,1 mg/kg', concentration: '50 mg/mL' };
  const items = [
    { ...medicine, isAmountComputed: true },
    { ...medicine, amountPerAdministration: '9 mL' },
  ];
  const amounts = (prescribed: readonly PrescribedMedicine[], weightKg: number | null = null) =>
    prescribed.map((item) => amountOf(item, { weightKg }));
  // 400 kg at 1.1 mg/kg are 440 mg, and at 50 mg/mL that is 8.8 mL. The typed 9 mL ignores the
  // weight.
  expect(amounts(items, 400)).toEqual(['8,8 mL', '9 mL']);
  // For the foal 62 × 1.1 / 50 is 1.364, rounded to 1,4 mL. The typed amount was meant for the
  // other animal and is emptied.
  expect(amounts(prescribeFor({ id: 'foal', species: 'Equino' }, items).items, 62)).toEqual(['1,4 mL', '']);
  // Without a weight nothing can be computed, so the first is empty instead of showing a wrong
  // amount.
  expect(amounts(items)).toEqual(['', '9 mL']);
});
