/*
 * Checks the repair of costs stored too high by a power of ten, both as an upgrade step and as the
 * pass that later starts run. A table of single products covers the judgement on a product's own
 * costs; the item rows then show how a right product cost corrects the copies in encounter items.
 * The last tests cover what is special to later starts: a repair that is needed twice, and the
 * date from which a cost is left alone. Each test loads its own rows, and the outbox shows which
 * corrections would be sent.
 */
import { openDatabaseWith, runRepair } from '@tests/support/run-repair.ts';
import { expect, it } from 'vitest';
import { repairReferenceCostScale, repairReferenceCostScaleAgain } from './repair-reference-cost-scale.ts';

interface ProductCase {
  readonly behaviour: string;
  readonly product: object;
  /** Absent where nothing is wrong. */
  readonly repaired?: object;
}

/**
 * The last two cases of the table differ only in `active`: with the unit in use a cost of 15 may
 * stand beside a price of 3, without it the same cost becomes 1.5.
 */
const BOX_OF_TEN = { active: true, price: 3, conversionFactorToBase: 10 };

/**
 * The factors taken out here are 10 (15 to 1.5), 100 (4500 to 45) and 1000 (45,000 to 45).
 * `repaired` also lists costs that must not move, such as the 70,000 that stays once avgCost is
 * 45.
 */
const PRODUCTS: readonly ProductCase[] = [
  {
    behaviour: 'a cost far above the price is brought back',
    product: { salePrice: 50, avgCost: 4500 },
    repaired: { avgCost: 45 },
  },
  {
    behaviour: 'the other costs tell by how much',
    product: { salePrice: 50, avgCost: 45_000, lastCost: 45, batches: [{ unitCost: 44 }, null] },
    repaired: { avgCost: 45, lastCost: 45 },
  },
  {
    behaviour: 'each cost is judged beside those already repaired',
    product: { salePrice: 50, avgCost: 4500, realCost: 70_000 },
    repaired: { avgCost: 45, realCost: 70_000 },
  },
  { behaviour: 'a high cost near the price stays', product: { salePrice: 100, avgCost: 200 } },
  { behaviour: 'a cost that no factor explains stays', product: { avgCost: 9000, lastCost: 20 } },
  { behaviour: 'a cost with nothing beside it stays', product: { avgCost: 9000 } },
  {
    behaviour: 'a box of 15.00 sold by the tablet costs 15.00',
    product: { salePrice: 3, avgCost: 15, saleUnits: [BOX_OF_TEN] },
  },
  {
    behaviour: 'a sale unit that is out of use says nothing',
    product: { salePrice: 3, avgCost: 15, saleUnits: [{ ...BOX_OF_TEN, active: false }] },
    repaired: { avgCost: 1.5 },
  },
];

it.each(PRODUCTS)('$behaviour', async ({ product, repaired }) => {
  const database = await runRepair(repairReferenceCostScale, { products: [{ id: 'p', ...product }] });

  // Without `repaired` the product is its own expectation, so each given field must come back
  // unchanged.
  expect(await database.products.get('p')).toMatchObject(repaired ?? product);
  expect(await database.outbox.count()).toBe(repaired ? 1 : 0);
});

/**
 * Only i1 and i3 are wrong. 1500 is 100 times the box's 15; i3 is sold by a tenth of the box, so
 * its 15 should be 1.5, which i2 already has. No power of ten leads from 150.1 to 15, i5 is no
 * product, i6 has lost its product, and i7 was sold at 240, above its cost of 150.
 */
const ROWS = {
  products: [{ id: 'box', avgCost: 15, salePrice: 40 }],
  encounterItems: [
    { id: 'i1', type: 'product', catalogItemId: 'box', referenceCost: 1500, unitPrice: 40 },
    {
      id: 'i2',
      type: 'product',
      catalogItemId: 'box',
      referenceCost: 1.5,
      saleUnitConversionFactorToBase: 10,
    },
    {
      id: 'i3',
      type: 'product',
      catalogItemId: 'box',
      referenceCost: 15,
      saleUnitConversionFactorToBase: 10,
    },
    { id: 'i4', type: 'product', catalogItemId: 'box', referenceCost: 150.1 },
    { id: 'i5', type: 'exam', catalogItemId: 'box', referenceCost: 150 },
    { id: 'i6', type: 'product', catalogItemId: 'gone', referenceCost: 150 },
    // Used when a unit of the product was still a carton of ten boxes.
    { id: 'i7', type: 'product', catalogItemId: 'box', referenceCost: 150, unitPrice: 240 },
  ],
};

// The upgrade has already done the work, so the pass afterwards finds 0; where the rows are merely
// loaded, the pass itself must find both items.
it.each([
  { when: 'at the upgrade', open: () => runRepair(repairReferenceCostScale, ROWS), later: 0 },
  { when: 'at a later start', open: () => openDatabaseWith(ROWS), later: 2 },
])('brings the costs of items back to those of their sale unit $when', async ({ open, later }) => {
  // Opening comes first: the later pass takes no database as an argument but asks getDatabase()
  // for it.
  const database = await open();
  expect(await repairReferenceCostScaleAgain()).toBe(later);

  const costs = (await database.encounterItems.toArray()).map((item) => item.referenceCost);
  expect(costs).toEqual([15, 1.5, 1.5, 150.1, 150, 150, 150]);
  expect(await database.outbox.count()).toBe(2);
});

it('sends a second repair under a key that the server does not know yet', async () => {
  const product = { id: 'p', salePrice: 50, avgCost: 4500 };
  const database = await runRepair(repairReferenceCostScale, { products: [product] });
  const [first] = await database.outbox.toArray();
  // Emptying the outbox plays a finished delivery, and putting the product back plays the return
  // of the wrong cost. The audit entry of the first repair stays, and the second must add none.
  await database.outbox.clear();
  await database.table('products').put(product);

  await repairReferenceCostScaleAgain();

  const [second] = await database.outbox.toArray();
  expect(second?.payload.record).toMatchObject({ avgCost: 45 });
  expect(second?.idempotencyKey).not.toBe(first?.idempotencyKey);
  expect(await database.auditEvents.count()).toBe(1);
});

it('judges at later starts only what was stored before costs were read rightly', async () => {
  const product = { salePrice: 50, avgCost: 4500 };
  // The dates are compared as text. A timestamp of the boundary day is longer than the bare day
  // and so sorts after it: noon of that day counts as typed, noon of the day before as misread.
  const database = await openDatabaseWith({
    products: [
      { id: 'old', ...product, updatedAt: '2026-05-14T12:00:00.000Z' },
      { id: 'typed', ...product, updatedAt: '2026-05-15T12:00:00.000Z' },
    ],
  });

  await repairReferenceCostScaleAgain();

  const [old, typed] = await database.products.toArray();
  expect([old?.avgCost, typed?.avgCost]).toEqual([45, 4500]);
  // Its stock is no change of this device's.
  expect(old?.atServer?.version.avgCost).toBe(4500);
});
