/*
 * Follows a billed line from the catalog to the bill. A product is split into one option per sale
 * unit, an option fills a form whose numbers are text, and the form is checked, carried over to
 * another choice, and turned into a line that can be compared with those already there. The
 * catalog and most form cases start from the same serum, sold by the bottle and by the ml, so
 * their expected figures all derive from its prices and its factor of 50.
 */
import { anAnimal, anEncounterItem } from '@tests/support/records.ts';
import { describe, expect, it } from 'vitest';
import { createEmptyProduct } from '@/catalog/model/new-product.ts';
import { normalizeProduct } from '@/catalog/model/product.ts';
import { describeStockImpact, findCatalogOptions, listProductOptions } from './catalog-options.ts';
import {
  applyItemForm,
  buildEncounterItem,
  canMergeItems,
  chooseItem,
  createItemForm,
  findDuplicateItem,
  itemToForm,
  nameLineAnimal,
  validateItemForm,
} from './item-form.ts';

/**
 * The factor says how many sale units one stock unit holds. At 50 ml to the bottle, one ml costs
 * 100 / 50 = 2 and takes 1 / 50 = 0.02 of a bottle from the stock.
 */
const SERUM = normalizeProduct({
  ...createEmptyProduct(),
  id: 'serum',
  name: 'Soro antitetânico',
  stockUnit: 'frasco',
  realCost: 100,
  saleUnits: [
    { id: 'bottle', displayName: 'Soro (frasco)', saleUnit: 'FRASCO', conversionFactorToBase: 1, price: 120 },
    {
      id: 'ml',
      displayName: 'Soro (ml)',
      saleUnit: 'ML',
      conversionFactorToBase: 50,
      price: 3.5,
      pricingPolicy: 'fractional_premium',
    },
  ],
});

describe('the choice of the catalog', () => {
  it('offers a product in each of its sale units, at the cost of one of them', () => {
    const [bottle, ml] = listProductOptions([SERUM, { ...SERUM, id: 'old', status: 'INATIVO' }, SERUM]);
    expect([bottle, ml]).toMatchObject([
      { id: 'serum::sale-unit::bottle', salePrice: 120, referenceCost: 100 },
      { id: 'serum::sale-unit::ml', salePrice: 3.5, referenceCost: 2 },
    ]);
    expect(ml && describeStockImpact(ml)).toBe('1 ML baixa 0,02 frasco do estoque');
  });

  it('finds it without minding accents', () => {
    // Neither display name holds the word, so both units are found by the name of their product,
    // in other capitals and without its accent.
    expect(findCatalogOptions(listProductOptions([SERUM]), 'TETANICO')).toHaveLength(2);
  });
});

