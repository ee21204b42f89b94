/*
 * Checks the number, GTIN, text matching, cost and factor helpers with worked figures. The
 * functions are called directly with literal input and share no state, so the cases can run in any
 * order. Several expectations fix what happens at an edge, such as zero, blank or missing input,
 * where a helper falls back to 0, 1 or an empty string instead of throwing.
 */
import { expect, it } from 'vitest';
import { createEmptyPurchaseDocumentItem } from './document-item.ts';
import {
  applyMarkup,
  collectItemGtins,
  computeGtinCheckDigit,
  computeMarkupPercent,
  computeRealUnitCost,
  computeStockQuantity,
  computeTributaryConversionFactor,
  isValidGtin,
  normalizeGtin,
  normalizeGtinDigits,
  parseDecimal,
  resolveEditedConversionFactor,
  tokenSimilarity,
} from './values.ts';

// The first comma becomes a point before other characters are stripped. "R$ 10,50" thus ends as
// "10.50", while "1.234,56" ends as "1.234.56", which is no number and gives 0. A lone point
// counts as decimal, so "1.234" is not a thousand.
it.each([
  ['R$ 10,50', 10.5],
  ['1.234,56', 0],
  ['1.234', 1.234],
  ['-2,5', -2.5],
  ['', 0],
  [null, 0],
  [7.25, 7.25],
])('reads %s as %s', (typed, number) => {
  expect(parseDecimal(typed)).toBe(number);
});

it('knows a GTIN from a number that only looks like one', () => {
  // Weights 3 and 1 alternate from the right: the sum is 73, and 10 - 3 gives 7.
  expect(computeGtinCheckDigit('789100031550')).toBe(7);
  // The third code has a wrong check digit; the last has 11 digits, a length that is refused
  // before any sum.
  expect(['7891000315507', '96385074', '7891000315508', '78910003155'].map(isValidGtin)).toEqual([
    true,
    true,
    false,
    false,
  ]);
  expect(normalizeGtin('0000000000000')).toBe('');
  expect(normalizeGtinDigits('0000000000000')).toBe('0000000000000');
  expect(normalizeGtinDigits(' sem gtin ')).toBe('');
  // "789-1" and "7891" are the same digits, so one is kept; "000" identifies nothing and drops
  // out.
  const item = createEmptyPurchaseDocumentItem({ ean: '789-1', eanTributary: '7891', packagingGtin: '000' });
  expect(collectItemGtins(item)).toEqual(['7891']);
});

it('compares descriptions by their words, accents included', () => {
  // Only "seringa" is shared: "10" and "ml" are two words on one side and "10ml" is one on the
  // other, hence 1 of 3.
  expect(tokenSimilarity('Seringa 10 ml', 'seringa 10ml descartável')).toBeCloseTo(1 / 3);
  expect(tokenSimilarity('ação', 'acao')).toBe(0);
  expect(tokenSimilarity(' ', 'soro')).toBe(0);
});

it('derives costs, prices and quantities', () => {
  const line = { grossTotal: 10, allocatedExtra: 0, allocatedDiscount: 0, quantityPurchase: 0.5 };
  expect(computeRealUnitCost(line, 0.5)).toBe(20);
  // 11 / 2 / 12 is 0.45833, rounded to four places. In the line above, the factor 0.5 counts as 1,
  // so 10 / 0.5 stays 20.
  expect(computeRealUnitCost({ ...line, quantityPurchase: 2, allocatedExtra: 1 }, 12)).toBe(0.4583);
  expect(computeStockQuantity(3, 12)).toBe(36);
  expect(applyMarkup(10, 30)).toBe(13);
  expect(applyMarkup(0, 30)).toBe(0);
  expect(computeMarkupPercent(10, 13)).toBe(30);
  expect(computeMarkupPercent(0, 13)).toBe(0);
});

it('never lets a conversion factor be zero or missing', () => {
  expect([computeTributaryConversionFactor(2, 24), computeTributaryConversionFactor(0, 24)]).toEqual([12, 1]);
  // A computed factor may lie below 1; it is raised only where `countedFactor` is applied.
  expect(computeTributaryConversionFactor(3, 1)).toBe(0.333333);
  expect(resolveEditedConversionFactor({ conversionFactor: '1.200,5' }, 3)).toBe(1200.5);
  // Without an edit the fallback 0.5 survives, whereas a typed "0,5" is raised to 1. An empty
  // string is an edit too: it gives 1, not the fallback 3.
  expect(resolveEditedConversionFactor({}, 0.5)).toBe(0.5);
  expect(resolveEditedConversionFactor({ conversionFactor: '0,5' }, 3)).toBe(1);
  expect(resolveEditedConversionFactor({ conversionFactor: '' }, 3)).toBe(1);
});
