/*
 * Checks how an invoice's XML becomes quantities, costs, bills and product matches. Most tests
 * describe an invoice as an object, have the support code write and analyze it against a fresh
 * test clinic, and compare a part of the result. The refusals at the end feed raw text to the
 * analyzer instead. Almost everything builds on one line of two boxes, so its figures return
 * throughout: 240 in money and 24 pieces.
 */
import { type Nfe, type NfeLine, writeNfe } from '@tests/support/nfe.ts';
import { analyzeNfe } from '@tests/support/purchasing-at-work.ts';
import { aProduct } from '@tests/support/records.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { readXml } from '@tests/support/xml.ts';
import { expect, it } from 'vitest';
import type { Product } from '@/catalog/model/product-record.ts';
import { sumMoney } from '@/lib/money.ts';
import { changeCreation, createdProductToForm } from '../model/created-product-form.ts';
import { NFE_XML_MAX_BYTES, NfeXmlAnalyzer } from './analyze-nfe.ts';

/**
 * Given to a line and to a product alike wherever the two are meant to be matched by barcode.
 */
const BOTTLE = '7891000100103';
/**
 * Two boxes at 120 come to 240. The taxed quantity of 24 pieces makes that 12 pieces a box and 10
 * for each piece, before freight, discounts or taxes.
 */
const BOX: NfeLine = {
  name: 'SORO',
  unit: 'CX',
  quantity: 2,
  unitCost: 120,
  taxed: { unit: 'UN', quantity: 24 },
};

/**
 * Opens a clinic of its own per call, so no product of another case can be matched. The product
 * has to be stored before the analysis, which looks it up. Returns the first item alone, so it
 * doesn't suit lines that are split into lots.
 */
async function analyzeLine(line: NfeLine, product?: Partial<Product>) {
  const clinic = await openTestClinic();
  if (product) await clinic.products.upsert(aProduct({ id: 'soro', name: 'Soro', ...product }));
  const document = await analyzeNfe(clinic, { lines: [line] });
  return document.items[0];
}

// The freight is shared out by value: of 30, the boxes worth 240 of 300 bear 24 and the syringes
// worth 60 bear 6. That gives 264 / 24 = 11 and 66 / 10 = 6.6 a unit. The two bills of 165 add up
// to the total of 330.
it('reads the supplier, the bills on their days and what each unit cost with the freight', async () => {
  const clinic = await openTestClinic();
  const nfe: Nfe = {
    lines: [BOX, { name: 'SERINGA', quantity: 10, unitCost: 6 }],
    freight: 30,
    installments: [
      { due: '2026-04-05', amount: 165 },
      { due: '2026-05-05', amount: 165 },
    ],
  };
  expect(await analyzeNfe(clinic, nfe)).toMatchObject({
    status: 'EM_ANALISE',
    supplierDocumentDigits: '12884310000157',
    supplierPayload: { legalName: 'Campo Alto Distribuidora', city: 'Campinas', source: 'xml' },
    totals: { productsAmount: 300, freightAmount: 30, totalAmount: 330 },
    installments: [
      { number: '001', dueAt: '2026-04-05T00:00:00.000Z', amount: 165 },
      { number: '002', dueAt: '2026-05-05T00:00:00.000Z', amount: 165 },
    ],
    items: [
      { quantityStock: 24, stockUnit: 'UN', conversionFactor: 12, realUnitCost: 11 },
      { quantityStock: 10, stockUnit: 'UN', conversionFactor: 1, realUnitCost: 6.6 },
    ],
  });
});

