/*
 * Checks how text typed into the product form becomes a product, and how the costs of lots and the
 * prices of sale units follow. An edit holds the form as it was opened beside the form as typed;
 * `open` makes one, `type` changes its typed side, and applyProductForm lays it over the stored
 * product. The first cases cover stored products, the next ones new products and markups, and the
 * last group the link between the product's price and its default sale unit.
 */
import { aProduct } from '@tests/support/records.ts';
import { describe, expect, it } from 'vitest';
import { normalizeProductBatch } from './batches.ts';
import { applyProductForm, type EditedProduct, readCountedStock } from './edited-product.ts';
import { createEmptyPosology } from './posology.ts';
import { type ProductForm, productToForm } from './product-form.ts';
import type { Product } from './product-record.ts';
import { createSaleUnitForm, deriveSaleUnitCode, isProductPriceCharged } from './sale-unit-form.ts';
import { computeSaleUnitPrice } from './sale-units.ts';
import { changeProductFields, changeSaleUnit } from './shared-sale-unit.ts';

const NOW = '2026-03-10T13:00:00.000Z';

/**
 * The markup fits the prices: 15 / 10.12345 is 1.4817. The long cost and the factor of 1.125 would
 * show it if a pass through the form's text rounded them.
 */
const soro = aProduct({
  id: 'product_soro',
  name: 'Soro',
  code: 'SORO',
  realCost: 10.12345,
  salePrice: 15,
  markupPercent: 48.17,
  conversionFactor: 1.125,
  stockQuantity: 16,
  supplierId: 'campo-alto',
  supplierName: 'Campo Alto',
  eanAliases: [{ code: '789', source: 'xml', createdAt: NOW, packagingId: 'caixa' }],
});

/** Types into an open form as its page does. */
function type(edited: EditedProduct, changes: Partial<ProductForm>): EditedProduct {
  // changeProductFields gets the whole edit because one field can move others: a typed sale price
  // may also change a sale unit.
  return { ...edited, typed: { ...edited.typed, ...changeProductFields(edited, changes) } };
}

/**
 * Both sides start as the same form, so nothing counts as typed yet. Without a product this is the
 * form of a new one.
 */
function open(product?: Product): EditedProduct {
  const form = productToForm(product);
  return { opened: form, typed: form };
}

