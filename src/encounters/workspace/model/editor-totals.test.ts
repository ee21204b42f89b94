/*
 * Checks visit totals from typed text to final amount, where line discounts, the visit's discount
 * and the kilometres come together. The cases lay what is typed over a form without discount or
 * kilometres, and the company's rate is 2 throughout.
 */
import { describe, expect, it } from 'vitest';
import { anEncounter, anEncounterItem } from '../../../../tests/support/records.ts';
import { computeEditorTotals } from './editor-totals.ts';

const line = (unitPrice: number, quantity = 1, discountAmount = 0) =>
  anEncounterItem({ unitPrice, quantity, discountAmount });

describe('what an open visit comes to', () => {
  // Half cents show in the discount: 0.125 off 10 leaves 9.87, as if 0.13 were taken, and 5% of
  // 19.90, which is 0.995, leaves 18.90.
  it.each([
    { case: 'nothing typed', lines: [line(33.33, 3)], typed: {}, total: 99.99 },
    { case: 'a thousand off', lines: [line(3000)], typed: { discountAmount: '1.000' }, total: 2000 },
    { case: 'an eighth off', lines: [line(10)], typed: { discountAmount: '0.125' }, total: 9.87 },
    {
      case: 'more than all off: the kilometres stay',
      lines: [line(200)],
      typed: { discountAmount: '150', discountType: 'percent' as const, kmRidden: '12,5' },
      total: 25,
    },
    { case: 'a line below zero', lines: [line(10, 1, 30), line(5)], typed: {}, total: 5 },
    {
      case: 'half a cent off',
      lines: [line(19.9)],
      typed: { discountAmount: '5', discountType: 'percent' as const },
      total: 18.9,
    },
  ])('$case: $total', ({ lines, typed, total }) => {
    const form = { discountAmount: '0', discountType: 'value' as const, kmRidden: '0', ...typed };
    // The visit's own rate is 0 here, so the company's applies: 12,5 km at 2 make the 25 expected
    // above.
    expect(computeEditorTotals(anEncounter({ kmRateApplied: 0 }), lines, form, 2)).toMatchObject({ total });
  });

  it("keeps the visit's own rate when the company's has changed", () => {
    const form = { discountAmount: '0', discountType: 'value' as const, kmRidden: '10' };
    expect(computeEditorTotals(anEncounter({ kmRateApplied: 3 }), [], form, 2)).toMatchObject({
      kmCharge: 30,
    });
  });
});