// The second line is a gift of 2 × 30 = 60, marked by its cfop, beside paid goods of 300. Whether
// the 60 is owed depends on what the bills add up to.
it('asks for no more than the bills where gifts are priced on the invoice of the goods', async () => {
  const clinic = await openTestClinic();
  const paid = { name: 'VACINA', quantity: 10, unitCost: 30 };
  const lines = [paid, { ...paid, quantity: 2, cfop: '5910' }];
  const analyze = (...bills: number[]) =>
    analyzeNfe(clinic, { lines, installments: bills.map((amount) => ({ due: '2026-04-05', amount })) });
  // The gift costs nothing and doesn't make the paid goods cheaper either: they stay at 30 instead
  // of 300 / 12 = 25.
  const costs = { items: [{ realUnitCost: 30 }, { realUnitCost: 0 }] };
  expect(await analyze(300)).toMatchObject({ totals: { totalAmount: 300 }, ...costs });
  // Bills of 360 ask for the gift as well, and the bills win.
  expect(await analyze(360)).toMatchObject({ totals: { totalAmount: 360 } });
  // Without any bill one is made up for the paid goods alone, not for the 360 that the lines add
  // up to.
  expect(await analyze()).toMatchObject({ installments: [{ amount: 300 }], ...costs });
});

// The discount of 24 stands with the bills and not on the lines. It counts when the bill really is
// lower: 240 - 24 = 216, or 216 / 24 = 9 a piece.
it('owes what the bills ask for, and counts a discount of theirs in the costs', async () => {
  const clinic = await openTestClinic();
  const analyze = (amount: number, lines = [BOX]) =>
    analyzeNfe(clinic, { lines, billDiscount: 24, installments: [{ due: '2026-04-05', amount }] });
  const totals = { discountAmount: 24, totalAmount: 216 };
  expect(await analyze(216)).toMatchObject({ totals, items: [{ realUnitCost: 9 }] });
  const items = [{ realUnitCost: 9 }, { realUnitCost: 0 }];
  // With a given box on the invoice, the whole discount still falls on the paid line, which stays
  // at 9, and the gift at 0.
  expect(await analyze(216, [BOX, { ...BOX, cfop: '5910' }])).toMatchObject({ totals, items });
  // Here the bill asks for the full 240, so the discount named beside it is dropped.
  expect(await analyze(240)).toMatchObject({ totals: { discountAmount: 0, totalAmount: 240 } });
});

// Taken off, the tax lowers the total: 240 + 12 - 36 = 216, or 9 a piece. Merely mentioned, it
// changes nothing: 240 + 12 = 252, or 10.5 a piece.
it('counts a tax that farms are spared in the costs, where the supplier takes it off the total', async () => {
  const clinic = await openTestClinic();
  const analyze = (isTakenOff: boolean) =>
    analyzeNfe(clinic, { lines: [BOX], freight: 12, sparedTax: { amount: 36, isTakenOff } });
  expect(await analyze(true)).toMatchObject({ totals: { totalAmount: 216 }, items: [{ realUnitCost: 9 }] });
  expect(await analyze(false)).toMatchObject({
    totals: { totalAmount: 252 },
    items: [{ realUnitCost: 10.5 }],
  });
});

// A given box has a real cost of 0, which would be no basis for a price. The price is expected to
// come from the invoice's value: 240 / 24 = 10 a piece leads to 13.
it('proposes a price for what a new product is sold at, though its first box was given', async () => {
  const line = await analyzeLine({ ...BOX, cfop: '5910' });
  // Narrows the type for the calls below, and names the cause if the analysis returns no item.
  if (!line) throw new Error('The invoice has no line.');
  const form = createdProductToForm(line);
  expect(form).toMatchObject({ conversionFactor: '12', salePrice: '13' });
  // With 24 pieces a box there are 48 of them at 5 each, so the proposal halves from 13 to 6,50.
  // The price must follow the factor until someone sets it. Form values are texts with a decimal
  // comma.
  expect(changeCreation(line, form, { conversionFactor: '24' })).toMatchObject({ salePrice: '6,50' });
});

