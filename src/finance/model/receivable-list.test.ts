/*
 * Runs charges through balance, row, list and summary as the receivables do, and checks how the
 * payment form reads amounts and dates. The list and monthly sums are tested against fixed days
 * that are passed in. The overdue installment and the payment years are judged by the real clock,
 * so their dates must hold on whatever day the tests run.
 */
import { aCharge, anInstallment, aPayment } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { addDays, todayLocalDate } from '@/lib/dates.ts';
import type { Charge } from './charge.ts';
import { balanceOfCharge } from './charge-balance.ts';
import { createPaymentForm, parseAmountInput, validatePaymentForm } from './payment-form.ts';
import {
  buildReceivableRows,
  computeReceivablesSummary,
  filterReceivableRows,
  NO_RECEIVABLE_FILTERS,
} from './receivable-list.ts';
import { buildReceivableRow, compareReceivables } from './receivable-row.ts';

const TODAY = '2026-03-10';
const visit = { encounterNumber: 'ATD-1', encounterDate: '', createdAt: '' };

/**
 * The due date goes to the single unpaid installment and not to the charge, so the row has to take
 * it from there. The visit defaults to the charge's id: otherwise rows of different charges would
 * share one visit and be merged as duplicates.
 */
function rowOf({ dueAt = TODAY, ...known }: Partial<Charge>) {
  const charge = aCharge({ encounterId: known.id ?? 'visit', createdAt: '2026-03-01T12:00:00Z', ...known });
  const installments = [
    anInstallment({ amount: charge.totalAmount, dueAt: dueAt ?? '', chargeId: charge.id }),
  ];
  return buildReceivableRow(balanceOfCharge({ charge, installments, payments: [], credits: [] }), visit);
}

it('lists the late ones first, each owner of a shared animal, and a visit billed twice once', () => {
  const rows = [
    rowOf({ id: 'open' }),
    rowOf({ id: 'late', dueAt: '2026-03-09T23:30:00.000Z' }),
    rowOf({ id: 'twice1', encounterId: 'v', dueAt: '2026-04-01', updatedAt: '2026-03-01' }),
    rowOf({ id: 'twice2', encounterId: 'v', dueAt: '2026-04-01', updatedAt: '2026-03-02' }),
    rowOf({ id: 'owner1', encounterId: 'w', dueAt: '2026-04-02', ownerSplitGroupId: 's' }),
    rowOf({ id: 'owner2', encounterId: 'w', dueAt: '2026-04-02', ownerSplitGroupId: 's' }),
    rowOf({ id: 'imported1', encounterId: '', dueAt: '2026-04-03' }),
    rowOf({ id: 'imported2', encounterId: '', dueAt: '2026-04-03' }),
  ].sort(compareReceivables);
  // buildReceivableRows moves late rows to the front but leaves the others in the order given,
  // hence the sort above. Of the twins, "twice2" stays for its later updatedAt. The owners share
  // visit "w" but are kept apart by their split group, and the imported ones, without a visit, by
  // their own ids.
  const listed = buildReceivableRows(rows, TODAY);
  expect(listed.map(({ id }) => id)).toEqual([
    'late',
    'open',
    'twice2',
    'owner1',
    'owner2',
    'imported1',
    'imported2',
  ]);
  // "open" falls due on TODAY itself and is not late yet: a part is late from the day after.
  const late = filterReceivableRows(listed, { ...NO_RECEIVABLE_FILTERS, overdue: true }, TODAY);
  expect(late.map(({ id }) => id)).toEqual(['late']);
});

// Both are stored as open, so lateness has to come from the due dates. No day is passed to the
// summary, hence one date well past and one far ahead. Of the 100 owed, 50 is late. The batch id
// is what gives the row its batchTexts.
it('calls an installment overdue that nobody has stored since it fell due, and not the others', () => {
  const charge = aCharge({ batchCloseId: 'batch' });
  const installments = ['2026-02-01', '2999-01-01'].map((dueAt, index) =>
    anInstallment({ id: dueAt, installmentNumber: index + 1, amount: 50, dueAt, status: 'open' }),
  );
  const row = buildReceivableRow(balanceOfCharge({ charge, installments, payments: [], credits: [] }), visit);
  expect(row.batchTexts?.status).toBe('1 vencida · 1 em aberto');
  expect(computeReceivablesSummary([row], [])).toMatchObject({ totalOverdue: 50, countOverdue: 1 });
});

