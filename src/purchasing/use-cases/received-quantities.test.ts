/*
 * Delivers invoices to a test clinic and checks how many stock units they bring, or that somebody
 * is asked first. Most cases go from a supplier's line through analysis, linking or creating a
 * product, and finalizing, so that a later delivery meets what an earlier one taught the catalog.
 * A shelf helper carries the product and the invoice count from one delivery to the next, which
 * makes the order of deliveries part of each case. The later tests look at single decisions
 * instead: when price, unit or sale price cast doubt on a factor, and what the link and creation
 * dialogs propose.
 */
import { typeInto } from '@tests/support/catalog-at-work.ts';
import { accessKeyOf, type NfeLine } from '@tests/support/nfe.ts';
import { analyzeNfe, BUYER, typeEntry } from '@tests/support/purchasing-at-work.ts';
import { aProduct } from '@tests/support/records.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { expect, it } from 'vitest';
import { normalizeProduct } from '@/catalog/model/product.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { createdProductToForm, describeCreation } from '../model/created-product-form.ts';
import type { PurchaseDocument } from '../model/document.ts';
import type { PurchaseDocumentItem } from '../model/document-item.ts';
import { applyPurchaseItemEdit } from '../model/item-edit.ts';
import { describeLink, proposeUnits, readUnits } from '../model/item-link.ts';

/**
 * Three different barcodes, since much of what follows turns on whether a line carries the code of
 * the piece or that of a package around it.
 */
const [PIECE, BOX, CRATE] = ['7891000100103', '7891000200209', '7891000315507'] as const;

/** A storekeeper who believes what the dialogs propose. */
async function openShelf(known?: Partial<Product>) {
  // Each shelf has a clinic of its own, so nothing learned in one case reaches the next.
  const clinic = await openTestClinic();
  if (known) await clinic.products.upsert(aProduct({ id: 'syringe', name: 'Seringa', ...known }));
  // Shared by the functions below: the product that a line is linked to when the analysis finds
  // none. receive replaces it with the product of the invoice just finalized.
  let productId = known ? 'syringe' : '';

  // Does what the storekeeper would do in the dialogs. A line that the analysis linked stays as it
  // is, another is linked to the product of this shelf with the proposed units, and where there is
  // no such product yet, one is created from the line.
  async function settle(item: PurchaseDocumentItem) {
    if (item.productId) return item;
    const product = await clinic.products.getById(productId);
    return applyPurchaseItemEdit(
      item,
      product
        ? describeLink(item, product, { ...proposeUnits(item, product), ean: '' })
        : describeCreation(item, createdProductToForm(item)),
    );
  }

  /** Gives what is in stock by then. */
  async function receive(document: PurchaseDocument, factor?: string): Promise<number | 'asked'> {
    const [line] = document.items;
    if (!line) throw new Error('The invoice has no line.');
    const settled = await settle(line);
    // The factor is typed after linking, so it replaces whatever the link or the creation
    // proposed.
    const item = factor ? applyPurchaseItemEdit(settled, { conversionFactor: factor }) : settled;
    // Stops before finalizing: a line that waits for confirmation adds no stock and leaves
    // productId alone. In the tables the number after an "asked" therefore builds on the one
    // before it.
    if (item.conversionFactorValidationStatus === 'PENDENTE_CONFIRMACAO') return 'asked';
    const finalized = await clinic.importacaoXmlUseCases.finalize.execute({
      document: { ...document, items: [item] },
      user: BUYER,
    });
    if (!finalized.success) throw new Error(finalized.message);
    // A product created from the line has its id only once the invoice is finalized, so it is read
    // from the finalized document.
    productId = finalized.document.items[0]?.productId ?? '';
    // The total on the shelf, not what this delivery added. Expected numbers in the tables are
    // running totals for that reason.
    return (await clinic.products.getById(productId))?.stockQuantity ?? 0;
  }

  // Numbers the invoices, and lets correct find the latest one again by the access key made from
  // that number. Entries typed from paper don't raise it.
  let invoices = 0;
  return {
    /** Types the factor into the invoice that came last. */
    correct: async (factor: string) => {
      const documentKey = accessKeyOf(String(invoices));
      const { reopen } = clinic.importacaoXmlUseCases;
      const reopened = await reopen.execute({ documentKey, reason: 'Fator', user: BUYER });
      if (!reopened.success) throw new Error(reopened.message);
      // Goes through the same steps as a delivery, now with the typed factor. The first count is
      // taken back on reopening: two cartons corrected to 100 leave 200 in stock, not 202.
      return receive(reopened.document, factor);
    },
    // Changes the factor for the future alone; stock counted earlier with the old one stays as it
    // was.
    writeInCatalog: async (factor: string, salePrice: string) => {
      const changes = { conversionFactor: factor, salePrice };
      const edited = typeInto(await clinic.products.getById(productId), changes);
      await clinic.catalogUseCases.saveProduct.execute({ edited, products: [], user: BUYER });
    },
    // Takes the factor out of the line, because it is what the storekeeper types and no part of
    // the invoice. The remaining fields override the default name and the cost of 6.
    deliver: async ({ factor, ...line }: Delivery) => {
      invoices += 1;
      const lines = [{ name: 'SERINGA 20ML', unitCost: 6, ...line }];
      return receive(await analyzeNfe(clinic, { number: String(invoices), lines }), factor);
    },
    typeFromPaper: async (quantity: string) => {
      const product = await clinic.products.getById(productId);
      // Carries the barcode of the product when it has one, so that the entry can be matched by it
      // like an invoice line.
      const line = { description: 'Seringa', quantity, unitCost: '0,50', ean: product?.ean ?? '' };
      const prepared = await clinic.importacaoXmlUseCases.prepareManualEntry.execute(typeEntry([line]));
      if (!prepared.success) throw new Error(prepared.message);
      return receive(prepared.document);
    },
  };
}

