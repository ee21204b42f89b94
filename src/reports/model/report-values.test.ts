/*
 * Pins down the edge cases of the helpers that reports use for days, cents and percentages. Each
 * case calls a function directly with fixed input, so no order or shared state links them.
 */
import { expect, it } from 'vitest';
import { roundCents } from './amounts.ts';
import { currentMonth, dayKeyOf, indexRangeOf, monthOfDate, monthPeriod } from './day-keys.ts';
import { roundPercentagesLargestRemainder } from './percentages.ts';
import { spreadCents } from './spread-cents.ts';

// 01:30 UTC on 1 April is still the evening of 31 March at the clinic, while a time without a zone
// keeps its written day. Unreadable input gives an empty key instead of throwing.
it.each([
  ['a bare day', '2026-03-31', '2026-03-31'],
  ['an instant of the last evening', '2026-04-01T01:30:00.000Z', '2026-03-31'],
  ['a local time', '2026-03-31T22:30', '2026-03-31'],
  ['no date', 'amanhã', ''],
  ['nothing', null, ''],
])('places %s on the clinic calendar', (_name, stored, day) => {
  expect(dayKeyOf(stored)).toBe(day);
});

it('knows how long months are', () => {
  expect(currentMonth(new Date('2028-02-15T12:00:00'))).toEqual({
    startDate: '2028-02-01',
    endDate: '2028-02-29',
  });
  expect(monthPeriod('2026-04').endDate).toBe('2026-04-30');
  expect(monthPeriod('abril')).toEqual({ startDate: 'abril', endDate: 'abril' });
  expect(monthOfDate('')).toBe('');
});

// Bounds are compared as text, so the range must reach past both month ends to catch instants
// stored in UTC.
it('asks an index for the neighbouring days as well', () => {
  const [first, last] = indexRangeOf(monthPeriod('2026-03'));
  const evening = '2026-04-01T01:30:00.000Z';
  expect([first <= '2026-02-28T23:00', evening <= last]).toEqual([true, true]);
});

// For 10 over three equal weights, 1000 cents give 333, 333 and the remaining 334. The last share
// takes the rest even at weight 0, and truncation towards zero splits -5 cents into -2 and -3.
it.each([
  [10, [10, 10, 10], [3.33, 3.33, 3.34]],
  [0.01, [1, 1, 0], [0, 0, 0.01]],
  [1.1, [0.3, 0.8], [0.3, 0.8]],
  [-0.05, [1, 1], [-0.02, -0.03]],
])('spreads %f over %j without losing a cent', (amount, weights, shares) => {
  expect(spreadCents(amount, weights)).toEqual(shares);
});

it('rounds as earlier reports did, and never to a negative nothing', () => {
  // As a double, 10.075 lies just below its written value, hence 10.07. toEqual tells -0 from 0,
  // so the second case would catch a negative zero.
  expect([10.075, -0.001, Number.NaN].map(roundCents)).toEqual([10.07, 0, 0]);
});

it.each([
  [
    [1, 1, 1],
    [33.4, 33.3, 33.3],
  ],
  [
    [1, 0, 0],
    [100, 0, 0],
  ],
  [
    [-50, 0, 0],
    [0, 0, 0],
  ],
])('shares of %j add up to 100 as shown', (values, shares) => {
  expect(roundPercentagesLargestRemainder(values)).toEqual(shares);
});
