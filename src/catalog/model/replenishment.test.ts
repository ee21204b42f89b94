/*
 * Checks how stock movements become consumption, how a needed quantity is raised to what can be
 * bought, and when stock runs out. The functions get their time as an argument, so no clock is
 * mocked.
 */
import { describe, expect, it } from 'vitest';
import { createEmptyInventoryMovement } from './movements.ts';
import {
  addDaysToIso,
  applyPurchaseQuantityRules,
  computeExpectedStockoutAt,
  movementConsumption,
} from './replenishment.ts';
import type { InventoryMovement } from './stock-types.ts';

describe('movementConsumption', () => {
  it.each<[string, Partial<InventoryMovement>, number]>([
    ['use', { movementType: 'OUT', sourceType: 'encounter' }, 5],
    ['use that was taken back', { movementType: 'REVERSAL', sourceType: 'encounter' }, -5],
    ['a purchase that was taken back', { movementType: 'REVERSAL', sourceType: 'xml_import' }, 0],
    ['a transfer to the truck', { movementType: 'OUT', sourceType: 'transfer' }, 0],
    ['a corrected history', { movementType: 'OUT', idempotencyKey: 'correction-out:item' }, 0],
    ['a deleted movement', { movementType: 'OUT', deletedAt: '2026-03-09T12:00:00.000Z' }, 0],
    ['a reservation', { movementType: 'RESERVE' }, 0],
  ])('counts %s', (_, movement, consumption) => {
    // The row is spread last, so its fields win over the empty movement's; with 5 throughout, the
    // sign alone tells use from return.
    expect(movementConsumption({ ...createEmptyInventoryMovement(), quantity: 5, ...movement })).toBe(
      consumption,
    );
  });
});

it.each([
  [7, 10, 6, 12],
  [3.2, 0, 0.5, 3.5],
  [0.3, 0, 0.1, 0.3],
  [0, 4, 0, 4],
  [6.7194, 0, 0, 7],
])('orders for %d, at least %d in packages of %d: %d', (needed, minimum, multiple, ordered) => {
  const rules = { minimumPurchaseQuantity: minimum, purchaseMultiple: multiple };
  // 7 is raised to the minimum 10, which takes two packages of 6: 12. A multiple of 0 counts as 1.
  expect(applyPurchaseQuantityRules(needed, rules)).toBe(ordered);
});

it('tells when stock runs out, if anything is used', () => {
  const now = '2026-03-09T12:00:00.000Z';
  // 11.7 / 3 is 3.9 days, cut to 3.
  expect(computeExpectedStockoutAt(now, 11.7, 3)).toBe('2026-03-12T12:00:00.000Z');
  expect(computeExpectedStockoutAt(now, 10, 0)).toBeNull();
  expect(addDaysToIso('em breve', 3)).toBe('');
});