/**
 * An invoice line where only the quantity is required; what is left out falls to the defaults of
 * deliver and of the invoice helper.
 */
type Delivery = Partial<NfeLine> & {
  quantity: number;
  /** Typed over what the line says. */
  factor?: string;
};

/**
 * Names neither unit nor cost, so the cost is the 6 set in deliver. The barcode is left out
 * entirely when there is none, not set to undefined.
 */
const pieces = (quantity: number, ean?: string): Delivery => ({ quantity, ...(ean && { ean }) });
/** At what each is worth in its box. */
const loose = (quantity: number, ean?: string): Delivery => ({ ...pieces(quantity, ean), unitCost: 0.1 });
/** Two boxes of twelve. */
const boxes = (unit: string, ean?: string, taxedEan = ean): Delivery => ({
  unit,
  quantity: 2,
  ...(ean && { ean }),
  taxed: { unit: 'UN', quantity: 24, ...(taxedEan && { ean: taxedEan }) },
});

/** A box that the supplier's file doesn't count. */
const CARTON = { ...pieces(2, PIECE), unit: 'CX' };
/** The clinic sells syringes by the piece and by the box of a hundred. */
const SOLD_BY_BOX = {
  ean: PIECE,
  saleUnits: normalizeProduct({
    saleUnits: [
      { id: 'piece', saleUnit: 'UN', conversionFactorToBase: 1, isDefault: true },
      { id: 'box', saleUnit: 'CX', conversionFactorToBase: 0.01 },
    ],
  }).saleUnits,
};
/** And its vaccines by the dose, of which a box holds 25. */
const SOLD_BY_DOSE = {
  ean: PIECE,
  stockUnit: 'CX',
  saleUnits: normalizeProduct({
    saleUnits: [{ id: 'dose', saleUnit: 'DOSE', conversionFactorToBase: 25, isDefault: true }],
  }).saleUnits,
};
/**
 * Ten doses to a vial: five units make 50. In the first case of the table a typed 20 then adds
 * 100, and the next five, with nothing typed, add 100 more by the factor remembered, giving 50,
 * 150 and 250.
 */
const VACCINE = { ean: PIECE, stockUnit: 'DOSE', purchaseUnit: 'FR', conversionFactor: 10 };

/** As an earlier program stored it, which didn't note whether somebody had typed the factor. */
const learnedBefore = (packagingUnit: string, conversionFactorToBase: number) => ({
  packagings: normalizeProduct({
    packagings: [{ id: 'p', packagingUnit, conversionFactorToBase, gtin: PIECE, gtinTributary: PIECE }],
  }).packagings,
});

