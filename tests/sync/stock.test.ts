/*
 * Checks that stock changed on several devices adds up after they sync. The first tests tell small
 * stories about one product with fixed numbers: they change its lots or price with move and edit,
 * sync in a chosen order and compare what each device reads. The last two tell random stories
 * instead and compare every product with the sum of its movements, so they need no expected
 * numbers. A failing story names its seed, by which it can be told again.
 */
import { expect, it } from 'vitest';
import { normalizeProductBatch } from '@/catalog/model/batches.ts';
import { normalizeProduct } from '@/catalog/model/product.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { roundQuantity, sumQuantities } from '@/catalog/model/quantity.ts';
import { quantitiesByLot } from '@/catalog/model/shared-stock.ts';
import { asPlainObject, type PlainObject } from '@/lib/values.ts';
import { chooseSeeds, drawSeed } from '../support/clinic/seeds.ts';
import { findDisagreements } from './agreement.ts';
import type { Device } from './installation/device.ts';
import { BACKUP_EVENTS, LATER_EVENTS, Story } from './story.ts';
import { meetThreeDevices } from './three-devices.ts';

/**
 * With 0, the last test still tells one story.
 */
const MINUTES = Number(process.env['SYNC_TEST_MINUTES'] ?? 0);
const SEEDS = chooseSeeds('STOCK_TEST_SEEDS', 0);
const CLINIC = 'stock-location-clinic-default';

/**
 * Keys join batch number and place, as in "L1@truck". Amounts are stock held or, for move, what is
 * added or taken.
 */
type Lots = Readonly<Record<string, number>>;

/** Adds to the product's lots, by number and place. */
const move =
  (changes: Lots) =>
  (product: Product): Product => {
    const held = quantitiesByLot(product.batches);
    // Goes over the lots of both sides, so one that is only held stays and one that is only in the
    // changes is created. With 10 of L1 at the clinic, -4 there and 4 for the truck give lots of 6
    // and 4, and a total of 10.
    const batches = Object.keys({ ...held, ...changes }).map((lot) => {
      const [batchNumber, locationId] = lot.split('@');
      const quantity = (held[lot] ?? 0) + (changes[lot] ?? 0);
      return normalizeProductBatch({ batchNumber, locationId, quantity }, product.updatedAt);
    });
    // The total is computed from the new lots, because findWrongStock treats any difference
    // between the two as an error.
    return { ...product, batches, stockQuantity: sumQuantities(batches.map(({ quantity }) => quantity)) };
  };

const edit =
  (change: Partial<Product>) =>
  (product: Product): Product => ({ ...product, ...change });

async function change(device: Device, apply: (product: Product) => Product): Promise<void> {
  // The default value creates the product when the device has none yet, so the first change on the
  // first device needs no setup.
  await device.run(({ records, aProduct }) =>
    records.products.change('flunixin', (stored = aProduct({ id: 'flunixin' })) => apply(stored)),
  );
}

function read(device: Device) {
  return device.run(async ({ container }) => {
    const product = normalizeProduct(await container.products.getById('flunixin'));
    const { salePrice, batches } = product;
    return { salePrice, lots: quantitiesByLot(batches) };
  });
}

// Each row starts from 10 of L1 at the clinic. Then come what the first device does, what the
// second does, and the lots that must result: 10 - 3 - 2 = 5 in the first row.
it.each([
  ['3 and 2 of 10 are used', { [`L1@${CLINIC}`]: -3 }, { [`L1@${CLINIC}`]: -2 }, { [`L1@${CLINIC}`]: 5 }],
  [
    'some are loaded on the truck while others are used',
    { [`L1@${CLINIC}`]: -4, 'L1@truck': 4 },
    { [`L1@${CLINIC}`]: -2 },
    { [`L1@${CLINIC}`]: 4, 'L1@truck': 4 },
  ],
  [
    'a purchase comes while the old lot is used',
    { 'L2@truck': 24 },
    { [`L1@${CLINIC}`]: -2 },
    { [`L1@${CLINIC}`]: 8, 'L2@truck': 24 },
  ],
])('%s on two devices without a network', async (_, here, there, lots) => {
  const { a, b, c, syncAll } = await meetThreeDevices();
  await change(a, move({ [`L1@${CLINIC}`]: 10 }));
  // All three must hold the 10 before they part. The third device changes nothing and shows that a
  // mere receiver gets the same result.
  await syncAll(a, b, c);
  await change(a, move(here));
  await change(b, move(there));
  await syncAll(a, b, c);
  for (const device of [a, b, c]) expect(await read(device)).toMatchObject({ lots });
});