// March adds up to 50 + 30 + 9 - 9 - 10 = 70. The 20 paid from credit adds nothing, and the
// reversal of the February payment still lowers this month. The third payment falls in March only
// where local time is behind UTC.
it('counts as received this month what came in this month, and credit only once', () => {
  const payments = [
    aPayment({ id: 'p1', chargeId: 'a', amount: 50, receivedAt: '2026-03-05T12:00:00.000Z' }),
    aPayment({ id: 'p2', chargeId: 'a', amount: 20, receivedAt: '2026-03-05', method: 'client_credit' }),
    // The evening of the last day of March.
    aPayment({ id: 'p3', chargeId: 'a', amount: 30, receivedAt: '2026-04-01T01:00:00.000Z' }),
    aPayment({ id: 'p4', chargeId: 'a', amount: 9, receivedAt: '2026-03-06' }),
    aPayment({
      ...{ chargeId: 'a', amount: -9, receivedAt: '2026-03-07' },
      ...{ entryType: 'reversal', reversalOfPaymentId: 'p4' },
    }),
    // Received in February.
    aPayment({
      ...{ chargeId: 'b', amount: -10, receivedAt: '2026-03-07' },
      ...{ entryType: 'reversal', reversalOfPaymentId: 'p0' },
    }),
  ];
  // The summary is taken on 31 March, so "b", due on the 10th, is late as well. countPaid is 1
  // because "b" has nothing but a reversal.
  const rows = [rowOf({ id: 'a', totalAmount: 200, dueAt: '2026-03-01' }), rowOf({ id: 'b' })];
  expect(computeReceivablesSummary(rows, payments, new Date('2026-03-31T20:00:00'))).toEqual({
    totalPending: 300,
    countPending: 2,
    totalOverdue: 300,
    countOverdue: 2,
    totalPaid: 70,
    countPaid: 1,
  });
});

// Text that is no clear number gives 0, which validation refuses as an amount received. The minus
// sign is kept, so that a negative entry can be refused too instead of passing as 5.
it.each([
  ['1.234,56', 1234.56],
  ['1,234.56', 1234.56],
  ['1.500', 1500],
  ['1500.5', 1500.5],
  ['12,3,4', 0],
  ['10%', 0],
  ['-5', -5],
  ['abc', 0],
])('reads the received amount "%s" as %s', (typed, amount) => {
  expect(parseAmountInput(typed)).toBe(amount);
});

const WRONG_YEAR = 'Confira o ano do recebimento.';

// Both numbers are days from today. A visit at -30 allows payments back to -90, so -60 passes as a
// deposit and -366 does not. For a visit at -400, -366 lies after the visit and passes. Without a
// known visit there is no limit to compare with.
it.each([
  { received: 0, visited: -30 },
  { received: 90, visited: -30 },
  { received: 45 * 365, visited: -30, error: WRONG_YEAR },
  // Paid on 30 December, with the number of the new year.
  { received: 362, visited: -30, error: WRONG_YEAR },
  // Paid yesterday, as last year is still written in January.
  { received: -366, visited: -30, error: WRONG_YEAR },
  // The same, for an installment of June.
  { received: -366, visited: -196, error: WRONG_YEAR },
  // A deposit, an old debt entered today, and a visit that itself bears a wrong year.
  { received: -60, visited: -30 },
  { received: -366, visited: -400 },
  { received: 0, visited: 360 },
  { received: -366, visited: null },
])('checks the year of a payment: $received days from today, for a visit $visited', (payment) => {
  const { received, visited, error } = payment;
  const form = { ...createPaymentForm(100), receivedAt: addDays(todayLocalDate(), received) };
  const visitedAt = visited === null ? '' : addDays(todayLocalDate(), visited);
  // Cases without an error leave it undefined, so the form must then have no message for the date.
  expect(validatePaymentForm(form, visitedAt).receivedAt).toBe(error);
});