/** Who knows first says how much one brings. */
it.each<[string, Partial<Product> | undefined, readonly Delivery[], readonly (number | 'asked')[]]>([
  // 1. Whoever typed it for this supplier's code.
  [
    'ten-dose vials that the supplier calls "UN"',
    VACCINE,
    [pieces(5, PIECE), { ...pieces(5, PIECE), factor: '20' }, pieces(5, PIECE)],
    [50, 150, 250],
  ],
  [
    'boxes that one supplier calls "UN", and loose pieces of another one under the same barcode',
    { ean: PIECE },
    [
      { ...pieces(2, PIECE), code: 'A', factor: '100' },
      { ...pieces(24, PIECE), code: 'B' },
      { ...pieces(24, PIECE), code: 'B', factor: '1' },
      { ...pieces(24, PIECE), code: 'B' },
      { ...pieces(2, PIECE), code: 'A' },
    ],
    [200, 'asked', 224, 248, 448],
  ],
  [
    'boxes without a barcode that one supplier calls "UN", and loose pieces of another one',
    undefined,
    [
      { ...pieces(2), code: 'A', factor: '100' },
      { ...pieces(2), code: 'A' },
      { ...pieces(24), code: 'B' },
    ],
    [200, 400, 424],
  ],
  [
    'boxes that somebody has corrected to one piece each',
    undefined,
    [{ ...boxes('UN', PIECE), factor: '1' }, boxes('UN', PIECE)],
    [2, 4],
  ],
  // 2. The barcode.
  [
    'boxes with a barcode of their own, also where the next supplier calls them "UN"',
    { ean: PIECE },
    [boxes('CX', BOX, PIECE), { ...pieces(2, BOX), code: 'B' }, { ...pieces(2, BOX), code: 'B', unit: 'CX' }],
    [24, 48, 72],
  ],
  [
    'boxes of a product that was made of one, also where the next supplier calls them "UN"',
    undefined,
    [boxes('CX', BOX, PIECE), { ...pieces(2, BOX), code: 'B' }, loose(5, PIECE)],
    [24, 48, 53],
  ],
  // 3. The catalog.
  [
    'a box of ampoules, and then loose ones',
    { ean: PIECE, purchaseUnit: 'CX', stockUnit: 'AMP', conversionFactor: 50 },
    [{ ...CARTON, quantity: 1, unitCost: 300 }, { ...pieces(20, PIECE), unit: 'Ampola' }, pieces(30, PIECE)],
    [50, 70, 100],
  ],
  [
    'sacks of feed, whatever the supplier calls them, and feed by the kilo',
    { ean: PIECE, purchaseUnit: 'SC', stockUnit: 'KG', conversionFactor: 25 },
    [{ ...pieces(2, PIECE), unit: 'SC' }, pieces(2, PIECE), { ...pieces(30, PIECE), unit: 'KG' }],
    [50, 100, 130],
  ],
  [
    'boxes of a product that is stocked by the box, whatever is in them',
    { ean: PIECE, purchaseUnit: 'CX', stockUnit: 'CX' },
    [boxes('CX', PIECE), boxes('CX', BOX, PIECE)],
    [2, 4],
  ],
  ['boxes of a product that is the box itself', { ean: BOX }, [boxes('UN', BOX, PIECE)], [2]],
  // 4. The invoice.
  ['boxes of twelve where those that are sold hold a hundred', SOLD_BY_BOX, [boxes('CX', PIECE)], [24]],
  [
    'larger boxes with a barcode that the catalog has not met',
    undefined,
    [
      boxes('CX', BOX, PIECE),
      { unit: 'CX', quantity: 1, ean: CRATE, taxed: { unit: 'UN', quantity: 50, ean: PIECE } },
    ],
    [24, 74],
  ],
  [
    'boxes called "UN" without a barcode, then loose pieces',
    undefined,
    [boxes('UNID'), boxes('UN'), loose(5)],
    [24, 48, 53],
  ],
  [
    'boxes called "UN" under the one barcode that the pieces have too',
    undefined,
    [boxes('UN', PIECE), loose(5, PIECE), boxes('UNID', PIECE)],
    [24, 29, 53],
  ],
  [
    'boxes called "UN" with a barcode of their own',
    undefined,
    [boxes('UN', BOX, PIECE), loose(5, PIECE), boxes('UN', BOX, PIECE)],
    [24, 29, 53],
  ],
  // 5. The unit itself.
  [
    'loose pieces of a product bought by the box, whatever the supplier calls them',
    { ean: PIECE, purchaseUnit: 'CX', conversionFactor: 100 },
    ['UNID', 'und', 'PÇ', 'UN', 'Unid.', 'PECA'].map((unit) => ({ ...pieces(24, PIECE), unit })),
    [24, 48, 72, 96, 120, 144],
  ],
  [
    'bottles of a product stocked by the "UN" and bought by the box, and then a box of it',
    { ean: PIECE, purchaseUnit: 'CX', conversionFactor: 12 },
    [
      { ...pieces(10, PIECE), unit: 'FR' },
      { ...pieces(1, PIECE), unit: 'CX', unitCost: 72 },
      { ...pieces(10, PIECE), unit: 'Frasco' },
      { ...pieces(1, PIECE), unit: 'Caixa', unitCost: 72 },
    ],
    [10, 22, 32, 44],
  ],
  [
    'bottles of a product whose factor was once learned from their weight',
    { ean: PIECE, purchaseUnit: 'FR', stockUnit: 'FR', conversionFactor: 0.05 },
    [{ ...pieces(10, PIECE), unit: 'FR', taxed: { unit: 'KG', quantity: 0.5, ean: PIECE } }],
    [10],
  ],
  // 6. How it is sold, if somebody says that it comes so.
  [
    'boxes linked by hand as they are sold, and then loose pieces',
    { ...SOLD_BY_BOX, ean: '' },
    [CARTON, loose(5, PIECE), CARTON],
    [200, 205, 405],
  ],
  [
    'boxes known by their barcode only once somebody has seen how many they hold',
    SOLD_BY_BOX,
    [CARTON, { ...CARTON, factor: '50' }, CARTON],
    ['asked', 100, 200],
  ],
  // 7. Nobody.
  [
    'boxes as the catalog does, until somebody has opened one',
    { ean: PIECE },
    [CARTON, { ...CARTON, factor: '100' }, CARTON, loose(5, PIECE)],
    [2, 202, 402, 407],
  ],
  [
    'boxes that cost as much as many pieces only once somebody has said how many',
    { ean: PIECE, lastCost: 0.5 },
    [CARTON, { ...CARTON, factor: '12' }, CARTON],
    ['asked', 24, 48],
  ],
  [
    'boxes that their supplier calls "UN" like one of their bottles once somebody has said how many',
    { ean: PIECE, lastCost: 30 },
    [
      { ...pieces(2, PIECE), unitCost: 54 },
      { ...pieces(1, PIECE), unitCost: 413.4, code: 'A' },
      { ...pieces(1, PIECE), unitCost: 413.4, code: 'A', factor: '12' },
      { ...pieces(1, PIECE), unitCost: 413.4, code: 'A' },
    ],
    [2, 'asked', 14, 26],
  ],
  [
    'boxes that their supplier calls "UN" like one of their bottles of 50 ml once somebody has said how much',
    { ean: PIECE, purchaseUnit: 'FR', stockUnit: 'ML', conversionFactor: 50, lastCost: 0.96 },
    [
      { ...pieces(1, PIECE), unitCost: 52, code: 'A' },
      { ...pieces(1, PIECE), unitCost: 470, code: 'B' },
      { ...pieces(1, PIECE), unitCost: 470, code: 'B', factor: '500' },
      { ...pieces(1, PIECE), unitCost: 470, code: 'B' },
    ],
    [50, 'asked', 550, 1050],
  ],
  [
    'bottles whose price has risen that much only once somebody has said so',
    { ean: PIECE, lastCost: 10 },
    [
      { ...pieces(2, PIECE), unitCost: 31, code: 'A' },
      { ...pieces(2, PIECE), unitCost: 31, code: 'A', factor: '1' },
      { ...pieces(2, PIECE), unitCost: 31, code: 'A' },
    ],
    ['asked', 2, 4],
  ],
  [
    'boxes of what the clinic counts by the dose by now, once somebody has said how many',
    { ean: PIECE, purchaseUnit: 'CX', stockUnit: 'DOSE', lastCost: 0.5 },
    [CARTON, { ...CARTON, factor: '25' }, CARTON],
    ['asked', 50, 100],
  ],
  [
    'doses that cost as much as one, though their supplier calls them "UN" like a vial, once somebody has said so',
    { ...VACCINE, lastCost: 6 },
    [pieces(3, PIECE), { ...pieces(3, PIECE), factor: '1' }, pieces(3, PIECE)],
    ['asked', 3, 6],
  ],
  [
    'free doses of a box only once somebody has said that they are loose',
    { ...VACCINE, ean: BOX, purchaseUnit: 'CX' },
    [
      { unit: 'CX', quantity: 1, ean: BOX, taxed: { unit: 'DOSE', quantity: 10, ean: PIECE } },
      { ...pieces(3, PIECE), cfop: '5910' },
      { ...pieces(3, PIECE), cfop: '5910', factor: '1' },
    ],
    [10, 'asked', 13],
  ],
  [
    'no ampoules as the boxes that the clinic has of them, unless somebody says so',
    { ean: PIECE, purchaseUnit: 'CX', stockUnit: 'CX', lastCost: 300 },
    [
      { ...pieces(50, PIECE), unit: 'AMP' },
      pieces(50, PIECE),
      { ...pieces(2, PIECE), unitCost: 290 },
      { ...pieces(1, PIECE), unitCost: 0.01 },
    ],
    ['asked', 'asked', 2, 3],
  ],
  [
    'no cheap bottles as boxes of a hundred, unless somebody says so',
    { ean: PIECE, purchaseUnit: 'CX', stockUnit: 'FR', conversionFactor: 100, lastCost: 20 },
    [{ ...pieces(50, PIECE), unit: 'VD' }],
    ['asked'],
  ],
  [
    'no doses as the boxes from which they are sold, unless somebody says so',
    SOLD_BY_DOSE,
    [{ ...pieces(50, PIECE), unit: 'DOSE' }],
    ['asked'],
  ],
  [
    'vials as an earlier program learned them',
    { ...VACCINE, ...learnedBefore('UN', 10) },
    [pieces(5, PIECE)],
    [50],
  ],
  [
    'what an earlier program took for boxes once somebody has confirmed it: they may have been loose pieces',
    { ean: PIECE, ...learnedBefore('UN', 100) },
    [pieces(2, PIECE), { ...pieces(2, PIECE), factor: '100' }, pieces(2, PIECE)],
    ['asked', 200, 400],
  ],
])('counts %s', async (_case, known, deliveries, expected) => {
  // Each row starts from a catalog with the known product, or from an empty one where that is
  // undefined, in which case the first delivery creates it.
  const { deliver } = await openShelf(known);
  // Holds one answer for each delivery. For boxes sold by the hundred, "asked", 100, 200 reads:
  // nothing taken in, then two boxes at a typed 50, then two more at the same factor without
  // asking.
  const counted: (number | 'asked')[] = [];
  // One after the other on purpose. Each delivery depends on the stock, barcodes and factors left
  // by the one before, so running them at once would change the counts.
  for (const delivery of deliveries) counted.push(await deliver(delivery));
  expect(counted).toEqual(expected);
});

