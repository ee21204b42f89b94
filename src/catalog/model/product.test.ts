/*
 * Pins down what reading a stored product has to guarantee: a full record from almost nothing, no
 * failure on malformed values, and the same result when its own output is read again. The later
 * groups cover the rules that combine several fields: recorded stock against lots, the need for a
 * lot number, and the choice of exactly one main picture.
 */
import { describe, expect, it } from 'vitest';
import { createEmptyProduct } from './new-product.ts';
import { normalizeProduct } from './product.ts';
import { getPrimaryProductAsset } from './product-assets.ts';

it('reads a record that holds only an id as a full product', () => {
  const product = normalizeProduct({ id: 'p1' });
  expect(product).toMatchObject({
    schemaVersion: 8,
    status: 'ATIVO',
    syncStatus: 'synced',
    especie: 'Equino',
    unit: 'UN',
    markupPercent: 30,
    leadTimeDays: 7,
    targetCoverageDays: 30,
    alertDaysBeforeExpiry: 30,
    criticalDaysBeforeExpiry: 7,
    removalDaysBeforeExpiry: 0,
    batches: [],
  });
  // The record has no sale unit, so one is generated. Its id is built from the product's id and
  // thus stays the same at each reading.
  expect(product.saleUnits.map((unit) => [unit.id, unit.isDefault])).toEqual([['legacy:p1:default', true]]);
  // A new product starts from other values than an old record with gaps: no species, not yet
  // synced, and no sale unit until one is made.
  expect(createEmptyProduct()).toMatchObject({ especie: '', syncStatus: 'pending_create', saleUnits: [] });
});

it('survives what no version of the system wrote', () => {
  const broken = {
    name: 7,
    code: {},
    batches: [null, 'x'],
    saleUnits: {},
    assets: 'x',
    posologies: [3],
    salePrice: '9',
  };
  // A number becomes text, but text doesn't become a number: the name 7 reads as "7", the price
  // "9" as 0.
  expect(normalizeProduct(broken)).toMatchObject({
    name: '7',
    code: '',
    assets: [],
    salePrice: 0,
    stockQuantity: 0,
  });
  expect(normalizeProduct(null).id).toBe('');
});

it('gives back what it has read without a change', () => {
  const once = normalizeProduct({
    id: 'p1',
    code: 'SORO',
    stockQuantity: 10,
    minimumStock: 4,
    realCost: 12.5,
    batches: [{ batchNumber: 'L1', quantity: 7, status: 'blocked', auditTrail: [{ reason: 'x' }, 1] }],
    eanAliases: [{ code: ' 789 ' }, { code: '' }],
    packagings: [{ gtin: '789' }, {}],
    commercialAliases: [{ name: 'Soro' }, { brand: 'só a marca' }],
    posologies: [{ minMgPerKg: '2,5' }],
    unknownField: 1,
  });
  // The clone shares no object with the first result, so equality can't come from identity.
  // Generated ids and times must be kept, and the lot for surplus stock mustn't be added twice.
  expect(normalizeProduct(structuredClone(once))).toStrictEqual(once);
  expect(once).toMatchObject({ safetyStockQuantity: 4, avgCost: 12.5, lastCost: 12.5 });
  // Each list loses its second entry: the empty barcode, the empty packaging, and the alias with a
  // brand alone.
  expect([once.eanAliases, once.packagings, once.commercialAliases].map((list) => list.length)).toEqual([
    1, 1, 1,
  ]);
});

describe('stock and lots', () => {
  it.each([
    [10, 7, 10, ['L1', 'LEGACY-normalize-SORO']],
    [10, 12, 12, ['L1']],
    [-2, -2, -2, ['L1']],
  ])('a recorded stock of %d with lots of %d reads as %d', (stockQuantity, inLots, stock, numbers) => {
    // The product has no cost of its own here, so the lot added in the first case takes its 3 from
    // L1.
    const batches = [{ batchNumber: 'L1', quantity: inLots, unitCost: 3 }];
    const product = normalizeProduct({ id: 'p1', code: 'SORO', stockQuantity, batches });
    expect(product.stockQuantity).toBe(stock);
    expect(product.batches.map((batch) => batch.batchNumber)).toEqual(numbers);
    expect(product.batches.at(-1)?.unitCost).toBe(3);
  });

  it.each([
    [{ controlado: true }, true],
    [{ validityMonths: 12 }, true],
    [{ controlado: true, requiresLot: false }, false],
    [{}, false],
  ])('%o requires a lot: %s', (stored, requiresLot) => {
    // An explicit false wins even for a controlled product; the last case has nothing that asks
    // for tracing.
    expect(normalizeProduct(stored).requiresLot).toBe(requiresLot);
  });
});

describe('pictures', () => {
  // The blob id counts as content; without any, the asset would be dropped before a main picture
  // is chosen.
  const picture = (id: string, fields: object = {}) => ({ id, localBlobId: `blob-${id}`, ...fields });
  const read = (...assets: object[]) => normalizeProduct({ id: 'p1', assets });

  it.each([
    [
      'the first of two flagged ones',
      [picture('b', { isPrimary: true, sortOrder: 1 }), picture('a', { isPrimary: true })],
      'a',
    ],
    [
      'the one that the user chose over the first of that kind',
      [
        picture('a', { kind: 'primary', isPrimary: false }),
        picture('b', { kind: 'front', isPrimary: true, sortOrder: 1 }),
      ],
      'b',
    ],
    [
      'one of that kind where none is flagged',
      [picture('a'), picture('b', { kind: 'primary', sortOrder: 1 })],
      'b',
    ],
    ['the first where nothing tells', [picture('a'), picture('b')], 'a'],
  ])('has as its main one %s', (_, assets, mainId) => {
    const product = read(...assets);
    expect(getPrimaryProductAsset(product)?.id).toBe(mainId);
    expect(product.assets.filter((asset) => asset.isPrimary)).toHaveLength(1);
  });

  it('drops an asset without any content, and fills in the rest', () => {
    const { assets } = read(
      { id: 'lost', storageKey: ' ' },
      picture('a', { mimeType: 'image/gif', fileName: 'foto.gif' }),
    );
    // A storage key of one space counts as none.
    expect(assets).toHaveLength(1);
    expect(assets[0]).toMatchObject({
      productId: 'p1',
      kind: 'primary',
      storageKey: 'blob-a',
      fileNameOriginal: 'foto.gif',
      mimeType: 'image/jpeg',
      syncStatus: 'pending',
    });
  });
});
