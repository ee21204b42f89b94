/*
 * Checks that new codes follow the highest readable one, and that incomplete service and exam rows
 * are read into complete records.
 */
import { expect, it } from 'vitest';
import { nextExamCode, nextServiceCode } from './billable-codes.ts';
import { normalizeExamRecord, normalizeExamRecords, normalizeServiceRecord } from './billables.ts';
import { countServices } from './service-list.ts';

it('numbers services and exams after the highest code it understands', () => {
  const coded = (...codes: string[]) => codes.map((code) => ({ code }));
  expect(nextServiceCode([])).toBe('SERV-000001');
  // Case and outer spaces are forgiven, so 30 is the highest; "SERV-99a" and "SERV-000" count for
  // nothing.
  expect(nextServiceCode(coded('SERV-000027', 'serv-000030 ', 'SERV-99a', 'SERV-000', 'consulta'))).toBe(
    'SERV-000031',
  );
  // The service code has the higher number but the wrong prefix.
  expect(nextExamCode(coded('EXAM-999999', 'SERV-2000000'))).toBe('EXAM-1000000');
});

it('reads services of any age', () => {
  const early = normalizeServiceRecord({ id: 's1', name: 'Consulta', salePrice: '99,90', status: null });
  expect(early).toMatchObject({ salePrice: 99.9, status: 'ATIVO', workflowGrid: 'default' });
  expect(countServices([early])).toMatchObject({ active: 1, categories: 0 });
});

it('reads exams of any age', () => {
  // "RAIO" and the empty status are no known keys and take the defaults; the numeric cost keeps
  // its three decimals.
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
  // A record already normalized comes back equal, dates included.
  expect(normalizeExamRecords([exam, null, 'x', { name: 'sem id' }])).toEqual([exam]);
});
