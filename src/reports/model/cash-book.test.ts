import { aCharge, aPayment } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { normalizePayableTitle, type PayableTitle } from '@/finance/model/payable-title.ts';
import type { OutboxItem } from '@/sync/model/outbox.ts';
import { buildCashBook, type CashBookInput } from './cash-book.ts';

const payment = (id: string, amount: number, receivedAt: string, more = {}) =>
  aPayment({ id, amount, receivedAt, ...more });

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
  const { summary, entries } = book({
    payments: [
      payment('reversal', -100, '2026-03-12T15:00:00.000Z', { entryType: 'reversal' }),
      payment('late', 100, '2026-04-01T01:30:00.000Z'),
      payment('before', 20, '2026-02-28'),
      payment('after', 5, '2026-04-01'),
    ],
    payableTitles: payables,
  });
  expect(entries.map(({ id, runningBalance }) => [id, runningBalance])).toEqual([
    ['payable:bill', -10],
    ['payment:reversal', -110],
    ['payment:late', -10],
  ]);
  expect(summary).toMatchObject({
    openingBalance: 20,
    totalInflow: 100,
    totalOutflow: 130,
    closingBalance: -10,
  });
});

it('leaves out payments of cancelled charges', () => {
  const payments = [payment('one', 100, '2026-03-10')];
  expect(book({ payments, charges: [aCharge({ id: 'charge', status: 'cancelled' })] }).entries).toEqual([]);
});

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
