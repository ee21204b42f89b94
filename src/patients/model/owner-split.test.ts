/*
 * Pins down which splits of a bill among owners are accepted, and the exact message for those that
 * aren't: first for the percents, then for the owners' ids.
 */
import { expect, it } from 'vitest';
import { validateOwnerSplit } from './owner-split.ts';

it.each([
  [[50, 50], null],
  [[50, 49.99], null],
  [[33.33, 33.33, 33.34], null],
  [[], 'Informe ao menos um proprietário.'],
  [[33.33, 33.33, 33.33], 'A soma dos percentuais deve ser 100% (atual: 99.99%).'],
  [[60, 39.5], 'A soma dos percentuais deve ser 100% (atual: 99.5%).'],
  [[100, 0], 'Cada proprietário deve ter percentual maior que zero.'],
  [[100, Number.NaN], 'Cada proprietário deve ter percentual maior que zero.'],
])('a bill split into %j: %s', (percents, error) => {
  // Each share gets an id of its own, c0, c1 and so on, so that only the percents can be at fault.
  const shares = percents.map((percent, index) => ({ clientId: `c${index}`, clientName: '', percent }));
  expect(validateOwnerSplit(shares)).toEqual(error === null ? { valid: true } : { valid: false, error });
});

it('names the first owner that is wrong', () => {
  // Three times 0.5 is far from 100, so these messages also show that ids are checked before the
  // sum.
  const split = (...ids: string[]) =>
    validateOwnerSplit(ids.map((clientId) => ({ clientId, clientName: '', percent: 0.5 })));
  expect(split('a', ' ', 'a')).toMatchObject({ error: 'Proprietário sem identificação.' });
  expect(split('a', 'a', ' ')).toMatchObject({ error: 'Proprietário repetido na divisão.' });
});