// Three places to correct the same mistake, after two cartons were counted as 2 pieces. Reopening
// replaces them by 200, and the next two bring 400. The catalog keeps the 2 and then adds 200,
// making 202. Typing it on a further delivery gives 2 and 200, and the last one makes 402.
it.each<[string, (shelf: Awaited<ReturnType<typeof openShelf>>) => Promise<unknown>, number]>([
  ['in the reopened invoice', ({ correct }) => correct('100'), 400],
  ['in the catalog', ({ writeInCatalog }) => writeInCatalog('100', '0,10'), 202],
  ['in the next delivery', ({ deliver }) => deliver({ ...CARTON, factor: '100' }), 402],
])('counts on by a factor that was corrected %s', async (_where, correct, expected) => {
  const shelf = await openShelf();
  // Makes sure that the wrong count did happen first; otherwise there would be nothing to correct.
  expect(await shelf.deliver(CARTON)).toBe(2);
  await correct(shelf);
  // The same carton again, with no factor typed: 200 more must come from what the correction left
  // behind.
  expect(await shelf.deliver(CARTON)).toBe(expected);
});

// The two boxes bring 24, and the five from paper make 29. Had the twelve learned for the
// supplier's "UN" been applied to them, they would have added 60.
it('counts pieces typed from paper as pieces, though their product came in boxes called "UN"', async () => {
  const { deliver, typeFromPaper } = await openShelf();
  await deliver(boxes('UN', BOX, PIECE));
  expect(await typeFromPaper('5')).toBe(29);
});

