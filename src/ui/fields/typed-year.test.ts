import { expect, it } from 'vitest';
import { completeTypedYear } from './typed-year.ts';

it.each([
  ['0026-03-12', '2026-03-12'],
  ['0046-01-01', '2046-01-01'],
  ['0098-03-12', '1998-03-12'],
  // Left after three digits: nobody can say which year was meant.
  ['0202-03-12', '0202-03-12'],
  ['2026-03-12', '2026-03-12'],
])('completes %s to %s', (typed, date) => {
  expect(completeTypedYear(typed, 2026)).toBe(date);
});
