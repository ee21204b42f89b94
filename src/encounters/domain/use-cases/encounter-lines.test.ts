/*
 * Follows a visit's product lines through adding, changing, merging and deleting, and checks what
 * each step does to the lots on the shelf. Before each test the clinic is opened anew with one
 * visit and one product in three lots, 16 units in all. The tests act through the use cases and
 * then read lots, line, movements or outbox from the stores. Since the line helper gives the same
 * id unless told otherwise, separate calls within a test mean the same stored line.
 */
import { clinicContainer } from '@tests/support/clinic-container.ts';
import { anEncounter, anEncounterItem, aProduct } from '@tests/support/records.ts';
import { openTestClinic, TEST_NOW } from '@tests/support/test-clinic.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import { normalizeProductBatch } from '@/catalog/model/batches.ts';
import { PERMISSION_CATALOG } from '@/identity/model/permission-catalog.ts';
import type { EncounterItem } from '../model/item.ts';

/**
 * Holds every permission in the catalogue, so that a refusal elsewhere has another cause; the
 * permission test replaces the list with an empty one.
 */
const by = {
  actor: { id: 'user_vet', login: 'vet' },
  userPermissions: PERMISSION_CATALOG.map(({ code }) => code),
};
const lot = (batchNumber: string, quantity: number, expiryDate = '', locationId = 'clinic') =>
  normalizeProductBatch({ batchNumber, quantity, expiryDate, locationId }, TEST_NOW);
/**
 * The defaults tie the line to the visit and product stored before each test. A call that needs
 * only the id, such as a deletion, can pass it bare.
 */
const aLine = (known: Partial<EncounterItem> = {}) =>
  anEncounterItem({ id: 'line', encounterId: 'visit', type: 'product', catalogItemId: 'flunixin', ...known });

let clinic: Awaited<ReturnType<typeof openTestClinic>>;
beforeEach(async () => {
  clinic = await openTestClinic();
  await clinic.encounters.upsert(anEncounter({ id: 'visit' }));
  // The lots are deliberately not in order of expiry: taking them as listed would start with LATE,
  // and the expectations below would fail.
  await clinic.products.upsert(
    aProduct({
      id: 'flunixin',
      batches: [lot('LATE', 5, '2026-05-01'), lot('EXPIRED', 9, '2026-03-09'), lot('SOON', 2, '2026-03-10')],
    }),
  );
});

/**
 * Keyed by lot number, so two lots of the same number would melt into one entry. Tests with such
 * lots read the quantities as a list instead.
 */
async function stock() {
  const product = await clinic.products.getById('flunixin');
  return Object.fromEntries(
    product?.batches.map(({ batchNumber, quantity }) => [batchNumber, quantity]) ?? [],
  );
}

const line = () => clinic.encounterItems.getById('line');
const { mutateEncounterItem, applyEncounterItemInventory, transitionEncounterStatus, sendEncounterToBatch } =
  clinicContainer.encountersUseCases;

// Three units empty SOON (2) and take 1 from LATE. Going down to 1 returns two in reverse: first
// one to LATE, then one to SOON. EXPIRED is not touched while the others suffice.
it('takes a product from the lots that expire first, and gives it back from the last', async () => {
  await mutateEncounterItem.addItem({ item: aLine({ quantity: 3 }) });
  expect(await stock()).toEqual({ SOON: 0, LATE: 4, EXPIRED: 9 });
  await mutateEncounterItem.updateItem({ ...by, next: aLine({ quantity: 1 }) });
  expect(await stock()).toEqual({ SOON: 1, LATE: 5, EXPIRED: 9 });
  await mutateEncounterItem.deleteItem({ ...by, item: aLine() });
  expect(await stock()).toEqual({ SOON: 2, LATE: 5, EXPIRED: 9 });
});

it('corrects a line whose lots an import left unreadable', async () => {
  // Written straight to the store, and parsed from text because the types wouldn't allow a null
  // among the lots.
  await clinic.encounterItems.upsert(
    aLine(JSON.parse('{"inventoryBatchAllocations":[null,{"quantity":2}]}')),
  );
  expect(await mutateEncounterItem.updateItem({ ...by, next: aLine({ quantity: 2 }) })).toMatchObject({
    success: true,
  });
});

