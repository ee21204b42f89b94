/*
 * Runs invoices through a test clinic to show that correcting a wrongly counted entry ends where a
 * right one would have ended. A table of goods yields pairs of a wrong and a right way to count
 * them, and most tests tell the same story twice, each time in a clinic of its own, and compare
 * what is read at the end. The other tests fix single numbers, refusals and requests to look at
 * the shelf. What happens to an invoice goes through the functions that openEntry returns, which
 * share the current document and so depend on the order of the calls.
 */
import { CATALOG_MASTER, typeInto } from '@tests/support/catalog-at-work.ts';
import type { NfeLine } from '@tests/support/nfe.ts';
import { analyzeNfe, BUYER, typeEntry } from '@tests/support/purchasing-at-work.ts';
import { aProduct } from '@tests/support/records.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { expect, it, vi } from 'vitest';
import { DEFAULT_STOCK_LOCATION_ID } from '@/catalog/model/locations.ts';
import type { Product, SaleUnit } from '@/catalog/model/product-record.ts';
import type { WriteOffReason } from '@/catalog/model/stock-vocabulary.ts';
import { formatNumberInput } from '@/lib/money-input.ts';
import { pickFields } from '@/lib/values.ts';
import {
  type CreatedProductForm,
  changeCreation,
  createdProductToForm,
  describeCreation,
} from '../model/created-product-form.ts';
import type { PurchaseDocument } from '../model/document.ts';
import type { PurchaseDocumentItem } from '../model/document-item.ts';
import { recomputePurchaseItems } from '../model/item-costs.ts';
import { changeStockUnit, describeLink, proposeUnits } from '../model/item-link.ts';
import { editPurchaseItems, resolvePurchaseItems } from '../model/lot-lines.ts';
import {
  applyPriceReviewDrafts,
  buildPriceReviewDrafts,
  describeDoubt,
  editPriceReviewDraft,
  withoutPriceDecisions,
} from '../model/price-review.ts';

/** By which unit goods are stocked, and how many of it come in one that was bought. */
type Way = readonly [stockUnit: string, factor: number];
/**
 * On the invoices and the typed rows alike, so that a later one finds the product which the first
 * one made.
 */
const EAN = '7896001000117';

/**
 * Whether a price is left as proposed or typed, and if typed, whether it was meant for the unit
 * entered by mistake or for the right one.
 */
type Pricing = 'as proposed' | 'for what is stocked' | 'for what should be stocked';

interface Goods {
  /**
   * The line as the supplier prints it: quantity and cost are of what was bought, before any
   * factor.
   */
  line: NfeLine;
  /** Of one that was bought. */
  price: number;
  /**
   * Each of them serves both as the mistake and as the correction, so three ways give six pairs.
   */
  ways: readonly Way[];
  /** "Venda fracionada" */
  fraction?: readonly [saleUnit: string, unitsPerStock: number];
  /** As the clinic had it before. */
  known?: Partial<Product>;
}

/**
 * The type promises at least two entries, so that the first two can be taken out by position
 * further down without a check for undefined. Tablets and gloves have to stay in front, since the
 * single tests work with their numbers.
 */
const GOODS: readonly [Goods, Goods, ...Goods[]] = [
  {
    line: { name: 'ANTIPULGAS', unit: 'CX', quantity: 5, unitCost: 150 },
    price: 225,
    ways: [
      ['COMP', 3],
      ['COMP', 6],
      ['CX', 1],
    ],
  },
  {
    line: { name: 'LUVA C/100', unit: 'CX', quantity: 4, unitCost: 30 },
    price: 50,
    ways: [
      ['UN', 100],
      ['CX', 1],
    ],
  },
  {
    line: { name: 'SORO', unit: 'FR', quantity: 10, unitCost: 100 },
    price: 150,
    ways: [
      ['FR', 1],
      ['ML', 50],
    ],
  },
  {
    line: { name: 'SERINGA', unit: 'UN', quantity: 2, unitCost: 120 },
    price: 180,
    ways: [
      ['UN', 1],
      ['UN', 12],
    ],
  },
  {
    line: { name: 'RAÇÃO', unit: 'SC', quantity: 4, unitCost: 100 },
    price: 150,
    ways: [
      ['SC', 1],
      ['KG', 10],
      ['KG', 25],
    ],
  },
  {
    line: { name: 'VACINA', unit: 'CX', quantity: 2, unitCost: 600 },
    price: 1200,
    ways: [
      ['FR', 6],
      ['FR', 12],
    ],
    fraction: ['ML', 50],
  },
  ...[1, 6].map((wrong) => ({
    line: { name: 'VERMÍFUGO', unit: 'CX', quantity: 5, unitCost: 150 },
    price: 195,
    ways: [
      ['COMP', 3],
      ['COMP', wrong],
    ] as const,
    known: { purchaseUnit: 'CX', stockUnit: 'COMP', unit: 'COMP', salePrice: 65, markupPercent: 30 },
  })),
];

