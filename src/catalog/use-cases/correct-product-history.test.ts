/*
 * Runs the correction of past sales against a test clinic that holds two products, one that a sale
 * was booked on by mistake and one that it belongs to. Each test stores sale lines, corrects them
 * and then reads back lines, stock and ledger. The expected numbers depend on the lots set up
 * here, since both products start at a stock of 5. The last test also uses the scan for misnamed
 * sales, to show that it falls silent once the names are right.
 */
import { CATALOG_MASTER } from '@tests/support/catalog-at-work.ts';
import type { ClinicContainer } from '@tests/support/clinic-container.ts';
import { anEncounterItem, aProduct } from '@tests/support/records.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { beforeEach, expect, it } from 'vitest';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import { createEmptyInventoryMovement } from '../model/movements.ts';
import type { SaleUnit } from '../model/product-record.ts';
import type { ProductBatch } from '../model/stock-types.ts';

/**
 * The stock is summed from the lots, so the two agree: lots of 1 and 4 give 5. A lot without a
 * quantity counts as 0.
 */
const inLots = (...lots: Partial<ProductBatch>[]) => ({
  batches: lots as ProductBatch[],
  stockQuantity: lots.reduce((total, { quantity = 0 }) => total + quantity, 0),
});
const wrong = aProduct({
  id: 'wrong',
  name: 'Amoxicilina',
  ...inLots({ batchNumber: 'L1', quantity: 5, locationId: 'caminhao' }),
});
const right = aProduct({
  id: 'right',
  name: 'Dipirona',
  code: 'DIP',
  ...inLots(
    { batchNumber: 'D1', quantity: 1, expiryDate: '2026-05-01' },
    { batchNumber: 'D2', quantity: 4, expiryDate: '2026-08-01' },
  ),
});

let clinic: ClinicContainer;
beforeEach(async () => {
  clinic = await openTestClinic();
  await clinic.products.saveMany([wrong, right]);
});

/**
 * The line has already taken 2 from lot L1, so the 5 still there become 7 once they are given
 * back. A second call without its own id overwrites the same line.
 */
const sold = (known: Partial<EncounterItem> = {}) =>
  clinic.encounterItems.upsert(
    anEncounterItem({
      id: 'line',
      type: 'product',
      catalogItemId: wrong.id,
      catalogItemName: 'Dipirona',
      quantity: 2,
      inventoryAppliedQuantity: 2,
      inventoryConsumedQuantity: 2,
      inventoryBatchAllocations: [{ batchNumber: 'L1', quantity: 2, locationId: 'caminhao' }],
      ...known,
    }),
  );

/**
 * The padded, lower-case filter still has to find the line named Dipirona.
 */
const correct = (more: object = {}) =>
  clinic.catalogUseCases.correctMisidentifiedProductHistory.execute({
    fromProductId: wrong.id,
    toProductId: right.id,
    historicalNameFilter: ' dipirona ',
    reason: 'Cadastro trocado',
    user: CATALOG_MASTER,
    ...more,
  });

const stockOf = async (id: string) => (await clinic.products.getById(id))?.stockQuantity;

it('gives a sale to the right product together with its stock, and back again', async () => {
  await sold();
  // One lot gets its 2 back, which is one reversal. D1 holds just 1, so the other unit comes from
  // D2 and there are two outs.
  expect(await correct()).toMatchObject({ success: true, applied: true, reversedMovements: 1, newOuts: 2 });
  expect(await clinic.encounterItems.getById('line')).toMatchObject({
    catalogItemId: 'right',
    catalogItemCode: 'DIP',
    inventoryConsumedQuantity: 2,
    inventoryBatchAllocations: [
      { batchNumber: 'D1', quantity: 1 },
      { batchNumber: 'D2', quantity: 1 },
    ],
  });
  expect(await clinic.products.getById('wrong')).toMatchObject({
    stockQuantity: 7,
    batches: [{ batchNumber: 'L1', quantity: 7, locationId: 'caminhao' }],
  });
  expect(await stockOf('right')).toBe(3);

  // Each correction renames the line after its new product, so the name filter of the first one
  // would no longer fit and is left empty.
  const back = { fromProductId: 'right', toProductId: 'wrong', historicalNameFilter: '' };
  expect(await correct(back)).toMatchObject({ applied: true });
  // Same products and same line as the first correction, yet it has to be applied again, because
  // the line has moved back in between.
  expect(await correct({ historicalNameFilter: '' })).toMatchObject({ applied: true });
  expect([await stockOf('wrong'), await stockOf('right')]).toEqual([7, 3]);
  const keys = (await clinic.inventoryMovements.list()).map(({ idempotencyKey }) => idempotencyKey);
  // The line went through three corrections, and no two movements may share a key.
  expect(new Set(keys).size).toBe(keys.length);
});

