/*
 * Walks a batch closing of 100 reais through its steps: a form is created, changed, split into
 * installments and summed up in a review. The same form has to go to both the plan and the review,
 * since the review compares the sum of the plan's lines with the net amount it computes itself.
 * Later cases put earlier payments, unusable input or agreed installments in front of the same
 * steps.
 */
import { aCharge, anEncounter, anInstallment } from '@tests/support/records.ts';
import { expect, it, vi } from 'vitest';
import { NOTHING_PAID, type PaidBefore } from '@/finance/model/paid-before.ts';
import { readAgreedTerms } from './agreed-terms.ts';
import { computeBillableTotal } from './batch-amounts.ts';
import {
  type BatchCloseFinancialForm,
  buildBatchInstallmentPlan,
  changeBatchCloseForm,
  computeBatchCloseReview,
  createBatchCloseForm,
} from './batch-review.ts';

const planned = { billingType: 'installment', installmentsCount: 3 } as const;
const received = { collectionMode: 'receive_now' } as const;
const cashSale = { paymentType: 'cash_sale' } as const;

// Changes apply from left to right. With 40 of 100 received, that receipt counts as one of the
// three installments, so the other 60 is split into 30 and 30. Taking a cash sale back sets the
// collection to open, which also clears `autoSettle`, so nothing is booked. Automatic settlement
// books 100 although the collection stays open, because each line of its plan is marked as
// settled.
it.each<[string, Partial<BatchCloseFinancialForm>[], number[], number]>([
  ['three installments', [planned], [33.33, 33.33, 33.34], 0],
  ['a receipt of all of it', [planned, received], [100], 100],
  ['a part received', [planned, received, { receivedPart: 40 }], [40, 30, 30], 40],
  ['one installment, received', [received], [100], 100],
  ['a cash sale', [cashSale], [100], 100],
  ['a cash sale taken back', [cashSale, { paymentType: 'receivable' }], [100], 0],
  ['a cash sale without its receipt', [cashSale, { collectionMode: 'open' }], [100], 0],
  ['a cash sale that is settled later', [cashSale, { settlementMode: 'manual' }], [100], 0],
  ['a discount', [{ discountMode: 'percent', discountValue: 10, discountReason: 'Pacote' }], [90], 0],
  ['no discount typed wrong', [{ discountValue: Number.NaN }, { discountMode: 'percent' }], [100], 0],
  ['automatic settlement', [planned, { settlementMode: 'auto' }], [33.33, 33.33, 33.34], 100],
])('plans %s, and shows what the closing will book', (_terms, changes, amounts, receivedNowAmount) => {
  // Each change sees the form that the one before it left, so the order matters: the mistyped
  // discount becomes 0 only because its mode changes afterwards.
  const form = changes.reduce<BatchCloseFinancialForm>(changeBatchCloseForm, createBatchCloseForm());
  const lines = buildBatchInstallmentPlan(100, form);
  expect(lines.map(({ amount }) => amount)).toEqual(amounts);
  expect(computeBatchCloseReview(100, form, lines)).toMatchObject({ receivedNowAmount, errors: {} });
});

// What is left is the net amount plus interest, less discount and payments, and never below zero.
// A part of 90 with 30 already paid is cut to 70, while a part of 40 leaves 30 open.
it.each<[string, Partial<BatchCloseFinancialForm>, Partial<PaidBefore>, number, number]>([
  ['all of the rest', received, { alreadyPaid: 30 }, 70, 0],
  ['what credit of before leaves open', received, { alreadyPaid: 30, unusedCredit: 20 }, 50, 0],
  ['a part', { ...planned, ...received, receivedPart: 40 }, { alreadyPaid: 30 }, 40, 30],
  ['not more than is owed', { ...planned, ...received, receivedPart: 90 }, { alreadyPaid: 30 }, 70, 0],
  ['no discount of before', received, { alreadyPaid: 30, settlementDiscount: 10 }, 60, 0],
  ['what interest of before left open', received, { alreadyPaid: 30, settlementInterest: 10 }, 80, 0],
  ['nothing where it was paid', received, { alreadyPaid: 130 }, 0, 0],
  ['all of it beside a credit', { ...received, reuseReopenedPayments: false }, { alreadyPaid: 30 }, 100, 0],
])('asks of a corrected batch for %s', (_what, change, before, receivedNowAmount, openAmount) => {
  const form = changeBatchCloseForm(createBatchCloseForm(), change);
  const lines = buildBatchInstallmentPlan(100, form);
  const review = computeBatchCloseReview(100, form, lines, { ...NOTHING_PAID, ...before });
  expect(review).toMatchObject({ receivedNowAmount, openAmount });
});

// An empty first due date falls back to today in the plan, so the message comes from
// `unreadableDate` alone and no installment counts as undated.
it.each<[Partial<BatchCloseFinancialForm>, object]>([
  [{ discountValue: Number.NaN }, { discount: 'Confira o desconto.' }],
  [{ ...planned, intervalDays: 0 }, { term: 'Confira o intervalo entre parcelas.' }],
  [{ firstDueAt: '', unreadableDate: 'Data inválida.' }, { firstDueAt: 'Data inválida.' }],
])('waits where what was typed can’t be: %j', (change, errors) => {
  const form = changeBatchCloseForm(createBatchCloseForm(), change);
  expect(computeBatchCloseReview(100, form, buildBatchInstallmentPlan(100, form)).errors).toEqual(errors);
});

// At an unchanged total the uneven 50, 30 and 20 stand. At 120 the whole amount is split anew over
// the same three installments.
it.each([
  ['the same', 100, [50, 30, 20]],
  ['more', 120, [40, 40, 40]],
])(
  'asks for the installments that somebody agreed upon, of corrected visits that cost %s',
  (_, total, amounts) => {
    const installments = [50, 30, 20].map((amount, place) =>
      anInstallment({ id: `${place}`, amount, totalDue: amount, dueAt: `2026-0${place + 1}-10` }),
    );
    const agreed = readAgreedTerms({ charge: aCharge(), installments });
    const lines = buildBatchInstallmentPlan(total, createBatchCloseForm({ agreed }));
    expect(lines.map(({ amount }) => amount)).toEqual(amounts);
  },
);

it('lets the installments fall due from today on, whatever the hour', () => {
  // The clock has to stand still before the form and plan are made, as both may ask for today. One
  // o'clock in UTC is still the evening of 31 January in a zone west of it, which the expected
  // dates rely on.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-02-01T01:00:00.000Z') });
  const lines = buildBatchInstallmentPlan(100, { ...createBatchCloseForm(), ...planned, intervalDays: 28 });
  expect(lines.map(({ dueAt }) => dueAt)).toEqual(['2026-01-31', '2026-02-28', '2026-03-28']);
  vi.useRealTimers();
});

it('bills a visit for what it shows, also where its lines cost fractions of a cent', () => {
  // Each line is 1.5425, together 4.6275, which rounds to 4.63. Rounding each line first would
  // give 3 × 1.54 = 4.62.
  const line = { totalPrice: 0.125 * 12.34 };
  expect(computeBillableTotal(anEncounter(), [line, line, line])).toBe(4.63);
});
