/*
 * Pins the money rules for charges, installments, payments and client credits, using small records
 * and fixed times. The cases go from deriving a status, through spreading a payment over
 * installments and summing what stands after reversals, to choosing between bills for one
 * encounter. The last case covers reading stored and server records. Amounts such as 50.1 + 50.2
 * are there because the rules must compare cents, not raw floats.
 */
import { expect, it } from 'vitest';
import { normalizeCharge } from './charge.ts';
import { consumeClientCredit } from './client-credit-rules.ts';
import {
  deriveChargeStatus,
  deriveInstallmentStatus,
  distributePaidAmountOverInstallments,
  findRedundantEncounterCharges,
  pickPrimaryEncounterCharge,
  sumEffectivePayments,
  toReceivedAtTimestamp,
} from './receivable-rules.ts';
import {
  createClientCredit,
  createInstallment,
  type Installment,
  installmentFromServer,
  normalizeInstallment,
  normalizePayment,
} from './receivables.ts';

/**
 * Noon in the clinic, which is three hours behind UTC; due dates are judged by that local day.
 */
const NOW = '2026-03-05T15:00:00.000Z';

/**
 * Overrides are spread last and nothing is recomputed, so a case that needs another amount due
 * must set totalDue itself.
 */
function anInstallment(fields: Partial<Installment> = {}): Installment {
  const created = createInstallment({
    id: 'i1',
    chargeId: 'ch1',
    clientId: 'c1',
    clientName: 'Haras Sol',
    installmentNumber: 1,
    totalInstallments: 3,
    amount: 100,
    dueAt: '2026-03-05',
    now: NOW,
  });
  return { ...created, ...fields };
}

// In cents 133.35000000000002 is 13335, so 133.35 settles it and 133.34 does not. Zero due is
// paid, as the comparison with the amount due comes first.
it.each([
  [133.35, 133.35000000000002, 'paid'],
  [100.3, 50.1 + 50.2, 'paid'],
  [133.34, 133.35000000000002, 'partial'],
  [0, 0, 'paid'],
] as const)('%s paid of %s is %s, on a charge and on an installment', (paidAmount, due, status) => {
  expect(deriveChargeStatus({ status: 'pending', paidAmount, totalAmount: due })).toBe(status);
  expect(deriveInstallmentStatus(anInstallment({ paidAmount, totalDue: due }), NOW)).toBe(status);
});

it.each([
  ['2026-03-04', 'overdue'],
  ['2026-03-05', 'open'],
  ['2026-03-05T12:00:00.000Z', 'open'],
  ['', 'open'],
])('an unpaid installment due "%s" is %s, in the evening as well', (dueAt, status) => {
  expect(deriveInstallmentStatus(anInstallment({ dueAt }), NOW)).toBe(status);
  // This is 21:30 on 5 March in the clinic, so what is due on the 5th is not late yet.
  expect(deriveInstallmentStatus(anInstallment({ dueAt }), '2026-03-06T00:30:00.000Z')).toBe(status);
});

it('fills the earliest installments first and passes over a cancelled one', () => {
  const installments = [
    anInstallment({ installmentNumber: 4 }),
    anInstallment({ installmentNumber: 3 }),
    anInstallment({ installmentNumber: 2, status: 'cancelled', paidAmount: 30 }),
    anInstallment({ installmentNumber: 1 }),
  ];

  // Number 1 takes 100 and number 3 the other 50. Number 2 uses up none of the money and keeps its
  // 30.
  const filled = distributePaidAmountOverInstallments(installments, 150, '2026-03-01T15:00:00.000Z', NOW);

  expect(filled.map(({ paidAmount, status, paidAt }) => [paidAmount, status, paidAt])).toEqual([
    [100, 'paid', '2026-03-01T15:00:00.000Z'],
    [30, 'cancelled', null],
    [50, 'partial', '2026-03-01T15:00:00.000Z'],
    [0, 'open', null],
  ]);
});

it('leaves an installment that an earlier payment paid its date', () => {
  const three = [1, 2, 3].map((installmentNumber) => anInstallment({ installmentNumber }));
  const [january, march] = ['2026-01-05T15:00:00.000Z', '2026-03-09T15:00:00.000Z'];
  const once = distributePaidAmountOverInstallments(three, 100, january, NOW);
  // The amount is the total paid so far, not the new payment. It gives shares of 100, 100 and 50;
  // only the first is unchanged, so only it keeps January.
  const twice = distributePaidAmountOverInstallments(once, 250, march, NOW);
  expect(twice.map(({ paidAt }) => paidAt)).toEqual([january, march, march]);
});

