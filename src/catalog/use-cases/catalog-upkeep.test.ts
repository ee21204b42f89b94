/*
 * Runs the catalog's upkeep against a test clinic: codes for services and exams, renaming and
 * deleting categories, and deleting a sold product. The tests call the use cases as the screens
 * would and then read the records back.
 */
import { CATALOG_MASTER } from '@tests/support/catalog-at-work.ts';
import type { ClinicContainer } from '@tests/support/clinic-container.ts';
import { anEncounterItem, aProduct } from '@tests/support/records.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { listCategories } from '../model/categories.ts';

let clinic: ClinicContainer;
// A new clinic for each test, so codes start again and records of one test can't disturb another.
beforeEach(async () => {
  clinic = await openTestClinic();
});

describe('services and exams', () => {
  it('take the next free code when another device has given theirs', async () => {
    // Without an id the call registers a new service; with one it changes that service.
    const save = (changes: object, shownCode: string, id?: string) =>
      clinic.serviceCatalog.save({ id, changes, shownCode });
    const code = await clinic.serviceCatalog.proposeCode();
    const first = await save({ name: 'Consulta', salePrice: '1.500,00' }, code);
    expect(first).toMatchObject({ record: { code: 'SERV-000001', salePrice: 1500 }, newCode: null });
    // Passes the code that the first service has just taken, as a second device would that had
    // proposed it earlier. The service gets the next number, and newCode reports it; above it was
    // null because the shown code was still free.
    const second = await save({ name: 'Deslocamento' }, code);
    expect(second).toMatchObject({ record: { code: 'SERV-000002' }, newCode: 'SERV-000002' });
    if (!second.success) throw new Error(second.message);
    // Sends just the notes; the name in the result shows that fields left out keep their stored
    // values.
    expect(await save({ notes: 'Por km' }, 'SERV-000002', second.record.id)).toMatchObject({
      record: { name: 'Deslocamento', notes: 'Por km' },
      isNew: false,
      newCode: null,
    });
    expect(await save({ name: ' ' }, code)).toMatchObject({ errors: { name: 'Nome obrigatório.' } });
  });

  it('never gives the number of a deleted exam again', async () => {
    const saved = await clinic.examCatalog.save({
      changes: { name: 'Hemograma', type: 'LABORATORIAL' },
      shownCode: '',
    });
    if (!saved.success) throw new Error(saved.message);
    // The deleted exam stays on record with its deletion time, so its number still counts and the
    // next proposal is 2.
    await clinic.exams.upsert({ ...saved.record, deletedAt: '2026-03-10T13:00:00.000Z' });
    expect(await clinic.examCatalog.proposeCode()).toBe('EXAM-000002');
  });
});

it('takes the products of a category along, and keeps one that is in use', async () => {
  const { categories } = clinic.catalogUseCases;
  // One category is written in lower case, to show that renaming 'Suplemento' finds it all the
  // same. The other product is inactive, yet it still keeps its category from being deleted.
  await clinic.products.saveMany([
    aProduct({ id: 'a', category: 'suplemento' }),
    aProduct({ id: 'b', category: 'Vacina', status: 'INATIVO' }),
  ]);
  await categories.create('Rações');
  expect(await categories.rename('Suplemento', 'Nutrição')).toMatchObject({ success: true });
  expect(await clinic.products.getById('a')).toMatchObject({ category: 'Nutrição' });
  expect(await categories.delete('Vacina')).toMatchObject({ success: false });
  expect(await categories.delete('Higiene')).toMatchObject({ success: true });
  // Read from both the kept categories and the products, so a name left behind in either would
  // show up here.
  const names = listCategories(await categories.read(), await clinic.products.list());
  expect(names).toEqual(expect.arrayContaining(['Nutrição', 'Rações', 'Vacina']));
  expect(names).not.toEqual(expect.arrayContaining(['Suplemento']));
  expect(names).not.toContain('Higiene');
});

it('deletes what visits have sold only against the password', async () => {
  const product = aProduct({ id: 'sold' });
  await clinic.products.upsert(product);
  // Makes the product count as sold: the visit's item refers to it by its id.
  await clinic.encounterItems.upsert(anEncounterItem({ type: 'product', catalogItemId: 'sold' }));
  // Replaces the password check, so that 'certa' is the one password accepted.
  vi.spyOn(clinic.authService, 'requireReauth').mockImplementation(async (typed) => typed === 'certa');
  const remove = (password: string) =>
    clinic.catalogUseCases.deleteProduct.execute({ productId: 'sold', password, user: CATALOG_MASTER });
  expect(await remove('errada')).toMatchObject({ message: 'Senha master inválida.' });
  expect(await remove('certa')).toMatchObject({ success: true });
  // Deletion marks the record rather than removing it: it can still be read by its id.
  expect((await clinic.products.getById('sold'))?.deletedAt).toBeTruthy();
});
