import { expect, it } from 'vitest';
import {
  formatMoneyInput,
  nextExamCode,
  nextServiceCode,
  normalizeExamRecord,
  normalizeExamRecords,
  parseMoneyInput,
} from './billables.ts';

it.each([
  ['R$ 1.234,56', 1234.56],
  ['1,234.56', 1234.56],
  ['1.234', 1234],
  ['1.234.567', 1234567],
  ['1.23.45', 123.45],
  ['1234.567', 1234.567],
  ['1,234,5', 1234.5],
  ['1.5', 1.5],
  ['-3', 0],
  ['grátis', 0],
  ['', 0],
  [null, 0],
  [1.234, 1.234],
  [-2, 0],
  [Number.NaN, 0],
])('reads the price %s as %d', (typed, amount) => {
  expect(parseMoneyInput(typed)).toBe(amount);
});

it.each([
  [150, '150'],
  [12.5, '12,50'],
  [1234.567, '1234,57'],
  [-1, '0'],
])('writes %d into a price field as %s', (amount, text) => {
  expect(formatMoneyInput(amount)).toBe(text);
});

it('numbers services and exams after the highest code it understands', () => {
  const coded = (...codes: string[]) => codes.map((code) => ({ code }));
  expect(nextServiceCode([])).toBe('SERV-000001');
  expect(nextServiceCode(coded('SERV-000027', 'serv-000030 ', 'SERV-99a', 'SERV-000', 'consulta'))).toBe(
    'SERV-000031',
  );
  expect(nextExamCode(coded('EXAM-999999', 'SERV-2000000'))).toBe('EXAM-1000000');
});

it('reads exams of any age', () => {
  const exam = normalizeExamRecord({
    id: 'e1',
    code: ' exam-1 ',
    type: 'RAIO',
    status: '',
    baseCost: 1.234,
    salePrice: '99,90',
  });
  expect(exam).toMatchObject({
    code: 'EXAM-1',
    type: 'LABORATORIAL',
    status: 'ATIVO',
    syncStatus: 'synced',
    baseCost: 1.234,
    salePrice: 99.9,
  });
  expect(normalizeExamRecords([exam, null, 'x', { name: 'sem id' }])).toEqual([exam]);
});
