/*
 * Checks how lots are judged by their expiry, and in which order stock is taken from them. Lots
 * pass through the same normalization as real ones, and the day is fixed by a parameter or a fake
 * clock, so results don't depend on when the tests run. The last test covers the limits of a
 * reservation.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ensureLegacyBaselineBatch, normalizeProductBatch } from './batches.ts';
import { allocateStockDecreaseFefo, compareBatchesFefo } from './fefo.ts';
import { createEmptyProduct } from './new-product.ts';
import type { Product } from './product-record.ts';
import { assessProductStockHealth } from './stock-health.ts';
import type { ProductBatch } from './stock-types.ts';

const NOW = '2026-05-09T12:00:00.000Z';

/**
 * Ten units at 1 real unless a test says otherwise, so quantities and values are easy to follow.
 */
function aLot(fields: Partial<ProductBatch>): ProductBatch {
  return normalizeProductBatch({ quantity: 10, unitCost: 1, ...fields }, NOW);
}

function aProduct(batches: ProductBatch[], fields: Partial<Product> = {}): Product {
  return ensureLegacyBaselineBatch({ ...createEmptyProduct(), ...fields, batches }, NOW);
}

describe('health of stock', () => {
  // Both sides of each limit, counted from 9 May: the day of expiry itself is still usable, up to
  // 7 days are critical, 8 to 30 days are near expiry, and 31 are healthy. No date is healthy too,
  // as this product doesn't require one.
  it.each([
    ['2026-05-08', 'expired'],
    ['2026-05-09', 'critical'],
    ['2026-05-16', 'critical'],
    ['2026-05-17', 'near_expiry'],
    ['2026-06-08', 'near_expiry'],
    ['2026-06-09', 'healthy'],
    ['', 'healthy'],
  ])('a lot that expires on "%s" is %s on 9 May', (expiryDate, status) => {
    const report = assessProductStockHealth(aProduct([aLot({ expiryDate })]), { asOf: '2026-05-09' });
    expect(report.productStatus).toBe(status);
    expect(report.usableStock).toBe(status === 'expired' ? 0 : 10);
  });

  it('holds back what lacks a required expiry date, and what somebody blocked', () => {
    const product = aProduct(
      [
        aLot({ quantity: 5, unitCost: 2 }),
        aLot({ quantity: 3, expiryDate: '2030-01-01', status: 'blocked' }),
      ],
      { requiresExpirationDate: true },
    );
    // Both lots are available, 5 + 3, but neither is usable: one lacks its date, the other is
    // blocked. At risk are 5 × 2 + 3 × 1 = 13 reais.
    expect(assessProductStockHealth(product, { asOf: NOW })).toMatchObject({
      productStatus: 'missing_expiry',
      availableStock: 8,
      usableStock: 0,
      missingExpiryStock: 5,
      blockedStock: 3,
      financialValueAtRisk: 13,
      nextBatchToUse: null,
    });
  });

  it('sees what the clinic will not use up in time', () => {
    // Forty days remain until 18 June. At 2 a day 80 units will be used, and 20 of the 100 are
    // left over.
    const expiring = aProduct([aLot({ quantity: 100, expiryDate: '2026-06-18' })]);
    const asked = { asOf: '2026-05-09', averageDailyDemand: 2 };
    expect(assessProductStockHealth(expiring, asked).batches[0]).toMatchObject({
      status: 'attention_low_turnover',
      quantityAtRisk: 20,
      quantityUsable: 80,
    });
    // Without an expiry date nothing spoils, but 100 units last 50 days, more than the 30 allowed.
    // The lot is flagged with no quantity at risk.
    const overstocked = aProduct([aLot({ quantity: 100 })], { maxCoverageDays: 30 });
    expect(assessProductStockHealth(overstocked, asked).batches[0]).toMatchObject({
      status: 'attention_low_turnover',
      quantityAtRisk: 0,
    });
  });

  it('ignores the status of lots that are empty', () => {
    // Its date has passed, so it would mark the whole product as expired if empty lots counted.
    const empty = { quantity: 0, expiryDate: '2026-05-01' };
    const product = aProduct([aLot(empty), aLot({ expiryDate: '2027-05-01' })]);
    expect(assessProductStockHealth(product, { asOf: NOW }).productStatus).toBe('healthy');
  });

  describe('in the evening, when it is tomorrow already in UTC', () => {
    beforeEach(() => {
      // Half past midnight in UTC is still the evening of 9 May in a time zone behind it. Only
      // Date is faked; timers run on as usual.
      vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-05-10T00:30:00.000Z') });
    });
    afterEach(() => {
      vi.useRealTimers();
    });

    it('keeps a lot that expires today, and uses it first', () => {
      const today = aLot({ batchNumber: 'HOJE', expiryDate: '2026-05-09' });
      const later = aLot({ batchNumber: 'DEPOIS', expiryDate: '2026-06-09' });
      // No day is given here, so the report must find the local one itself. By the UTC date this
      // lot would be expired.
      expect(assessProductStockHealth(aProduct([today])).productStatus).toBe('critical');
      const { allocations } = allocateStockDecreaseFefo({
        batches: [later, today],
        quantityToDecrease: 1,
        occurredAt: new Date().toISOString(),
      });
      expect(allocations.map((allocation) => allocation.batchNumber)).toEqual(['HOJE']);
    });
  });
});