// The catalog's factor and units compete with the taxed quantity of the invoice. With a factor of
// 10 for boxes, 2 boxes are 20 pieces although the invoice says 24. Where stock is kept in
// millilitres, 12 bottles of 50 make 600. Pieces bought by the dozen stay 24, not 24 × 12. A taxed
// weight of 5 KG says nothing about how many of the 10 bottles there are.
it.each<[string, Partial<NfeLine>, Partial<Product> | undefined, number, string]>([
  ['boxes of a product bought by the piece', {}, { ean: BOTTLE }, 24, 'UN'],
  [
    'pieces of a product bought by the dozen',
    { unit: 'UN', quantity: 24, taxed: { unit: 'UN', quantity: 24 } },
    { ean: BOTTLE, purchaseUnit: 'DZ', conversionFactor: 12 },
    24,
    'UN',
  ],
  [
    'boxes of "units" that the clinic calls bottles',
    {},
    { ean: BOTTLE, purchaseUnit: 'FR', stockUnit: 'FR' },
    24,
    'FR',
  ],
  [
    'loose "units" of bottles bought by the box',
    { unit: 'UN', quantity: 24, taxed: { unit: 'UN', quantity: 24 } },
    { ean: BOTTLE, purchaseUnit: 'CX', stockUnit: 'FR', conversionFactor: 12 },
    24,
    'FR',
  ],
  [
    '"units" of what is stocked by the millilitre',
    { unit: 'UN', quantity: 2, taxed: { unit: 'UN', quantity: 2 } },
    { ean: BOTTLE, purchaseUnit: 'FR', stockUnit: 'ML', conversionFactor: 500 },
    1000,
    'ML',
  ],
  [
    'boxes that the catalog counts itself',
    {},
    { ean: BOTTLE, purchaseUnit: 'CX', conversionFactor: 10 },
    20,
    'UN',
  ],
  [
    'bottles stocked by the millilitre',
    { unit: 'FR', taxed: { unit: 'FR', quantity: 2 } },
    { ean: BOTTLE, purchaseUnit: 'FR', stockUnit: 'ML', conversionFactor: 500 },
    1000,
    'ML',
  ],
  [
    'boxes of bottles stocked by the millilitre',
    { ean: '7891000200209', taxed: { unit: 'UN', quantity: 12, ean: BOTTLE } },
    { ean: BOTTLE, purchaseUnit: 'FR', stockUnit: 'ML', conversionFactor: 50 },
    600,
    'ML',
  ],
  [
    'boxes whose millilitres the catalog counts itself',
    { taxed: { unit: 'UN', quantity: 12 } },
    { ean: BOTTLE, purchaseUnit: 'CX', stockUnit: 'ML', conversionFactor: 300 },
    600,
    'ML',
  ],
  [
    'bottles taxed by their weight',
    { unit: 'FR', quantity: 10, taxed: { unit: 'KG', quantity: 5 } },
    undefined,
    10,
    'FR',
  ],
])('counts %s', async (_case, line, product, quantityStock, stockUnit) => {
  // The case comes last in the spread, so it can replace even the barcode. The boxes with a
  // barcode of their own rely on that and match through the barcode of the taxed unit.
  const item = await analyzeLine({ ...BOX, ean: BOTTLE, ...line }, product);
  expect(item).toMatchObject({ quantityStock, stockUnit });
});

// The first three are certain and set productId. The code matches despite its spaces and lower
// case. A similar name merely leads to a suggestion that someone has to confirm, so productId
// stays empty there.
it.each<[string, Partial<NfeLine>, Partial<Product>, object]>([
  ['its barcode', { ean: BOTTLE }, { ean: BOTTLE }, { productId: 'soro', resolutionStrategy: 'ean' }],
  [
    'the barcode of its packaging',
    { ean: BOTTLE },
    { eanAliases: [{ code: BOTTLE, source: 'xml', createdAt: '' }] },
    { productId: 'soro', resolutionStrategy: 'ean_alias' },
  ],
  [
    'its code',
    { code: ' pr-9 ' },
    { code: 'PR-9' },
    { productId: 'soro', resolutionStrategy: 'supplier_code' },
  ],
  [
    'its name, as a guess',
    { name: 'Soro fisiológico' },
    { name: 'Soro fisiológico 500' },
    { productId: '', suggestionProductId: 'soro', resolutionStatus: 'SUGERIDO_PENDENTE_CONFIRMACAO' },
  ],
])('finds a product by %s', async (_by, line, product, expected) => {
  // The line is called "X" unless the case names it, so the name can't produce the match that a
  // barcode or code is meant to.
  expect(await analyzeLine({ name: 'X', quantity: 1, unitCost: 1, ...line }, product)).toMatchObject(
    expected,
  );
});

