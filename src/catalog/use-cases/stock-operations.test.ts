/*
 * Runs transfers, write-offs, counts and stock locations against a clinic opened anew for each
 * test, and checks what is left in the lots, the ledger and the audit. The product starts with two
 * lots, 3 in A and 7 in B, and the helpers act on it through the use cases. The count helper saves
 * the product with another stock figure, so that the tests can follow how a later, higher count
 * refills the lots that earlier operations emptied.
 */
import { CATALOG_MASTER, typeInto, without } from '@tests/support/catalog-at-work.ts';
import type { ClinicContainer } from '@tests/support/clinic-container.ts';
import { aProduct } from '@tests/support/records.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import type { ActingUser } from '@/identity/model/user.ts';
import { DEFAULT_STOCK_LOCATION_ID } from '../model/locations.ts';
import type { ProductBatch } from '../model/stock-types.ts';

/**
 * A expires before B, so whatever takes the first to expire empties A's 3 before it touches B.
 */
const lots = [
  { batchNumber: 'A', expiryDate: '2026-06-30', quantity: 3, unitCost: 2 },
  { batchNumber: 'B', expiryDate: '2026-09-30', quantity: 7, unitCost: 2 },
] as ProductBatch[];
const soro = aProduct({
  id: 'product_soro',
  name: 'Soro',
  category: 'Insumos',
  batches: lots,
  stockQuantity: 10,
});
const truck = 'stock-location-caminhao-1';

let clinic: ClinicContainer;
beforeEach(async () => {
  clinic = await openTestClinic();
  await clinic.products.upsert(soro);
});

const transfer = (quantity: number, user: ActingUser = CATALOG_MASTER) =>
  clinic.catalogUseCases.transferStock.execute({
    productId: soro.id,
    fromLocationId: DEFAULT_STOCK_LOCATION_ID,
    toLocationId: truck,
    quantity,
    user,
  });

/**
 * The overrides are spread last, so a test can replace any default, for instance with an empty
 * locationId to take from the product as a whole instead of the truck.
 */
const writeOff = (quantity: number, more: object = {}) =>
  clinic.catalogUseCases.writeOffStock.execute({
    productId: soro.id,
    quantity,
    reasonCode: 'breakage',
    note: 'Caiu no piso',
    batchNumber: '',
    locationId: truck,
    user: CATALOG_MASTER,
    ...more,
  });

async function listLedger() {
  const movements = await clinic.inventoryMovements.list();
  return movements.map(({ movementType, batchNumber, quantity, locationId }) =>
    [movementType, batchNumber, quantity, locationId].join(' '),
  );
}

it('moves stock to a truck and writes off there what broke, each lot with its movement', async () => {
  expect(await transfer(5)).toMatchObject({ success: true });
  // The 5 take all 3 of A and 2 of B, and each lot leaves one place and enters the other, which
  // makes four movements. They are sorted so that the order of the ledger does not matter.
  expect((await listLedger()).sort()).toEqual([
    `IN A 3 ${truck}`,
    `IN B 2 ${truck}`,
    `OUT A 3 ${DEFAULT_STOCK_LOCATION_ID}`,
    `OUT B 2 ${DEFAULT_STOCK_LOCATION_ID}`,
  ]);
  expect(await writeOff(5.5)).toMatchObject({
    message: 'Quantidade acima do disponível no local selecionado (disponível: 5).',
  });
  // Only the truck's A is touched: 3 less 2.5 leaves 0.5 there, and the total falls from 10 to
  // 7.5.
  expect(await writeOff(2.5)).toMatchObject({ success: true, product: { stockQuantity: 7.5 } });
  expect(await listLedger()).toContain(`ADJUSTMENT A 2.5 ${truck}`);
  const [adjusted] = await clinic.audit.listByType('catalog.product.stock.adjusted');
  expect(adjusted?.payload).toMatchObject({ reason: 'Baixa (Quebra): Caiu no piso' });
});

it('gives each of two entries of one lot its own movement', async () => {
  await transfer(1.5);
  // After the transfer A lies in two entries of 1.5, and taking 3 drains both. With the transfer's
  // OUT and IN that makes four movements, whose keys must all differ.
  await writeOff(3, { locationId: '', batchNumber: 'A' });
  const keys = (await clinic.inventoryMovements.list()).map(({ idempotencyKey }) => idempotencyKey);
  expect(new Set(keys).size).toBe(4);
});