describe('a billed line', () => {
  // Only fields that fail have a key, so an empty object means a valid form. A price of zero
  // passes, and so does a blank discount, which is read as 0.
  it.each([
    [{ quantity: '0' }, { quantity: 'Informe uma quantidade maior que zero.' }],
    [{ quantity: '-1' }, { quantity: 'Informe uma quantidade maior que zero.' }],
    [{ unitPrice: '0', discountAmount: '' }, {}],
    [{ unitPrice: '-5' }, { unitPrice: 'Informe um valor unitário igual ou maior que zero.' }],
    [{ discountAmount: '-' }, { discountAmount: 'Informe um desconto válido.' }],
    [{ discountAmount: '10%' }, { discountAmount: 'Informe um desconto válido.' }],
  ])('is checked: %o', (typed, errors) => {
    // The untouched form is valid by itself, so an error can only come from what the case typed.
    // Without a sale unit, the check of units is skipped.
    expect(validateItemForm({ ...createItemForm(), ...typed })).toEqual(errors);
  });

  // A quantity is refused when counting it in the sale unit would change its number: 1 L isn't 1
  // in ML. A text that names no known measure passes, and boxes pass where the line is sold by
  // "UN".
  it.each([
    ['10 ml', 'FRASCO', 'Cobrado por FRASCO: informe quantos.'],
    ['1 L', 'ML', 'Cobrado por ML: informe quantos.'],
    ['0,5 ml', 'ML', undefined],
    ['2 frascos', 'UN', undefined],
    ['2x', 'FRASCO', undefined],
    ['2 cx', 'UN', undefined],
    ['0,5 frasco', 'FRASCO 50 ML', undefined],
    ['10 ml', 'FRASCO 50 ML', 'Cobrado por FRASCO 50 ML: informe quantos.'],
    ['2 frascos', 'GALAO', undefined],
  ])('counts %s in what it is sold by, %s', (quantity, saleUnit, error) => {
    expect(validateItemForm({ ...createItemForm(), quantity }, saleUnit).quantity).toBe(error);
  });

  // The same id keeps all that was typed. Another id resets price, discount and note, and keeps
  // the quantity only where the sale unit is the same; the animal stays in each case.
  it.each([
    ['the same item', 'ml', { unitPrice: '3', discountAmount: '5', notes: 'IV', quantity: '10' }],
    ['another one, counted alike', 'other ml', { unitPrice: '9', discountAmount: '0', quantity: '10' }],
    ['one that is counted otherwise', 'bottle', { unitPrice: '120', notes: '', quantity: '1' }],
  ])('keeps what was typed for it when %s is chosen', (_case, id, expected) => {
    const [bottle, ml] = listProductOptions([SERUM]);
    if (!bottle || !ml) throw new Error('the product lacks a sale unit');
    const typed = { quantity: '10', unitPrice: '3', discountAmount: '5', notes: 'IV', animalId: 'star' };
    const chosen = { ml, bottle, 'other ml': { ...ml, id: 'other', salePrice: 9 } }[id] ?? ml;
    // Only the fields to change come back, so they are laid over what was typed.
    expect({ ...typed, ...chooseItem(typed, chosen, ml) }).toMatchObject({ ...expected, animalId: 'star' });
    // The form still holds the former price of 3.5, so nobody typed one and the new 4 replaces it.
    // The 3 typed above differs from 3.5 and is kept.
    expect(chooseItem(createItemForm(ml), { ...ml, salePrice: 4 }, ml)).toEqual({ unitPrice: '4' });
  });

  it('keeps exact numbers through its form', () => {
    const item = anEncounterItem({ quantity: 1.125, unitPrice: 0.125, discountAmount: 0, totalPrice: 0.14 });
    const form = itemToForm(item);
    expect(form).toMatchObject({ quantity: '1,125', unitPrice: '0,125' });
    // A price of three decimals must come back whole; rounded to cents, 0.125 would change the
    // line and mark its price as edited by hand.
    expect(applyItemForm(item, { quantity: form.quantity, unitPrice: form.unitPrice })).toMatchObject({
      quantity: 1.125,
      unitPrice: 0.125,
    });
    // A point followed by three digits is a decimal here, not a separator of thousands, which
    // would give 250.
    expect(applyItemForm(item, { quantity: '0.250' }).quantity).toBe(0.25);
  });

  it('is the same as another one for the same animal only, and merges without losing price or note', () => {
    const [bottle] = listProductOptions([SERUM]);
    if (!bottle) throw new Error('the product has no sale unit');
    const build = (typed: object) =>
      buildEncounterItem(bottle, { ...createItemForm(bottle), ...typed }, 'visit');
    const first = build({ animalId: 'star' });
    // The line already on the bill is returned itself, not a copy; the ids of the two play no
    // part.
    expect(findDuplicateItem([first], build({ animalId: 'star' }))).toBe(first);
    expect(findDuplicateItem([first], build({}))).toBeUndefined();
    // Only price and note are compared, so this holds although one line is for an animal and the
    // other for the whole visit. Telling those apart is up to findDuplicateItem.
    expect(canMergeItems(first, build({ quantity: '3' }))).toBe(true);
    expect(canMergeItems(first, build({ unitPrice: '100' }))).toBe(false);
    // The added note would be lost in the merge. A blank one has nothing to lose, as in the case
    // of three bottles.
    expect(canMergeItems(first, build({ notes: 'Segunda dose' }))).toBe(false);
  });
});

// The name is left out only where the visit has one animal and the line is for that very one. With
// "sol" alone in the visit, a line for "lua" still needs its name.
it.each([
  ['one of two animals', 'lua', ['lua', 'sol'], 'Lua'],
  ['an animal that has left the visit', 'lua', ['sol'], 'Lua'],
  ['the only animal', 'lua', ['lua'], undefined],
  ['the whole visit', undefined, ['lua', 'sol'], undefined],
])('names on the bill whom a line is for: %s', (_case, animalId, visitAnimalIds, name) => {
  const line = anEncounterItem({ ...(animalId && { animalId }) });
  expect(nameLineAnimal(line, visitAnimalIds, [anAnimal({ id: 'lua', name: 'Lua' })])).toBe(name);
});