describe('a stored product', () => {
  it('changes in nothing that nobody typed, and shows no number that its field refuses', () => {
    // The field shows a markup of -98.33 as "0", yet saving must not write that 0 back, as nobody
    // typed it.
    const sold = { ...soro, markupPercent: -98.33 };
    // Saved at the product's own updatedAt, so that the date cannot make the two differ.
    expect(applyProductForm(sold, open(sold), soro.updatedAt)).toEqual(sold);
    expect(open(sold).typed.markupPercent).toBe('0');
  });

  // An emptied price keeps the old one, while "0" is a real price. The dot separates thousands in
  // "1.500,00" but decimals in "0.125". A typed supplier name clears the id of the former
  // supplier. Alias 789 keeps its stored entry with its packaging, and the trailing comma adds
  // none.
  it.each<[Partial<ProductForm>, Partial<Product>]>([
    [{ salePrice: '' }, { salePrice: 15 }],
    [{ salePrice: '0' }, { salePrice: 0 }],
    [{ salePrice: '1.500,00' }, { salePrice: 1500 }],
    [{ conversionFactor: '0.125' }, { conversionFactor: 0.125 }],
    [{ validityMonths: '18,9' }, { validityMonths: 18 }],
    [{ supplierName: 'Vetmax' }, { supplierName: 'Vetmax', supplierId: '' }],
    [
      { eanAliasesText: '789; 456\n123,' },
      {
        eanAliases: [...soro.eanAliases, ...['456', '123'].map((code) => expect.objectContaining({ code }))],
      },
    ],
  ])('takes %o as %o', (typed, expected) => {
    expect(applyProductForm(soro, type(open(soro), typed), NOW)).toMatchObject(expected);
  });

  it('keeps what another window saved meanwhile, also in the same sale unit', () => {
    // This form was opened while the price was 15 and still says so. As that text did not change,
    // the save below must leave the 18 that was stored in between, in the product and in its sale
    // unit.
    const renamed = type(open(soro), { name: 'Soro fisiológico' });
    const repriced = applyProductForm(soro, type(open(soro), { salePrice: '18' }), NOW);
    const product = applyProductForm({ ...repriced, notes: 'Outra janela' }, renamed, NOW);
    expect(product).toMatchObject({ name: 'Soro fisiológico', salePrice: 18, notes: 'Outra janela' });
    expect(product.saleUnits).toMatchObject([{ displayName: 'Soro fisiológico', price: 18 }]);
  });

  // Each row gives the stored cost, where the lots came from and the cost expected after typing
  // 9,8. Lots that came with the product itself are corrected. One from another source is
  // corrected when its cost is 0 or a hundred times off, as 980 is, but keeps a believable 10.5,
  // and then the product's own lot and the average keep it too.
  it.each([
    ['corrects', 0, [soro.id], 9.8],
    ['corrects', 980, [soro.id], 9.8],
    ['corrects', 10.5, [soro.id], 9.8],
    ['corrects', 980, [soro.id, 'nota'], 9.8],
    ['corrects', 0, [soro.id, 'nota'], 9.8],
    ['keeps', 10.5, [soro.id, 'nota'], 10.5],
  ])('%s a cost of %d also for goods of %o', (_, realCost, sources, expected) => {
    const batches = sources.map((sourceReferenceId) =>
      normalizeProductBatch({ quantity: 8, unitCost: realCost, sourceReferenceId }, NOW),
    );
    const stored = aProduct({ ...soro, realCost, avgCost: realCost, stockQuantity: 0, batches });
    const product = applyProductForm(stored, type(open(stored), { realCost: '9,8' }), NOW);
    const costs = [product.avgCost, ...product.batches.map(({ unitCost }) => unitCost)];
    // Equal costs collapse in a set, so one member proves that the average and the lots agree.
    expect(new Set(costs)).toEqual(new Set([expected]));
  });

  it('averages the missing cost of its first goods with what later ones cost', () => {
    const batches = [
      normalizeProductBatch({ quantity: 5, unitCost: 0, sourceReferenceId: soro.id }, NOW),
      normalizeProductBatch({ quantity: 10, unitCost: 36, sourceReferenceId: 'nota' }, NOW),
    ];
    // The stored average of 24 counts the first five as free: (5 × 0 + 10 × 36) / 15.
    const costs = { realCost: 36, avgCost: 24, lastCost: 36 };
    const stored = aProduct({ ...soro, ...costs, salePrice: 62, stockQuantity: 15, batches });
    const product = applyProductForm(stored, type(open(stored), { realCost: '30' }), NOW);
    // The typed 30 goes to the lot without a cost, and the other keeps its 36: (5 × 30 + 10 × 36)
    // / 15 = 34.
    expect(product).toMatchObject({ avgCost: 34, batches: [{ unitCost: 30 }, { unitCost: 36 }] });
  });

  it('gives its first goods what the next ones cost, not the last, when only its price is typed', () => {
    const lots = [
      { unitCost: 0, sourceReferenceId: soro.id },
      { unitCost: 30, sourceReferenceId: 'nota' },
      { unitCost: 80, sourceReferenceId: 'outra' },
    ];
    // The lots carry no dates, so the fallback time becomes their createdAt: January, February and
    // March. The first lot must take the 30 of February, not the 80 of March, which is also the
    // product's current cost.
    const batches = lots.map((lot, month) =>
      normalizeProductBatch({ ...lot, quantity: 5 }, `2026-0${month + 1}-05T12:00:00.000Z`),
    );
    const stored = aProduct({ ...soro, realCost: 80, lastCost: 80, stockQuantity: 15, batches });
    const { batches: priced } = applyProductForm(stored, type(open(stored), { salePrice: '110' }), NOW);
    expect(priced.map(({ unitCost }) => unitCost)).toEqual([30, 30, 80]);
  });

  it('leaves older goods at their own cost when the last is mistyped, and typed anew', () => {
    const batches = [30, 66].map((unitCost) =>
      normalizeProductBatch({ quantity: 1, unitCost, sourceReferenceId: 'nota' }, NOW),
    );
    // The average of 48 is that of one item at 30 and one at 66.
    const stored = aProduct({ ...soro, realCost: 66, avgCost: 48, lastCost: 66, batches, stockQuantity: 2 });
    // The second form is opened from the result of the first save, so the slip has to be undone
    // from stored data alone. The lot at 30 must survive both saves.
    const slip = applyProductForm(stored, type(open(stored), { realCost: '660' }), NOW);
    const product = applyProductForm(slip, type(open(slip), { realCost: '66' }), NOW);
    expect(product).toMatchObject({ realCost: 66, avgCost: 48, lastCost: 66, batches });
  });

  it('corrects the cost of the entry where it was typed', () => {
    const costs = { baseCost: 150, realCost: 150, avgCost: 150, lastCost: 150 };
    const batches = [
      normalizeProductBatch({ quantity: 100, unitCost: 150, sourceReferenceId: soro.id }, NOW),
    ];
    // The single lot refers to the product itself, so the base cost typed below replaces its 150
    // as well as the real and the average cost.
    const stored = aProduct({ ...soro, ...costs, batches });
    const corrected = { realCost: 1.5, avgCost: 1.5, batches: [{ unitCost: 1.5 }] };
    expect(applyProductForm(stored, type(open(stored), { baseCost: '1,50' }), NOW)).toMatchObject(corrected);
  });

  it('edits and removes doses of early versions, which have no id', () => {
    // Both doses have the same empty id, so an id cannot tell which one was edited and which was
    // removed.
    const early = aProduct({
      posologies: ['Equino', 'Bovino'].map((species) => ({ ...createEmptyPosology(species), id: '' })),
    });
    const edited = open(early);
    const posologies = edited.typed.posologies
      .filter(({ species }) => species !== 'Bovino')
      .map((line) => ({ ...line, minMgPerKg: 1.1 }));
    expect(applyProductForm(early, type(edited, { posologies }), NOW).posologies).toMatchObject([
      { species: 'Equino', minMgPerKg: 1.1 },
    ]);
  });

  it('reads a count only when somebody typed another one', () => {
    // "16,0" is the 16 already stored and an empty field is no count, so both give undefined; a
    // negative count is passed on as typed.
    const counted = (stockQuantity: string) => readCountedStock(type(open(soro), { stockQuantity }));
    expect(['16,0', '', '2,5', '-3'].map(counted)).toEqual([undefined, undefined, 2.5, -3]);
  });
});