it('reads from the ledger what a line of early versions holds', async () => {
  await sold({ inventoryBatchAllocations: [] });
  const moved = { productId: 'wrong', sourceItemId: 'line', batchNumber: 'L1' } as const;
  // Without allocations on the line, the ledger decides: 3 out less 1 reversed leaves 2 held,
  // hence 5 + 2 = 7 and 5 - 2 = 3.
  for (const [movementType, quantity] of [
    ['OUT', 3],
    ['REVERSAL', 1],
  ] as const) {
    await clinic.inventoryMovements.upsert({
      ...createEmptyInventoryMovement(),
      ...moved,
      id: movementType,
      movementType,
      quantity,
    });
  }
  await correct();
  expect([await stockOf('wrong'), await stockOf('right')]).toEqual([7, 3]);
});

it('changes nothing when the right product has too little', async () => {
  // The allocation of 6 is what has to move, not the quantity of 2, and the right product has 1 +
  // 4 = 5.
  await sold({ inventoryBatchAllocations: [{ batchNumber: 'L1', quantity: 6 }] });
  expect(await correct()).toMatchObject({
    message: 'Saldo disponível insuficiente para o ajuste manual solicitado.',
  });
  expect(await clinic.encounterItems.getById('line')).toMatchObject({ catalogItemId: 'wrong' });
  expect(await correct({ historicalNameFilter: 'Soro' })).toMatchObject({ code: 'NO_ITEMS_AFFECTED' });
});

it('puts names right as often as the product is renamed, and leaves millilitres their own', async () => {
  const bottle = wrong.saleUnits[0] as SaleUnit;
  const unit = { ...bottle, isDefault: false };
  const millilitre = { ...bottle, id: 'ml', displayName: 'Amoxicilina (ML)', conversionFactorToBase: 50 };
  await clinic.products.upsert({ ...wrong, saleUnits: [unit, millilitre] });
  await sold();
  // This line bears the name of the unit it was sold in, so the scan must not count it as
  // misnamed.
  await sold({ id: 'in-ml', catalogItemName: 'Amoxicilina (ML)', saleUnitId: 'ml' });
  const scan = () => clinic.catalogUseCases.detectMisidentifiedProducts.execute();
  expect(await scan()).toMatchObject([
    { productId: 'wrong', totalAffectedItems: 1, historicalNames: [{ catalogItemName: 'Dipirona' }] },
  ]);

  const rename = { toProductId: 'wrong', historicalNameFilter: '' };
  expect(await correct(rename)).toMatchObject({ applied: true, newOuts: 0 });
  expect(await scan()).toEqual([]);
  // Nothing is left to change, so the earlier correction is reported and not applied again.
  expect(await correct(rename)).toMatchObject({ applied: false });
  // The new name makes the line differ once more, so the same request has work to do again.
  await clinic.products.upsert({ ...wrong, name: 'Amoxicilina 50 mg', saleUnits: [unit, millilitre] });
  expect(await correct(rename)).toMatchObject({ applied: true });
  const lines = await clinic.encounterItems.listByCatalogItem('wrong');
  expect(lines.map(({ catalogItemName }) => catalogItemName).sort()).toEqual([
    'Amoxicilina (ML)',
    'Amoxicilina 50 mg',
  ]);
});
