/*
 * Checks the small helpers for money, typed numbers, dates, tax numbers, sorting and WhatsApp
 * links against fixed examples. The date cases depend on the time zone in which the tests run.
 */
import { describe, expect, it } from 'vitest';
import { isCalendarDate, localDateOf, localNoonIso, todayLocalDate } from './dates.ts';
import { formatCurrencyBRL, formatDateBR } from './formats.ts';
import { roundMoney, sumCents, toCents } from './money.ts';
import { compareAlphaNumeric } from './sorting.ts';
import { isValidCnpj, isValidCpf } from './tax-numbers.ts';
import { parseLocaleDecimal } from './values.ts';
import { buildWhatsAppLink } from './whatsapp.ts';

// Halves round away from zero. Binary floating point holds 1.005 as slightly less, so a plain
// Math.round(1.005 * 100) would give 100.
it.each([
  [1.005, 101],
  [-1.005, -101],
  [0.285, 29],
  [10.075, 1008],
  [2.675, 268],
  [-0.615, -62],
  [0.0049999, 0],
  [0.1 + 0.2, 30],
  ['12', 0],
  [Number.NaN, 0],
])('%s reais are %s cents', (amount, cents) => {
  expect(toCents(amount)).toBe(cents);
});

it('sums and rounds money without drifting', () => {
  // 10 + 20 + 30 cents: the text and the null add nothing.
  expect(sumCents([0.1, 0.2, 0.3, '5', null])).toBe(60);
  expect(roundMoney(-2.675)).toBe(-2.68);
});

// With both separators present the last one marks the decimals; a lone dot does too, so "1.000" is
// one, not a thousand.
it.each([
  ['38 , 5', 38.5],
  ['1.234,56', 1234.56],
  ['1,234.56', 1234.56],
  ['1.000', 1],
  ['-0,5', -0.5],
  [',5', 0.5],
  ['12,', 12],
  ['12 kg', null],
  ['.,', null],
  [true, null],
])('reads the typed number %s as %s', (typed, number) => {
  expect(parseLocaleDecimal(typed)).toBe(number);
});

describe('dates of a clinic west of UTC', () => {
  it('gives an evening visit its own day, whatever form the date was stored in', () => {
    // At UTC-3 this instant is 21:30 of the day before; in a zone at or east of UTC the
    // expectation fails.
    expect(localDateOf('2026-03-06T00:30:00.000Z')).toBe('2026-03-05');
    expect(localDateOf('2026-03-05T21:30')).toBe('2026-03-05');
    expect(localDateOf('2026-03-05')).toBe('2026-03-05');
    expect(localDateOf(localNoonIso('2026-03-05'))).toBe('2026-03-05');
    // Only the form is checked, as the day itself changes.
    expect(todayLocalDate()).toMatch(/^\d{4}-\d{2}-\d{2}$/);
  });

  it('knows which days exist', () => {
    expect(['2028-02-29', '2026-02-29', '2026-02-31', '2026-13-01'].map(isCalendarDate)).toEqual([
      true,
      false,
      false,
      false,
    ]);
  });

  it('shows a bare date as it stands', () => {
    expect(formatDateBR('2024-02-29')).toBe('29/02/2024');
    expect(formatDateBR('amanhã')).toBe('—');
  });
});

it('checks CPF and CNPJ digits, typed with or without punctuation', () => {
  expect(isValidCpf('529.982.247-25')).toBe(true);
  expect(isValidCpf('52998224724')).toBe(false);
  // Repeated digits satisfy the check-digit sums, so they have to be refused separately.
  expect(isValidCpf('111.111.111-11')).toBe(false);
  expect(isValidCnpj('11.222.333/0001-81')).toBe(true);
  expect(isValidCnpj('11222333000180')).toBe(false);
});

it('writes amounts as Brazilians read them', () => {
  expect(formatCurrencyBRL(1275.5)).toBe('R$\u00a01.275,50');
  expect(formatCurrencyBRL(undefined)).toBe('R$\u00a00,00');
});

it('sorts names with accents and numbers as people do', () => {
  // Plain string order would put "Baia 10" before "Baia 2", and "Ébano" after "eco".
  expect(['Baia 10', 'Ébano', 'Baia 2', 'eco'].sort(compareAlphaNumeric)).toEqual([
    'Baia 2',
    'Baia 10',
    'Ébano',
    'eco',
  ]);
});

it('links only to numbers that WhatsApp can reach', () => {
  expect(buildWhatsAppLink('(11) 98765-4321', 'Olá, tudo bem?')).toBe(
    'https://wa.me/5511987654321?text=Ol%C3%A1%2C%20tudo%20bem%3F',
  );
  // Without an area code, or with another country's code, there is null instead of a link.
  expect(buildWhatsAppLink('98765-4321')).toBeNull();
  expect(buildWhatsAppLink('+59899123456')).toBeNull();
});