it('sells a new product by the name and for the price that were typed', () => {
  const form = type(open(), { name: 'Flunixin', salePrice: '57,90', unit: 'fr', baseCost: '35' });
  const product = applyProductForm(undefined, form, NOW);
  // One typed base cost fills the three costs of a new product.
  expect(product).toMatchObject({ id: form.opened.id, realCost: 35, avgCost: 35, lastCost: 35 });
  // Nobody added a sale unit: the default one is made from the product's fields. Its markup is
  // 57.90 / 35 = 1.6543, or 65.43 percent.
  expect(product.saleUnits).toMatchObject([
    { displayName: 'Flunixin', saleUnit: 'FR', price: 57.9, markupPercent: 65.43, isDefault: true },
  ]);
});

// A factor of 0,1 makes the bag ten kilos, which cost 100. The given price of 120 is proposed
// again, and a least markup of 60 percent raises it to 160. The kilo, sold at 15 for a cost of 10,
// would have led to 150.
it.each([
  ['the price it was given', {}, 120],
  ['the least markup that was typed', { minMarkupPercent: '60' }, 160],
])('proposes a new bag of ten kilos by %s, not by the markup of a kilo', (_case, typed, proposed) => {
  const stored = { ...soro, realCost: 10, batches: [] };
  const kilo = open(stored);
  const bag = {
    ...createSaleUnitForm(kilo.typed, false),
    conversionFactorToBase: '0,1',
    price: '120',
    ...typed,
  };
  const product = applyProductForm(stored, type(kilo, { saleUnits: [...kilo.typed.saleUnits, bag] }), NOW);
  expect(product.saleUnits.map((unit) => computeSaleUnitPrice(10, unit))).toEqual([15, proposed]);
});

