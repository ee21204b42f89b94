/*
 * Plays people who buy, sell, move and recount stock at random, and keeps a ledger of it. Each
 * save chooses a product and an operation, and changeStock applies that operation to the product's
 * lots. In the same transaction it compares the lots before and after, and writes one movement for
 * each lot whose quantity differs. The operations only turn one list of lots into another and know
 * nothing of the ledger, so a further one needs no bookkeeping of its own.
 */
import { normalizeProductBatch } from '@/catalog/model/batches.ts';
import { createEmptyInventoryMovement } from '@/catalog/model/movements.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { roundQuantity, sumQuantities } from '@/catalog/model/quantity.ts';
import { quantitiesByLot } from '@/catalog/model/shared-stock.ts';
import type { ProductBatch } from '@/catalog/model/stock-types.ts';
import { createId } from '@/lib/ids.ts';
import { writingTo } from '@/store/transactions.ts';
import type { RecordWriters, Stores } from '@/store/types.ts';
import { aProduct } from '../../support/records.ts';
import type { Work } from './work.ts';

type ChangeLots = (lots: readonly ProductBatch[], amount: number) => ProductBatch[];

const PLACES = ['stock-location-clinic-default', 'truck', 'kit'];
/** Few, so that all devices change the same ones. */
const MAX_PRODUCTS = 3;

/** Each writes into the ledger how it changed each lot: together they tell what must be there in the end. */
export function workOnStock(records: RecordWriters, { products }: Pick<Stores, 'products'>): Work {
  return {
    listIds: async () => [],
    async save() {
      const ids = (await products.list()).map(({ id }) => id).sort();
      const id = (ids.length === MAX_PRODUCTS && pick(ids)) || createId('product');
      // The amount is a whole number from 1 to 5. The fallback is there for the type: pick gives
      // undefined only for an empty list.
      await changeStock(records, id, pick(OPERATIONS) ?? sell, 1 + Math.floor(Math.random() * 5));
      return null;
    },
  };
}

async function changeStock(
  records: RecordWriters,
  id: string,
  change: ChangeLots,
  amount: number,
): Promise<void> {
  // Product and movements are written in one transaction, so that neither is stored without the
  // other.
  await writingTo('products', 'inventoryMovements').run(async () => {
    let before: readonly ProductBatch[] = [];
    const after = await records.products.change(id, (stored) => {
      before = stored?.batches ?? [];
      // A product that isn't stored yet begins with a purchase, because the other operations need
      // a lot to work on.
      return withLots(stored ?? aProduct({ id }), stored ? change(before, amount) : buy(before, amount));
    });
    const [held, holds] = [quantitiesByLot(before), quantitiesByLot(after.batches)];
    // A lot can be on one side only: a new one counts as 0 before, a forgotten one as 0 after.
    // Moving 3 from truck to kit gives two movements, -3 and 3.
    for (const lot of Object.keys({ ...held, ...holds })) {
      const quantity = roundQuantity((holds[lot] ?? 0) - (held[lot] ?? 0));
      if (quantity !== 0) await noteChange(records, id, lot, quantity);
    }
  });
}

async function noteChange(records: RecordWriters, productId: string, lot: string, quantity: number) {
  const [batchNumber = '', locationId = ''] = lot.split('@');
  const id = createId('inventory-movement');
  const movement = { ...createEmptyInventoryMovement(), id, productId, batchNumber, locationId, quantity };
  await records.inventoryMovements.change(id, () => movement);
}

/**
 * Doesn't stop at zero: selling 5 from a lot of 2 leaves -3.
 */
const sell: ChangeLots = (lots, amount) => changeLot(lots, pick(lots), -amount);

const buy: ChangeLots = (lots, amount) => {
  // Two devices can give the same number, and several lots of one number lie in different places.
  const batchNumber = Math.random() < 0.5 ? createId('lot') : `ADJ-${amount % 2}`;
  const lot = newLot(batchNumber, pick(PLACES) ?? 'truck');
  const known = lots.find(
    (other) => other.batchNumber === batchNumber && other.locationId === lot.locationId,
  );
  return known ? changeLot(lots, known, amount * 2) : [...lots, { ...lot, quantity: amount * 2 }];
};

const transfer: ChangeLots = (lots, amount) => {
  const from = pick(lots);
  const locationId = pick(PLACES) ?? 'truck';
  // Moves no more than is there: 3 when 5 are asked of a lot of 3. An empty or negative lot moves
  // nothing.
  const moved = Math.min(amount, from?.quantity ?? 0);
  if (!from || moved <= 0 || from.locationId === locationId) return [...lots];
  const there = lots.find((lot) => lot.batchNumber === from.batchNumber && lot.locationId === locationId);
  // changeLot copies only the lot that it changes, so `there` is still the same object in this
  // list and can be found by identity.
  const left = changeLot(lots, from, -moved);
  if (there) return changeLot(left, there, moved);
  return [...left, { ...newLot(from.batchNumber, locationId), quantity: moved }];
};

const recount: ChangeLots = (lots, amount) => {
  const counted = pick(lots);
  // The difference brings the lot to exactly amount * 3: with amount 2, a lot of 7 changes by -1
  // to 6.
  return changeLot(lots, counted, amount * 3 - (counted?.quantity ?? 0));
};

/** Takes the rest of a purchase out again, and forgets all empty lots. */
const reverse: ChangeLots = (lots) => {
  const bought = pick(lots);
  return changeLot(lots, bought, -(bought?.quantity ?? 0)).filter(({ quantity }) => quantity !== 0);
};

const OPERATIONS = [...[sell, sell, sell, sell, sell], ...[buy, transfer, recount, reverse]];

function withLots(product: Product, batches: ProductBatch[]): Product {
  return { ...product, batches, stockQuantity: sumQuantities(batches.map(({ quantity }) => quantity)) };
}

function changeLot(
  lots: readonly ProductBatch[],
  changed: ProductBatch | undefined,
  quantity: number,
): ProductBatch[] {
  // Lots are compared by identity, so `changed` must come from this very list. With undefined,
  // nothing changes.
  return lots.map((lot) =>
    lot === changed ? { ...lot, quantity: roundQuantity(lot.quantity + quantity) } : lot,
  );
}

function newLot(batchNumber: string, locationId: string): ProductBatch {
  return normalizeProductBatch({ batchNumber, locationId }, new Date().toISOString());
}

function pick<Option>(options: readonly Option[]): Option | undefined {
  return options[Math.floor(Math.random() * options.length)];
}