// The lots hold 2 + 5 + 9 = 16, so 18 leaves 2 uncovered. Even EXPIRED is used up before a lot
// goes negative, and the first lot is the one that expires first, not the first in the list.
it('lets the first lot go below zero for what no lot holds', async () => {
  const result = await mutateEncounterItem.addItem({
    item: aLine({ quantity: 18, catalogItemName: 'Flunixin' }),
  });
  expect(result).toMatchObject({ stockAlerts: ['Flunixin: déficit de 2'] });
  expect(await stock()).toEqual({ SOON: -2, LATE: 0, EXPIRED: 0 });
});

// Each round takes one unit more, so the movements look alike. Each still needs a key of its own,
// or one could be taken for a repeat of another.
it('tells the ledger of every unit, also of one like the last', async () => {
  for (const quantity of [1, 2, 3])
    await mutateEncounterItem.updateItem({ ...by, next: aLine({ quantity }) });
  const movements = await clinic.inventoryMovements.list();
  const taken = movements.filter(({ movementType }) => movementType === 'OUT');
  expect(taken.reduce((sum, { quantity }) => sum + quantity, 0)).toBe(3);
  expect(new Set(movements.map(({ idempotencyKey }) => idempotencyKey)).size).toBe(movements.length);
});

// Two additions with the same id take 2 units, not 4. When a deletion and another addition run
// together, the line stays deleted and its units stay on the shelf.
it('takes a line once, however many windows add it', async () => {
  const add = () => mutateEncounterItem.addItem({ item: aLine({ quantity: 2 }) });
  await Promise.all([add(), add()]);
  expect(await stock()).toMatchObject({ SOON: 0 });
  await Promise.all([mutateEncounterItem.deleteItem({ ...by, item: aLine() }), add()]);
  expect(await stock()).toMatchObject({ SOON: 2 });
  expect(await line()).toMatchObject({ deletedAt: TEST_NOW });
});

// Six from the clinic's 5 leave -1 there, though the car has stock of the same lot number. The
// later change names the car, yet the 4 units go back where they came from: -1 + 4 = 3.
it('takes from the chosen place, and gives back there after the visit has moved on', async () => {
  await clinic.products.upsert(
    aProduct({ id: 'flunixin', batches: [lot('A', 5, '', 'car'), lot('A', 5, '', 'clinic')] }),
  );
  await mutateEncounterItem.addItem({ item: aLine({ quantity: 6 }), consumptionLocationId: 'clinic' });
  const quantities = async () =>
    (await clinic.products.getById('flunixin'))?.batches.map(({ quantity }) => quantity);
  expect(await quantities()).toEqual([5, -1]);
  await mutateEncounterItem.updateItem({ ...by, next: aLine({ quantity: 2 }), consumptionLocationId: 'car' });
  expect(await quantities()).toEqual([5, 3]);
});

// Five units are 3 at 20 and 2 at 24, together 108. They form one movement, so its unit cost is
// the average, 21.6. The return must carry the same 108 and refill both lots as they were.
it('takes as many as were used of a lot that came twice, for what both cost', async () => {
  const batches = [
    { ...lot('A', 3), unitCost: 20 },
    { ...lot('A', 10), unitCost: 24 },
  ];
  await clinic.products.upsert(aProduct({ id: 'flunixin', batches, stockQuantity: 13 }));
  const read = async () => {
    const { stockQuantity, batches } = (await clinic.products.getById('flunixin')) ?? aProduct();
    return [stockQuantity, batches.map(({ quantity }) => quantity)];
  };
  await mutateEncounterItem.addItem({ item: aLine({ quantity: 5 }) });
  expect(await read()).toEqual([8, [0, 8]]);
  const movements = await clinic.inventoryMovements.list();
  const taken = movements.filter(({ movementType }) => movementType === 'OUT');
  expect(taken.map(({ quantity, unitCost }) => quantity * unitCost)).toEqual([108]);
  await mutateEncounterItem.deleteItem({ ...by, item: aLine() });
  expect(await read()).toEqual([13, [3, 10]]);
  const returned = (await clinic.inventoryMovements.list()).filter(
    ({ movementType }) => movementType === 'REVERSAL',
  );
  expect(returned.map(({ quantity, unitCost }) => quantity * unitCost)).toEqual([108]);
});

