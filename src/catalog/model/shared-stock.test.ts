/*
 * Two versions of one product went apart from a common one; these cases join them again and check
 * that the movements of both sides add up in the stock, while other fields follow the later edit.
 * `merge` has both sides dated against the common version before it joins them; the three cases
 * about costs call mergeProducts directly. A lot is matched by number and place, and one delivery
 * of it by its sourceReferenceId as well.
 */
import { aProduct } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { dateEdits } from '@/sync/use-cases/records/product-edits.ts';
import { normalizeProductBatch } from './batches.ts';
import type { Product } from './product-record.ts';
import { mergeProducts } from './shared-stock.ts';

/**
 * What `known` holds is spread last, so it can replace even the number, as for ADJ-1 below.
 */
const lot = (quantity: number, known: object = {}) =>
  normalizeProductBatch({ batchNumber: 'L1', quantity, ...known }, '2026-03-10T10:00:00.000Z');
/**
 * The state both sides started from: ten in L1 at a price of 10. Movements are differences from
 * this ten, unless `sent` tells of a later count.
 */
const version = aProduct({ id: 'flunixin', salePrice: 10, batches: [lot(10)] });
const at = (time: string, change: Partial<Product>): Product => ({
  ...version,
  ...change,
  updatedAt: `2026-03-10T${time}:00.000Z`,
});
/**
 * With nothing in `sent`, the phone's own movements are counted from `version`.
 */
const merge = (own: Product, servers: Product, sent = {}) =>
  mergeProducts(
    dateEdits(own, version, 'phone'),
    dateEdits(servers, version, 'office'),
    { version, sent },
    'phone',
  );

// The server's figure takes the phone's difference: 7 - 10 = -3 here, and 8 there, give 5. Where
// both removed the lot, the server has no entry left to take the -10 from, so the lot comes back
// from the common version at -10.
it.each([
  ['both use it', at('11:00', { batches: [lot(7)] }), at('12:00', { batches: [lot(8)] }), 5, 10, ''],
  [
    'the price there, a later sale here',
    at('12:00', { batches: [lot(7)] }),
    at('11:00', { salePrice: 12 }),
    ...([7, 12, ''] as const),
  ],
  [
    'the price here, a later sale there',
    at('11:00', { salePrice: 12 }),
    at('12:00', { batches: [lot(7)] }),
    ...([7, 12, ''] as const),
  ],
  [
    'a corrected date here, a later sale there',
    at('11:00', { batches: [lot(10, { expiryDate: '2027-01-31' })] }),
    at('12:00', { batches: [lot(7)] }),
    ...([7, 10, '2027-01-31'] as const),
  ],
  [
    'both used up the lot and removed it',
    at('11:00', { batches: [] }),
    at('12:00', { batches: [] }),
    -10,
    10,
    '',
  ],
])('counts what both did: %s', (_, own, servers, stockQuantity, salePrice, expiryDate) => {
  const merged = merge(own, servers);
  expect(merged).toMatchObject({
    stockQuantity,
    salePrice,
    batches: [{ quantity: stockQuantity, expiryDate }],
  });
  // ISO times in one format sort as text. The merged product has to be later than the server's,
  // even where the server's was the later of the two.
  expect(merged.updatedAt > servers.updatedAt).toBe(true);
});

// The phone used six. The empty entry can give nothing, so all six come from the one with ten: 0
// and 4, where taking them from the first would give -6 and 10.
it('takes a sale from the lot that has the goods, where an empty one bears the same number', () => {
  const own = at('11:00', { batches: [lot(4)] });
  const entered = (quantity: number) => lot(quantity, { sourceReferenceId: 'entered anew' });
  const { batches } = merge(own, at('12:00', { batches: [lot(0), entered(10)] }));
  expect(batches.map(({ quantity }) => quantity)).toEqual([0, 4]);
});

// The new number reads as -4 in L1 and +4 in L2. The L2 entry comes over whole with its cost of
// 90, and the -4 empties the first L1 entry, which is the renamed delivery itself; that leaves an
// entry of 0, which `held` drops.
it('leaves each delivery of one lot at its cost when the number of another is corrected', () => {
  const delivery = (sourceReferenceId: string, unitCost: number, batchNumber = 'L1') =>
    lot(4, { sourceReferenceId, unitCost, batchNumber });
  const others = [delivery('b', 100), delivery('c', 120)];
  const before = { ...version, batches: [delivery('a', 90), ...others] };
  const own = { ...before, batches: [delivery('a', 90, 'L2'), ...others] };
  const merged = mergeProducts(own, { ...before, salePrice: 12 }, { version: before, sent: {} }, 'phone');
  const held = merged.batches.filter(({ quantity }) => quantity > 0);
  expect(held.map(({ batchNumber, unitCost }) => [batchNumber, unitCost])).toEqual([
    ['L1', 100],
    ['L1', 120],
    ['L2', 90],
  ]);
});