/**
 * The order matters: goods that the clinic knew before take only what stands from index 2 on.
 */
const PRICINGS: readonly Pricing[] = ['as proposed', 'for what is stocked', 'for what should be stocked'];

/**
 * Every ordered pair of different ways, times the pricings. For goods not known before,
 * slice(undefined) keeps all three; for known ones slice(2) keeps one, since create ignores a
 * typed price there and the other two would repeat the same run.
 */
const CASES = GOODS.flatMap((goods) =>
  goods.ways.flatMap((wrong) =>
    goods.ways
      .filter((right) => right !== wrong)
      .flatMap((right) =>
        PRICINGS.slice(goods.known && 2).map((pricing) => ({ goods, wrong, right, pricing })),
      ),
  ),
);

const ROADS = CASES.flatMap((each) => [
  { ...each, road: 'correct' as const },
  // On paper "UN" is whatever was counted: how much a supplier's holds stays as it was typed for that.
  ...(each.goods.line.unit === 'UN' ? [] : [{ ...each, road: 'typeAnew' as const }]),
]);

it.each(ROADS)(
  'sells $goods.line.name, priced $pricing, by the $right in place of the $wrong as if it had been entered so: $road',
  async ({ goods, wrong, right, pricing, road }) => {
    // A factor of one: the goods are stocked just as they were bought.
    const isWhole = (way: Way) => way[1] === 1;
    // The price of one right unit: a box of tablets at 225 that holds 3 gives 75.
    const price = goods.price / right[1];
    // Only a change between whole and divided goods makes the two prices differ. Entered as boxes
    // instead of threes, tablets are typed at 225 and must end at 75. Between 6 and 3 both are
    // tablets, so 75 is typed at once and has to stay.
    const typed =
      pricing === 'for what is stocked' && isWhole(wrong) !== isWhole(right) ? goods.price / wrong[1] : price;
    const isTyped = pricing !== 'as proposed';
    const corrected = await openEntry(goods);
    await corrected.create(wrong, isTyped ? typed : undefined);
    await corrected[road](right);
    const read = await corrected.read();
    const entered = await openEntry(goods);
    await entered.create(right, isTyped ? price : undefined);
    expect(read).toEqual(await entered.read());
  },
);

// Only pairs with the same stock unit, because goods that were used can't change it any more. One
// pricing for each pair is enough.
it.each(
  CASES.filter(
    ({ goods, wrong, right, pricing }) => wrong[0] === right[0] && (goods.known || pricing === 'as proposed'),
  ),
)(
  'sells $goods.line.name by the $right in place of the $wrong, though some were used and others came meanwhile',
  async ({ goods, wrong, right }) => {
    // With the right way first there is nothing to correct, and that run is the measure. Two
    // syringes that should be 24: 2 - 1 + 24 is 25, and the correction adds 22, which makes 47, as
    // 24 - 1 + 24 does.
    const tell = async (first: Way) => {
      const entry = await openEntry(goods);
      await entry.create(first);
      await entry.use(1);
      await entry.receiveMore(right);
      if (first !== right) await entry.correct(right);
      return entry.read();
    };
    const corrected = await tell(wrong);
    expect(corrected).toEqual(await tell(right));
  },
);

// Each pair runs once, with proposed prices, or with the single pricing that known goods have.
it.each(CASES.filter(({ goods, pricing }) => goods.known || pricing === 'as proposed'))(
  'leaves of $goods.line.name what a right invoice leaves once it is reversed, corrected from the $wrong to the $right',
  async ({ goods, wrong, right }) => {
    const tell = async (first: Way) => {
      const { create, correct, reverse, read } = await openEntry(goods);
      await create(first);
      if (first !== right) await correct(right);
      await reverse();
      return read();
    };
    const corrected = await tell(wrong);
    expect(corrected).toEqual(await tell(right));
  },
);

/**
 * Five boxes of tablets at 150, and four of gloves at 30.
 */
const [TABLETS, GLOVES] = GOODS;

