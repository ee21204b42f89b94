/*
 * Checks which quick filters find a product, what its stock is worth, and how search treats names,
 * numbers and status. Most cases start from one sound product and change a single trait, so a
 * different result comes from that trait.
 */
import { aProduct } from '@tests/support/records.ts';
import { describe, expect, it } from 'vitest';
import {
  assessProduct,
  type CatalogQuickFilter,
  computeCatalogMetrics,
  searchProducts,
} from './assessed-product.ts';
import type { Product } from './product-record.ts';
import type { ProductBatch } from './stock-types.ts';

/**
 * Keeps the product's total equal to the sum of its lots. Called without lots it gives an empty
 * shelf with a total of 0.
 */
const inLots = (...lots: Partial<ProductBatch>[]) => ({
  batches: lots as ProductBatch[],
  stockQuantity: lots.reduce((total, { quantity = 0 }) => total + quantity, 0),
});
/**
 * Ten units at 2 reais, worth 20, with nothing that a filter would object to.
 */
const sound = {
  ean: '789',
  syncStatus: 'synced',
  ...inLots({ batchNumber: 'L1', quantity: 10, unitCost: 2 }),
};

describe('quick filters', () => {
  it.each<[string, Partial<Product>, CatalogQuickFilter[]]>([
    ['a sound product', {}, ['ok']],
    ['one at its minimum is critical, not low', { minimumStock: 10, reorderPoint: 20 }, ['critical']],
    ['one at its reorder point', { reorderPoint: 10 }, ['low']],
    ['an empty shelf', { ...inLots() }, ['zero']],
    ['a vial after its seventh dose', { ...inLots({ batchNumber: 'L1', quantity: -0.0003 }) }, ['zero']],
    ['more used than recorded', { ...inLots({ batchNumber: 'L1', quantity: -1 }) }, ['critical', 'negative']],
    [
      'expired goods',
      { ...inLots({ batchNumber: 'L1', quantity: 1, expiryDate: '2020-01-31' }) },
      ['critical', 'expired'],
    ],
    ['goods without a lot', { requiresLot: true, ...inLots({ quantity: 1 }) }, ['missingLot']],
    ['a stripe on the box', { tarja: 'preta' }, ['controlled', 'ok']],
    ['a change that waits for the server', { syncStatus: 'pending_update' }, ['pending']],
  ])('%s', (_, known, filters) => {
    const { found } = assessProduct(aProduct({ ...sound, ...known }));
    // Every product is found under "all", and images are not the subject here, so both are set
    // aside.
    const { all: _all, withoutImage: _image, ...rest } = found;
    // The names come in the order in which the filters are built, which is why "critical" must
    // stand before "negative" in the table.
    expect(Object.entries(rest).flatMap(([filter, isFound]) => (isFound ? [filter] : []))).toEqual(filters);
  });
});

it('values what can be used, and says when a cost is missing', () => {
  // 2 × 3.333 is 6.666, rounded to 6.67. The unit at cost 0 adds nothing but marks the value as
  // incomplete. With the sound product's 20 the total is 26.67.
  const lots = inLots({ quantity: 2, unitCost: 3.333 }, { quantity: 1, unitCost: 0 });
  const products = [assessProduct(aProduct({ ...sound, ...lots })), assessProduct(aProduct(sound))];
  expect(products[0]?.stockValue).toEqual({ value: 6.67, missingCost: true });
  expect(computeCatalogMetrics(products)).toMatchObject({ all: 2, stockValue: 26.67, unpriced: 1 });
});

it.each([
  ['of a lot that was brought elsewhere', 11, 238],
  ['of an invoice that was reversed since, at the average', 0, 233.85],
])('values no goods twice that were used %s', (_, unitCost, value) => {
  // The usable lots are worth 24 × 11 + 2 × 20 = 304. Six used at 11 take off 66 and leave 238.
  // Without a cost they go at the average, 304 / 26, which takes off 70.15 and leaves 233.85.
  const lots = inLots(
    { quantity: -6, unitCost },
    { quantity: 24, unitCost: 11 },
    { quantity: 2, unitCost: 20 },
  );
  expect(assessProduct(aProduct({ ...sound, ...lots })).stockValue.value).toBe(value);
});

it('finds a product by any of its names and numbers', () => {
  const products = [
    assessProduct(aProduct({ ...sound, name: 'Água para injeção', principioAtivo: 'Água' })),
    assessProduct(aProduct({ name: 'Soro', status: 'INATIVO' })),
  ];
  const find = (search: string, status: 'ATIVO' | 'all' = 'ATIVO') =>
    searchProducts(products, { search, status, quickFilter: 'all' }).map(({ product }) => product.name);
  // Accents, case and the order of words don't matter, and "l1" is found through a lot number. The
  // inactive product appears only when every status is asked for.
  expect([find('injeção agua'), find('l1'), find('soro'), find('soro', 'all')]).toEqual([
    ['Água para injeção'],
    ['Água para injeção'],
    [],
    ['Soro'],
  ]);
});