it('counts neither a reversal nor the payment it took back', () => {
  const payments = [
    { id: 'p1', amount: 80 },
    { id: 'r1', amount: -80, entryType: 'reversal', reversalOfPaymentId: 'p1' },
    { id: 'r2', amount: -10, entryType: 'reversal' },
    { id: 'p2', amount: 50.1, entryType: 'payment' },
    { id: 'p3', amount: 50.2 },
  ];
  // r1 removes p1, and r2 is dropped although it names no payment. That leaves 50.1 and 50.2.
  expect(sumEffectivePayments(payments.map(normalizePayment))).toBe(100.3);
});

it('dates a payment at noon of the day picked, and keeps a full time', () => {
  expect(toReceivedAtTimestamp('2026-03-05', NOW)).toBe('2026-03-05T15:00:00.000Z');
  expect(toReceivedAtTimestamp('2026-03-05T01:02:03.000Z', NOW)).toBe('2026-03-05T01:02:03.000Z');
  expect(toReceivedAtTimestamp('', NOW)).toBe(NOW);
});

it('closes a credit with its last cent, not before, and never gives more than it holds', () => {
  const credit = createClientCredit({
    id: 'cr1',
    clientId: 'c1',
    clientName: 'Haras Sol',
    originChargeId: 'ch1',
    originEncounterId: null,
    amount: 100,
    reason: '',
    now: NOW,
  });

  const almostUsed = consumeClientCredit(credit, 99.99, { id: 'p2', chargeId: 'ch2' }, NOW);
  expect(almostUsed).toMatchObject({ availableAmount: 0.01, status: 'available', appliedToChargeId: null });
  // Only 0.01 is left, so a request for 500 takes just that cent, and ch3 is noted as the charge
  // that used it up.
  expect(consumeClientCredit(almostUsed, 500, { id: 'p3', chargeId: 'ch3' }, NOW)).toMatchObject({
    usedAmount: 100,
    availableAmount: 0,
    status: 'applied',
    appliedToChargeId: 'ch3',
    appliedAt: NOW,
  });
});

it('keeps the charge that holds money, else the newest, and leaves those of several owners alone', () => {
  const [older, newer, ownersShare, cancelled] = [
    { id: 'older', createdAt: '2026-03-01' },
    { id: 'newer', createdAt: '2026-03-02' },
    { id: 'share', createdAt: '2026-03-03', ownerSplitGroupId: 's1' },
    { id: 'cancelled', createdAt: '2026-03-04', status: 'cancelled' },
  ].map((fields) => normalizeCharge({ status: 'pending', paidAmount: 0, totalAmount: 100, ...fields }));
  if (!older || !newer || !ownersShare || !cancelled) throw new Error('incomplete fixture');

  // The share and the cancelled charge are no candidates. The other two hold no money, so the
  // later createdAt wins.
  expect(findRedundantEncounterCharges([older, newer, ownersShare, cancelled])).toEqual([older]);

  const partlyPaid = normalizeCharge({ ...older, status: 'partial', paidAmount: 50 });
  // The same object must come back, because findRedundantEncounterCharges leaves out the primary
  // by identity.
  expect(pickPrimaryEncounterCharge([partlyPaid, newer])).toBe(partlyPaid);
  expect(findRedundantEncounterCharges([partlyPaid, newer])).toEqual([newer]);
});

it('reads what an old installment owes from its principal, but believes the server', () => {
  const old = { id: 'i1', amount: 150, status: 'renegotiated', extra: 1 };
  expect(normalizeInstallment(old)).toMatchObject({
    totalDue: 150,
    installmentNumber: 1,
    status: 'renegotiated',
  });
  expect(normalizeInstallment(old)).not.toHaveProperty('extra');
  // Without a totalDue the stored reading takes 150 from the amount, while the server reading
  // stays at 0.
  expect(installmentFromServer(old).totalDue).toBe(0);
  expect(installmentFromServer({ amount: '12.5', totalDue: 'doze' })).toMatchObject({
    amount: 12.5,
    totalDue: 0,
  });
});
