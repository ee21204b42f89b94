/*
 * Pins down how stored sale units are filled in from their product, which cost a product is priced
 * from, and how a conversion factor becomes stock taken per sale. One bottle serves as the product
 * for the cases that need one, and is spread into a new object where a case changes it.
 */
import { expect, it } from 'vitest';
import { normalizeProductBatch } from './batches.ts';
import { createEmptyProduct } from './new-product.ts';
import {
  buildLegacyDefaultSaleUnit,
  computeSaleUnitPrice,
  getProductUnitCost,
  normalizeSaleUnits,
  stockUnitsPerSale,
  weightedAverageCost,
} from './sale-units.ts';

const bottle = { ...createEmptyProduct(), id: 'p1', name: 'Soro', code: 'SORO', unit: 'fr', salePrice: 20 };

it('fills a sale unit in from its product', () => {
  // A factor of 0 falls back to 1, and the missing least markup follows the unit's own markup.
  const [unit] = normalizeSaleUnits([{ id: 'u1', conversionFactorToBase: 0, markupPercent: 12.345 }], bottle);
  expect(unit).toMatchObject({
    code: 'SORO',
    displayName: 'Soro',
    saleUnit: 'FR',
    conversionFactorToBase: 1,
    price: 20,
    markupPercent: 12.35,
    minMarkupPercent: 12.35,
    isDefault: true,
  });
  // A price of -1 is still a number, so it becomes 0 instead of falling back to the product's 20.
  const [measured] = normalizeSaleUnits([{ id: 'u1', conversionFactorToBase: 0.3333333, price: -1 }], bottle);
  expect(measured).toMatchObject({ conversionFactorToBase: 0.333333, price: 0 });
});

it.each([
  ['the first becomes the default', [{ id: 'a' }, { id: 'b' }], ['a*', 'b']],
  ['a chosen default stays', [{ id: 'a' }, { id: 'b', isDefault: true }], ['a', 'b*']],
  [
    'two defaults stay',
    [
      { id: 'a', isDefault: true },
      { id: 'b', isDefault: true },
    ],
    ['a*', 'b*'],
  ],
  [
    'inactive and nameless units go',
    [{ id: 'a', active: false }, { id: ' ' }, { id: 'b', saleUnit: '' }],
    ['legacy:p1:default*'],
  ],
  ['no list is an empty one', 'x', ['legacy:p1:default*']],
])('%s', (_, stored, expected) => {
  // An asterisk marks a default unit.
  const units = normalizeSaleUnits(stored, bottle);
  expect(units.map((unit) => unit.id + (unit.isDefault ? '*' : ''))).toEqual(expected);
});

it('charges the lots that hold stock and know their cost, else the first cost on record', () => {
  // Only the first lot counts: the second has no known cost, the third holds no stock.
  const batches = [
    [10, 2],
    [5, 0],
    [-3, 9],
  ].map(([quantity, unitCost]) => normalizeProductBatch({ quantity, unitCost }, bottle.createdAt));
  expect(getProductUnitCost({ ...bottle, batches, realCost: 50 })).toBe(2);
  expect(getProductUnitCost({ ...bottle, realCost: 0, avgCost: 7.5, baseCost: 3 })).toBe(7.5);
});

it('prices a millilitre from the cost of the bottle', () => {
  const millilitre = {
    ...buildLegacyDefaultSaleUnit(bottle),
    conversionFactorToBase: 50,
    minMarkupPercent: 40,
  };
  // 100 / 50 is 2 per millilitre, and the least markup of 40% makes it 2.80.
  expect(computeSaleUnitPrice(100, millilitre)).toBe(2.8);
  expect(computeSaleUnitPrice(0, millilitre)).toBe(0);
});

it.each([
  [0, 0, 10, 3.5, 3.5],
  [10, 2, 10, 4, 3],
  [-5, 10, 10, 4, 4],
  [-5, 2, 5, 4, 4],
])('a stock of %d at %d and %d more at %d cost %d on average', (stock, cost, added, addedCost, average) => {
  // Counted in, -5 at 10 with 10 more at 4 would give -10 / 5 = -2; with 5 more, the division
  // would be by zero.
  expect(weightedAverageCost(stock, cost, added, addedCost)).toBe(average);
});

it('takes whole pieces for a box whose factor can only be written nearly', () => {
  const factors = [0.33, 0.17, 0.083, 0.0833, 0.083333, 0.0278, 0.033, 0.0333, 0.0167, 0.0166, 0.0083];
  // 0.0166 is 1/60 cut off, 0.0167 the same share rounded: both mean 60.
  expect(factors.map(stockUnitsPerSale)).toEqual([3, 6, 12, 12, 12, 36, 30, 30, 60, 60, 120]);
});

it('takes what a bag holds that is no whole number', () => {
  const factors = [0.09901, 0.099, 0.08, 0.016, 0.4, 1, 50];
  // 0.099 stays 10.10, as a tenth would be written 0.100.
  const taken = factors.map((factor) => Number(stockUnitsPerSale(factor).toFixed(2)));
  expect(taken).toEqual([10.1, 10.1, 12.5, 62.5, 2.5, 1, 0.02]);
});