// By sixes a tablet costs 25, by threes 50. The changed price of 80 stays, so its markup falls
// from 220 to 60 percent. The next invoice is a tenth dearer: 55 and 60 percent make 88, where 220
// percent would have asked 176.
it('leaves a price that somebody changed meanwhile, and asks no more for the next ones than it earns', async () => {
  const { create, correct, change, read } = await openEntry(TABLETS);
  await create(['COMP', 6], 75);
  await change({ price: 80, markupPercent: 220 });
  await correct(['COMP', 3]);
  expect(await read()).toMatchObject({
    saleUnits: [{ price: 80, markupPercent: 60, minMarkupPercent: 50 }],
    proposed: [{ nextSalePrice: '88' }],
  });
});

it('asks whoever corrects or reverses an invoice to look at a shelf that was counted since', async () => {
  // Four boxes of one make 4, and of fifty 200. Nobody has counted by then, so the first
  // correction asks nothing. The count of 210 comes after the entry, so both later changes ask.
  const { create, recount, correct, reverse } = await openEntry(GLOVES);
  await create(['UN', 1]);
  expect(await correct(['UN', 50])).toEqual([]);
  await recount(210);
  const asked = [expect.stringContaining('confira a quantidade')];
  expect(await correct(['UN', 100])).toEqual(asked);
  expect(await reverse()).toEqual(asked);
});

// From 400 to 396 after an ordinary use nobody is asked. The same kind of write-off with the
// reason 'count' tells of a shelf that was looked at, and the next correction asks.
it('asks so too where some were written off as miscounted, but not where they were used', async () => {
  const { create, use, correct } = await openEntry(GLOVES);
  await create(['UN', 100]);
  await use(2);
  expect(await correct(['UN', 99])).toEqual([]);
  await use(2, 'count');
  expect(await correct(['UN', 98])).toEqual([expect.stringContaining('confira a quantidade')]);
});

// Five boxes of three are 15, less 4 used are 11. Eleven tablets are no whole number of boxes, and
// the refused correction must leave stock and unit as they were.
it('counts no goods by another unit once some were used', async () => {
  const { create, correct, use, read } = await openEntry(TABLETS);
  await create(['COMP', 3]);
  await use(4);
  await expect(correct(['CX', 1])).rejects.toThrow(/acrescente CX às formas de venda/);
  expect(await read()).toMatchObject({ stockQuantity: 11, stockUnit: 'COMP' });
});

// The 5 gloves from before stay single pieces while the 4 boxes become 400, hence 405. Once 10 are
// used, the way back to boxes is closed here too.
it('counts boxes by the gloves that lay there before, when they had come in as more of them', async () => {
  const known = { stockUnit: 'UN', unit: 'UN', stockQuantity: 5 };
  const { create, correct, use, read } = await openEntry({ ...GLOVES, known });
  await create(['CX', 1]);
  await correct(['UN', 100]);
  expect(await read()).toMatchObject({ stockQuantity: 405, stockUnit: 'UN' });
  await use(10);
  await expect(correct(['CX', 1])).rejects.toThrow(/acrescente CX às formas de venda/);
});

/**
 * All 32 combinations of cost, price, stock, barcode and reopening. The zeros matter: a product
 * that had no cost or price must get that back, not what the invoice brought.
 */
const REGISTERED = [0, 40].flatMap((cost) =>
  [0, 60].flatMap((salePrice) =>
    [0, 10].flatMap((stockQuantity) =>
      [EAN, ''].flatMap((ean) =>
        [false, true].map((isReopened) => ({ cost, isReopened, known: { salePrice, stockQuantity, ean } })),
      ),
    ),
  ),
);

it.each(REGISTERED)(
  'leaves a product of R$ $cost as it was before an invoice that was reversed, reopened $isReopened: $known',
  async ({ cost, isReopened, known }) => {
    const costs = { baseCost: cost, realCost: cost, avgCost: cost, lastCost: cost };
    const units = { purchaseUnit: 'CX', conversionFactor: 3, stockUnit: 'COMP', unit: 'COMP' };
    const product = { ...units, ...costs, ...known, markupPercent: 30 };
    const { create, correct, reverse, read } = await openEntry({ ...TABLETS, known: product });
    const before = await read();
    // Without its barcode it is another product, to which somebody linked the line by mistake.
    const factor = known.ean ? 3 : 2;
    await create(['COMP', isReopened ? 1 : factor]);
    if (isReopened) await correct(['COMP', factor]);
    // Shows that the invoice did move the price; otherwise the comparison at the end would prove
    // nothing.
    expect((await read()).salePrice).toBeGreaterThan(known.salePrice);
    // Reopened a second time, with nothing changed: the reversal still has to find the state
    // before the invoice, not the one between two corrections.
    if (isReopened) await correct(['COMP', factor]);
    await reverse();
    expect(await read()).toEqual(before);
  },
);

