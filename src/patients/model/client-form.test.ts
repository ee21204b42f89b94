import { aClient } from '@tests/support/records.ts';
import { describe, expect, it } from 'vitest';
import { formatCep, formatDocument, formatPhone, maskDateInput } from '@/lib/input-masks.ts';
import {
  type ClientForm,
  clientFromForm,
  clientToForm,
  createEmptyClientForm,
  validateClientForm,
} from './client-form.ts';
import { normalizeCreditLimitInput, parseCreditLimit } from './credit-limit.ts';

function aForm(known: Partial<ClientForm> = {}): ClientForm {
  return { ...createEmptyClientForm(), name: 'Ana Souza', ...known };
}

it.each([
  ['1234', 'PF', '123.4'],
  ['529.982.247-25 x9', 'PF', '529.982.247-25'],
  ['11222333000181', 'PJ', '11.222.333/0001-81'],
  ['', 'PJ', ''],
] as const)('shows the document %j of a %s as %j', (typed, type, shown) => {
  expect(formatDocument(typed, type)).toBe(shown);
});

it('puts separators in as soon as a digit follows them', () => {
  expect(formatPhone('113')).toBe('(11) 3');
  expect(formatPhone('1132520000')).toBe('(11) 3252-0000');
  expect(formatPhone('119876543210')).toBe('(11) 98765-4321');
  expect(formatCep('123456')).toBe('12345-6');
  expect(maskDateInput('12a03-20245')).toBe('12/03/2024');
});

it.each([
  ['+55 31 99731-4420', '(31) 99731-4420'],
  ['5531997314420', '(31) 99731-4420'],
  ['55 31 3222-1100', '(31) 3222-1100'],
  ['(55) 99731-44201', '(55) 99731-4420'],
])('keeps all of the phone %j', (typed, phone) => {
  expect(formatPhone(typed)).toBe(phone);
});

it('drops the country code that is typed before a phone', () => {
  const typed = [...'+5531997314420'].reduce((text, key) => formatPhone(text + key), '');
  expect(typed).toBe('(31) 99731-4420');
});

it.each([
  ['1.500,5', '1500,50', 1500.5],
  ['R$ 2 000', '2000,00', 2000],
  ['', '0,00', 0],
  ['a combinar', '0,00', 0],
  ['-10', '-10,00', -10],
])('reads the credit limit %j', (typed, written, reais) => {
  expect(normalizeCreditLimitInput(typed)).toBe(written);
  expect(parseCreditLimit(typed)).toBe(reais);
});

describe('the form of a client', () => {
  it('brings a stored client back as it was', () => {
    const client = aClient({
      type: 'PJ',
      name: 'Haras Éden Ltda.',
      tradeName: 'Haras Éden',
      document: '11222333000181',
      documentDigits: '11222333000181',
      phone: '1132520000',
      whatsapp: true,
      zipCode: '13087-000',
      stateCode: 'SP',
      defaultTermDays: 30,
      creditLimit: 1500.5,
      raw: { source: 'import' },
    });
    const form = clientToForm(client);
    expect(form).toMatchObject({
      document: '11.222.333/0001-81',
      creditLimit: '1500,5',
      defaultTermDays: '30',
    });
    expect({ ...clientFromForm(form, client), normalizedSearch: '', updatedAt: '' }).toEqual({
      ...client,
      updatedAt: '',
    });
  });

  it('cleans what was typed, and gives a company without a legal name its trade name', () => {
    const form = aForm({ name: ' ', tradeName: ' Haras Éden ', stateCode: 'sp', ibgeCode: '35-503' });
    expect(clientFromForm({ ...form, city: 'São Paulo', defaultTermDays: '' }, null)).toMatchObject({
      id: expect.stringMatching(/^client_/),
      name: 'Haras Éden',
      tradeName: 'Haras Éden',
      stateCode: 'SP',
      ibgeCode: '35503',
      defaultTermDays: 0,
      normalizedSearch: expect.stringMatching(/^haras eden haras eden .*sao paulo$/),
    });
  });

  it.each([
    [{ name: ' ' }, { name: 'Informe o nome ou nome fantasia.' }],
    [{ email: 'ana@exemplo' }, { email: 'Informe um e-mail válido.' }],
    [{ stateCode: 'S' }, { stateCode: 'UF deve conter 2 letras.' }],
    [{ defaultTermDays: '-1' }, { defaultTermDays: 'Prazo padrão inválido.' }],
    [{ type: 'PJ', document: '529.982.247-24' }, { document: 'CPF inválido — confira os dígitos.' }],
    [{ document: '11222333000180' }, { document: 'CNPJ inválido — confira os dígitos.' }],
    [{ document: '123456789012', email: '', stateCode: '', defaultTermDays: '' }, {}],
  ] as const)('%j is refused with %j', (typed, errors) => {
    expect(validateClientForm(aForm(typed))).toEqual(errors);
  });
});
