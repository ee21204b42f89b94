/*
 * Pins down how typed amounts, quantities and doses turn into numbers, and how numbers turn back
 * into the text of a field. Rows with several entries end with the expected result, and the
 * entries before it go into the test. Reading and writing meet in the round trip, where text from
 * `formatNumberInput` must give `parseFormNumber` the same number again.
 */
import { describe, expect, it } from 'vitest';
import {
  formatCostInput,
  formatMoneyInput,
  formatNumberInput,
  isNumberText,
  keepUnit,
  parseFormNumber,
  parseMoneyInput,
} from './money-input.ts';

describe('parseMoneyInput', () => {
  // "1,234,5" has no pure thousands pattern, so its last comma is the decimal one and the other is
  // dropped: 1234.5.
  it.each([
    ['R$ 1.234,56', 1234.56],
    ['1,234.56', 1234.56],
    ['12,5', 12.5],
    ['1,234,5', 1234.5],
    ['1.234', 1234],
    ['1.5', 1.5],
    ['1234.567', 1234.567],
    ['0.125', 0.125],
    ['1.234.567', 1234567],
    ['1.23.45', 123.45],
    ['1234.567.890', 1234567890],
    ['-3', 0],
    [-2, 0],
    ['a combinar', 0],
    ['', 0],
    [undefined, 0],
    [Number.NaN, 0],
    // A stored amount is taken as it is: read as text, one real and a bit would become a thousand.
    [1.234, 1.234],
  ])('reads %j as %d', (typed, reais) => {
    expect(parseMoneyInput(typed)).toBe(reais);
  });
});

it.each([
  ['', true],
  ['1.234,56', true],
  ['1,234.56', true],
  ['R$ 2 000', true],
  [',5', true],
  ['3 mL', true],
  ['10%', true],
  ['1O0', false],
  ['1OO', false],
  ['12,3,4', false],
  ['1,2,', false],
  ['10 a 12', false],
  ['-5', false],
  ['a combinar', false],
  ['12 50', false],
  ['R$ 12 500,00', true],
])('knows whether %j is a number', (typed, isNumber) => {
  expect(isNumberText(typed)).toBe(isNumber);
});

describe('formatMoneyInput', () => {
  it.each([
    [150, '150'],
    [12.5, '12,50'],
    [1234.567, '1234,57'],
    [1.005, '1,01'],
    [-2, '0'],
    [Number.POSITIVE_INFINITY, '0'],
  ])('writes %d as %j', (reais, text) => {
    expect(formatMoneyInput(reais)).toBe(text);
  });
});

describe('parseFormNumber', () => {
  // The stored 7 comes back only when no digit was typed. "-0" must give plain 0, because `toBe`
  // tells -0 from 0.
  it.each([
    ['2,5', 2.5],
    ['-3', -3],
    ['1.500,00', 1500],
    ['0', 0],
    ['-0', 0],
    ['', 7],
    ['-', 7],
    ['a contar', 7],
  ])('reads %j as %d where 7 is stored', (typed, number) => {
    expect(parseFormNumber(typed, 7)).toBe(number);
  });

  // 0.000001 is the smallest step that survives, as the text is rounded to six decimals.
  it.each([1.125, 0.125, -2.5, 1500, 0.000001, 1234567.891])('reads %d back as it was written', (number) => {
    expect(parseFormNumber(formatNumberInput(number), 7)).toBe(number);
  });
});

// 41.5 equals itself rounded to cents and gets two decimals; 0.1234 would become 0.12, so it keeps
// four.
it.each([
  [41.5, '41,50'],
  [0.1234, '0,1234'],
  [12, '12'],
])('writes a cost of %d as %j', (cost, text) => {
  expect(formatCostInput(cost)).toBe(text);
});

// A unit is carried over, with its spacing, only if the earlier text has no further digit after
// its leading number.
it.each([
  ['2,2', '1,1 mg/kg', '2,2 mg/kg'],
  ['3.000', '2.500UI', '3.000UI'],
  ['500 mg', '1,1 mg/kg', '500 mg'],
  ['2', '1 comprimido de 500 mg', '2'],
  ['2', '1,1 a 2,2 mg/kg', '2'],
  ['2', '', '2'],
])('reads a dose of %j, typed over %j, as %j', (typed, before, dose) => {
  expect(keepUnit(typed, before)).toBe(dose);
});
