/*
 * Checks registering, editing, listing and searching suppliers against a test clinic's store. The
 * helper save throws on a refusal, so tests of refused input either expect that error or call
 * persistSupplier directly and read its errors.
 */
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { expect, it } from 'vitest';
import { getDatabase } from '@/store/database.ts';
import type { SupplierForm } from '../model/supplier-form.ts';
import { filterSuppliers } from '../model/supplier-list.ts';
import { compareSuppliers } from '../model/supplier-lookup.ts';

async function openSuppliers() {
  const { fornecedoresUseCases, suppliers, outbox } = await openTestClinic();
  async function save(changes: Partial<SupplierForm>, id?: string) {
    const saved = await fornecedoresUseCases.persistSupplier.execute({ id, changes });
    if (!saved.success) throw new Error(saved.message);
    return saved.record;
  }
  return { save, persistSupplier: fornecedoresUseCases.persistSupplier, suppliers, outbox };
}

it('saves what was typed and keeps what another window, or an invoice, knows of the supplier', async () => {
  const { save, suppliers, outbox } = await openSuppliers();
  const { id, paymentTermDays } = await save({
    legalName: ' Campo Alto ',
    document: '11.222.333/0001-81',
    stateCode: 'sp',
    paymentTermDays: '0',
  });
  expect(paymentTermDays).toBe(0);
  await save({ phone: '(19) 3232-1010', paymentTermDays: '15' }, id);
  // Written straight to the store, as a change that the form did not make: it adds a complement
  // and sets the payment term from 15 to 0. The next save types only a city, so both have to
  // survive it, while the source turns to 'manual'.
  await suppliers.upsert({
    ...(await save({ city: 'Campinas' }, id)),
    complement: 'Galpão 2',
    source: 'xml',
    paymentTermDays: 0,
  });
  await save({ city: 'Valinhos' }, id);
  expect(await suppliers.getByDocumentDigits('11222333000181')).toMatchObject({
    legalName: 'Campo Alto',
    stateCode: 'SP',
    status: 'approved',
    phone: '(19) 3232-1010',
    paymentTermDays: 0,
    complement: 'Galpão 2',
    city: 'Valinhos',
    source: 'manual',
  });
  expect((await outbox.listAll()).map(({ type }) => type)).toContain('sync.suppliers.create');
});

it('registers a CNPJ once, and leaves a supplier its own', async () => {
  const { save } = await openSuppliers();
  const { id } = await save({ legalName: 'Campo Alto', document: '11.222.333/0001-81' });
  const again = save({ legalName: 'Campo Alto Distribuidora', document: '11222333000181' });
  await expect(again).rejects.toThrow('CNPJ/CPF já cadastrado: Campo Alto.');
  // The same number is no duplicate when the supplier that bears it is the one being edited.
  expect(await save({ document: '11222333000181' }, id)).toMatchObject({ legalName: 'Campo Alto' });
});

it('lists suppliers of whom an old record or another device tells too little', async () => {
  const { suppliers } = await openSuppliers();
  // Put into the table directly, past the form's checks: one record has nothing but an id, the
  // other a number for its name and null for its document. Sorting and filtering must cope with
  // both.
  await getDatabase()
    .table('suppliers')
    .bulkPut([{ id: 'bare' }, { id: 'odd', legalName: 12, document: null }]);
  const listed = (await suppliers.list()).sort(compareSuppliers);
  const withoutDocument = { search: '', quickFilter: 'missing-document', status: '' } as const;
  expect(filterSuppliers(listed, withoutDocument)).toHaveLength(2);
});

it.each(['11222333000181', '11.222.333/0001-81'])(
  'finds the CNPJ %s, however it is looked up',
  async (document) => {
    const { save, suppliers } = await openSuppliers();
    await save({ legalName: 'Campo Alto', document });
    const listed = await suppliers.list();
    // Three ways to search: the first digits, the punctuated beginning, and a word of the name
    // together with the last digits.
    for (const search of ['11222333', '11.222.333/0001', 'campo 0001-81'])
      expect(filterSuppliers(listed, { search, quickFilter: 'all', status: '' })).toHaveLength(1);
  },
);

// An incomplete number like '123' is accepted, whereas a full-length one with wrong check digits
// is refused. A refusal must also leave the supplier list empty.
it.each([
  ['', 'Campo Alto', {}],
  ['123', 'Campo Alto', {}],
  ['111.111.111-11', 'Campo Alto', { document: 'CPF inválido — confira os dígitos.' }],
  ['11.222.333/0001-82', 'Campo Alto', { document: 'CNPJ inválido — confira os dígitos.' }],
  ['', '  ', { legalName: 'Razão social obrigatória.' }],
])('judges the document "%s" of "%s"', async (document, legalName, errors) => {
  const { persistSupplier, suppliers } = await openSuppliers();
  const result = await persistSupplier.execute({ changes: { document, legalName } });
  expect('errors' in result ? result.errors : {}).toEqual(errors);
  expect(await suppliers.list()).toHaveLength(result.success ? 1 : 0);
});
