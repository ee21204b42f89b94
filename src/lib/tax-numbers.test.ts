/*
 * Checks in one go which characters of a typed tax number count and whether they make a valid
 * CNPJ.
 */
import { expect, it } from 'vitest';
import { isValidCnpj, taxNumberOf } from './tax-numbers.ts';

// "CPF52998224725" has the 14 characters of a CNPJ, so its prefix must go before the shape is
// tested.
it.each([
  ['12.abc.345/01de-35', '12ABC34501DE35', true],
  ['12.ABC.345/01DE-53', '12ABC34501DE53', false],
  ['11.222.333/0001-81', '11222333000181', true],
  ['CPF 529.982.247-25', '52998224725', false],
  ['CPF52998224725', '52998224725', false],
])('reads the tax number %j', (typed, number, isCompany) => {
  expect([taxNumberOf(typed), isValidCnpj(typed)]).toEqual([number, isCompany]);
});
