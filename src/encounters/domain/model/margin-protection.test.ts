/*
 * Runs the margin check over small sales with a percentage discount and compares only the code of
 * the violation, or its absence.
 */
import { expect, it } from 'vitest';
import { checkMarginProtection } from './margin-protection.ts';

/**
 * With two pieces by default, a `referenceCost` of 10 protects 20.
 */
const line = (totalPrice: number, referenceCost: number | null, quantity = 2) => ({
  id: `${totalPrice}`,
  quantity,
  referenceCost,
  totalPrice,
});

// 25% off 100 leaves 75, below the protected 80. In the last case 50% off 200 leaves 100, still
// above 80.
it.each([
  ['at cost', [line(20, 10)], 0, undefined],
  ['a cent below cost', [line(19.99, 10)], 0, 'ITEM_BELOW_REFERENCE_COST'],
  ['without a known cost', [line(1, null)], 90, undefined],
  ['with a discount down to cost', [line(100, 40)], 20, undefined],
  ['with a discount below cost', [line(100, 40)], 25, 'GLOBAL_DISCOUNT_BELOW_PROTECTED_COST'],
  ['with a discount that other lines bear', [line(100, 40), line(100, null)], 50, undefined],
])('selling %s', (_how, items, discountAmount, code) => {
  expect(checkMarginProtection({ items, discountAmount, discountType: 'percent' })?.code).toBe(code);
});