it('leaves syringes at their cost that are sold cheaper since a generic one came', () => {
  // The new price of 190 lies below the 265 of the older lot. That must not pass for a mistyped
  // cost, so both lots are expected back unchanged.
  const batches = [265, 79].map((unitCost) =>
    normalizeProductBatch({ quantity: 3, unitCost, sourceReferenceId: 'nota' }, NOW),
  );
  const saleUnits = soro.saleUnits.map((unit) => ({ ...unit, price: 420 }));
  const priced = { ...soro, salePrice: 420, saleUnits, realCost: 79, lastCost: 79 };
  const stored = aProduct({ ...priced, stockQuantity: 6, batches });
  expect(applyProductForm(stored, type(open(stored), { salePrice: '190' }), NOW)).toMatchObject({
    salePrice: 190,
    batches,
  });
});

it('proposes no more for gloves than they earn, once their cost is ten times what an invoice told', () => {
  // 0.50 / 0.03 is 16.6667, hence 1566.67 percent.
  const earned = { markupPercent: 1566.67, minMarkupPercent: 1566.67 };
  const saleUnits = soro.saleUnits.map((unit) => ({ ...unit, ...earned, price: 0.5 }));
  const batches = [normalizeProductBatch({ quantity: 400, unitCost: 0.03, sourceReferenceId: 'nota' }, NOW)];
  const costs = { realCost: 0.03, avgCost: 0.03, lastCost: 0.03 };
  const stored = aProduct({ ...soro, ...costs, saleUnits, batches, stockQuantity: 0 });
  const product = applyProductForm(stored, type(open(stored), { realCost: '0,30' }), NOW);
  // At the corrected cost of 0.30 the price of 0.50 earns 66.67 percent, so a cost of 0.33 leads
  // to 0.55. The old markup would have proposed 5.50.
  expect(product.saleUnits.map((unit) => computeSaleUnitPrice(0.33, unit))).toEqual([0.55]);
});

// Only a count is typed, yet the markup is renewed from the price of 66. With lots at 40 and 20 it
// is measured against 40: 66 / 40 = 1.65, and 42 × 1.65 = 69.30. With the one lot at 20 it is 3.3,
// which gives 138.60.
it.each([
  ['once bought at half its cost', [40, 20], 48, 69.3],
  ['bought for the first time', [20], 30, 138.6],
])('counted, is proposed by what it earns: %s', (_case, lots, markupPercent, proposed) => {
  const batches = lots.map((unitCost) =>
    normalizeProductBatch({ quantity: 4, unitCost, sourceReferenceId: 'nota' }, NOW),
  );
  const least = { markupPercent, minMarkupPercent: 30 };
  const saleUnits = soro.saleUnits.map((unit) => ({ ...unit, ...least, price: 66 }));
  const stored = aProduct({ ...soro, realCost: 20, lastCost: 20, saleUnits, batches, stockQuantity: 0 });
  const product = applyProductForm(stored, type(open(stored), { stockQuantity: '7' }), NOW);
  expect(product.saleUnits.map((unit) => computeSaleUnitPrice(42, unit))).toEqual([proposed]);
});

