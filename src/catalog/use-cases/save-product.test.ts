/*
 * Saves products through a whole test clinic and then reads back its products, movements, visits
 * and audit events. `save` fills a form from the product it is given and submits it, so an
 * outdated product stands for a form that was opened before somebody else changed the record. By
 * default the master user saves with no other products listed; a test overrides this through
 * `more`.
 */
import { CATALOG_MASTER, typeInto, without } from '@tests/support/catalog-at-work.ts';
import type { ClinicContainer } from '@tests/support/clinic-container.ts';
import { anEncounter, anEncounterItem, aProduct } from '@tests/support/records.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { beforeEach, describe, expect, it } from 'vitest';
import { createEmptyPosology } from '../model/posology.ts';
import type { ProductForm } from '../model/product-form.ts';
import type { Product } from '../model/product-record.ts';

/**
 * Opened anew for each test: checks such as a count of 0 movements hold only if no earlier test
 * left records behind.
 */
let clinic: ClinicContainer;
beforeEach(async () => {
  clinic = await openTestClinic();
});

/**
 * The price agrees with cost and markup: 10 plus 50 % is 15. Later tests compare with this stock
 * of 16 and price of 15.
 */
const soro = aProduct({
  id: 'product_soro',
  name: 'Soro',
  category: 'Fluidoterapia',
  salePrice: 15,
  realCost: 10,
  markupPercent: 50,
  stockQuantity: 16,
});

/**
 * `product` is what the form was opened with, which may differ from what is stored; `undefined`
 * registers a new one. `more` is spread last, so it can replace the user and the products.
 */
async function save(product: Product | undefined, changes: Partial<ProductForm>, more: object = {}) {
  const { saveProduct } = clinic.catalogUseCases;
  const edited = typeInto(product, changes);
  return saveProduct.execute({ edited, products: [], user: CATALOG_MASTER, ...more });
}

it('registers a product with what lies on the shelf, the movement that explains it and who counted', async () => {
  const typed = { name: 'Flunixin', category: 'AINE´s', baseCost: '35', stockQuantity: '12' };
  // A new product starts from a stock of 0, so typing 12 is already an adjustment and needs a
  // reason. The refusal must leave nothing stored.
  expect(await save(undefined, typed)).toMatchObject({
    errors: { stockAdjustmentReason: 'Informe o motivo do ajuste manual de estoque.' },
  });
  expect(await clinic.products.count()).toBe(0);

  const saved = await save(undefined, { ...typed, stockAdjustmentReason: 'Primeira contagem' });
  if (!saved.success) throw new Error(saved.message);
  const { record } = saved;
  // The first batch is named after the product: an id that ends in `a1b2c3d4` gives
  // `CAD-A1B2C3D4`.
  const batchNumber = `CAD-${record.id.slice(-8).toUpperCase()}`;
  expect(saved.isNew).toBe(true);
  expect(record).toMatchObject({ stockQuantity: 12, batches: [{ batchNumber, quantity: 12, unitCost: 35 }] });
  expect(await clinic.inventoryMovements.listByProductId(record.id)).toMatchObject([
    { movementType: 'ADJUSTMENT', sourceType: 'manual_adjustment', batchNumber, quantity: 12, unitCost: 35 },
  ]);
  expect(await clinic.audit.listByType('catalog.product.stock.adjusted')).toMatchObject([
    { actorId: 'user_master', payload: { reason: 'Primeira contagem', direction: 'increase' } },
  ]);
});

it('corrects a mistyped cost also for what open visits took, and leaves closed ones their profit', async () => {
  // The cost is 450 where 45 was meant; the first correction below puts that right.
  const typed = { name: 'Flunixin', category: 'AINE´s', baseCost: '450', stockQuantity: '12' };
  const saved = await save(undefined, { ...typed, stockAdjustmentReason: 'Primeira contagem' });
  if (!saved.success) throw new Error(saved.message);
  const { mutateEncounterItem } = clinic.encountersUseCases;
  for (const encounterId of ['closed', 'open']) {
    await clinic.encounters.upsert(anEncounter({ id: encounterId }));
    const line = { id: `line of ${encounterId}`, encounterId, catalogItemId: saved.record.id };
    await mutateEncounterItem.addItem({ item: anEncounterItem({ ...line, type: 'product' }) });
  }
  // Completed only after its item was added, so both visits have taken stock at 450 before the
  // cost is corrected.
  await clinic.encounters.upsert(anEncounter({ id: 'closed', status: 'completed' }));
  // Saves the changes on the product as now stored, then gives the unit cost that each visit's
  // movement bears. The filter leaves out the adjustment from the first count, which belongs to no
  // visit.
  const readCosts = async (changes: Partial<ProductForm>) => {
    const stored = await clinic.products.getById(saved.record.id);
    expect(await save(stored, changes, { isIdentityConfirmed: true })).toMatchObject({ success: true });
    const taken = (await clinic.inventoryMovements.list()).filter((each) => each.movementType === 'OUT');
    return Object.fromEntries(taken.map((each) => [each.encounterId, each.unitCost]));
  };
  // From 450 down to 45 is a correction, so the open visit follows. From 45 up to 49.5 is a plain
  // rise in price, so the next save leaves its movement at 45.
  expect(await readCosts({ realCost: '45' })).toEqual({ closed: 450, open: 45 });
  // The price list of the new year.
  expect(await readCosts({ realCost: '49,5' })).toEqual({ closed: 450, open: 45 });
  // The cost falls from 49.5 to 0.9, but the stock unit changes with it. Costs of different units
  // can't be compared, so nothing is corrected.
  expect(await readCosts({ unit: 'ML', stockUnit: 'ML', realCost: '0,9' })).toEqual({
    closed: 450,
    open: 45,
  });
});