// If the new line had taken a unit, one would still be missing after the first line is deleted.
it('returns what a line took of a product that was deactivated since, and lets no new line take any', async () => {
  await mutateEncounterItem.addItem({ item: aLine({ quantity: 2 }) });
  const product = await clinic.products.getById('flunixin');
  // Spreads the product as stored after the first line, so the 2 units taken stay taken.
  await clinic.products.upsert({ ...(product ?? aProduct()), status: 'INATIVO' });
  await mutateEncounterItem.addItem({ item: aLine({ id: 'other', quantity: 1 }) });
  await mutateEncounterItem.deleteItem({ ...by, item: aLine() });
  expect(await stock()).toEqual({ SOON: 2, LATE: 5, EXPIRED: 9 });
});

// The shelf stays full in both cases for different reasons: a quote accepts the line without
// taking stock, while a completed visit refuses the line.
it.each([
  ['quote', true, 2],
  ['completed', false, 2],
] as const)('goes by the stored status %s', async (status, success, soon) => {
  await clinic.encounters.upsert(anEncounter({ id: 'visit', status }));
  expect(await mutateEncounterItem.addItem({ item: aLine() })).toMatchObject({ success });
  expect(await stock()).toMatchObject({ SOON: soon });
});

// While the mark is set, the added line takes nothing. After the visit has gone back to work and
// into the batch again, applying the inventory takes the 2 units, so the mark must not outlive the
// move.
it('gives stock back for an edit within a batch only until the visit moves on', async () => {
  const raw = { inventoryState: { reopenedForBatchEdit: true } };
  await clinic.encounters.upsert(anEncounter({ id: 'visit', status: 'batch_pending', raw }));
  await mutateEncounterItem.addItem({ item: aLine({ quantity: 2 }) });
  expect(await stock()).toMatchObject({ SOON: 2 });
  const visit = { ...by, encounterId: 'visit' };
  await transitionEncounterStatus.execute({ ...visit, target: 'in_progress', reason: 'Correção' });
  await sendEncounterToBatch.execute(visit);
  await applyEncounterItemInventory.execute(visit);
  expect(await stock()).toMatchObject({ SOON: 0 });
});

// The existing line is passed without quantity, price or discount, so the stored ones have to be
// used: 5 × 10 = 50, less 0.5 + 1.5 in discounts, gives 48.
it('adds a line to one like it, at the price of that one', async () => {
  await mutateEncounterItem.addItem({ item: aLine({ quantity: 3, unitPrice: 10, discountAmount: 0.5 }) });
  const incoming = aLine({ id: 'new', quantity: 2, discountAmount: 1.5 });
  const result = await mutateEncounterItem.mergeItems({ existing: aLine(), incoming });
  expect(result).toMatchObject({ item: { id: 'line', quantity: 5, discountAmount: 2, totalPrice: 48 } });
});

it('changes prices and removes lines only for who may, but quantities and drafts for everybody', async () => {
  const reception = { ...by, userPermissions: [] };
  // With a number the visit is no longer a draft, so the permission rules apply.
  await clinic.encounters.upsert(anEncounter({ id: 'visit', encounterNumber: 'ATD-2026-00001' }));
  await mutateEncounterItem.addItem({ item: aLine({ quantity: 1, unitPrice: 10 }) });
  const update = (next: EncounterItem) => mutateEncounterItem.updateItem({ ...reception, next });
  const remove = () => mutateEncounterItem.deleteItem({ ...reception, item: aLine() });
  const refused = { success: false, code: 'PERMISSION_DENIED' };
  expect(await update(aLine({ quantity: 1, unitPrice: 1 }))).toMatchObject(refused);
  expect(await remove()).toMatchObject(refused);
  // The price equals the stored one, so this counts as a change of quantity alone.
  expect(await update(aLine({ quantity: 2, unitPrice: 10 }))).toMatchObject({ success: true });
  expect(await line()).toMatchObject({ quantity: 2, unitPrice: 10 });
  // Without its number the visit is a draft again, and the removal refused above goes through.
  await clinic.encounters.upsert(anEncounter({ id: 'visit', encounterNumber: '' }));
  expect(await remove()).toMatchObject({ success: true });
});

// The failure comes from writing the movement. Product, line and outbox must all be as before,
// which holds only if they share one transaction with the ledger.
it('keeps nothing of a change that fails halfway', async () => {
  vi.spyOn(clinic.inventoryMovements, 'upsert').mockRejectedValueOnce(new Error('Disco cheio'));
  await expect(mutateEncounterItem.addItem({ item: aLine() })).rejects.toThrow('Disco cheio');
  expect(await stock()).toMatchObject({ SOON: 2 });
  expect(await line()).toBeUndefined();
  expect(await clinic.outbox.listAll()).toEqual([]);
});
