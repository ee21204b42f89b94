/*
 * Checks which rows are drawn for a stretch of the list, and the gaps around them.
 */
import { expect, it } from 'vitest';
import { rowsWithin } from './row-window.ts';

const HEIGHTS = [40, 60, 40, 60, 40];

// In the middle case row 2 spans 100–140 and row 3 140–200, so both touch 110–150. In the cut-off
// case the stretch moves up to 190–240.
it.each([
  ['the start of the list', -100, 30, { from: 0, to: 1, above: 0, below: 200 }],
  ['its middle', 110, 150, { from: 2, to: 4, above: 100, below: 40 }],
  ['a place that a search cut off', 9000, 9050, { from: 3, to: 5, above: 140, below: 0 }],
  ['more than there is', 0, 5000, { from: 0, to: 5, above: 0, below: 0 }],
])('draws the rows at %s', (_place, top, bottom, expected) => {
  expect(rowsWithin(HEIGHTS, top, bottom)).toEqual(expected);
});