// The factor stays at 25 in all six cases; what varies is whether somebody has to confirm it. Low
// prices alone raise no question: 105 for a box, a cent or nothing pass, while 13 and 4 lie near
// what a single dose costs.
it.each([
  ['doses typed at the price of one', '13', 'PENDENTE_CONFIRMACAO'],
  ['doses of a cheaper brand, typed at the price of one', '4', 'PENDENTE_CONFIRMACAO'],
  ['boxes', '325', 'VALIDADO'],
  ['boxes at a third of their price', '105', 'VALIDADO'],
  ['boxes that cost nothing', '0', 'VALIDADO'],
  ['boxes that cost a cent', '0,01', 'VALIDADO'],
])(
  'asks of %s beside the "CX" of a product bought by the box, or doesn\'t',
  async (_case, unitCost, asked) => {
    const clinic = await openTestClinic();
    // The last cost is that of a stock unit, one dose. A box of 25 is thus worth 325, the price in
    // the case of plain boxes.
    const counted = { purchaseUnit: 'CX', stockUnit: 'DOSE', conversionFactor: 25, lastCost: 13 };
    const box = { id: 'p', packagingUnit: 'CX', conversionFactorToBase: 25, gtin: BOX, gtinTributary: PIECE };
    const { packagings } = normalizeProduct({ packagings: [box] });
    await clinic.products.upsert(aProduct({ name: 'Vacina', ean: PIECE, ...counted, packagings }));
    // Unit and barcode disagree here: the line says "CX", yet the code is that of the single dose,
    // and 25 could mean boxes or doses. The price has to decide.
    const line = { description: 'Vacina', ean: PIECE, purchaseUnit: 'CX', quantity: '25', unitCost };
    const prepared = await clinic.importacaoXmlUseCases.prepareManualEntry.execute(typeEntry([line]));
    expect(prepared).toMatchObject({
      document: { items: [{ conversionFactor: 25, conversionFactorValidationStatus: asked }] },
    });
  },
);

