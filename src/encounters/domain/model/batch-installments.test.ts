/*
 * Checks how a batch's money is divided, both over its visits and over its installments, including
 * which day a paid installment carries.
 */
import { expect, it } from 'vitest';
import type { PlannedInstallment } from '@/finance/model/charge.ts';
import { NOTHING_PAID } from '@/finance/model/paid-before.ts';
import { allocateBatchInstallments, distributeAcrossEncounters } from './batch-installments.ts';

// Shares are rounded down first: 10 over 10, 20 and 30 gives 1.66, 3.33 and 5.00, and the missing
// cent goes to the last. A visit that costs 0 never takes it, so in the second row the middle one
// does.
it.each([
  [10, [10, 20, 30], [1.66, 3.33, 5.01]],
  [10, [10, 20, 0], [3.33, 6.67, 0]],
  [0, [10, 20], [0, 0]],
])('spreads %d over visits of %j', (amount, totals, shares) => {
  expect(distributeAcrossEncounters(amount, totals)).toEqual(shares);
});

const fill = (
  installments: PlannedInstallment[],
  known: Partial<Parameters<typeof allocateBatchInstallments>[0]>,
) => {
  // `known` is spread last so that each test overrides only what it is about.
  const billed = allocateBatchInstallments({
    charge: { id: 'charge', clientId: 'ana', clientName: 'Ana' },
    installments,
    paymentMethod: 'credit_card',
    collectionMode: 'open',
    before: NOTHING_PAID,
    paidBeforeAt: '2026-02-20T12:00:00.000Z',
    receivedNow: 0,
    actor: { id: 'user' },
    now: '2026-03-10T13:00:00.000Z',
    ...known,
  });
  return {
    paid: billed.installments.map(({ paidAmount, status }) => [paidAmount, status]),
    received: billed.payments.map(({ amount }) => amount),
    paidOn: billed.installments.map(({ paidAt }) => paidAt?.slice(0, 10)),
  };
};
const twice = [
  { amount: 100, dueAt: '2026-03-10' },
  { amount: 100, dueAt: '2026-04-10' },
];

it('fills installments with earlier payments first, then with what comes in now', () => {
  expect(
    fill(twice, {
      before: { ...NOTHING_PAID, alreadyPaid: 60 },
      receivedNow: 100,
      collectionMode: 'receive_now',
    }),
  ).toMatchObject({
    paid: [
      [100, 'paid'],
      [60, 'partial'],
    ],
    received: [40, 60],
  });
});

it('says that an installment was paid when the money came in, however often the batch is corrected', () => {
  const { paidOn } = fill(twice, {
    before: { ...NOTHING_PAID, alreadyPaid: 100 },
    receivedNow: 100,
    collectionMode: 'receive_now',
  });
  // The first is covered by earlier money and keeps `paidBeforeAt`; the second takes the new
  // receipt and gets the day of `now`.
  expect(paidOn).toEqual(['2026-02-20', '2026-03-10']);
});

it('books what comes in on the installments that are meant to take it', () => {
  const [first = { amount: 0, dueAt: '' }, second = first] = twice;
  // The first is due on the day of `now` but stays open, as neither the card nor the open
  // collection mode makes it take money.
  expect(fill([first, { ...second, autoSettle: true }], { receivedNow: 100 })).toMatchObject({
    paid: [
      [0, 'open'],
      [100, 'paid'],
    ],
    received: [100],
  });
});