describe('first to expire, first out', () => {
  it('leaves lots without a date for later, and expired ones for last', () => {
    // The expired lot has the earliest date of all; sorting by date alone would put it first.
    const lots = ['2026-05-01', '2026-07-01', '', '2026-06-01'].map((expiryDate) => aLot({ expiryDate }));
    lots.sort((a, b) => compareBatchesFefo(a, b, '2026-05-09'));
    expect(lots.map((lot) => lot.expiryDate)).toEqual(['2026-06-01', '2026-07-01', '', '2026-05-01']);
  });

  // Lot A has 8 free of its 10. Lot B lies in two places, 10 in one and 4 in another. Together 24
  // are held and 22 are free.
  const first = aLot({ batchNumber: 'A', expiryDate: '2026-06-01', reservedQuantity: 2 });
  const second = aLot({ batchNumber: 'B', expiryDate: '2026-07-01', locationId: 'caminhao' });
  const secondElsewhere = aLot({ batchNumber: 'B', expiryDate: '2026-07-01', quantity: 4 });
  const batches = [first, second, secondElsewhere];

  // A chosen lot goes first but doesn't stand alone: of 15, lot B gives 10 and 4, and A the last
  // one. A place, by contrast, is a limit. Asking for 22.0001 takes the 22 that are free.
  it.each([
    ['never takes reserved stock', { quantityToDecrease: 12 }, ['A 8', 'B 4']],
    [
      'takes a chosen lot wherever it lies',
      { quantityToDecrease: 15, requestedBatchNumber: 'B' },
      ['B 10', 'B 4', 'A 1'],
    ],
    ['keeps to the place', { quantityToDecrease: 9, locationId: 'caminhao' }, ['B 9']],
    ['forgives a difference of rounding', { quantityToDecrease: 22.0001 }, ['A 8', 'B 10', 'B 4']],
  ])('%s', (_, decrease, taken) => {
    const result = allocateStockDecreaseFefo({ batches, occurredAt: NOW, ...decrease });
    expect(result.allocations.map(({ batchNumber, quantity }) => `${batchNumber} ${quantity}`)).toEqual(
      taken,
    );
    const sum = (parts: { quantity: number }[]) => parts.reduce((total, part) => total + part.quantity, 0);
    // What remains and what was taken must make up the 24 held before.
    expect(sum(result.batches) + sum(result.allocations)).toBe(24);
    // The lots passed in stay as they were; the reduced ones come back in the result.
    expect(batches.map((batch) => batch.quantity)).toEqual([10, 10, 4]);
  });

  // One more than the 22 free is refused as a whole. Lot A doesn't lie in the place asked for, and
  // the lot that does is not taken in its stead.
  it.each([
    [{ quantityToDecrease: 23 }, 'Saldo disponível insuficiente para o ajuste manual solicitado.'],
    [
      { quantityToDecrease: 1, requestedBatchNumber: 'A', locationId: 'caminhao' },
      'Lote selecionado para ajuste manual não foi encontrado.',
    ],
  ])('refuses %o', (decrease, message) => {
    expect(() => allocateStockDecreaseFefo({ batches, occurredAt: NOW, ...decrease })).toThrow(message);
  });
});

it('keeps reserved stock within what a lot holds', () => {
  const reservedOf = (quantity: number, reservedQuantity: number) =>
    aLot({ quantity, reservedQuantity }).reservedQuantity;
  // A reservation of 9 on 5 units shrinks to 5. A lot below zero can reserve nothing, and a
  // negative reservation becomes 0.
  expect([reservedOf(5, 9), reservedOf(-3, 2), reservedOf(5, -1)]).toEqual([5, 0, 0]);
});