// Four boxes came in, and the quantities that lie there are listed with the car last. Changing the
// unit converts both places: 3 and 1 boxes become 300 and 100 gloves. Changing only the factor
// from 100 to 50 takes the 200 that are too many from where they came in, 300 to 100, and leaves
// the car's 100 alone.
it.each([
  [['CX', 1], 1, ['UN', 100], [300, 100]],
  [['UN', 100], 100, ['CX', 1], [3, 1]],
  [['UN', 100], 100, ['UN', 50], [100, 100]],
] as const)(
  'counts %o, of which %i went to the car, by %o at each place',
  async (wrong, taken, right, lying) => {
    const { create, correct, load, read } = await openEntry(GLOVES);
    await create(wrong);
    await load(taken);
    await correct(right);
    expect((await read()).lots.map(([quantity]) => quantity)).toEqual(lying);
  },
);

/**
 * Opens a fresh clinic with one analysed invoice and returns what can be done to it. A known
 * product is stored first, because the analysis looks for products to link.
 */
async function openEntry({ line, fraction, known }: Goods) {
  const clinic = await openTestClinic();
  if (known) await clinic.products.upsert(aProduct({ id: 'known', ean: EAN, ...known }));
  const { finalize, reopen, reverse, prepareManualEntry } = clinic.importacaoXmlUseCases;
  // Turns a result without a document into an error with its message, so a failed step stops the
  // test there.
  const done = (result: { message?: string; document?: PurchaseDocument }) => {
    if (!result.document) throw new Error(result.message);
    return result.document;
  };
  // Number 1 is the invoice under test, 2 the dearer one that is only looked at, 3 the one that
  // comes in meanwhile.
  const analyze = (number: string, unitCost: number) =>
    analyzeNfe(clinic, { number, lines: [{ ...line, unitCost, code: 'A1', ean: EAN }] });
  // Every step replaces this with the document it got back, and the next one starts from it.
  let document = await analyze('1', line.unitCost);
  const post = async (items: PurchaseDocumentItem[]) => {
    const finalized = await finalize.execute({ document: { ...document, items }, user: BUYER });
    document = done(finalized);
    return finalized.success ? finalized.counted : [];
  };
  // Known goods go by their fixed id; others have a product only once the invoice was finalized.
  const product = async () =>
    (await clinic.products.getById(known ? 'known' : (document.items[0]?.productId ?? ''))) ?? aProduct();

  /** By hand, where no barcode tells. */
  const link = async () => {
    const linked = await product();
    if (document.items[0]?.productId) return;
    const items = resolvePurchaseItems(document.items, 0, (item) =>
      describeLink(item, linked, { ...proposeUnits(item, linked), ean: item.ean }),
    );
    document = { ...document, items };
  };

  /** Typed in the line, with the prices that are proposed then. Those that come in doubt are ticked. */
  const count = async ([stockUnit, factor]: Way) => {
    // Unit and factor go in as two edits, the second on the result of the first, as they would be
    // typed.
    const restocked = editPurchaseItems(document.items, 0, { stockUnit });
    const edited = editPurchaseItems(restocked, 0, { conversionFactor: factor });
    const items = recomputePurchaseItems(edited).map(withoutPriceDecisions);
    // Drafts are built from the product as it is stored now, so a correction is priced against
    // what the first entry left.
    const drafts = buildPriceReviewDrafts({ ...document, items }, [await product()]).map((draft) =>
      describeDoubt(draft) ? editPriceReviewDraft(draft, { field: 'selected', value: true }) : draft,
    );
    return post(applyPriceReviewDrafts(items, drafts));
  };

  const takeBack = async () => {
    const { documentKey } = document;
    const reversed = await reverse.execute({ documentKey, reason: 'Errada', user: BUYER });
    done(reversed);
    return reversed.success ? reversed.warnings : [];
  };

  return {
    // Known goods are linked and counted, and the price is ignored. Others get a new product
    // described from the line.
    create: async ([stockUnit, factor]: Way, price?: number) => {
      if (known) {
        await link();
        return count([stockUnit, factor]);
      }
      return post(
        resolvePurchaseItems(document.items, 0, (item) => {
          // Each edit works on the form that the one before it left, so unit, factor, price and
          // fraction build on one another.
          let form = createdProductToForm(item);
          const type = (edit: Partial<CreatedProductForm>) => {
            form = { ...form, ...changeCreation(item, form, edit) };
          };
          type(changeStockUnit(item, form, stockUnit));
          type({ conversionFactor: String(factor) });
          if (price) type({ salePrice: formatNumberInput(price) });
          if (fraction) {
            type({ isFractional: true, fractionUnit: fraction[0] });
            type({ fractionsPerStock: String(fraction[1]) });
          }
          return describeCreation(item, form);
        }),
      );
    },
    /** With another invoice. */
    receiveMore: async (way: Way) => {
      // Set aside and put back, so that a later correction reopens the first invoice and not this
      // one.
      const first = document;
      document = await analyze('3', line.unitCost);
      await count(way);
      document = first;
    },
    correct: async (way: Way) => {
      const { documentKey } = document;
      document = done(await reopen.execute({ documentKey, reason: 'Corrigir', user: BUYER }));
      return count(way);
    },
    reverse: takeBack,
    /** From the paper: an NF-e that was reversed is refused. */
    typeAnew: async (way: Way) => {
      // The key of the reversed invoice is not used again: the typed row becomes the current
      // document and finds the product by its barcode.
      await takeBack();
      const { name: description, unit: purchaseUnit = '', quantity, unitCost } = line;
      const row = { description, purchaseUnit, ean: EAN, quantity: `${quantity}`, unitCost: `${unitCost}` };
      document = done(await prepareManualEntry.execute(typeEntry([row])));
      await count(way);
    },
    use: async (quantity: number, reasonCode: WriteOffReason = 'other') => {
      // A minute on from the clock as it stands, so that this comes after the entry and after
      // whatever was used before.
      vi.setSystemTime(Date.now() + 60_000);
      const reason = { reasonCode, note: '', batchNumber: '', locationId: '' };
      const { id } = await product();
      await clinic.catalogUseCases.writeOffStock.execute({ productId: id, quantity, ...reason, user: BUYER });
    },
    /** As somebody found them on the shelf. */
    recount: async (found: number) => {
      // Without the later time the count could share its moment with the entry, and whether it
      // came since would be unclear.
      vi.setSystemTime(Date.now() + 60_000);
      const counted = { stockQuantity: String(found), stockAdjustmentReason: 'Contagem' };
      const edited = typeInto(await product(), counted);
      const { saveProduct } = clinic.catalogUseCases;
      const saved = await saveProduct.execute({ edited, products: [], user: CATALOG_MASTER });
      expect(saved).toMatchObject({ success: true });
    },
    load: async (quantity: number) => {
      const { id: productId } = await product();
      const way = { fromLocationId: DEFAULT_STOCK_LOCATION_ID, toLocationId: 'car' };
      await clinic.catalogUseCases.transferStock.execute({ productId, quantity, ...way, user: BUYER });
    },
    /** On the product's own page. */
    change: async (changes: Partial<SaleUnit>) => {
      // Written straight to the store, past the use cases. The product's own price follows its
      // first sale unit, so the two agree.
      const { saleUnits, ...created } = await product();
      const changed = saleUnits.map((unit) => ({ ...unit, ...changes }));
      await clinic.products.upsert({ ...created, saleUnits: changed, salePrice: changed[0]?.price ?? 0 });
    },
    /** With what is proposed when the next ones are dearer. */
    read: async () => {
      const created = await product();
      // Analysed but never finalized, so reading moves no stock and can be repeated within a test.
      const next = await analyze('2', line.unitCost * 1.1);
      return {
        ...pickFields(created, SHOWN),
        saleUnits: created.saleUnits.map((unit) =>
          pickFields(unit, [
            'saleUnit',
            'conversionFactorToBase',
            'price',
            'markupPercent',
            'minMarkupPercent',
          ]),
        ),
        lots: created.batches.map(({ quantity, unitCost }) => [quantity, unitCost]),
        next: next.items.map(({ quantityStock, stockUnit }) => [quantityStock, stockUnit]),
        proposed: buildPriceReviewDrafts(next, [created]).map((draft) =>
          pickFields(draft, ['saleUnit', 'selected', 'nextSalePrice']),
        ),
      };
    },
  };
}

/**
 * The product's fields that two clinics are compared by; its id is left out, since it belongs to
 * one clinic alone.
 */
const SHOWN = [
  ...(['unit', 'stockUnit', 'purchaseUnit', 'conversionFactor', 'allowsFraction', 'stockQuantity'] as const),
  ...(['baseCost', 'realCost', 'avgCost', 'lastCost', 'salePrice', 'markupPercent'] as const),
] satisfies readonly (keyof Product)[];
