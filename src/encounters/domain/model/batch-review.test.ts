import { anEncounter } from '@tests/support/records.ts';
import { expect, it, vi } from 'vitest';
import { computeBillableTotal } from './batch-amounts.ts';
import {
  type BatchCloseFinancialForm,
  buildBatchInstallmentPlan,
  changeBatchCloseForm,
  computeBatchCloseReview,
  createBatchCloseForm,
} from './batch-review.ts';

const planned = { billingType: 'installment', installmentsCount: 3 } as const;

it.each<[string, Partial<BatchCloseFinancialForm>[], number[], number]>([
  ['three installments', [planned], [33.33, 33.33, 33.34], 0],
  ['a receipt of all of it', [planned, { collectionMode: 'receive_now' }], [100], 100],
  ['a part received', [planned, { collectionMode: 'receive_now' }, { receivedPart: 40 }], [40, 30, 30], 40],
  ['one installment, received', [{ collectionMode: 'receive_now' }], [100], 100],
  ['a cash sale', [{ paymentType: 'cash_sale' }], [100], 100],
  ['a discount', [{ discountMode: 'percent', discountValue: 10, discountReason: 'Pacote' }], [90], 0],
  ['automatic settlement', [planned, { settlementMode: 'auto' }], [33.33, 33.33, 33.34], 100],
])('plans %s, and shows what the closing will book', (_terms, changes, amounts, receivedNowAmount) => {
  const form = changes.reduce<BatchCloseFinancialForm>(changeBatchCloseForm, createBatchCloseForm());
  const lines = buildBatchInstallmentPlan(100, form);
  expect(lines.map(({ amount }) => amount)).toEqual(amounts);
  expect(computeBatchCloseReview(100, form, lines)).toMatchObject({ receivedNowAmount, errors: {} });
});

it('lets the installments fall due from today on, whatever the hour', () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-02-01T01:00:00.000Z') });
  const lines = buildBatchInstallmentPlan(100, { ...createBatchCloseForm(), ...planned, intervalDays: 28 });
  expect(lines.map(({ dueAt }) => dueAt)).toEqual(['2026-01-31', '2026-02-28', '2026-03-28']);
  vi.useRealTimers();
});

it('bills a visit for what it shows, also where its lines cost fractions of a cent', () => {
  const line = { totalPrice: 0.125 * 12.34 };
  expect(computeBillableTotal(anEncounter(), [line, line, line])).toBe(4.63);
});