// The invoice has two boxes at 19. Counted as 200 needles, one costs 0.19; uncounted, a unit costs
// 19. The sale price tells which is plausible: 35 fits a box and 0.90 a needle. It outweighs the
// recorded cost, for with a sale price of 0.90 the 200 are accepted although that cost of 18 is a
// box's.
it.each([
  ['each box for R$ 35', { realCost: 18, salePrice: 35 }, 200, 'PENDENTE_CONFIRMACAO'],
  ['each box for R$ 35, and told no cost', { salePrice: 35 }, 200, 'PENDENTE_CONFIRMACAO'],
  ['each box for R$ 35, by boxes that are not counted', { salePrice: 35 }, 2, 'VALIDADO'],
  ['each needle, and told the cost of a box', { realCost: 18, salePrice: 0.9 }, 200, 'VALIDADO'],
  ['each needle, and told no cost', { salePrice: 0.9 }, 200, 'VALIDADO'],
  [
    'each needle, and told the cost of a box, by boxes that are not counted',
    { realCost: 18, salePrice: 0.9 },
    2,
    'PENDENTE_CONFIRMACAO',
  ],
  ['each needle, by boxes that are not counted', { salePrice: 0.9 }, 2, 'PENDENTE_CONFIRMACAO'],
])('asks how many a box of needles brings, or not: a clinic sells %s', async (...story) => {
  // The name of the case serves the title alone; the tuple is unpacked here so that the remaining
  // values keep their types.
  const [_case, known, quantityStock, asked] = story;
  const clinic = await openTestClinic();
  await clinic.products.upsert(aProduct({ name: 'Agulha', ean: PIECE, ...known }));
  const taxed = { unit: 'UN', quantity: 200 };
  const line = { name: 'AGULHA C/100', ean: PIECE, unit: 'CX', quantity: 2, unitCost: 19 };
  // The expected stock also shapes the invoice: a case that expects 200 gets the taxed quantity,
  // which says what the boxes hold, and one that expects 2 goes without it.
  const { items } = await analyzeNfe(clinic, { lines: [{ ...line, ...(quantityStock > 2 && { taxed }) }] });
  expect(items).toMatchObject([{ quantityStock, conversionFactorValidationStatus: asked }]);
});