// The phone's total rose from 10 to 34. The new 25 are set apart first, which leaves -1 for the
// earlier delivery: 8 - 1 = 7. Added up as one change of +24, they would all be valued at 100.
it('leaves a new delivery of a lot at its own cost beside what another device used of the earlier one', () => {
  const delivery = (sourceReferenceId: string, unitCost: number, quantity: number) =>
    lot(quantity, { sourceReferenceId, unitCost });
  const before = { ...version, batches: [delivery('a', 100, 10)] };
  const own = { ...before, batches: [delivery('a', 100, 9), delivery('b', 120, 25)] };
  const servers = { ...before, batches: [delivery('a', 100, 8)] };
  const { batches, stockQuantity } = mergeProducts(own, servers, { version: before, sent: {} }, 'phone');
  expect(batches.map(({ quantity, unitCost }) => [quantity, unitCost])).toEqual([
    [7, 100],
    [25, 120],
  ]);
  expect(stockQuantity).toBe(32);
});

it('values goods that one device found as the others of their invoice, whose cost another corrected', () => {
  const bought = (unitCost: number) => lot(10, { sourceReferenceId: 'invoice', unitCost });
  const found = lot(2, { batchNumber: 'ADJ-1', sourceReferenceId: version.id, unitCost: 70 });
  const before = { ...version, batches: [bought(70)] };
  const counted = { ...before, batches: [bought(70), found] };
  const corrected = { ...before, batches: [bought(7)] };
  // Both directions count, as they take different paths: the found lot is either brought over from
  // the phone or already lies at the server.
  for (const [own, servers] of [[counted, corrected] as const, [corrected, counted] as const]) {
    const { batches } = mergeProducts(own, servers, { version: before, sent: {} }, 'phone');
    expect(batches.map(({ quantity, unitCost }) => [quantity, unitCost])).toEqual([
      [10, 7],
      [2, 7],
    ]);
  }
});

// The mark shows that the server's 5 already contains the phone's version with 8. Just 7 - 8 = -1
// is left to add, which gives 4; counted from the ten of `version` it would be 2.
it('counts a sale once whose reply was lost', () => {
  const servers = at('11:00', { batches: [lot(5)], stockMarks: { phone: 'first' } });
  const own = at('12:00', { batches: [lot(7)] });
  expect(merge(own, servers, { first: { 'L1@stock-location-clinic-default': 8 } }).stockQuantity).toBe(4);
});

// The very same object is asked for, so dateEdits, too, has to hand back its argument when a sale
// is all that changed.
it("gives the server's product when it lacks nothing", () => {
  const servers = at('12:00', { batches: [lot(7)] });
  expect(merge(version, servers)).toBe(servers);
});

it('lays the later of two edits over the earlier one, and dates nothing anew', () => {
  const own = at('11:00', { salePrice: 12, notes: 'Na geladeira' });
  expect(merge(own, at('12:00', { salePrice: 15 }))).toMatchObject({
    ...{ salePrice: 15, notes: 'Na geladeira' },
    updatedAt: '2026-03-10T12:00:00.001Z',
  });
});

// The sale at 18:00 makes that product the later one as a whole, but its fieldHlc still bears the
// stamp of the morning's price. That stamp decides, whichever side is the server's.
it('keeps the later price, though the device with the earlier one sold the product since', () => {
  const [morning, afternoon] = [at('09:00', { salePrice: 12 }), at('15:00', { salePrice: 15 })];
  const { fieldHlc = {} } = dateEdits(morning, version, 'phone');
  const sold = at('18:00', { salePrice: 12, batches: [lot(7)], fieldHlc });
  expect(merge(sold, afternoon)).toMatchObject({ salePrice: 15, stockQuantity: 7 });
  expect(merge(afternoon, sold)).toMatchObject({ salePrice: 15, stockQuantity: 7 });
});

// The lot's time is compared with the one in `version`. Unmoved at the server, it takes the
// phone's 11:00, by which a later adjustment can recognise the count; moved there, it keeps 11:30,
// and 9 - 9 leaves 0.
it('knows when it last counted a lot, unless another device has moved that lot, too', () => {
  const [counted, sold] = ['2026-03-10T11:00:00.000Z', '2026-03-10T11:30:00.000Z'];
  const own = at('11:00', { batches: [{ ...lot(1), updatedAt: counted }] });
  expect(merge(own, at('12:00', { salePrice: 12 })).batches).toMatchObject([
    { quantity: 1, updatedAt: counted },
  ]);
  const theirs = at('12:00', { batches: [{ ...lot(9), updatedAt: sold }] });
  expect(merge(own, theirs).batches).toMatchObject([{ quantity: 0, updatedAt: sold }]);
});