// Both names share "vacina" and "equina" with the line, so the middle word decides. If "TRIPLICE"
// didn't equal "Tríplice", the two would tie.
it('guesses the vaccine that a line names without its accents, not another one of as many equal words', async () => {
  const clinic = await openTestClinic();
  const vaccines = { a: 'Vacina Antirrábica Equina', b: 'Vacina Tríplice Equina' };
  // Stored one after the other with the wrong vaccine first, so taking the first of equals would
  // fail the test.
  for (const [id, name] of Object.entries(vaccines)) await clinic.products.upsert(aProduct({ id, name }));
  const line = { name: 'VACINA TRIPLICE EQUINA', quantity: 10, unitCost: 70 };
  const { items } = await analyzeNfe(clinic, { lines: [line] });
  expect(items[0]).toMatchObject({ suggestionProductId: 'b' });
});

// Strength and volume, "1% 20 mL", are equal for both medicines and must not carry a match by
// themselves. The name of the substance has to agree, while the added "FR" does no harm.
it('takes no new medicine for another one that is as strong and comes in as many mL', async () => {
  const clinic = await openTestClinic();
  await clinic.products.upsert(aProduct({ id: 'detomidina', name: 'Detomidina 1% 20 mL' }));
  const analyze = async (name: string) => {
    const { items } = await analyzeNfe(clinic, { lines: [{ name, quantity: 2, unitCost: 41 }] });
    return items[0]?.suggestionProductId;
  };
  expect(await analyze('ACEPROMAZINA 1% 20 ML')).toBe('');
  expect(await analyze('DETOMIDINA 1% FR 20 ML')).toBe('detomidina');
});

// Taking either product could book the goods on the wrong one, so the item is marked as divergent
// and gets no product.
it('leaves a barcode that two products bear to a person', async () => {
  const clinic = await openTestClinic();
  for (const id of ['a', 'b']) await clinic.products.upsert(aProduct({ id, ean: BOTTLE }));
  const { items } = await analyzeNfe(clinic, { lines: [{ ...BOX, ean: BOTTLE }] });
  expect(items[0]).toMatchObject({ productId: '', resolutionStatus: 'DIVERGENTE' });
});

it.each([
  ['pieces', 10, 14],
  ['boxes', 0.8, 1.2],
])(
  'makes a line of each lot, counted in %s, worth together what the line is',
  async (_unit, first, second) => {
    const clinic = await openTestClinic();
    const lots = [
      { number: 'L1', quantity: first, expiry: '2026-06-30' },
      { number: 'L2', quantity: second, expiry: '2027-12-31' },
    ];
    // At 50.01 a box the line is worth 100.02, which the lots can't share in whole cents: 0.8 of 2
    // boxes would be 40.008. The plain second line shows that what follows keeps its own number.
    const lines = [{ ...BOX, unitCost: 50.01, lots }, BOX];
    const { items, totals } = await analyzeNfe(clinic, { lines });
    expect(items.map(({ lineNumber, lotNumber, expiryDate }) => [lineNumber, lotNumber, expiryDate])).toEqual(
      [
        [1, 'L1', '2026-06-30'],
        [1001, 'L2', '2027-12-31'],
        [2, '', ''],
      ],
    );
    // Lots given in boxes are converted at 12 pieces each: 0.8 is 9.6 and 1.2 is 14.4.
    const pieces = first < 1 ? [9.6, 14.4] : [10, 14];
    expect(items.map(({ quantityStock }) => quantityStock)).toEqual([...pieces, 24]);
    // 100.02 + 240 = 340.02. Rounding each lot by itself must not lose or add a cent.
    expect(sumMoney(items.map(({ grossTotal }) => grossTotal))).toBe(340.02);
    expect(totals.productsAmount).toBe(340.02);
  },
);

