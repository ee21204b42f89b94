/*
 * Checks ages as of the fixed day 2026-03-10, at month and year boundaries and for birth dates
 * that give no age.
 */
import { expect, it } from 'vitest';
import { formatAnimalAge } from './animal-age.ts';

it.each([
  ['2026-03-10', '0 meses'],
  ['2026-02-10', '1 mês'],
  ['2025-03-11', '11 meses'],
  ['2025-03-10', '1 ano'],
  ['2024-12-20', '1 ano e 2 meses'],
  ['2023-04-10', '2 anos'],
  ['2026-03-11', ''],
  ['10/03/2020', ''],
])('born on %s, an animal is "%s"', (birthDate, age) => {
  expect(formatAnimalAge(birthDate, '2026-03-10')).toBe(age);
});
