/*
 * Checks what a visit comes to, both while it is open and after it was billed. A helper builds an
 * encounter with one line and runs computeVisitTotals on it. Two further tests hold that result
 * against computeBillableTotal, so the figure of a visit and its share of a batch can't drift
 * apart.
 */
import { expect, it } from 'vitest';
import { createEncounterFinancialSnapshot } from '@/finance/model/charge.ts';
import { anEncounter, anEncounterItem } from '../../../../tests/support/records.ts';
import { computeBillableTotal } from './batch-amounts.ts';
import type { Encounter } from './encounter.ts';
import { computeVisitTotals } from './visit-totals.ts';

const COMPANY_RATE = 2.5;

/**
 * Leaving out `billed` gives an open visit without a snapshot. A 0 still gives a completed one,
 * whose snapshot holds no usable total.
 */
function bill(visit: Partial<Encounter>, price: number, billed?: number) {
  const snapshot = createEncounterFinancialSnapshot('c1', 'Ana', 'encounter_finalize');
  // `visit` is spread last, so a test can replace the status or the rate set here.
  const encounter = anEncounter({
    status: billed === undefined ? 'in_progress' : 'completed',
    kmRateApplied: 0,
    financialSnapshot: billed === undefined ? null : { ...snapshot, totalAmount: billed },
    ...visit,
  });
  const items = [anEncounterItem({ unitPrice: price, quantity: 1, discountAmount: 0, totalPrice: price })];
  return { encounter, items, totals: computeVisitTotals(encounter, items, COMPANY_RATE) };
}

// The expected figures are discount, kilometres and total. With 180 billed for goods of 100, the
// other 80 become the kilometre charge.
it.each([
  ['an open visit takes the rate of today', { kmRidden: 40 }, 100, undefined, [0, 100, 200]],
  ['a bill without a rate stays', { kmRidden: 40 }, 100, 100, [0, 0, 100]],
  ['a rate that only the bill knew is its kilometres', { kmRidden: 40 }, 100, 180, [0, 80, 180]],
  ['a line that came after such a bill is still to pay', { kmRidden: 40 }, 120, 100, [0, 0, 120]],
  ['a line that was taken out lowers it', {}, 70, 100, [0, 0, 70]],
  ['bills of early versions hold no total', { kmRidden: 40 }, 100, 0, [0, 100, 200]],
  [
    'half a cent, rounded as it was billed',
    { discountAmount: 5, discountType: 'percent' },
    19.9,
    18.91,
    [0.99, 0, 18.91],
  ],
] as const)('%s', (_case, visit, price, billed, [discountApplied, kmCharge, sum]) => {
  expect(bill(visit, price, billed).totals).toMatchObject({ discountApplied, kmCharge, total: sum });
});

it('adds to a batch what the open visit says', () => {
  const { encounter, items, totals } = bill(
    { status: 'batch_pending', kmRidden: 40, discountAmount: 5 },
    100,
  );
  expect(computeBillableTotal(encounter, items, COMPANY_RATE)).toBe(totals.total);
});

it('comes to the same in whatever order its lines are read', () => {
  // These add up to 738.975, half a cent, where floating-point sums in another order could round
  // differently.
  const lines = [2.35 * 16.5, 199.9, 24.5, 25, 95, 55, 150, 70, 80.8].map((price) =>
    anEncounterItem({ unitPrice: price, quantity: 1, discountAmount: 0, totalPrice: price }),
  );
  const { encounter } = bill({}, 0);
  const totals = [lines, lines.toReversed()].flatMap((items) => [
    computeVisitTotals(encounter, items, COMPANY_RATE).total,
    computeBillableTotal(encounter, items),
  ]);
  expect(totals).toEqual([738.98, 738.98, 738.98, 738.98]);
});
