/*
 * Checks the shares in visit order, including an amount of zero and totals of zero.
 */
import { expect, it } from 'vitest';
import { distributeReceivedAcrossEncounters } from './received-shares.ts';

// 10 over 10, 20 and 30 rounds down to 1.66 and 3.33; the last visit takes the remaining 5.01.
it.each([
  [10, [10, 20, 30], [1.66, 3.33, 5.01]],
  [30, [10, 20, 30], [5, 10, 15]],
  [0, [10, 20], [0, 0]],
  [10, [0, 0], [0, 0]],
])('spreads %d over visits of %j', (amount, totals, shares) => {
  const visits = totals.map((total, index) => ({ id: String(index), total }));
  expect([...distributeReceivedAcrossEncounters(visits, amount).values()]).toEqual(shares);
});