const count = async (stockQuantity: number) => {
  // The figure goes in as typed text, so a count passes through the product's form like any other
  // edit.
  const edited = typeInto(await clinic.products.getById(soro.id), {
    stockQuantity: String(stockQuantity),
    stockAdjustmentReason: 'Contagem',
  });
  // A minute later.
  vi.setSystemTime(Date.now() + 60_000);
  const saved = await clinic.catalogUseCases.saveProduct.execute({
    edited,
    products: [],
    user: CATALOG_MASTER,
  });
  expect(saved).toMatchObject({ record: { stockQuantity } });
};

it.each([0, 1, 4, 9, 12, 100].flatMap((wrong) => [2, 8, 10, 11].map((right) => [wrong, right] as const)))(
  'has in each lot after a count of %i, corrected to %i, what it has after the right one alone',
  async (wrong, right) => {
    const lots = async () => {
      // Lots at zero are left out, so one that was merely emptied on the way does not count as a
      // difference.
      const held = (await clinic.products.getById(soro.id))?.batches.filter(({ quantity }) => quantity > 0);
      return held?.map(({ batchNumber, quantity, expiryDate }) => [batchNumber, quantity, expiryDate]);
    };
    await count(right);
    const counted = await lots();
    // Puts the lots back to 3 and 7, so that the wrong count starts from the same 10 as the right
    // one did.
    await clinic.products.upsert(soro);
    await count(wrong);
    await count(right);
    expect(await lots()).toEqual(counted);
  },
);

it('finds what was written off by mistake in its lot again', async () => {
  await writeOff(5, { locationId: '' });
  // The write-off left 0 in A and 5 in B. Of the 4 that turn up, 2 fill B to its 7 and the other 2
  // go to A.
  await count(9);
  expect((await clinic.products.getById(soro.id))?.batches).toMatchObject([{ quantity: 2 }, { quantity: 7 }]);
});

it('finds what a count missed in the truck and in the clinic again, each in its lot', async () => {
  await transfer(5);
  const lots = async () =>
    (await clinic.products.getById(soro.id))?.batches.map((lot) => [
      lot.batchNumber,
      lot.locationId,
      lot.quantity,
    ]);
  const before = await lots();
  await count(1);
  await count(10);
  expect(await lots()).toEqual(before);
});

it('leaves lost what another count has missed since', async () => {
  await writeOff(7, { locationId: '', batchNumber: 'B' });
  await count(2);
  // B's 7 were written off before the count of 2 took one from A, so the one that turns up is A's
  // and B stays at 0.
  await count(3);
  expect((await clinic.products.getById(soro.id))?.batches).toMatchObject([{ quantity: 3 }, { quantity: 0 }]);
});

it('takes nothing that turns up for goods that were thrown away once they had expired', async () => {
  const batches = lots.map((lot) => (lot.batchNumber === 'A' ? { ...lot, expiryDate: '2020-01-31' } : lot));
  await clinic.products.upsert({ ...soro, batches });
  await writeOff(3, { locationId: '', reasonCode: 'expiry' });
  // Stock rises from 7 to 8, and the extra one goes neither to the expired A nor to B, which still
  // has its 7, but to a third lot.
  await count(8);
  const product = await clinic.products.getById(soro.id);
  expect(product?.batches).toMatchObject([{ quantity: 0 }, { quantity: 7 }, { quantity: 1 }]);
});

it('refuses both without the right', async () => {
  const user = without('catalogo.produto.stock.adjust');
  expect([await transfer(1, user), await writeOff(1, { user })]).toMatchObject([
    { success: false },
    { success: false },
  ]);
  expect(await clinic.products.getById(soro.id)).toMatchObject({ stockQuantity: 10 });
});

it('knows a truck by its name on every device, also after it was put out of use', async () => {
  const { stockLocations } = clinic.catalogUseCases;
  const place = { name: 'Caminhão 1', kind: 'vehicle' } as const;
  const first = await stockLocations.create(place);
  const second = await stockLocations.create(place);
  await stockLocations.deactivate(first.id);
  // Without accent and capital the name still leads to the first id, and the retired place is
  // active again under its new spelling.
  const again = await stockLocations.create({ ...place, name: 'caminhao 1' });
  expect([first.id, second.id, again.id]).toEqual([truck, `${truck}-2`, truck]);
  expect((await clinic.stockLocations.listActive()).map(({ name }) => name)).toEqual([
    'caminhao 1',
    'Caminhão 1',
  ]);
});
