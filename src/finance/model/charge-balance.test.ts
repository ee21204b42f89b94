/*
 * Checks how the balance of a charge is worked out from its installments, payments and credits.
 * Payment records lead: the paid amounts stored on installments are adjusted to them, and
 * installments are added or reduced until they fit what is still owed. Further cases cover card
 * fees, cancelled installments, ids of added installments and charges older than payment records.
 * Where a receivable row is built from the balance, it has to show the same open amount.
 */
import { aCharge, anInstallment, aPayment } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { balanceOfCharge, createOpeningPayment } from './charge-balance.ts';
import { buildReceivableRow } from './receivable-row.ts';
import { createClientCredit, type Payment } from './receivables.ts';

/**
 * An installment added by the balance falls due on this day.
 */
const NOW = '2026-03-10T13:00:00.000Z';

/**
 * The idempotency key matters: with one, the charge's own paid amount is not turned into an
 * opening payment.
 */
const charge = aCharge({ id: 'ch1', total: 100, idempotencyKey: 'finalize:e1:ch1' });
const payment = (id: string, amount: number) => aPayment({ id, chargeId: 'ch1', amount });
/**
 * Money given back is a second record with the negative amount that names the first, so the two
 * add up to zero.
 */
const reversal = (of: Payment) =>
  aPayment({
    id: `r_${of.id}`,
    chargeId: 'ch1',
    amount: -of.amount,
    entryType: 'reversal',
    reversalOfPaymentId: of.id,
  });
/**
 * Credit that came out of this charge: it is taken off what the payments brought in.
 */
const credit = (amount: number) =>
  createClientCredit({
    id: 'cr1',
    clientId: 'client_ana',
    clientName: 'Ana Souza',
    originChargeId: 'ch1',
    originEncounterId: null,
    amount,
    reason: '',
    now: NOW,
  });

/**
 * Each pair is the amount due and the part stored as paid; ids and numbers count from 1.
 */
function installments(...parts: [due: number, paid: number][]) {
  return parts.map(([amount, paidAmount], index) =>
    anInstallment({ id: `i${index + 1}`, chargeId: 'ch1', amount, installmentNumber: index + 1, paidAmount }),
  );
}

const first = payment('p1', 80);
const second = payment('p2', 10);

// Each row gives the stored installments as due and paid, the payments, the credit, the expected
// paid amount and the expected installments. In the second row 90 came in and the installment asks
// for only 20 of the 100, so the first 80 belong to the part nobody asks for and 10 go to it. In
// the last row the installments ask for 140: the first is cut by 40, from 60 to 20, and the 80
// paid fill it and then 60 of the second.
it.each([
  ['a visit billed anew owes only the rest', [[20, 0]], [first], 0, 80, [[20, 0]]],
  ['money that came earlier pays no installment twice', [[20, 0]], [first, second], 0, 90, [[20, 10]]],
  [
    'money given back is asked for again',
    [[20, 0]],
    [first, reversal(first)],
    0,
    0,
    [
      [20, 0],
      [80, 0],
    ],
  ],
  [
    'also where nothing asked for it any more',
    [],
    [payment('p3', 100), reversal(payment('p3', 100))],
    0,
    0,
    [[100, 0]],
  ],
  [
    'payments of two devices count both',
    [
      [50, 10],
      [50, 0],
    ],
    [first, second],
    0,
    90,
    [
      [50, 50],
      [50, 40],
    ],
  ],
  [
    'an installment that was paid before its turn stays paid',
    [
      [20, 0],
      [80, 80],
    ],
    [first],
    0,
    80,
    [
      [20, 0],
      [80, 80],
    ],
  ],
  ['what became credit is not paid', [[100, 100]], [first, payment('p4', 50)], 30, 100, [[100, 100]]],
  [
    'the first installments give way to a lower total',
    [
      [60, 60],
      [80, 0],
    ],
    [first],
    0,
    80,
    [
      [20, 20],
      [80, 60],
    ],
  ],
] as const)('%s', (_, stored, payments, creditAmount, paidAmount, expected) => {
  const balance = balanceOfCharge(
    {
      charge,
      installments: installments(...stored.map(([due, paid]): [number, number] => [due, paid])),
      payments,
      credits: creditAmount > 0 ? [credit(creditAmount)] : [],
    },
    NOW,
  );
  expect(balance.paidAmount).toBe(paidAmount);
  // Open and paid add up to the total of 100 in every row, as none has fees.
  expect(balance.openAmount).toBe(100 - paidAmount);
  expect(balance.installments.map((each) => [each.totalDue, each.paidAmount])).toEqual(expected);
});

