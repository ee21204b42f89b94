/*
 * Checks, one mark at a time, whether a bill still asks for money and whether money noted on it
 * still counts there.
 */
import { aCharge } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import type { Charge } from './charge.ts';
import { isInForce, keepsPayments } from './supersession.ts';

// The two answers differ on cancellation, which ends the demand but leaves the payments in place.
// A mark of replacement ends both, since the money went along to the other bill.
it.each<[string, Partial<Charge>, { asks: boolean; holdsItsMoney: boolean }]>([
  ['no mark', {}, { asks: true, holdsItsMoney: true }],
  ['its status', { status: 'cancelled' }, { asks: false, holdsItsMoney: true }],
  ['when it was cancelled', { cancelledAt: '2026-03-10' }, { asks: false, holdsItsMoney: true }],
  ['why it was cancelled', { cancellationReason: 'Engano' }, { asks: false, holdsItsMoney: true }],
  ['when it was replaced', { supersededAt: '2026-03-10' }, { asks: false, holdsItsMoney: false }],
  ['what took its place', { supersededByBatchId: 'batch' }, { asks: false, holdsItsMoney: false }],
  ['what replaced it', { replacedByBatchId: 'batch' }, { asks: false, holdsItsMoney: false }],
])('reads a bill of an early version that bears only %s', (_mark, marks, expected) => {
  const bill = aCharge(marks);
  expect({ asks: isInForce(bill), holdsItsMoney: keepsPayments(bill) }).toEqual(expected);
});
