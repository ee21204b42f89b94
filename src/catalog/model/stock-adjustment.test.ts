/*
 * Counts and write-offs are applied to small products, and the lots are then compared as short
 * texts of number and quantity. A count is turned into the difference from the present stock: a
 * surplus goes into a lot, a shortage takes the same way as a write-off. The last case checks the
 * stock health of a product that has a lot below zero.
 */
import { describe, expect, it } from 'vitest';
import { normalizeProductBatch } from './batches.ts';
import { createEmptyProduct } from './new-product.ts';
import type { Product } from './product-record.ts';
import { applyManualStockAdjustment, applyStockDecrease } from './stock-adjustment.ts';
import { assessProductStockHealth } from './stock-health.ts';
import type { ProductBatch } from './stock-types.ts';

const NOW = '2026-05-09T12:00:00.000Z';
/**
 * Together they hold 10, and A expires first; the counts below are measured against that.
 */
const [A, B] = [
  { batchNumber: 'A', expiryDate: '2026-06-01', quantity: 4, unitCost: 2 },
  { batchNumber: 'B', expiryDate: '2026-07-01', quantity: 6, unitCost: 3 },
];
const EXPIRED = { batchNumber: 'VELHO', expiryDate: '2026-04-01', quantity: 5 };
/**
 * The number is the one a decrease gives such a lot, made from the id in `aProduct`, so both have
 * to change together.
 */
const BELOW_ZERO = { batchNumber: 'NEGATIVE-product_12345678', quantity: -3 };

/**
 * The stock is the sum of the lots, as the adjustment reads its difference from stockQuantity and
 * not from them.
 */
function aProduct(...lots: Partial<ProductBatch>[]): Product {
  const batches = lots.map((lot) => normalizeProductBatch(lot, NOW));
  const stockQuantity = batches.reduce((total, lot) => total + lot.quantity, 0);
  return { ...createEmptyProduct(), id: 'product_12345678', batches, stockQuantity };
}

function lotsOf(product: Product): string[] {
  return product.batches.map(({ batchNumber, quantity }) => `${batchNumber} ${quantity}`);
}

describe('a counted stock', () => {
  // A count of 3 means seven are gone: four from A, then three from B, or six from a chosen B and
  // one from A. At -2, twelve are gone but ten are held, so two go below zero. The suffix in
  // ADJ-12345678 is the last eight characters of the product's id.
  it.each([
    ['takes what expires first', 3, '', ['A 0', 'B 3']],
    ['takes a chosen lot first', 3, 'B', ['A 3', 'B 0']],
    ['may be below what the lots hold', -2, '', ['A 0', 'B 0', 'NEGATIVE-product_12345678 -2']],
    ['puts what turned up into a lot of its own', 15, '', ['A 4', 'B 6', 'ADJ-12345678 5']],
    ['puts it into the chosen lot', 15, 'B', ['A 4', 'B 11']],
    ['changes nothing when it is right', 10, 'B', ['A 4', 'B 6']],
  ])('%s', (_, counted, batchNumber, lots) => {
    const { product, allocations } = applyManualStockAdjustment(aProduct(A, B), counted, NOW, 9, batchNumber);
    expect(lotsOf(product)).toEqual(lots);
    expect(product.stockQuantity).toBe(counted);
    const moved = allocations.reduce((total, part) => total + part.nextQuantity - part.previousQuantity, 0);
    expect(moved).toBe(counted - 10);
  });

  // From -3 to 10 thirteen turn up: three bring the old lot to 0, and ten are left for the new
  // one.
  it('first settles what was used before it was recorded', () => {
    const counted = applyManualStockAdjustment(aProduct(BELOW_ZERO), 10, NOW, 9);
    expect(lotsOf(counted.product)).toEqual(['NEGATIVE-product_12345678 0', 'ADJ-12345678 10']);
    expect(counted.allocations.map(({ quantity }) => quantity)).toEqual([3, 10]);
  });

  // With 4 left, the entry that holds goods is chosen; with 0 in both, the last one is.
  it.each([4, 0])('finds the lot of an invoice that was reversed and entered again, with %i left', (left) => {
    const lots = [0, left].map((quantity) => ({ ...B, quantity }));
    const { product } = applyManualStockAdjustment(aProduct(...lots), 9, NOW, 9, 'B');
    expect(lotsOf(product)).toEqual(['B 0', 'B 9']);
  });

  // A holds goods at a known cost of 2, so the 9 passed in doesn't replace it. A cost of 0 counts
  // as unknown, and the lot that is added to takes the 9.
  it('keeps the cost of a lot that has one', () => {
    const { product } = applyManualStockAdjustment(aProduct(A, { ...B, unitCost: 0 }), 11, NOW, 9, 'A');
    expect(product.batches.map(({ unitCost }) => unitCost)).toEqual([2, 0]);
    const priced = applyManualStockAdjustment(aProduct({ ...B, unitCost: 0 }), 7, NOW, 9, 'B');
    expect(priced.product.batches[0]?.unitCost).toBe(9);
  });
});

describe('a write-off', () => {
  const decrease = { quantityToDecrease: 2, occurredAt: NOW, unitCost: 1 };

  it.each([
    [false, ['VELHO 5', 'A 2']],
    [true, ['VELHO 3', 'A 4']],
  ])('takes expired goods first only when asked for them (%s)', (expiredFirst, lots) => {
    const { product } = applyStockDecrease({ ...decrease, product: aProduct(EXPIRED, A), expiredFirst });
    expect(lotsOf(product)).toEqual(lots);
  });

  // All four are reserved, so none is free and the whole 2 goes below zero.
  it('leaves reserved goods alone', () => {
    const reserved = aProduct({ ...A, reservedQuantity: 4 });
    expect(lotsOf(applyStockDecrease({ ...decrease, product: reserved }).product)).toEqual([
      'A 4',
      'NEGATIVE-product_12345678 -2',
    ]);
  });

  // Without lots nothing is free, and nothing would be asked of them; the number is therefore
  // checked before any quantity is.
  it('fails for a lot that the product does not have, with stock or without', () => {
    for (const product of [aProduct(A), aProduct()]) {
      expect(() => applyStockDecrease({ ...decrease, product, requestedBatchNumber: 'L7' })).toThrow(
        'Lote selecionado para ajuste manual não foi encontrado.',
      );
    }
  });
});

// The 3 owed are taken off the 4 in A.
it('never calls more usable than the clinic has', () => {
  const { usableStock, availableStock } = assessProductStockHealth(aProduct(BELOW_ZERO, A), { asOf: NOW });
  expect([usableStock, availableStock]).toEqual([1, 1]);
});