// The desk saves its price on a product that still counts 10, while the stable has sold one.
// Whichever arrives last, it must not overwrite the other's field: 55 and 9 have to stand in both
// orders.
it.each(['desk', 'stable'])('a new price and a sale both stand, if the %s syncs first', async (first) => {
  const { a: desk, b: stable, syncAll } = await meetThreeDevices();
  await change(desk, move({ [`L1@${CLINIC}`]: 10 }));
  await syncAll(desk, stable);
  await change(desk, edit({ salePrice: 55 }));
  await change(stable, move({ [`L1@${CLINIC}`]: -1 }));
  await syncAll(...(first === 'desk' ? [desk, stable] : [stable, desk]));
  for (const device of [desk, stable]) {
    expect(await read(device)).toEqual({ salePrice: 55, lots: { [`L1@${CLINIC}`]: 9 } });
  }
});

it('a sale counts once, although the reply to it was lost and others sold meanwhile', async () => {
  const { network, a, b, sync, syncAll } = await meetThreeDevices();
  await change(a, move({ [`L1@${CLINIC}`]: 10 }));
  await syncAll(a, b);
  await change(b, move({ [`L1@${CLINIC}`]: -2 }));
  // The server takes the sale of 2, but the stable's side sees a failed request and has to send it
  // again later.
  network.losesReplies = true;
  await sync(b);
  network.losesReplies = false;
  await change(a, move({ [`L1@${CLINIC}`]: -3 }));
  await syncAll(a);
  await change(b, move({ [`L1@${CLINIC}`]: -1 }));
  await syncAll(b, a);
  // 10 - 2 - 3 - 1 = 4. Counting the repeated sale twice would give 2.
  for (const device of [a, b]) expect(await read(device)).toMatchObject({ lots: { [`L1@${CLINIC}`]: 4 } });
});

it('a version that somebody chose to send again brings its price, and keeps what others sold', async () => {
  const { a, b, syncAll } = await meetThreeDevices();
  await change(a, move({ [`L1@${CLINIC}`]: 10 }));
  await syncAll(a, b);
  await change(a, edit({ salePrice: 55 }));
  // Puts the price change into the state of one refused for good, in the outbox as well as in the
  // sync record. It then waits for somebody's decision instead of going out with the next sync.
  await a.run(async ({ container: { outbox, syncRecords } }) => {
    const refused = { status: 'dead_letter', failureKind: 'permanent' } as const;
    await outbox.putMany((await outbox.listAll()).map((item) => ({ ...item, ...refused })));
    const known = await syncRecords.getByEntity('products', 'flunixin');
    if (known) await syncRecords.save({ ...known, syncStatus: 'dead_letter', status: 'dead_letter' });
  });
  await change(b, edit({ salePrice: 60 }));
  await change(b, move({ [`L1@${CLINIC}`]: -2 }));
  await syncAll(b, a);

  await a.run(async ({ container: { catalogReviews } }) => {
    for (const review of await catalogReviews.listCatalogConflictReviews()) {
      await catalogReviews.requeueCatalogLocalVersion(review, 'ana');
    }
  });
  await syncAll(a, b);
  for (const device of [a, b]) {
    // The requeued version was saved with 10 in stock. Its price of 55 replaces the 60, but the 2
    // sold meanwhile stay sold, which leaves 8.
    expect(await read(device)).toEqual({ salePrice: 55, lots: { [`L1@${CLINIC}`]: 8 } });
  }
});