// The charge says 100 while its installment asks for 105. The total rises to 105 as long as
// something is owed, but a charge already settled at 100 isn't reopened for the fee.
it.each([
  ['nothing paid', 0, { totalAmount: 105, status: 'pending' }, 105],
  ['a part paid', 40, { totalAmount: 105, status: 'partial' }, 65],
  ['paid without the fee before it was asked for', 100, { totalAmount: 100, status: 'paid' }, 0],
  ['paid with the fee', 105, { totalAmount: 105, status: 'paid' }, 0],
] as const)('owes the card fees that the total lacks: %s', (_, paidAmount, settled, openAmount) => {
  const withFee = anInstallment({ chargeId: 'ch1', amount: 100, feeAmount: 5, totalDue: 105, paidAmount });
  const payments = paidAmount > 0 ? [payment('p1', paidAmount)] : [];
  const balance = balanceOfCharge({ charge, installments: [withFee], payments, credits: [] }, NOW);
  expect(balance).toMatchObject({ charge: settled, openAmount });
  expect(buildReceivableRow(balance, undefined).remaining).toBe(openAmount);
});

// The installments ask for 97 + 5 = 102 and 3 + 5 = 8. The 102 paid exceed the charge's 100
// without fees, so a comparison with that total alone would call it settled and lose the 8.
it.each([
  ['nobody paid', 0, []],
  ['was given back', 8, [payment('p2', 8), reversal(payment('p2', 8))]],
] as const)(
  'still asks for an installment that is smaller than the fees paid with the other one: it %s',
  (_, held, others) => {
    const withFees = [97, 3].map((amount, place) =>
      anInstallment({
        id: `i${place}`,
        chargeId: 'ch1',
        installmentNumber: place + 1,
        amount,
        feeAmount: 5,
        totalDue: amount + 5,
        paidAmount: place === 0 ? 102 : held,
      }),
    );
    const records = {
      charge,
      installments: withFees,
      payments: [payment('p1', 102), ...others],
      credits: [],
    };
    expect(balanceOfCharge(records, NOW)).toMatchObject({ charge: { status: 'partial' }, openAmount: 8 });
  },
);

// The installments no longer ask for anything, yet the debt of 100 remains; none is added in their
// place.
it('still asks for a charge whose installments are all out of use, as its row does', () => {
  const cancelled = installments([100, 0]).map((each) => ({ ...each, status: 'cancelled' as const }));
  const balance = balanceOfCharge({ charge, installments: cancelled, payments: [], credits: [] }, NOW);
  expect(balance).toMatchObject({ openAmount: 100, installments: [] });
  expect(buildReceivableRow(balance, undefined).remaining).toBe(100);
});

// The id is built from the charge and a number instead of being random, so two devices that add
// the same installment offline don't ask for the money twice.
it('gives an installment that two devices add the same id, and never that of a stored one', () => {
  const asked = { charge, payments: [first, reversal(first)], credits: [] };
  const [stored] = installments([20, 0]);
  const added = balanceOfCharge({ ...asked, installments: stored ? [stored] : [] }, NOW);
  expect(added.charge).toMatchObject({ installmentCount: 2, billingType: 'installment', status: 'pending' });
  // The stored installment is renumbered too: it is now one of two.
  expect(added.installments).toMatchObject([
    { id: 'i1', totalInstallments: 2 },
    { id: 'inst_ch1_2', installmentNumber: 2, totalInstallments: 2, dueAt: '2026-03-10' },
  ]);

  // The cancelled installment occupies the id ending in 1, so the new one takes 2 in its id,
  // though it is number 1 among those in use.
  const cancelled = anInstallment({ id: 'inst_ch1_1', chargeId: 'ch1', status: 'cancelled' });
  const again = balanceOfCharge({ ...asked, installments: [cancelled] }, NOW);
  expect(again.installments).toMatchObject([{ id: 'inst_ch1_2', installmentNumber: 1, totalDue: 100 }]);
});

it('believes the stored amount of a charge without payment records, and keeps it with the first one', () => {
  // No key and no payments mark the case where the charge's own 40 is all that tells of money
  // received.
  const legacy = { ...charge, idempotencyKey: '', paidAmount: 40, createdAt: '2019-05-02T12:00:00.000Z' };
  const records = { charge: legacy, installments: installments([100, 40]), payments: [], credits: [] };
  expect(balanceOfCharge(records, NOW)).toMatchObject({ paidAmount: 40, openAmount: 60 });

  const opening = createOpeningPayment(records, NOW);
  // Dated when the charge was made, not today, so old money doesn't appear as received now.
  expect(opening).toMatchObject({ id: 'payment_opening_ch1', amount: 40, receivedAt: legacy.createdAt });
  // Either a key on the charge or an existing payment is enough to rule out an opening payment,
  // which would otherwise count money twice.
  expect(createOpeningPayment({ ...records, charge: { ...legacy, idempotencyKey: 'k' } }, NOW)).toBeNull();
  expect(createOpeningPayment({ ...records, payments: [first] }, NOW)).toBeNull();
});