it('lets nobody give a barcode twice, and edits two products that have one already', async () => {
  // The stored product already shares 789 with another one. Saving a note must still work, while a
  // change to 790, which a third product has, is refused.
  await clinic.products.upsert({ ...soro, ean: '789' });
  const products = [aProduct({ id: 'other', ean: '789' }), aProduct({ id: 'third', ean: '790' })];
  expect(await save({ ...soro, ean: '789' }, { notes: 'Novo' }, { products })).toMatchObject({
    success: true,
  });
  expect(await save({ ...soro, ean: '789' }, { ean: '790' }, { products })).toMatchObject({
    errors: { ean: 'Já existe um produto com este EAN.' },
  });
});

it('asks again for a dose range whose comma was forgotten', async () => {
  // The maximum stays at 2.2. A minimum of 11 is what 1,1 becomes without its comma, and it
  // exceeds the maximum; 1.1 passes.
  const doses = (minMgPerKg: number) => [{ ...createEmptyPosology('Equino'), minMgPerKg, maxMgPerKg: 2.2 }];
  expect(await save(soro, { posologies: doses(11) })).toMatchObject({
    errors: { posologies: 'Posologia: a dose mínima é maior que a máxima. Confira a vírgula.' },
  });
  expect(await save(soro, { posologies: doses(1.1) })).toMatchObject({ success: true });
});

describe('while others sell the product', () => {
  beforeEach(async () => {
    // The store now says 14 units at 18, while `soro`, from which the tests below fill their
    // forms, still says 16 at 15.
    const lots = soro.batches.map((lot) => ({ ...lot, quantity: 14 }));
    await clinic.products.upsert({ ...soro, batches: lots, stockQuantity: 14, salePrice: 18 });
  });

  it('a saved note brings no stock and no price back', async () => {
    // Only the note was typed. The 16 and the 15 on the form are untouched fields, so they must
    // not count as a new stock or price.
    await save(soro, { notes: 'Guardar no escuro' });
    expect(await clinic.products.getById(soro.id)).toMatchObject({
      notes: 'Guardar no escuro',
      stockQuantity: 14,
      salePrice: 18,
    });
    expect(await clinic.inventoryMovements.count()).toBe(0);
  });

  it('a count is set against the stock as it stands', async () => {
    // The typed 15 is set against the 14 in the store, not the 16 on the form: one unit more,
    // hence one movement of 1.
    await save(soro, { stockQuantity: '15', stockAdjustmentReason: 'Contagem' });
    expect(await clinic.products.getById(soro.id)).toMatchObject({ stockQuantity: 15 });
    expect(await clinic.inventoryMovements.list()).toMatchObject([{ quantity: 1 }]);
  });
});

describe('rights', () => {
  const reason = { stockAdjustmentReason: 'Contagem' };
  // An unedited form supplies a valid sale unit, so each row below changes just one field of it.
  const [unit] = typeInto(soro, {}).typed.saleUnits;
  const saleUnits = (changes: object) => (unit ? [{ ...unit, ...changes }] : []);

  // The last column names the permission without which the save is refused. With null, the change
  // needs no permission.
  it.each<[string, Partial<ProductForm>, string | null]>([
    ['the price', { salePrice: '20' }, 'catalogo.produto.price.edit'],
    ['the price of a sale unit', { saleUnits: saleUnits({ price: '20' }) }, 'catalogo.produto.price.edit'],
    ['its least markup', { saleUnits: saleUnits({ minMarkupPercent: '1' }) }, 'catalogo.produto.price.edit'],
    ['the name of a sale unit', { saleUnits: saleUnits({ displayName: 'Frasco' }) }, null],
    ['the stock', { stockQuantity: '9', ...reason }, 'catalogo.produto.stock.adjust'],
    ['a note', { notes: 'Novo' }, null],
  ])('%s', async (_, changes, permission) => {
    await clinic.products.upsert(soro);
    // Rows with null take every permission of the master away, which proves that the change asks
    // for none of them.
    const user = without(permission ?? '', ...(permission ? [] : CATALOG_MASTER.permissionSnapshot));
    expect((await save(soro, changes, { user })).success).toBe(permission === null);
    // The same change by the master succeeds, so the refusal above came from the missing
    // permission and not from an invalid form.
    expect((await save(soro, changes)).success).toBe(true);
  });

  it('lets nobody rename by mistake what visits have sold', async () => {
    await clinic.products.upsert(soro);
    // Nothing has been sold yet, so no confirmation is asked for.
    expect(await save(soro, { name: ' Soro ' })).toMatchObject({ success: true });
    // An item in a visit is enough for the product to count as sold, and from here on the identity
    // checks apply.
    await clinic.encounterItems.upsert(anEncounterItem({ type: 'product', catalogItemId: soro.id }));
    const typed = { name: 'Ringer', code: 'RING' };
    const user = without('catalogo.produto.identity.edit');
    // The permission is checked before the confirmation: a user who may not rename is never asked
    // to confirm.
    expect(await save(soro, typed, { user })).toMatchObject({ code: 'PRODUCT_IDENTITY_LOCKED' });
    expect(await save(soro, typed)).toMatchObject({
      code: 'PRODUCT_IDENTITY_EDIT_REQUIRES_CONFIRMATION',
      message: expect.stringContaining('Editar nome, código altera'),
    });
    expect(await save(soro, typed, { isIdentityConfirmed: true })).toMatchObject({ success: true });
    // One event for four saves: neither the refused ones nor the one that kept the name leave a
    // trace.
    expect(await clinic.audit.listByType('catalog.product.identity.edited')).toMatchObject([
      { before: { name: 'Soro', code: '' }, after: typed },
    ]);
  });
});
