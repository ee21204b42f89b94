/*
 * Checks the cash book through buildCashBook alone: balances and their order, the days on which
 * payments to suppliers count, which charges keep their payments, and the sync status shown for an
 * entry. Each case overrides a few fields of a default input for March 2026 and reads the summary
 * or the entries.
 */
import { aCharge, aPayment } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import type { Charge } from '@/finance/model/charge.ts';
import { buildSettledPayableTitle } from '@/finance/model/payable-settlement.ts';
import { normalizePayableTitle, type PayableTitle } from '@/finance/model/payable-title.ts';
import type { OutboxItem } from '@/sync/model/outbox.ts';
import { buildCashBook, type CashBookInput } from './cash-book.ts';

const payment = (id: string, amount: number, receivedAt: string, more = {}) =>
  aPayment({ id, amount, receivedAt, ...more });

/**
 * The input is spread last, so a given list or period replaces the default entirely.
 */
function book(input: Partial<CashBookInput>) {
  return buildCashBook({
    charges: [aCharge({ id: 'charge' })],
    encounters: [],
    payments: [],
    payableTitles: [],
    outboxItems: [],
    period: { startDate: '2026-03-01', endDate: '2026-03-31' },
    ...input,
  });
}

it('carries the balance on from what came before, day by day', () => {
  const payables: PayableTitle[] = [
    normalizePayableTitle({ id: 'bill', paidAmount: 30, lastPaymentAt: '2026-03-12', status: 'cancelled' }),
  ];
  // 'before' makes the opening balance of 20 and 'after' falls outside the period. 'late' is
  // already April in UTC but still the last day of March for the clinic, so it belongs in the
  // book.
  const { summary, entries } = book({
    payments: [
      payment('reversal', -100, '2026-03-12T15:00:00.000Z', { entryType: 'reversal' }),
      payment('late', 100, '2026-04-01T01:30:00.000Z'),
      payment('before', 20, '2026-02-28'),
      payment('after', 5, '2026-04-01'),
    ],
    payableTitles: payables,
  });
  // From 20 the balance goes to 20 - 30 = -10, then -110, then back to -10. The bill precedes the
  // reversal of the same day because its bare date sorts before an instant, and it counts although
  // it is cancelled.
  expect(entries.map(({ id, runningBalance }) => [id, runningBalance])).toEqual([
    ['payable:bill', -10],
    ['payment:reversal', -110],
    ['payment:late', -10],
  ]);
  // A reversal adds to the outflow, 30 + 100 = 130, and leaves the inflow at 100.
  expect(summary).toMatchObject({
    openingBalance: 20,
    totalInflow: 100,
    totalOutflow: 130,
    closingBalance: -10,
  });
});

it('keeps a payment to a supplier in its month, whatever is paid on the bill later', () => {
  const now = '2026-03-10T12:00:00.000Z';
  const bill = normalizePayableTitle({ id: 'bill', netAmount: 1000, paidAmount: 0 });
  const pay = (title: PayableTitle, amount: string, receivedAt: string) =>
    buildSettledPayableTitle(title, { amount, receivedAt, method: 'pix', notes: '' }, now);
  const february = { startDate: '2026-02-01', endDate: '2026-02-28' };
  // Gives the outflow of February and then of March; undefined leaves the default period of book
  // in place.
  const spent = (title: PayableTitle) =>
    [february, undefined].map(
      (period) => book({ payableTitles: [title], ...(period && { period }) }).summary.totalOutflow,
    );
  expect(spent(pay(pay(bill, '500', '2026-02-10'), '300', '2026-03-09'))).toEqual([500, 300]);
  // Paid with an earlier program, which noted the last day alone.
  const known = { ...bill, paidAmount: 400, lastPaymentAt: '2026-02-10' };
  // Of the 700 paid, 300 is listed by day; the other 400 must stay on the day known before it.
  expect(spent(pay(known, '300', '2026-03-09'))).toEqual([400, 300]);
  // Entered late, for a day before the others.
  expect(spent(pay(pay(known, '300', '2026-03-09'), '50', '2026-02-01'))).toEqual([450, 300]);
  // Two devices entered the same payment of the whole bill.
  const settlements = ['a', 'b'].map((id) => ({ id, amount: 1000, paidAt: '2026-03-09' }));
  // The first settlement uses up the 1000 that counts as paid, so the second adds nothing.
  expect(spent({ ...bill, paidAmount: 1000, settlements })).toEqual([0, 1000]);
});

it('keeps what was paid on a charge that is out of use, unless another one took its place', () => {
  const payments = [payment('one', 100, '2026-03-10')];
  const inflowOf = (known: Partial<Charge>) =>
    book({ payments, charges: [{ ...aCharge({ id: 'charge', status: 'cancelled' }), ...known }] }).summary
      .totalInflow;
  expect(inflowOf({ cancelledAt: '2026-04-02' })).toBe(100);
  expect(inflowOf({ supersededAt: '2026-04-02' })).toBe(0);
});

// The first trouble stays, trouble replaces waiting, and a synced change doesn't hide one that
// still waits.
it.each([
  [['failed', 'conflict'], 'failed'],
  [['parked', 'conflict'], 'conflict'],
  [['parked', 'synced'], 'pending'],
  [['synced'], 'synced'],
] as const)('shows of changes %j that an entry is %s', (statuses, shown) => {
  const outboxItems = statuses.map(
    (status) => ({ aggregateType: 'payments', aggregateId: 'one', status }) as OutboxItem,
  );
  const { entries } = book({ payments: [payment('one', 100, '2026-03-10')], outboxItems });
  expect(entries[0]?.syncStatus).toBe(shown);
});