// A number written in the unit is checked against the factor in the catalog. "CX50" contradicts
// the known hundred and has to be confirmed, "CX100" agrees, and "PCT" states no number, so there
// is nothing to contradict.
it.each([
  ['CX50', 'PENDENTE_CONFIRMACAO'],
  ['CX100', 'VALIDADO'],
  ['PCT', 'VALIDADO'],
])(
  'asks how many syringes a "%s" holds, or not, where the clinic knows boxes of a hundred',
  async (unit, asked) => {
    const clinic = await openTestClinic();
    // Against a last cost of 0.60, 40 for a hundred is 0.40 each. The price therefore supports the
    // hundred in all three cases, and the unit alone makes the difference.
    const boxes = { purchaseUnit: 'CX', conversionFactor: 100, lastCost: 0.6 };
    await clinic.products.upsert(aProduct({ name: 'Seringa', ean: PIECE, ...boxes }));
    const line = { name: 'SERINGA', ean: PIECE, unit, quantity: 2, unitCost: 40 };
    const { items } = await analyzeNfe(clinic, { lines: [line] });
    // Even when it asks, the line keeps the catalog's 100 as its proposal instead of taking the 50
    // from the unit.
    expect(items).toMatchObject([{ conversionFactor: 100, conversionFactorValidationStatus: asked }]);
  },
);

const BOTTLES = { name: 'Flunixina frasco 10 ml', code: 'F10', unit: 'FR', quantity: 10, unitCost: 20 };

// Two ways in which the analysis picks the wrong product. Replacing that guess must also remove
// the units, prices and tracking rules that came with it, or the right product would inherit them.
it.each([
  ['suggested by its name', { name: 'Flunixina frasco 50 ml' }],
  ['linked by a code that means another one with its supplier', { name: 'Dipirona', code: 'F10' }],
])('lets a product that was only %s leave nothing on the line', async (_how, wrong) => {
  const clinic = await openTestClinic();
  // Chosen to leave visible marks: millilitres instead of bottles, 50 to a bottle, and a shelf
  // life, besides the sale price of 900 below.
  const counted = { purchaseUnit: 'FR', stockUnit: 'ML', conversionFactor: 50, validityMonths: 24 };
  await clinic.products.upsert(aProduct({ ...wrong, ...counted, salePrice: 900 }));
  const { items } = await analyzeNfe(clinic, { lines: [BOTTLES] });
  const [item] = items;
  if (!item) throw new Error('The invoice has no line.');
  // Proves that the wrong product did reach the line, ten bottles at 50 ml being 500. Without this
  // the checks below could pass with nothing to undo.
  expect(item).toMatchObject({ stockUnit: 'ML', quantityStock: 500 });

  // First way out: creating a new product. The line is back to ten bottles at 20, and the
  // suggested price of 26 is that cost plus 30 percent, not the 900 of the product dropped.
  const created = applyPurchaseItemEdit(item, describeCreation(item, createdProductToForm(item)));
  const bottle = { quantityStock: 10, stockUnit: 'FR', realUnitCost: 20 };
  expect(created).toMatchObject({
    ...bottle,
    ...{ salePriceSuggestion: 26, requiresExpiryTracking: false, rotationPolicy: 'NAO_APLICAVEL' },
  });

  // Second way out: linking another product. It is bought in boxes of twelve, but the line speaks
  // of "FR", its stock unit, so ten bottles remain ten and don't become 120. Lot tracking comes
  // from this controlled product, while no expiry tracking stays behind from the first.
  const box = aProduct({ purchaseUnit: 'CX', stockUnit: 'FR', conversionFactor: 12, controlado: true });
  const linked = applyPurchaseItemEdit(
    item,
    describeLink(item, box, { ...proposeUnits(item, box), ean: '' }),
  );
  expect(linked).toMatchObject({ ...bottle, requiresLotTracking: true, requiresExpiryTracking: false });

  // What somebody typed is not part of the wrong guess and has to survive: the creation form opens
  // with the typed unit and factor.
  const typed = applyPurchaseItemEdit(item, { conversionFactor: '2', stockUnit: 'FR' });
  expect(createdProductToForm(typed)).toMatchObject({ stockUnit: 'FR', conversionFactor: '2' });
  // The same holds for a line already set up for creation: a factor typed afterwards shows when
  // the form is opened again.
  expect(createdProductToForm(applyPurchaseItemEdit(created, { conversionFactor: '3' }))).toMatchObject({
    conversionFactor: '3',
  });
});