// 1 + 3 = 4 fits neither 2 boxes nor 24 pieces, so the share of each lot is unknown and the line
// stays whole. It takes the earlier expiry, 2027-06-30, though that lot is listed second: the
// goods are then used in time whichever lot they are from.
it('leaves lots together that do not add up, and makes up a number where the supplier filled in nothing', async () => {
  const lots = [
    { number: 'L1', quantity: 1, expiry: '2028-01-31' },
    { number: 'L2', quantity: 3, expiry: '2027-06-30' },
  ];
  expect(await analyzeLine({ ...BOX, lots })).toMatchObject({
    lotNumber: 'L1 / L2',
    expiryDate: '2027-06-30',
    rotationPolicy: 'FEFO',
    xmlComplement: 'SORO [2 lotes: L1, L2]',
  });
  // A lot "X" that expired years ago is taken for filler. The made-up number contains the invoice
  // and line numbers, and the flag in the raw payload tells it from a real one.
  const expired = [{ number: 'X', quantity: 2, expiry: '2020-01-01' }];
  expect(await analyzeLine({ ...BOX, lots: expired })).toMatchObject({
    lotNumber: 'SEM-LOTE-NFE-00048213-IT001',
    expiryDate: '',
    requiresLotTracking: true,
    rawPayload: { rastroIsPlaceholder: true },
  });
});

// June has 30 days. A lenient date parser would roll the 31st over to July 1st, so the day is left
// open and has to be asked for.
it('asks for an expiry that can’t be read: the goods would never expire', async () => {
  const lots = [{ number: 'L1', quantity: 2, expiry: '2028-06-31' }];
  expect(await analyzeLine({ ...BOX, lots })).toMatchObject({ expiryDate: '', requiresExpiryTracking: true });
});

// The amount is kept even though its due day can't be read. Putting in some day instead would give
// the bill a date that nobody agreed on.
it('leaves the day of a bill open that the file does not tell', async () => {
  const nfe = { lines: [BOX], installments: [{ due: 'A VISTA', amount: 240 }] };
  const { installments } = await analyzeNfe(await openTestClinic(), nfe);
  expect(installments).toMatchObject([{ dueAt: '', amount: 240 }]);
});

// The expected messages are regular expressions or parts of the text, as toThrow accepts both. The
// cut-off file and the impossible date of February 31st start from a valid invoice with one thing
// spoilt, so nothing else explains the refusal. The large file is a single byte over the limit,
// which pins down the boundary.
it.each([
  ['a file that is too large', 'x'.repeat(NFE_XML_MAX_BYTES + 1), /tamanho máximo/],
  ['entities', '<!doctype x><a/>', /política de segurança/],
  ['something else than an invoice', '<a></a>', 'XML NF-e inválido.'],
  ['an invoice that was cut off', writeNfe({ lines: [BOX] }).slice(0, -60), 'XML NF-e inválido.'],
  ['an impossible date', writeNfe({ lines: [BOX], issued: '2026-02-31' }), 'XML NF-e inválido.'],
  ['goods sent back', writeNfe({ lines: [BOX] }).replace('<ide>', '<ide><finNFe>4</finNFe>'), 'devolução'],
  ['an invoice without its key', writeNfe({ lines: [BOX], accessKey: '' }), /Chave de acesso/],
])('refuses %s', async (_what, xmlContent, message) => {
  // Built by hand because the helper of the other tests takes an invoice object, while these cases
  // need text that is no proper invoice.
  const analyzer = new NfeXmlAnalyzer((await openTestClinic()).products, readXml);
  await expect(analyzer.analyzeXml({ xmlContent, fileName: '' })).rejects.toThrow(message);
});
