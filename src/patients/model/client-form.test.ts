/*
 * Covers the way of a client through the form: clientToForm turns the stored record into text,
 * validateClientForm judges it, and applyClientForm lays it back over the record. Credit limits
 * are checked apart, as the text written back and as the number parsed. Forms from aForm are the
 * empty form plus a name, so a refusal comes from the typed field alone.
 */
import { aClient } from '@tests/support/records.ts';
import { describe, expect, it } from 'vitest';
import {
  applyClientForm,
  type ClientForm,
  clientToForm,
  createEmptyClientForm,
  validateClientForm,
} from './client-form.ts';
import { normalizeCreditLimitInput, parseCreditLimit } from './credit-limit.ts';

function aForm(known: Partial<ClientForm> = {}): ClientForm {
  return { ...createEmptyClientForm(), name: 'Ana Souza', ...known };
}

// A dot before a comma separates thousands, while the lone dot of "1500.5" marks decimals; both
// inputs give 1500.5. Text without a number counts as 0, and a minus sign is kept.
it.each([
  ['1.500,5', '1500,50', 1500.5],
  ['1500.5', '1500,50', 1500.5],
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
    // The search text is computed anew from the form, so it is blanked before the comparison. The
    // raw import, which the form doesn't know, has to come through untouched.
    expect({ ...applyClientForm(client, form), normalizedSearch: '', updatedAt: '' }).toEqual({
      ...client,
      updatedAt: '',
    });
  });

  it('cleans what was typed, and gives a company without a legal name its trade name', () => {
    const form = aForm({ name: ' ', tradeName: ' Haras Éden ', stateCode: 'sp', ibgeCode: '35-503' });
    const phone = '+598 99 123 456';
    // With no stored client, a new id is created. The search text starts with name and trade name,
    // both "Haras Éden" here, and ends with the city, without accents or capitals. An empty term
    // is read as 0 days.
    expect(
      applyClientForm(undefined, { ...form, phone, city: 'São Paulo', defaultTermDays: '' }),
    ).toMatchObject({
      phone: '+59899123456',
      id: expect.stringMatching(/^client_/),
      name: 'Haras Éden',
      tradeName: 'Haras Éden',
      stateCode: 'SP',
      ibgeCode: '35503',
      defaultTermDays: 0,
      normalizedSearch: expect.stringMatching(/^haras eden haras eden .*sao paulo$/),
    });
  });

  // The type isn't consulted: eleven digits are judged as a CPF even for a PJ. "12.ABC.345/01DE-3"
  // is too short for a CNPJ but is treated as one because a letter follows a digit. Twelve plain
  // digits fit neither kind and pass. Two e-mails need a separator, so the pair run together fails
  // as a single address.
  it.each([
    [{ name: ' ' }, { name: 'Informe o nome ou nome fantasia.' }],
    [{ email: 'ana@exemplo' }, { email: 'Informe um e-mail válido.' }],
    [{ email: 'ana@haras.comana.lima@haras.com' }, { email: 'Informe um e-mail válido.' }],
    [{ email: 'ana@haras.com;contas@haras.com' }, {}],
    [{ stateCode: 'S' }, { stateCode: 'UF deve conter 2 letras.' }],
    [{ defaultTermDays: '-1' }, { defaultTermDays: 'Prazo padrão inválido.' }],
    [{ type: 'PJ', document: '529.982.247-24' }, { document: 'CPF inválido — confira os dígitos.' }],
    [{ document: '11222333000180' }, { document: 'CNPJ inválido — confira os dígitos.' }],
    [{ document: '12.ABC.345/01DE-3' }, { document: 'CNPJ inválido — confira os dígitos.' }],
    [{ document: '123456789012', email: '', stateCode: '', defaultTermDays: '' }, {}],
  ] as const)('%j is refused with %j', (typed, errors) => {
    // The whole result is compared, so an error on any other field fails the case too.
    expect(validateClientForm(aForm(typed))).toEqual(errors);
  });
});