it('an old change that is sent once more takes back no sale of others', async () => {
  const { a, b, syncAll } = await meetThreeDevices();
  await change(a, move({ [`L1@${CLINIC}`]: 10 }));
  // Read before the sync, while the change that brought the 10 is still waiting to be sent.
  const unsent = (await a.run(({ container }) => container.outbox.listAll())) ?? [];
  await syncAll(a, b);
  await change(b, move({ [`L1@${CLINIC}`]: -3 }));
  await syncAll(b, a);
  // Dated by a clock that ran ahead.
  const updatedAt = '2026-03-12T00:00:00.000Z';
  // Under a new key the copy can't be recognised as a repeat by its key, and its late date makes
  // it look like the newest version. If its lots simply replaced the others, 10 would come back
  // instead of 7.
  const again = unsent.map((item) => ({
    ...item,
    idempotencyKey: 'again',
    payload: { ...item.payload, record: { ...asPlainObject(item.payload.record), updatedAt } },
  }));
  await a.run(({ container }) => container.outbox.putMany(again));
  await syncAll(a, b);
  for (const device of [a, b]) expect(await read(device)).toMatchObject({ lots: { [`L1@${CLINIC}`]: 7 } });
});

/** Where a product's lots hold something else than all entries of the ledger together. */
async function findWrongStock(story: Story): Promise<string[]> {
  const found: string[] = [];
  for (const { device } of [...story.newcomers, ...story.members]) {
    const records = Object.entries(
      (await device.run((program) => program.readRecords(program.container))) ?? {},
    );
    // Names consist of kind and id with a space between, so the space in the prefix keeps out
    // kinds that merely begin alike.
    const listOf = (kind: string) =>
      records.filter(([name]) => name.startsWith(`${kind} `)).map(([, record]) => record);
    const moved = sumLedger(listOf('inventoryMovements'));
    const products = listOf('products').map(normalizeProduct);
    for (const { id, batches, stockQuantity } of products) {
      const lots = quantitiesByLot(batches);
      const expected = moved.get(id) ?? {};
      // A lot known to one side only counts as 0 on the other. One that holds 3 without any
      // movement is thus reported as 3 instead of 0.
      for (const lot of Object.keys({ ...lots, ...expected })) {
        const [holds, should] = [lots[lot] ?? 0, expected[lot] ?? 0];
        if (holds !== should)
          found.push(`${device.name}: ${lot} of ${id} holds ${holds} instead of ${should}`);
      }
      const total = sumQuantities(Object.values(lots));
      if (total !== stockQuantity)
        found.push(`${device.name}: ${id} counts ${stockQuantity} instead of ${total}`);
    }
  }
  return found;
}

/**
 * Adds up signed quantities by product and lot: 10 and -3 give 7. The keys must be built as
 * quantitiesByLot builds them, or each lot would appear twice, once from either side.
 */
function sumLedger(movements: readonly PlainObject[]): Map<string, Record<string, number>> {
  const sums = new Map<string, Record<string, number>>();
  for (const { productId, batchNumber, locationId, quantity } of movements) {
    const lots = sums.get(String(productId)) ?? {};
    const lot = `${batchNumber}@${locationId}`;
    // Rounded at every step, because the sums are compared exactly and fractions such as 0.1 + 0.2
    // would drift.
    lots[lot] = roundQuantity((lots[lot] ?? 0) + Number(quantity));
    sums.set(String(productId), lots);
  }
  return sums;
}

async function tellStory(seed: number): Promise<void> {
  const story = await Story.begin(seed, [
    { name: 'stock', share: 12 },
    { name: 'clients', share: 1 },
  ]);
  await story.happen(60, [...LATER_EVENTS, ...BACKUP_EVENTS]);
  // Before this, devices may rightly differ, so both comparisons have to wait for it.
  await story.settle();
  const found = [...(await findDisagreements(story)), ...(await findWrongStock(story))];
  expect(found, `seed ${seed}`).toEqual([]);
}

it.runIf(SEEDS.length > 0).each(SEEDS)('the stock adds up once more, seed %i', tellStory);

it(
  'all devices end with what everybody did to the stock, whatever happened',
  async () => {
    const end = performance.now() + MINUTES * 60_000;
    // The time is checked between stories, so one may begin just before the end. The two extra
    // minutes in the timeout are there for it.
    for (let told = 0; told < 1 || performance.now() < end; told += 1) {
      await tellStory(drawSeed());
    }
  },
  MINUTES * 60_000 + 120_000,
);