// The markup follows the cost, as 195 / 162 = 1.2037 gives 20.37 percent, but the least markup
// stays at 30. In the second row 195 / 150 leads back to 30.
it.each([
  ['a supplier raises its price', ['162'], 20.37],
  ['its cost is mistyped, and typed anew', ['1500', '150'], 30],
])('keeps the least markup of the clinic when %s', (_case, costs, markupPercent) => {
  const least = { markupPercent: 30, minMarkupPercent: 30 };
  const saleUnits = soro.saleUnits.map((unit) => ({ ...unit, ...least, price: 195 }));
  const stored = aProduct({ ...soro, saleUnits, realCost: 150, lastCost: 150 });
  // Each cost is typed into a form opened from the product saved before it.
  const product = costs.reduce(
    (before, realCost) => applyProductForm(before, type(open(before), { realCost }), NOW),
    stored,
  );
  expect(product.saleUnits).toMatchObject([{ markupPercent, minMarkupPercent: 30 }]);
});

describe('the default sale unit', () => {
  const [unit = createSaleUnitForm(open(soro).typed, true)] = open(soro).typed.saleUnits;
  // Types into the row of one sale unit, found by its id. The result is merged into the whole
  // form, since the product's price may change with it.
  const typeInRow = (edited: EditedProduct, changes: object) => ({
    ...edited,
    typed: { ...edited.typed, ...changeSaleUnit(edited, unit.id, changes) },
  });
  // The product's price, then that of the first sale unit.
  const read = ({ typed }: EditedProduct) => [typed.salePrice, typed.saleUnits[0]?.price];

  it('has the price of the product, whichever of the two is typed', () => {
    expect(read(typeInRow(open(soro), { price: '20' }))).toEqual(['20', '20']);
    expect(read(type(open(soro), { salePrice: '20' }))).toEqual(['20', '20']);
  });

  it('has one of its own once it is another quantity', () => {
    // With 500 to a stock unit, the row no longer sells what the product's price is for. The 0,20
    // typed next therefore leaves the 15 alone, and that price no longer counts as charged.
    const millilitres = typeInRow(open(soro), { conversionFactorToBase: '500' });
    const priced = typeInRow(millilitres, { price: '0,20' });
    expect(read(priced)).toEqual(['15', '0,20']);
    expect([open(soro), priced].map(({ typed }) => isProductPriceCharged(typed))).toEqual([true, false]);
  });

  it('begins with its share of the price, until somebody types another', () => {
    const added = createSaleUnitForm(open(soro).typed, false);
    const begun = { ...open(soro), typed: { ...open(soro).typed, saleUnits: [unit, added] } };
    const typeInNew = (edited: EditedProduct, changes: object) => ({
      ...edited,
      typed: { ...edited.typed, ...changeSaleUnit(edited, added.id, changes) },
    });
    // The share is the price divided by the factor: 15 / 0.0833 is about 180, and 15 / 10 is 1.50.
    const dozen = typeInNew(begun, { conversionFactorToBase: '0,0833' });
    expect(dozen.typed.saleUnits[1]?.price).toBe('180');
    const ofTen = typeInNew(dozen, { conversionFactorToBase: '10' });
    expect(ofTen.typed.saleUnits[1]?.price).toBe('1,50');
    // A typed price ends this: by its share the unit would now cost 0.15, but it keeps the 2.
    const priced = typeInNew(typeInNew(ofTen, { price: '2' }), { conversionFactorToBase: '100' });
    expect(priced.typed.saleUnits.map(({ price }) => price)).toEqual([unit.price, '2']);
  });

  it('sold by the dose, takes the price of a dose that is typed for the product', () => {
    // The unit has the same 15 as the product in spite of its factor, so the typed 20 is taken
    // over whole and not divided by 10.
    const saleUnits = soro.saleUnits.map((each) => ({ ...each, conversionFactorToBase: 10 }));
    expect(read(type(open({ ...soro, saleUnits }), { salePrice: '20' }))).toEqual(['20', '20']);
  });

  it.each([
    ['bottles', 1, 500],
    ['millilitres', 0.002, 1],
  ])(
    'leaves the price of the product to the bottle that has it, in a stock of %s sold by the millilitre',
    (_stock, bottle, millilitre) => {
      // The bottle comes first and keeps the id and the price of 15, while the millilitre is the
      // default at 0.20. The link must follow the shared price, not the default mark, and hold
      // whether the stock counts bottles or millilitres.
      const saleUnits = soro.saleUnits.flatMap((each) => [
        { ...each, isDefault: false, conversionFactorToBase: bottle },
        { ...each, id: 'ml', saleUnit: 'ML', conversionFactorToBase: millilitre, price: 0.2 },
      ]);
      const edited = open({ ...soro, saleUnits });
      expect(read(type(edited, { salePrice: '20' }))).toEqual(['20', '20']);
      expect(read(typeInRow(edited, { price: '20' }))).toEqual(['20', '20']);
    },
  );

  it('has its name mended with that of the product, as have all that bear it', () => {
    const saleUnits = soro.saleUnits.flatMap((each) => [
      each,
      { ...each, id: 'ml', isDefault: false, conversionFactorToBase: 500, price: 0.2 },
    ]);
    // The name reaches both units because both bore the old one; the price reaches only the unit
    // that shared it.
    const mended = type(open({ ...soro, saleUnits }), { name: 'Soro fisiológico', salePrice: '20' });
    expect(mended.typed.saleUnits).toMatchObject([
      { displayName: 'Soro fisiológico', price: '20' },
      { displayName: 'Soro fisiológico', price: '0,20' },
    ]);
  });

  it('keeps a name that was typed for it', () => {
    const named = typeInRow(open(soro), { displayName: 'Frasco' });
    expect(type(named, { name: 'Frasco' }).typed.saleUnits[0]?.displayName).toBe('Frasco');
    // This unit is called "Frasco" while the product is still "Soro". Typing "Frasco grande"
    // passes through "Frasco", and at that moment the names are equal by chance; the unit must not
    // be renamed along with the product.
    const own = { ...soro, saleUnits: soro.saleUnits.map((each) => ({ ...each, displayName: 'Frasco' })) };
    const passing = type(type(open(own), { name: 'Frasco' }), { name: 'Frasco grande' });
    expect(passing.typed.saleUnits[0]?.displayName).toBe('Frasco');
  });

  it('keeps the price and the factor whose fields were emptied', () => {
    const sold = { conversionFactorToBase: 500, price: 0.2 };
    const stored = { ...soro, saleUnits: soro.saleUnits.map((each) => ({ ...each, ...sold })) };
    // An emptied field means no change here, not zero.
    const emptied = typeInRow(open(stored), { price: '', conversionFactorToBase: '' });
    expect(applyProductForm(stored, emptied, NOW).saleUnits).toMatchObject([sold]);
    // The same holds when the product's own price is emptied: its sale unit stays at 15.
    const unpriced = applyProductForm(soro, type(open(soro), { salePrice: '' }), NOW);
    expect(unpriced.saleUnits).toMatchObject([{ price: 15 }]);
  });

  it('counts as one stock unit when its factor is 0, and has a code made of its names', () => {
    // A factor of 0 cannot serve as a divisor for prices, so it is saved as 1.
    const product = applyProductForm(soro, typeInRow(open(soro), { conversionFactorToBase: '0' }), NOW);
    expect(product.saleUnits[0]?.conversionFactorToBase).toBe(1);
    const form = { ...open().typed, name: 'Soro fisiológico 500 mL' };
    // An empty code is derived from the product's name and the sale unit: accents go, letters
    // become capitals and spaces become hyphens.
    expect(deriveSaleUnitCode({ code: '', saleUnit: 'fr' }, form)).toBe('SORO-FISIOLOGICO-500-ML-FR');
  });
});
