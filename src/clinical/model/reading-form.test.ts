/*
 * Checks that a number outside its possible range, or typed with words beside it, is refused under
 * the label of its field.
 */
import { expect, it } from 'vitest';
import { createReadingForm, readReading } from './reading-form.ts';

it.each([
  [{ temperatureC: '379' }, 'Temperatura °C: informe um valor de 0 a 50.'],
  [{ heartRateBpm: '-44' }, 'FC bpm'],
  [{ painScore: '45' }, 'Dor (0-10)'],
  [{ temperatureC: '38 graus' }, 'Temperatura °C: informe só o número.'],
])('refuses a slip in %j', (typed, message) => {
  expect(() => readReading({ ...createReadingForm('Ana'), ...typed })).toThrow(message);
});