// A box at 32 costs over a hundred times the 0.30 of a known glove, so it can't be one glove, yet
// how many it holds isn't certain. The factor is left blank for somebody to fill in, although the
// name says "C/100".
it('proposes no count for a box that costs as much as many pieces, whoever links it', async () => {
  const clinic = await openTestClinic();
  const gloves = aProduct({ id: 'gloves', name: 'Luva', ean: PIECE, lastCost: 0.3 });
  await clinic.products.upsert(gloves);
  const box = { name: 'LUVA C/100', unit: 'CX', quantity: 3, unitCost: 32 };
  // The same box three times: without a barcode, with that of the product, and called "UN" like
  // the stock unit. The price must prevail over both barcode and unit.
  const { items } = await analyzeNfe(clinic, {
    lines: [box, { ...box, ean: PIECE }, { ...box, unit: 'UN' }],
  });
  // Pairs what the link dialog would propose with what is read from the line as it stands, since a
  // line found by its barcode may reach somebody either way.
  const [unknown, found, piece] = items.map((item) => [proposeUnits(item, gloves), readUnits(item, gloves)]);
  expect(unknown?.[0]).toMatchObject({ stockUnit: 'UN', conversionFactor: '' });
  expect(found).toMatchObject([{ conversionFactor: '' }, { conversionFactor: '' }]);
  expect(piece?.[0]).toMatchObject({ conversionFactor: '' });
});

// A known bottle costs 73.50, so a box of twelve is worth 882. At 880 the line is taken for a box
// and gets 12. At 22 it is far below that and even below a third of a bottle, so the factor is
// left open instead of making 120 bottles out of ten.
it('proposes no box for a bottle that costs a third of the known ones, whoever links it', async () => {
  const clinic = await openTestClinic();
  const bottles = { purchaseUnit: 'CX', stockUnit: 'FR', conversionFactor: 12, lastCost: 73.5 };
  const generic = { name: 'FLUNIXINA GENERICA', unit: 'UN', quantity: 10, unitCost: 22 };
  const { items } = await analyzeNfe(clinic, { lines: [generic, { ...generic, unitCost: 880 }] });
  // The product is handed over directly without being stored, as if somebody had chosen it for a
  // line that the analysis didn't link.
  const proposed = items.map((item) => proposeUnits(item, aProduct(bottles)).conversionFactor);
  expect(proposed).toEqual(['', '12']);
});

// A box of 25 doses at 10 is worth 250, and 10.90 is about the price of one dose. The unit doesn't
// settle it: even "CX", the product's own purchase unit, must not bring in the 25 and turn 20
// doses into 500.
it.each(['UN', 'DS', 'CX'])('proposes no box for a "%s" that costs as much as one dose', async (unit) => {
  const clinic = await openTestClinic();
  const counted = { purchaseUnit: 'CX', stockUnit: 'DOSE', conversionFactor: 25, lastCost: 10 };
  const vaccine = aProduct({ name: 'Vacina antirrábica', ean: PIECE, ...counted });
  await clinic.products.upsert(vaccine);
  const dose = { name: 'VACINA RAIVA', unit, quantity: 20, unitCost: 10.9 };
  // Once without a barcode, to be linked by hand, and once with the product's, to be found by it.
  // Both must end with a blank factor.
  const { items } = await analyzeNfe(clinic, { lines: [dose, { ...dose, ean: PIECE }] });
  const [unknown, found] = items.map((item) => [proposeUnits(item, vaccine), readUnits(item, vaccine)]);
  expect(unknown?.[0]).toMatchObject({ stockUnit: 'DOSE', conversionFactor: '' });
  // Proposal and reading have to agree; if one of them filled in 25, the way in which the line was
  // opened would decide the count.
  expect(found).toMatchObject([{ conversionFactor: '' }, { conversionFactor: '' }]);
});
