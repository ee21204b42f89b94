/*
 * Checks the masks for documents, phones, postcodes and dates, both on whole texts and key by key.
 * In the latter each result is fed back with the next character added, as in a field that rewrites
 * itself.
 */
import { expect, it } from 'vitest';
import { formatCep, formatDocument, formatPhone, maskDateInput, maskPhoneInput } from './input-masks.ts';

// The digits outweigh the chosen type: fourteen make a CNPJ even for PF, and a valid CPF stays one
// even for PJ.
it.each([
  ['1234', 'PF', '123.4'],
  ['529.982.247-25 x', 'PF', '529.982.247-25'],
  ['11222333000181', 'PJ', '11.222.333/0001-81'],
  ['11222333000181', 'PF', '11.222.333/0001-81'],
  ['52998224725', 'PJ', '529.982.247-25'],
  ['12.ABC.345/01DE-35', 'PF', '12.ABC.345/01DE-35'],
  ['12abc34', 'PJ', '12.ABC.34'],
  ['CNPJ 11.222.333/0001-81', 'PJ', '11.222.333/0001-81'],
  ['', 'PJ', ''],
] as const)('shows the document %j of a %s as %j', (typed, type, shown) => {
  expect(formatDocument(typed, type)).toBe(shown);
});

it('puts separators in as soon as a digit follows them', () => {
  expect(maskPhoneInput('113')).toBe('(11) 3');
  expect(maskPhoneInput('1132520000')).toBe('(11) 3252-0000');
  // The twelfth digit finds no place in the pattern and is dropped.
  expect(maskPhoneInput('119876543210')).toBe('(11) 98765-4321');
  expect(formatCep('123456')).toBe('12345-6');
  expect(maskDateInput('12a03-20245')).toBe('12/03/2024');
});

// A leading 55 is ambiguous: "(55) 9..." stays an area, while "(5531)" begins with the country
// code.
it.each([
  ['+55 31 99731-4420', '(31) 99731-4420'],
  ['\u202a+55 31 99731\u20114420\u202c', '(31) 99731-4420'],
  ['Tel.: (+55) 31 99731-4420', '(31) 99731-4420'],
  ['+595 981 123456', '+595 981 123456'],
  ['5531997314420', '(31) 99731-4420'],
  ['55 31 3222-1100', '(31) 3222-1100'],
  ['(55) 99731-44201', '(55) 99731-4420'],
  ['(5531) 99731-4420', '(31) 99731-4420'],
  ['034 99123-4567', '(34) 99123-4567'],
  ['(034) 3211-5566', '(34) 3211-5566'],
  ['08007071234', '0800 707 1234'],
  ['38214410', '3821-4410'],
  ['992341111', '99234-1111'],
  ['35 3821-4410 / 35 99155-0010', '(35) 3821-4410'],
])('keeps all of the phone %j', (typed, phone) => {
  expect(formatPhone(typed)).toBe(phone);
});

it.each(['+5531997314420', '55 31 99731-4420', '031997314420'])(
  'drops what is dialled before a phone as %j is typed',
  (keys) => {
    // Without a plus, eleven digits read "(55) 31997-3144"; the twelfth gives the country code
    // away, and "(31) 9973-1442" is left.
    const typed = [...keys].reduce((text, key) => maskPhoneInput(text + key), '');
    expect(typed).toBe('(31) 99731-4420');
  },
);

it.each(['5/3/2019', '05/03/2019', '5.3.2019', '05032019'])('takes the date %j as it is typed', (typed) => {
  // "5/" becomes "05" at once, so the 3 that follows lands in the month.
  expect([...typed].reduce((text, key) => maskDateInput(text + key), '')).toBe('05/03/2019');
});
