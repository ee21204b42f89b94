/*
 * Drives purchases through the use cases of a test clinic and checks what remains in stock, lots,
 * costs, prices, bills and vaccination records. openClinic stores one product with the id 'soro'
 * and hands back steps bound to that clinic. A test analyses an electronic invoice or prepares a
 * typed one, finalizes it, and may then reopen, correct, reprocess or reverse it. The steps
 * finalized and reopened throw on a refusal, while finalize, reprocess and reverse return the
 * result so that its message can be read. A correction has to start from the document that
 * reopened returns, because an older revision is refused.
 */
import { accessKeyOf } from '@tests/support/nfe.ts';
import { analyzeNfe, BUYER, typeEntry, withItem } from '@tests/support/purchasing-at-work.ts';
import { anEncounter, anEncounterItem, aProduct } from '@tests/support/records.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { describe, expect, it, vi } from 'vitest';
import { assessProduct } from '@/catalog/model/assessed-product.ts';
import { DEFAULT_STOCK_LOCATION_ID } from '@/catalog/model/locations.ts';
import { normalizeProduct } from '@/catalog/model/product.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { buildVaccineEncounterRecordId } from '@/clinical/model/vaccine.ts';
import { normalizeVaccineRecord } from '@/clinical/model/vaccine-record.ts';
import { buildManagementReport } from '@/reports/model/management-report.ts';
import { createdProductToForm, describeCreation } from '../model/created-product-form.ts';
import type { PurchaseDocument } from '../model/document.ts';
import { applyPurchaseItemEdit } from '../model/item-edit.ts';
import { describeLink, proposeUnits } from '../model/item-link.ts';
import { editPurchaseItems, resolvePurchaseItems } from '../model/lot-lines.ts';
import { createManualEntryItem, createManualInstallment } from '../model/manual-entry-form.ts';
import {
  applyPriceReviewDrafts,
  buildPriceReviewDrafts,
  editPriceReviewDraft,
} from '../model/price-review.ts';
import { applyProductToManualItem } from '../model/product-lookup.ts';
import { mergeReanalyzedTraceability } from '../model/reanalysis.ts';
import { settlePurchaseLines } from '../model/settled-lines.ts';

const SORO = '7891000100103';
const user = BUYER;

/**
 * Each call opens a clinic of its own, so nothing carries over between tests. The argument
 * overrides fields of the stored product, such as its stock, cost, units or prices; the readers
 * below fetch the product anew each time, so they show the state after the latest step.
 */
async function openClinic(known: Partial<Product> = {}) {
  const clinic = await openTestClinic();
  await clinic.products.upsert(aProduct({ id: 'soro', name: 'Soro', ean: SORO, code: 'S1', ...known }));
  const { finalize, reopen, reprocess, reverse, prepareManualEntry } = clinic.importacaoXmlUseCases;
  return {
    clinic,
    prepareManualEntry,
    finalize: (document: PurchaseDocument) => finalize.execute({ document, user }),
    reprocess: (document: PurchaseDocument) => reprocess.execute({ document, user }),
    reverse: ({ documentKey }: PurchaseDocument) =>
      reverse.execute({ documentKey, reason: 'Devolvida', user }),
    /** The invoice as it is after the step, which has to succeed. */
    finalized: async (document: PurchaseDocument) => done(await finalize.execute({ document, user })),
    reopened: async ({ documentKey }: PurchaseDocument) =>
      done(await reopen.execute({ documentKey, reason: 'Conferir', user })),
    soro: async () => (await clinic.products.getById('soro')) ?? aProduct(),
    lots: async () =>
      ((await clinic.products.getById('soro'))?.batches ?? []).map((lot) => [lot.batchNumber, lot.quantity]),
    titles: async (document: PurchaseDocument) =>
      (await clinic.payableTitles.getBySourceKey(document.documentKey)).map((title) => [
        title.installmentLabel,
        title.dueAt,
        title.netAmount,
        title.status,
      ]),
    // Writes goods off without naming a lot or a place, which leaves the choice of lot to the use
    // case. The result is returned unchecked, so a refused write-off shows only in the quantities
    // that follow.
    use: (quantity: number) =>
      clinic.catalogUseCases.writeOffStock.execute({
        productId: 'soro',
        quantity,
        reasonCode: 'other',
        note: '',
        batchNumber: '',
        locationId: '',
        user,
      }),
  };
}

/**
 * Turns a refusal into a thrown error that carries its message, so a test stops at the step that
 * failed and not at a later, puzzling expectation.
 */
function done(result: { success: boolean; message?: string; document?: PurchaseDocument }): PurchaseDocument {
  if (!result.document) throw new Error(result.message);
  return result.document;
}

/**
 * Each unit costs 10 and the total is split into two equal bills: nfe(20) is worth 200 and owes
 * 100 on each date. The line names no lot, so the lot gets a made-up number such as
 * 'DOC-48213-001'.
 */
function nfe(quantity = 10, number = '48213') {
  return {
    number,
    lines: [{ name: 'SORO', ean: SORO, quantity, unitCost: 10 }],
    installments: [
      { due: '2026-04-05', amount: quantity * 5 },
      { due: '2026-05-05', amount: quantity * 5 },
    ],
  };
}

/**
 * Ten units at 10 in the lot L1. Calling it with different invoice numbers gives several
 * deliveries of one and the same lot.
 */
function tenOfLot(number: string) {
  const lots = [{ number: 'L1', quantity: 10, expiry: '2026-12-31' }];
  return { number, lines: [{ name: 'SORO', ean: SORO, quantity: 10, unitCost: 10, lots }] };
}

// Two boxes with 24 taxed units make 12 bottles a box, so 120 a box is 10 a bottle. With 24
// bottles at 8 already there, the average becomes (24 × 8 + 24 × 10) / 48 = 9, while the last cost
// is 10.
it('turns two boxes into bottles, their cost, a supplier and bills on their days', async () => {
  const { clinic, finalized, soro, titles } = await openClinic({
    stockQuantity: 24,
    avgCost: 8,
    realCost: 8,
  });
  const lots = [{ number: 'L1', quantity: 24, expiry: '2027-12-31' }];
  const taxed = { unit: 'UN', quantity: 24 };
  const line = { name: 'SORO', ean: SORO, unit: 'CX', quantity: 2, unitCost: 120, taxed, lots };
  const document = await finalized(
    await analyzeNfe(clinic, { lines: [line], installments: [{ due: '2026-04-05', amount: 240 }] }),
  );
  expect(document).toMatchObject({ status: 'FINALIZADO', revisionNumber: 1 });
  expect(await soro()).toMatchObject({
    stockQuantity: 48,
    avgCost: 9,
    lastCost: 10,
    supplierName: 'Campo Alto Distribuidora',
  });
  expect((await soro()).batches.at(-1)).toMatchObject({ batchNumber: 'L1', quantity: 24, unitCost: 10 });
  expect(await titles(document)).toEqual([['001', '2026-04-05', 240, 'approved']]);
  expect(await clinic.suppliers.getByDocumentDigits('12884310000157')).toMatchObject({ status: 'approved' });
});

// The supplier was registered without a tax number, so it has to be recognised by name: once by
// its legal name despite accents, case and company suffix, once by the trade name on the invoice.
// The list must still hold a single supplier, with the typed phone kept and the number added.
it.each(['Campo Álto distribuidora Ltda. - ME', 'Casa Rural'])(
  'gives a supplier that was registered as %s the CNPJ of its first invoice',
  async (legalName) => {
    const { clinic, finalized } = await openClinic();
    const changes = { legalName, phone: '(19) 3232-1010' };
    await clinic.fornecedoresUseCases.persistSupplier.execute({ changes });
    const { supplierPayload, ...invoice } = await analyzeNfe(clinic, nfe());
    await finalized({ ...invoice, supplierPayload: { ...supplierPayload, tradeName: 'CASA RURAL' } });
    expect(await clinic.suppliers.list()).toMatchObject([{ ...changes, documentDigits: '12884310000157' }]);
  },
);

// A first purchase links the product to the seller's record only if the product already names that
// seller. Otherwise both the name and the empty link stay as they were, since one purchase
// elsewhere does not change the usual supplier.
it.each([
  ['Campo Alto', true],
  ['Vetmax', false],
])(
  'leaves a product that was bought once from Campo Alto with its usual supplier, %s',
  async (supplierName, isKnown) => {
    const { clinic, finalized, soro } = await openClinic({ supplierName });
    await finalized(await analyzeNfe(clinic, nfe()));
    const seller = await clinic.suppliers.getByDocumentDigits('12884310000157');
    expect(await soro()).toMatchObject({ supplierName, supplierId: isKnown ? seller?.id : '' });
  },
);

// Finalizing a reopened invoice without changes must leave the 6 that remain of 10. Correcting the
// quantity to 8 then leaves 8 − 4 = 4, and the new lot number applies to the lot as well.
it('corrects a quantity after some was used, and only that', async () => {
  const { clinic, finalized, reopened, use, lots } = await openClinic();
  const document = await finalized(await analyzeNfe(clinic, nfe(10)));
  await use(4);
  await finalized(await reopened(document));
  expect(await lots()).toEqual([['DOC-48213-001', 6]]);
  const corrected = withItem(await reopened(document), 0, { quantityPurchase: 8, lotNumber: 'L7' });
  await finalized(corrected);
  expect(await lots()).toEqual([['L7', 4]]);
  // The original movement of 10 stays and is joined by one of −2, both under the corrected lot
  // number; the quantity is corrected by a difference and not by rewriting what came in.
  const movements = await clinic.inventoryMovements.listByPurchase(document.documentKey);
  expect(movements.map(({ quantity, batchNumber }) => [quantity, batchNumber])).toEqual([
    [-2, 'L7'],
    [10, 'L7'],
  ]);
});

// Two packs at 10 are first taken for two units. With 5 units in a pack the unit cost is 10 / 5 =
// 2, and the movement that the visit made at the old cost has to follow.
it('corrects with the cost of its goods that of what visits used meanwhile', async () => {
  const { clinic, finalized, reopened } = await openClinic();
  const document = await finalized(await analyzeNfe(clinic, nfe(2)));
  await clinic.encounters.upsert(anEncounter({ id: 'visit' }));
  const item = anEncounterItem({ encounterId: 'visit', type: 'product', catalogItemId: 'soro' });
  await clinic.encountersUseCases.mutateEncounterItem.addItem({ item });
  await finalized(withItem(await reopened(document), 0, { conversionFactor: 5 }));
  const movements = await clinic.inventoryMovements.listBySource('visit');
  expect(new Set(movements.map(({ unitCost }) => unitCost))).toEqual(new Set([2]));
});

// The visit took its goods from L1, which is then renamed L7 and after that recounted with a
// factor of 10. The visit's cost becomes 10 / 10 = 1 although its lot now has another name, and
// deleting the item returns the goods to L7, which is whole again at 10 × 10 = 100.
it('knows a lot under its corrected number when a visit gives goods back, or their cost is corrected later', async () => {
  const { clinic, finalized, reopened, lots } = await openClinic();
  const document = await finalized(await analyzeNfe(clinic, tenOfLot('1')));
  await clinic.encounters.upsert(anEncounter({ id: 'visit' }));
  const item = anEncounterItem({ encounterId: 'visit', type: 'product', catalogItemId: 'soro' });
  const { mutateEncounterItem } = clinic.encountersUseCases;
  await mutateEncounterItem.addItem({ item });
  await finalized(withItem(await reopened(document), 0, { lotNumber: 'L7' }));
  await finalized(withItem(await reopened(document), 0, { conversionFactor: 10 }));
  const movements = await clinic.inventoryMovements.listBySource('visit');
  expect(new Set(movements.map(({ unitCost }) => unitCost))).toEqual(new Set([1]));
  await mutateEncounterItem.deleteItem({ item, actor: user, userPermissions: ['atendimentos.item.delete'] });
  expect(await lots()).toEqual([['L7', 100]]);
});

// One lot came twice, ten units at 10 and ten at 20, and both invoices are corrected to 10 pieces
// a unit. The lot then holds 200 pieces worth 300, so the visit's cost is 1.5; that figure is
// reached only after the second correction.
it('corrects what visits used of a lot that came twice, once both invoices are right', async () => {
  const { clinic, finalized, reopened } = await openClinic();
  const first = await finalized(await analyzeNfe(clinic, tenOfLot('1')));
  const dearer = tenOfLot('2');
  const lines = dearer.lines.map((line) => ({ ...line, unitCost: 20 }));
  const second = await finalized(await analyzeNfe(clinic, { ...dearer, lines }));
  await clinic.encounters.upsert(anEncounter({ id: 'visit' }));
  const item = anEncounterItem({ encounterId: 'visit', type: 'product', catalogItemId: 'soro' });
  await clinic.encountersUseCases.mutateEncounterItem.addItem({ item });
  for (const document of [first, second])
    await finalized(withItem(await reopened(document), 0, { conversionFactor: 10 }));
  const movements = await clinic.inventoryMovements.listBySource('visit');
  expect(new Set(movements.map(({ unitCost }) => unitCost))).toEqual(new Set([1.5]));
});

// The price proposed for a cost of 10 was accepted, so it follows when a factor of 5 brings the
// cost to 2: with a markup of 30 percent that is 2.60. The recount only reads the proposals and
// does not apply them.
it('corrects with a factor the costs and the price that were made of it, but for what a later purchase has told', async () => {
  const { clinic, finalized, reopened, soro } = await openClinic({ salePrice: 2 });
  // Somebody believed that one is one, and ticked the price.
  const confirmed = async (...invoice: Parameters<typeof nfe>) =>
    withItem(await analyzeNfe(clinic, nfe(...invoice)), 0, { resolutionStatus: 'VINCULO_MANUAL' });
  const analyzed = await confirmed(2);
  const drafts = buildPriceReviewDrafts(analyzed, [await soro()]).map((draft) =>
    editPriceReviewDraft(draft, { field: 'selected', value: true }),
  );
  const raised = applyPriceReviewDrafts(analyzed.items, drafts);
  const document = await finalized({ ...analyzed, items: raised });
  const recount = async (conversionFactor: number) => {
    const corrected = withItem(await reopened(document), 0, { conversionFactor });
    const prices = buildPriceReviewDrafts(corrected, [await soro()]);
    await finalized(corrected);
    return prices.map(({ selected, nextSalePrice }) => selected && nextSalePrice);
  };
  expect(await recount(5)).toEqual(['2,60']);
  expect(await soro()).toMatchObject({ baseCost: 2, realCost: 2, lastCost: 2, avgCost: 2 });
  // A later invoice brings ten units at 10 and now tells the current cost. Correcting the first
  // one to a factor of 10 gives 20 units at 1, so only the average moves: (20 × 1 + 10 × 10) / 30
  // = 4. No price is proposed.
  await finalized(await confirmed(10, '48214'));
  expect(await recount(10)).toEqual([]);
  expect(await soro()).toMatchObject({ baseCost: 10, realCost: 10, lastCost: 10, avgCost: 4 });
});

// Five boxes at 150 with 6 tablets each would cost 25 a tablet, and a price of 75 would look like
// three times the cost. With 3 tablets a box the cost is 50 and the markup 50 percent.
it('proposes no price by what a new product earned over a mistyped cost, once that is corrected', async () => {
  const { clinic, finalized, reopened } = await openClinic();
  const analyze = (number: string, unitCost: number) => {
    const box = { name: 'ANTIPULGAS', ean: '7896001000117', unit: 'CX', quantity: 5, unitCost };
    return analyzeNfe(clinic, { number, lines: [box] });
  };
  const analyzed = await analyze('1', 150);
  const items = resolvePurchaseItems(analyzed.items, 0, (line) =>
    describeCreation(line, {
      ...createdProductToForm(line),
      ...{ stockUnit: 'COMP', conversionFactor: '6', salePrice: '75' },
    }),
  );
  const document = await reopened(await finalized({ ...analyzed, items }));
  const corrected = editPurchaseItems(document.items, 0, { conversionFactor: '3' });
  const created = (await clinic.products.getById(document.items[0]?.productId ?? '')) ?? aProduct();
  const reviewed = buildPriceReviewDrafts({ ...document, items: corrected }, [created]);
  expect(reviewed).toMatchObject([{ selected: false, nextSalePrice: '75' }]);
  await finalized({ ...document, items: corrected });
  const product = await clinic.products.getById(created.id);
  expect(product).toMatchObject({ stockQuantity: 15, lastCost: 50, salePrice: 75, markupPercent: 50 });
  // The next box costs 156, or 52 a tablet, and 52 × 1.5 = 78. Had the markup over the mistyped
  // cost been kept, the proposal would be 156.
  const drafts = buildPriceReviewDrafts(await analyze('2', 156), product ? [product] : []);
  expect(drafts).toMatchObject([{ nextSalePrice: '78' }]);
});

// The box costs 30 and is later counted as ten tablets at 3. A price of 5.50 then belongs to the
// tablet and one of 45 to the box. In the third case the proposal is applied, which shares 45
// among ten tablets at 4.50 each. Four boxes become 40 tablets in every case.
it.each([
  ['a tablet at its own price', '5,50', false, { saleUnit: 'COMP', conversionFactorToBase: 1, price: 5.5 }],
  ['a box at its own price', '45', false, { saleUnit: 'CX', conversionFactorToBase: 0.1, price: 45 }],
  ['a tablet at its share of it', '45', true, { saleUnit: 'COMP', conversionFactorToBase: 1, price: 4.5 }],
])(
  'sells %s when boxes are stocked by the tablet after all',
  async (_what, salePrice, isShared, saleUnit) => {
    const { clinic, finalized, reopened } = await openClinic();
    const box = { name: 'MELOXICAM C/10', unit: 'CX', quantity: 4, unitCost: 30 };
    const { items, ...analyzed } = await analyzeNfe(clinic, { lines: [box] });
    const created = resolvePurchaseItems(items, 0, (line) =>
      describeCreation(line, { ...createdProductToForm(line), salePrice }),
    );
    const document = await reopened(await finalized({ ...analyzed, items: created }));
    const read = async () =>
      (await clinic.products.getById(document.items[0]?.productId ?? '')) ?? aProduct();
    const recounted = editPurchaseItems(document.items, 0, { conversionFactor: '10', stockUnit: 'COMP' });
    const corrected = { ...document, items: recounted };
    const drafts = isShared ? buildPriceReviewDrafts(corrected, [await read()]) : [];
    await finalized({ ...corrected, items: applyPriceReviewDrafts(recounted, drafts) });
    expect(await read()).toMatchObject({ stockQuantity: 40, stockUnit: 'COMP', saleUnits: [saleUnit] });
  },
);

// Each row gives what was entered at creation, the later correction, the expected product and the
// expected sale units, with an optional sixth value for the unit on the invoice. A sale unit's
// factor says how many of it make one stock unit: 100 single gloves to a box, but 0.1 of a sack to
// a kilo.
it.each([
  [
    'gloves by the box at its price, and counts the next ones so',
    { stockUnit: 'UN', conversionFactor: '100', salePrice: '49,90' },
    { stockUnit: 'CX', conversionFactor: '1' },
    { stockQuantity: 4, conversionFactor: 1 },
    [['CX', 1, 49.9]],
  ],
  [
    'single gloves at their price',
    { stockUnit: 'UN', conversionFactor: '100', salePrice: '0,90' },
    { stockUnit: 'CX', conversionFactor: '1' },
    { stockQuantity: 4, conversionFactor: 1 },
    [['UN', 100, 0.9]],
  ],
  [
    'boxes that their supplier calls "UN"',
    { stockUnit: 'PAR', conversionFactor: '50', salePrice: '49,90' },
    { stockUnit: 'CX', conversionFactor: '1' },
    { stockQuantity: 4, conversionFactor: 1 },
    [['CX', 1, 49.9]],
    'UN',
  ],
  [
    'sacks and kilos, each at its own',
    {
      ...{ stockUnit: 'SC', conversionFactor: '1', salePrice: '49,90' },
      ...{ isFractional: true, fractionUnit: 'KG', fractionsPerStock: '10', fractionPrice: '6,90' },
    },
    { stockUnit: 'KG', conversionFactor: '10' },
    { stockQuantity: 40, conversionFactor: 10 },
    [
      ['SC', 0.1, 49.9],
      ['KG', 1, 6.9],
    ],
  ],
])('goes on selling %s, once the stock unit is corrected', async (...story) => {
  const [_what, entered, edit, expected, units, unit = 'CX'] = story;
  const { clinic, finalized, reopened } = await openClinic();
  const line = { name: 'LUVA C/100', unit, quantity: 4, unitCost: 33.19 };
  const { items, ...analyzed } = await analyzeNfe(clinic, { lines: [line] });
  const created = resolvePurchaseItems(items, 0, (item) =>
    describeCreation(item, { ...createdProductToForm(item), ...entered }),
  );
  const document = await reopened(await finalized({ ...analyzed, items: created }));
  const read = async () => (await clinic.products.getById(document.items[0]?.productId ?? '')) ?? aProduct();
  const corrected = { ...document, items: editPurchaseItems(document.items, 0, edit) };
  const drafts = buildPriceReviewDrafts(corrected, [await read()]);
  // The proposals are applied as they come, except in the case priced at 0,90, where they are left
  // unticked so that the price of the single glove is seen to survive by itself.
  const decided = drafts.map((draft) => ({
    ...draft,
    selected: draft.selected && entered.salePrice !== '0,90',
  }));
  await finalized({ ...corrected, items: applyPriceReviewDrafts(corrected.items, decided) });
  const { saleUnits, ...product } = await read();
  expect(product).toMatchObject({ ...expected, stockUnit: edit.stockUnit });
  expect(saleUnits.map((unit) => [unit.saleUnit, unit.conversionFactorToBase, unit.price])).toEqual(units);
});

// The product is held in one unit while the invoice line insists on bottles at a factor of 1. The
// helper returns true or the refusal's message, followed by the stock, so each expectation also
// shows whether a refused entry left the product alone.
it('takes no bottles in beside doses, unless the product is only called otherwise or has none', async () => {
  const vial = { name: 'SORO', ean: SORO, quantity: 3, unitCost: 49 };
  const enter = async (held: Partial<Product>, unit = 'FR') => {
    const { clinic, finalize, soro } = await openClinic({ purchaseUnit: 'FR', ...held });
    const analyzed = await analyzeNfe(clinic, { lines: [{ ...vial, unit }] });
    const items = editPurchaseItems(analyzed.items, 0, { conversionFactor: '1', stockUnit: 'FR' });
    const result = await finalize({ ...analyzed, items });
    const { stockQuantity, stockUnit } = await soro();
    return [result.success || result.message, stockQuantity, stockUnit];
  };
  const doses = { stockUnit: 'DOSE', conversionFactor: 10 };
  expect(await enter({ ...doses, stockQuantity: 49 })).toEqual([
    'Item 1: há 49 DOSE de Soro no estoque. Informe quanto vem em DOSE. Para vender em FR, acrescente FR às formas de venda no cadastro do produto.',
    49,
    'DOSE',
  ]);
  // With no doses left there is nothing to mix up, so the product changes to bottles. The two
  // units named 'TB' below are simply counted on as bottles, 2 + 3 = 5, as nothing says that they
  // hold something else.
  expect(await enter({ ...doses, stockQuantity: 0 })).toEqual([true, 3, 'FR']);
  expect(await enter({ stockUnit: 'DOSE', stockQuantity: 0 }, 'UN')).toEqual([true, 3, 'FR']);
  expect(await enter({ stockUnit: 'TB', stockQuantity: 2 })).toEqual([true, 5, 'FR']);
  // Here a sale unit states that one box has 25 bottles. Taking a bottle for a box would
  // contradict that record, so the entry is refused even when no box is in stock.
  const saleUnits = [saleUnit('unit', { saleUnit: 'FR', conversionFactorToBase: 25 })];
  const boxes = { stockUnit: 'CX', saleUnits };
  const message =
    'Item 1: 1 CX tem 25 FR. Para receber em FR, conte o produto em FR no cadastro: unidade base, saldo, custo e fator da forma de venda.';
  expect(await enter({ ...boxes, stockQuantity: 1.92 })).toEqual([message, 1.92, 'CX']);
  expect(await enter({ ...boxes, stockQuantity: 0 })).toEqual([message, 0, 'CX']);
});

// The units have no stated relation, but their costs give them away: a box at 300 beside an
// ampoule at 6, or a piece at 0.50 beside a box at 50. The last row shows that an empty shelf does
// not lift the refusal, because the old cost is still known.
it.each([
  ['ampoules as "AMP"', { stockUnit: 'CX', lastCost: 300 }, { unit: 'AMP', unitCost: 6 }, 'AMP'],
  ['gloves as "UN"', { stockUnit: 'CX', lastCost: 32 }, { unit: 'UN', unitCost: 0.45 }, 'UN'],
  ['boxes as "CX"', { stockUnit: 'UN', lastCost: 0.5 }, { unit: 'CX', unitCost: 50 }, 'CX'],
  [
    'ampoules at the price of a box that is used up',
    { stockUnit: 'CX', lastCost: 300, stockQuantity: 0 },
    { unit: 'AMP', unitCost: 6 },
    'AMP',
  ],
])('takes no %s in beside what costs otherwise', async (_case, known, line, stockUnit) => {
  const held = { purchaseUnit: 'CX', stockQuantity: 2, ...known };
  const { clinic, finalize, soro } = await openClinic(held);
  const analyzed = await analyzeNfe(clinic, { lines: [{ name: 'SORO', ean: SORO, quantity: 50, ...line }] });
  const items = editPurchaseItems(analyzed.items, 0, { conversionFactor: '1', stockUnit });
  expect(await finalize({ ...analyzed, items })).toMatchObject({
    message: `Item 1: há ${held.stockQuantity} ${held.stockUnit} de Soro no estoque. Informe quanto vem em ${held.stockUnit}. Para receber em ${stockUnit}, conte o produto em ${stockUnit} no cadastro: unidade base, saldo, custo e fator da forma de venda.`,
  });
  expect(await soro()).toMatchObject(held);
});

// The invoice sells parts of a box, priced at 735 divided by the parts in it: 29.40 for one of 25,
// 147 for one of 5. Linked as whole boxes at a factor of 1, such a line is refused and the two
// boxes stay as they are.
it.each([
  ['DOSE', 'DOSE', 25],
  ['AMP', 'AMP', 5],
  ['UN', 'UN', 25],
  ['UN', 'DOSE', 25],
])(
  'takes in each "%s" of what was stocked by the box once it is counted by the %s',
  async (unit, sold, holds) => {
    const dose = saleUnit('unit', { saleUnit: sold, conversionFactorToBase: holds, price: 190 });
    const boxes = { stockUnit: 'CX', stockQuantity: 2, realCost: 700, lastCost: 700, saleUnits: [dose] };
    const { clinic, finalize, soro } = await openClinic(boxes);
    const held = await soro();
    const analyzed = await analyzeNfe(clinic, {
      lines: [{ name: 'SORO', ean: SORO, unit, quantity: 50, unitCost: 735 / holds }],
    });
    const typed = { purchaseUnit: unit, stockUnit: 'CX', conversionFactor: '1', ean: SORO };
    const items = resolvePurchaseItems(analyzed.items, 0, (lot) => describeLink(lot, held, typed));
    expect(await finalize({ ...analyzed, items })).toMatchObject({ success: false });
    expect(await soro()).toMatchObject({ stockQuantity: 2, stockUnit: 'CX' });

    // The product is now counted by the part, at 700 / 25 = 28 or 700 / 5 = 140, with a sale
    // factor of 1. The same reviewed lines pass without being edited, and 50 new ones join the 50
    // held.
    const cost = 700 / holds;
    const counted = { stockUnit: sold, stockQuantity: 50, realCost: cost, lastCost: cost, avgCost: cost };
    const saleUnits = [{ ...dose, conversionFactorToBase: 1 }];
    await clinic.products.upsert({ ...held, ...counted, saleUnits, batches: [] });
    expect(await finalize({ ...analyzed, items })).toMatchObject({ success: true });
    expect(await soro()).toMatchObject({ stockQuantity: 100, stockUnit: sold });
  },
);

// The counterpart to the refusals above: lines that are whole boxes whatever their unit is called.
// The paid prices lie well above a part's share of the box cost: 233 against 700 / 4 = 175, and
// 130 against 700 / 10 = 70. A free box tells nothing by its price and is accepted too.
it.each([
  ['boxes that their supplier calls doses', 'DOSE', 720, 'DOSE', 25],
  ['a free box', 'UN', 0, 'DOSE', 25],
  ['small boxes at a third of their price', 'UN', 233, 'COMP', 4],
  ['tablets of a cheaper brand', 'UN', 175, 'COMP', 10],
  ['bottles of a much cheaper brand', 'UN', 130, 'ML', 10],
])('takes in %s', async (_what, unit, unitCost, part, conversionFactorToBase) => {
  const saleUnits = [saleUnit('unit', { saleUnit: part, conversionFactorToBase, price: 90 })];
  const boxes = { stockUnit: 'CX', stockQuantity: 2, realCost: 700, lastCost: 700, saleUnits };
  const { clinic, finalize, soro } = await openClinic(boxes);
  const line = { name: 'SORO', ean: SORO, unit, quantity: 2, unitCost };
  const analyzed = await analyzeNfe(clinic, { lines: [line] });
  const items = editPurchaseItems(analyzed.items, 0, { conversionFactor: '1', stockUnit: 'CX' });
  const settled = items.map((item) => ({ ...item, resolutionStatus: 'VINCULO_MANUAL' as const }));
  expect(await finalize({ ...analyzed, items: settled })).toMatchObject({ success: true });
  expect((await soro()).stockQuantity).toBe(4);
});

// A box last cost 420 and has 20 pieces, so a piece is worth about 21. Ten "boxes" at 22.50 look
// like pieces and are refused, leaving the one box held; at 140 they may be cheaper boxes, and the
// stock rises to 11.
it.each([
  ['22,50', 'Item 1: 1 CX tem 20 UN. Para receber em UN, conte o produto em UN no cadastro', 1],
  ['140', undefined, 11],
])('enters ten "CX" of R$ %s from paper only where they may be boxes', async (unitCost, refused, held) => {
  const saleUnits = [saleUnit('unit', { saleUnit: 'UN', conversionFactorToBase: 20, price: 38 })];
  const boxes = { purchaseUnit: 'CX', stockUnit: 'CX', stockQuantity: 1, lastCost: 420, saleUnits };
  const { finalize, prepareManualEntry, soro } = await openClinic(boxes);
  // Filled in when the product was picked.
  const line = { description: 'Soro', ean: SORO, purchaseUnit: 'CX', quantity: '10', unitCost };
  const result = await finalize(done(await prepareManualEntry.execute(typeEntry([line]))));
  expect(result).toMatchObject(refused ? { message: expect.stringContaining(refused) } : { success: true });
  expect((await soro()).stockQuantity).toBe(held);
});

// The price of 8 stood before the purchase and was not raised for the cost of 10. When the factor
// of 5 lowers the cost to 2, the proposal therefore stays unticked and repeats 8.
it('leaves a price alone that was never made of the mistyped cost', async () => {
  const { clinic, finalized, reopened, soro } = await openClinic({ salePrice: 8 });
  const document = await finalized(await analyzeNfe(clinic, nfe(2)));
  const corrected = withItem(await reopened(document), 0, { conversionFactor: 5 });
  expect(buildPriceReviewDrafts(corrected, [await soro()])).toMatchObject([
    { selected: false, nextSalePrice: '8' },
  ]);
});

// The columns are the lot as entered, the lot named in the vaccination record, and what that
// record should name after the correction to L7. Where the corrected number is already among
// several, it must not appear twice: 'L1, L7' becomes 'L7'.
it.each([
  ['L1', 'L1', 'L7'],
  // Of a line that took of two boxes.
  ['L1', 'L1, L7', 'L7'],
  // Nobody knew it before.
  ['SEM-LOTE-NFE-1-IT001', '', 'L7'],
  // Typed into the history.
  ['L1', 'X9', 'X9'],
])(
  'of lot %s, certified as "%s", certifies %s once the number is corrected',
  async (lot, named, expected) => {
    const { clinic, finalized, reopened } = await openClinic({ formaFarmaceutica: 'vacina' });
    const document = await finalized(withItem(await analyzeNfe(clinic, nfe(2)), 0, { lotNumber: lot }));
    await clinic.encounters.upsert(anEncounter({ id: 'visit', animalIds: ['lua'] }));
    const line = { id: 'dose', encounterId: 'visit', animalId: 'lua', quantity: 2 };
    const item = anEncounterItem({ ...line, type: 'product', catalogItemId: 'soro' });
    await clinic.encountersUseCases.mutateEncounterItem.addItem({ item });
    const id = buildVaccineEncounterRecordId('visit', 'dose', 'lua');
    await clinic.vaccineRecords.upsert(
      normalizeVaccineRecord({ id, encounterId: 'visit', batchNumber: named, animalId: 'lua' }),
    );
    await finalized(withItem(await reopened(document), 0, { lotNumber: 'L7' }));
    expect(await clinic.vaccineRecords.getById(id)).toMatchObject({ batchNumber: expected });
    // Mistyped once more.
    await finalized(withItem(await reopened(document), 0, { lotNumber: 'L8' }));
    // A second correction has to find the record under the number that the first one gave it. A
    // record that somebody worded differently contains no L7, so the replacement leaves its
    // expectation unchanged.
    const again = expected.replace('L7', 'L8');
    expect(await clinic.vaccineRecords.getById(id)).toMatchObject({ batchNumber: again });
  },
);

// Two invoices bring the same lot number, but the visit used its doses before the second one
// arrived. Correcting the second to L2 must not touch a certificate for goods that can only have
// come from the first.
it('leaves the horses of the first box their lot when the second one was typed with its number', async () => {
  const { clinic, finalized, reopened } = await openClinic({ formaFarmaceutica: 'vacina' });
  const enter = async (number: string) =>
    finalized(withItem(await analyzeNfe(clinic, nfe(2, number)), 0, { lotNumber: 'L1' }));
  await enter('1');
  await clinic.encounters.upsert(anEncounter({ id: 'visit', animalIds: ['lua'] }));
  const use = (id: string) => {
    const line = { id, encounterId: 'visit', animalId: 'lua', quantity: 2 } as const;
    const item = anEncounterItem({ ...line, type: 'product', catalogItemId: 'soro' });
    return clinic.encountersUseCases.mutateEncounterItem.addItem({ item });
  };
  await use('dose');
  const id = buildVaccineEncounterRecordId('visit', 'dose', 'lua');
  await clinic.vaccineRecords.upsert(
    normalizeVaccineRecord({ id, encounterId: 'visit', batchNumber: 'L1', animalId: 'lua' }),
  );
  // The clock is moved on so that the second delivery is clearly later than the use; the order in
  // time is what ties the doses to the first box.
  vi.setSystemTime(Date.now() + 60_000);
  const second = await enter('2');
  await finalized(withItem(await reopened(second), 0, { lotNumber: 'L2' }));
  expect(await clinic.vaccineRecords.getById(id)).toMatchObject({ batchNumber: 'L1' });
  // Whatever changes in the visit looks at its vaccinations once more.
  await use('another dose');
  expect(await clinic.vaccineRecords.getById(id)).toMatchObject({ batchNumber: 'L1' });
});

// Both lines bring five of L1 and share a lot of ten. Renaming one line moves its own five only,
// and a reversal then has to empty both lots, including the one that exists since the correction.
it('keeps two lines of one lot apart when the number of one is corrected', async () => {
  const { clinic, finalized, reopened, lots, reverse } = await openClinic();
  const line = { name: 'SORO', ean: SORO, quantity: 5, unitCost: 10, lots: [{ number: 'L1', quantity: 5 }] };
  const document = await finalized(await analyzeNfe(clinic, { lines: [line, line] }));
  expect(await lots()).toEqual([['L1', 10]]);
  await finalized(withItem(await reopened(document), 0, { lotNumber: 'L2' }));
  expect(await lots()).toEqual([
    ['L1', 5],
    ['L2', 5],
  ]);
  expect(await reverse(document)).toMatchObject({ success: true });
  expect(await lots()).toEqual([]);
});

// Three invoices bring ten of L1 each. Reversing the second must take away its ten and leave the
// first one's.
it('leaves alone what another invoice brought of the same lot when one is reversed or corrected', async () => {
  const { clinic, finalized, reopened, reverse, use, lots, soro } = await openClinic();
  const enter = async (number: string) => finalized(await analyzeNfe(clinic, tenOfLot(number)));
  const first = await enter('1');
  expect(await reverse(await enter('2'))).toMatchObject({ success: true });
  expect(await lots()).toEqual([['L1', 10]]);
  await enter('3');
  await use(4);
  // By now 20 lie in L1 and four were used. The correction turns the first delivery into 10 × 2 =
  // 20 units at 5 under L9, and the used four count against it: L9 keeps 16, while the third
  // delivery stays at ten with its own cost and expiry.
  const other = { lotNumber: 'L9', expiryDate: '2028-12-31', conversionFactor: 2 };
  await finalized(withItem(await reopened(first), 0, other));
  expect((await soro()).batches).toMatchObject([
    { batchNumber: 'L1', quantity: 10, expiryDate: '2026-12-31', unitCost: 10 },
    { batchNumber: 'L9', quantity: 16, expiryDate: '2028-12-31', unitCost: 5 },
  ]);
});

// The second delivery costs 20 where the first cost 10, so ten of each in one lot average 15. The
// rows correct its expiry, merge it into L1, where the first delivery's expiry stands, or rename
// it after ten were used, which leaves its own ten at 20.
it.each([
  ['its expiry', {}, { expiryDate: '2027-12-31' }, 0, [['L1', 20, 15, '2027-12-31']]],
  ['its number', { lotNumber: 'L9' }, { lotNumber: 'L1' }, 0, [['L1', 20, 15, '2026-12-31']]],
  ['its number once the others were used', {}, { lotNumber: 'L2' }, 10, [['L2', 10, 20, '2028-12-31']]],
])(
  'tells a second delivery of a lot rightly from the first when it is corrected in %s',
  async (_, typed, edit, used, lots) => {
    const { clinic, finalized, reopened, use, soro } = await openClinic();
    await finalized(await analyzeNfe(clinic, tenOfLot('1')));
    vi.setSystemTime(Date.now() + 60_000);
    const lines = tenOfLot('2').lines.map((line) => ({ ...line, unitCost: 20 }));
    const dearer = await analyzeNfe(clinic, { number: '2', lines });
    const second = await finalized(withItem(dearer, 0, { expiryDate: '2028-12-31', ...typed }));
    await use(used);
    await finalized(withItem(await reopened(second), 0, edit));
    const { batches } = await soro();
    expect(batches.map((lot) => [lot.batchNumber, lot.quantity, lot.unitCost, lot.expiryDate])).toEqual(lots);
  },
);

// Three were used while only the first delivery was there. When the second is renamed to L2 those
// three stay with L1, giving 7 and 10; sharing them out over both deliveries would tell a wrong
// story.
it('takes what was used before a second delivery of a lot for goods of the first, when the second is corrected', async () => {
  const { clinic, finalized, reopened, use, lots } = await openClinic();
  await finalized(await analyzeNfe(clinic, tenOfLot('1')));
  await use(3);
  vi.setSystemTime(Date.now() + 60_000);
  const second = await finalized(await analyzeNfe(clinic, tenOfLot('2')));
  await finalized(withItem(await reopened(second), 0, { lotNumber: 'L2' }));
  expect(await lots()).toEqual([
    ['L1', 7],
    ['L2', 10],
  ]);
});

// The lot holds 10 + 2 from two lines of one invoice, and three were used. The reversal needs 12
// and finds 9, so the message must ask for 3 in one go and not for each line by itself.
it('asks at once for all that is missing of a lot that came on two lines', async () => {
  const { clinic, finalized, reverse, use } = await openClinic();
  const line = { name: 'SORO', ean: SORO, quantity: 10, unitCost: 9, lots: [{ number: 'L1', quantity: 10 }] };
  const gift = { ...line, quantity: 2, lots: [{ number: 'L1', quantity: 2 }] };
  const document = await finalized(await analyzeNfe(clinic, { lines: [line, gift] }));
  await use(3);
  expect(await reverse(document)).toMatchObject({ message: expect.stringContaining('acrescente 3 ') });
});

// The lot is split between the main place and the car when a dearer delivery of it arrives.
// Settling the stored movements again with the same device must then change no product, which
// shows that posting left nothing to be put right.
it('leaves two deliveries of one lot at what both cost, also once a part of it lies in the car', async () => {
  const { clinic, finalized, soro } = await openClinic();
  const first = await finalized(await analyzeNfe(clinic, tenOfLot('1')));
  const places = { fromLocationId: DEFAULT_STOCK_LOCATION_ID, toLocationId: 'stock-location-carro' };
  const transfer = { ...places, productId: 'soro', quantity: 4, user };
  expect(await clinic.catalogUseCases.transferStock.execute(transfer)).toMatchObject({ success: true });
  const dearer = tenOfLot('2');
  const lines = dearer.lines.map((line) => ({ ...line, unitCost: 20 }));
  const document = await finalized(await analyzeNfe(clinic, { ...dearer, lines }));
  const movements = await clinic.inventoryMovements.listByPurchase(document.documentKey);
  const others = await clinic.inventoryMovements.listByPurchase(first.documentKey);
  const { deviceId = '' } = movements[0] ?? {};
  const stock = { products: new Map([['soro', await soro()]]), movements, others };
  const settled = settlePurchaseLines({ ...stock, document, deviceId, now: new Date().toISOString() });
  expect(settled.products).toEqual([]);
});

// After 15 of 20 were used, the second delivery turns out to be one unit: 10 + 1 − 15 = −4.
// Renaming the first delivery's lot afterwards must keep that shortage and not make the missing
// four reappear.
it('brings nothing back with the number of a lot of which more was used than came', async () => {
  const { clinic, finalized, reopened, use, soro } = await openClinic();
  const first = await finalized(await analyzeNfe(clinic, tenOfLot('1')));
  const second = await finalized(await analyzeNfe(clinic, tenOfLot('2')));
  await use(15);
  await finalized(withItem(await reopened(second), 0, { quantityPurchase: 1 }));
  await finalized(withItem(await reopened(first), 0, { lotNumber: 'L9' }));
  expect(await soro()).toMatchObject({ stockQuantity: -4 });
});

// Five were used with nothing in stock, which is kept as a lot of −5 named after the product. The
// ten that arrive first fill that gap and leave five; the reversal removes ten and must bring the
// shortage back in the same lot.
it('first covers what was used before it was entered, and misses it again after a reversal', async () => {
  const { clinic, finalized, use, lots, reverse } = await openClinic();
  await use(5);
  const document = await finalized(await analyzeNfe(clinic, nfe(10)));
  expect(await lots()).toEqual([
    ['NEGATIVE-soro', 0],
    ['DOC-48213-001', 5],
  ]);
  await reverse(document);
  expect(await lots()).toEqual([['NEGATIVE-soro', -5]]);
});

// The filled gap is a lot of quantity 0, yet it takes over the expiry and cost of the delivery
// that covered it. If a visit returns its goods to that lot, they are not without a date or a
// value.
it('gives what was used before it was entered the date and cost of its delivery, in case it comes back', async () => {
  const { clinic, finalized, use, soro } = await openClinic();
  await use(5);
  const lots = [{ number: 'L1', quantity: 10, expiry: '2027-12-31' }];
  const line = { name: 'SORO', ean: SORO, quantity: 10, unitCost: 40, lots };
  await finalized(await analyzeNfe(clinic, { lines: [line] }));
  const known = { expiryDate: '2027-12-31', unitCost: 40 };
  expect((await soro()).batches).toMatchObject([
    { batchNumber: 'NEGATIVE-soro', quantity: 0, ...known },
    { batchNumber: 'L1', quantity: 5, ...known },
  ]);
});

// One invoice line with two lots becomes two items. The product is created from the second item,
// and the first one has to follow it to the same product although its lot number was edited.
it('puts two lots of one line on the shelf as two, of one product, and takes them back', async () => {
  const { clinic, finalized, reopened, reverse } = await openClinic();
  const line = {
    name: 'VACINA',
    unit: 'CX',
    quantity: 3,
    unitCost: 100,
    taxed: { unit: 'DOSE', quantity: 30 },
  };
  const lots = [
    { number: 'L1', quantity: 10, expiry: '2026-06-30' },
    { number: 'L2', quantity: 20, expiry: '2027-12-31' },
  ];
  const analyzed = await analyzeNfe(clinic, { lines: [{ ...line, lots }] });
  const create = { resolutionStatus: 'CRIADO_DO_DOCUMENTO', stockUnit: 'FR' } as const;
  const items = editPurchaseItems(
    resolvePurchaseItems(analyzed.items, 1, () => create),
    0,
    { lotNumber: 'L9' },
  );
  const document = await finalized({ ...analyzed, items });
  const [productId = ''] = document.items.map((item) => item.productId);
  const read = async () => {
    const { stockUnit, batches } = (await clinic.products.getById(productId)) ?? aProduct();
    return [
      stockUnit,
      ...batches.map(({ batchNumber, quantity, expiryDate }) => [batchNumber, quantity, expiryDate]),
    ];
  };
  const [first, second] = [
    ['L9', 10, '2026-06-30'],
    ['L2', 20, '2027-12-31'],
  ];
  expect(await read()).toEqual(['FR', first, second]);
  // Correcting the expiry of one lot leaves the other alone. The reversal then removes both lots
  // but not the product, which stays with its unit and no goods.
  await finalized(withItem(await reopened(document), 1, { expiryDate: '2028-01-31' }));
  expect(await read()).toEqual(['FR', first, ['L2', 20, '2028-01-31']]);
  expect(await reverse(document)).toMatchObject({ success: true });
  expect(await read()).toEqual(['FR']);
});

// Only the first line is turned into a new product, and the bonus line with the same code and
// barcode has to join it with the same units: (3 + 1) × 100 = 400 pieces at 60 / 100 = 0.60.
it('counts the free box of a new product as its paid ones', async () => {
  const { clinic, finalized } = await openClinic();
  const box = { name: 'SERINGA C/100', code: 'S10', ean: '7896001000117', unit: 'CX', unitCost: 60 };
  const free = { ...box, name: 'SERINGA C/100 BONIFICACAO', quantity: 1 };
  const analyzed = await analyzeNfe(clinic, { lines: [{ ...box, quantity: 3 }, free] });
  const items = resolvePurchaseItems(analyzed.items, 0, (line) =>
    describeCreation(line, { ...createdProductToForm(line), stockUnit: 'UN', conversionFactor: '100' }),
  );
  const { items: posted } = await finalized({ ...analyzed, items });
  const product = await clinic.products.getById(posted[1]?.productId ?? '');
  expect(product).toMatchObject({ stockUnit: 'UN', stockQuantity: 400, realCost: 0.6 });
});

// All three lines have the same code and no barcode. Creating from the second line also covers the
// first, at the same price, for 12 + 2 = 14; the third costs 80 instead of 6.50 and gets a product
// of its own.
it('makes one product of two lines of the same goods, also without a barcode', async () => {
  const { clinic, finalized } = await openClinic();
  const line = { name: 'DIVERSOS', code: '1', quantity: 12, unitCost: 6.5 };
  const lines = [line, { ...line, quantity: 2, cfop: '5910' }, { ...line, unitCost: 80 }];
  const analyzed = await analyzeNfe(clinic, { lines });
  const create = (items: PurchaseDocument['items'], place: number) =>
    resolvePurchaseItems(items, place, (each) => describeCreation(each, createdProductToForm(each)));
  const items = create(create(analyzed.items, 1), 2);
  const { items: posted } = await finalized({ ...analyzed, items });
  const products = await clinic.products.getMany(posted.map(({ productId }) => productId));
  expect([...products.values()].map(({ stockQuantity }) => stockQuantity)).toEqual([14, 12]);
});

// The line's barcode is linked to a product by hand, so the next invoice finds that product by
// itself. After a reversal the link is forgotten, unless the barcode is the product's own. In no
// case does the product's stored barcode change.
it.each([
  [SORO, ''],
  ['', ''],
  // Somebody had typed it for the product: it is known to be its own.
  ['7898049766109', 'soro'],
])(
  'forgets whose barcode it is only with the invoice that told it: linked to a product of code "%s"',
  async (ean, next) => {
    const { clinic, finalized, reverse, soro } = await openClinic({ ean });
    const analyze = (number: string) => {
      const line = { name: 'XILAZINA', ean: '7898049766109', quantity: 2, unitCost: 88 };
      return analyzeNfe(clinic, { number, lines: [line] });
    };
    const readNext = async () => (await analyze('2')).items.map(({ productId }) => productId);
    const [analyzed, wrong] = [await analyze('1'), await soro()];
    const items = resolvePurchaseItems(analyzed.items, 0, (lot) =>
      describeLink(lot, wrong, { ...proposeUnits(lot, wrong), ean: lot.ean }),
    );
    const entered = await finalized({ ...analyzed, items });
    expect(await readNext()).toEqual(['soro']);
    expect(await reverse(entered)).toMatchObject({ success: true });
    expect(await readNext()).toEqual([next]);
    expect(await soro()).toMatchObject({ ean });
  },
);

// A free delivery must not become the cost that the next one is compared with; otherwise the third
// invoice, at the same 10 as the first, would look like a rise and bring up a price proposal.
it('finds goods no dearer because the last ones were free', async () => {
  const { clinic, finalized, soro } = await openClinic();
  await finalized(await analyzeNfe(clinic, nfe(10)));
  const free = { name: 'SORO', ean: SORO, quantity: 2, unitCost: 0 };
  await finalized(await analyzeNfe(clinic, { number: '48214', lines: [free] }));
  expect(buildPriceReviewDrafts(await analyzeNfe(clinic, nfe(10, '48215')), [await soro()])).toEqual([]);
});

// A cost of zero for free goods has to be told apart from a cost that nobody knows, so each
// reading also checks that none is reported missing.
it('counts free goods as free: on the shelf, in the profit of their month, and beside paid ones of their lot', async () => {
  const { clinic, finalized, reverse, soro, use } = await openClinic();
  const enter = async (number: string, unitCost: number) => {
    const lots = [{ number: 'L1', quantity: 10, expiry: '2027-12-31' }];
    const line = { name: 'SORO', ean: SORO, quantity: 10, unitCost, lots };
    return finalized(await analyzeNfe(clinic, { number, lines: [line] }));
  };
  const sell = async (id: string) => {
    await clinic.encounters.upsert(anEncounter({ id, encounterDate: '2026-03-10' }));
    const item = anEncounterItem({ id, encounterId: id, type: 'product', catalogItemId: 'soro' });
    await clinic.encountersUseCases.mutateEncounterItem.addItem({ item });
  };
  const readCosts = async () => {
    const period = { startDate: '2026-03-01', endDate: '2026-03-31', basis: 'competence' } as const;
    const report = buildManagementReport(await clinic.managementReports.records.read(period));
    const { costAmount, missingCostCount } = report.summary;
    return { ...assessProduct(await soro()).stockValue, costAmount, missingCostCount };
  };
  const known = { missingCost: false, missingCostCount: 0 };
  await enter('1', 0);
  await sell('first');
  await use(1);
  expect(await readCosts()).toEqual({ ...known, value: 0, costAmount: 0 });
  // Eight free units remain after a sale and a write-off. Ten paid ones at 9 join their lot: 90
  // for 18 units, or 5 each, which is what the second sale costs. Reversing the paid delivery
  // clears the stock value but leaves the cost of the sale already made.
  const paid = await enter('2', 9);
  expect(await readCosts()).toEqual({ ...known, value: 90, costAmount: 0 });
  await sell('second');
  expect(await readCosts()).toEqual({ ...known, value: 85, costAmount: 5 });
  expect(await reverse(paid)).toMatchObject({ success: true });
  expect(await readCosts()).toEqual({ ...known, value: 0, costAmount: 5 });
});

// The gift lines differ from the paid ones by their cfop, and their prices are misleading on
// purpose: 0.01 in one case and 20 in the other. Neither may reach the product's cost, and an
// invoice of gifts alone makes no bill.
it('owes nothing for gifts, and takes neither their full price nor their symbolic one for the cost', async () => {
  const { clinic, prepareManualEntry, finalized, reverse, soro, titles } = await openClinic();
  const paid = { name: 'SORO', ean: SORO, quantity: 10, unitCost: 9 };
  const gift = { ...paid, quantity: 1, cfop: '5910' };
  const lines = [paid, { ...gift, unitCost: 0.01 }];
  await finalized(await analyzeNfe(clinic, { number: '1', lines }));
  expect(await soro()).toMatchObject({ stockQuantity: 11, realCost: 9, lastCost: 9 });
  const given = await finalized(
    await analyzeNfe(clinic, { number: '2', lines: [{ ...gift, cfop: '5911', unitCost: 20 }] }),
  );
  const typed = await prepareManualEntry.execute(
    typeEntry([{ description: 'AGULHA', quantity: '100', unitCost: '0' }]),
  );
  expect([await titles(given), done(typed).installments]).toEqual([[], []]);
  // Ten paid units at 9 are worth 90 and the two gifts add nothing. A purchase at 20 that is then
  // reversed must return the cost to 9, the last one paid, and not to a gift's price.
  expect(assessProduct(await soro()).stockValue).toEqual({ value: 90, missingCost: false });
  const dear = { ...paid, unitCost: 20 };
  await reverse(await finalized(await analyzeNfe(clinic, { number: '3', lines: [dear] })));
  expect(await soro()).toMatchObject({ stockQuantity: 12, realCost: 9, lastCost: 9 });
});

// The product remembers the cfop of a gift, and picking it for a typed line could pass that on.
// The two units at 9 still have to count as paid and set the cost.
it('learns what was paid on paper for a product that was first a gift', async () => {
  const { prepareManualEntry, finalized, soro } = await openClinic({ cfop: '5910' });
  const row = { ...createManualEntryItem(), quantity: '2', unitCost: '9' };
  const lines = [applyProductToManualItem(row, await soro())];
  await finalized(done(await prepareManualEntry.execute(typeEntry(lines))));
  expect(await soro()).toMatchObject({ stockQuantity: 2, realCost: 9, lastCost: 9 });
});

// The proposals are applied just as they are built. The price rises for a cost of 10, then far too
// high for a mistyped 29, and the third purchase at 10 does not lower it by itself.
it('takes back a price that was raised for a mistyped cost, but none that still fits', async () => {
  const { clinic, finalized, reverse, soro } = await openClinic({ realCost: 9, lastCost: 9, salePrice: 12 });
  const enter = async (number: string, unitCost: number) => {
    const line = { name: 'SORO', ean: SORO, quantity: 10, unitCost };
    const analyzed = await analyzeNfe(clinic, { number, lines: [line] });
    const drafts = buildPriceReviewDrafts(analyzed, [await soro()]);
    return finalized({ ...analyzed, items: applyPriceReviewDrafts(analyzed.items, drafts) });
  };
  const first = await enter('1', 10);
  const { salePrice } = await soro();
  expect(salePrice).toBeGreaterThan(12);
  const mistyped = await enter('2', 29);
  expect((await soro()).salePrice).toBeGreaterThan(29);
  await enter('3', 10);
  // Reversing the mistyped invoice returns the price to what the first purchase had made of it.
  // Reversing the first one as well changes nothing more, because the third delivery still costs
  // 10 and the price fits it.
  await reverse(mistyped);
  expect(await soro()).toMatchObject({ lastCost: 10, salePrice, saleUnits: [{ price: salePrice }] });
  await reverse(first);
  expect(await soro()).toMatchObject({ lastCost: 10, salePrice });
});

// A single line at 0 on a typed invoice means that no price was given, so the cost is missing.
// Beside a line at 9, the same 0 means a free unit: two units are worth 9 and no cost is missing.
it('takes goods for free only where somebody typed a price: a list of boxes without any tells no cost', async () => {
  const { clinic, prepareManualEntry, finalized, soro } = await openClinic();
  const enter = async (...costs: string[]) => {
    const lines = costs.map((unitCost) => ({ description: 'SORO', ean: SORO, quantity: '1', unitCost }));
    await finalized(
      done(await prepareManualEntry.execute(typeEntry(lines, { internalDocumentNumber: `${costs.length}` }))),
    );
    return assessProduct(await soro()).stockValue;
  };
  expect(await enter('0')).toEqual({ value: 0, missingCost: true });
  // Puts the product back to its bare state between the two cases, so that the first entry's stock
  // and missing cost do not affect the second.
  await clinic.products.upsert(aProduct({ id: 'soro', name: 'Soro', ean: SORO, code: 'S1' }));
  expect(await enter('9', '0')).toEqual({ value: 9, missingCost: false });
});

// The same two boxes with the same freight come three times, once divided into lots of 10 and 14.
// The split must not shift the unit cost enough to propose a price, in either direction of the
// comparison.
it('finds goods no dearer because they come in two lots', async () => {
  const { clinic, finalized, soro } = await openClinic();
  const analyze = (number: string, ...quantities: number[]) => {
    const lots = quantities.map((quantity, place) => ({ number: `L${number}${place}`, quantity }));
    const taxed = { unit: 'UN', quantity: 24 };
    const line = { name: 'SORO', ean: SORO, unit: 'CX', quantity: 2, unitCost: 50, taxed, lots };
    return analyzeNfe(clinic, { number, freight: 10, lines: [line] });
  };
  await finalized(await analyze('1', 24));
  const divided = await analyze('2', 10, 14);
  expect(buildPriceReviewDrafts(divided, [await soro()])).toEqual([]);
  await finalized(divided);
  expect(buildPriceReviewDrafts(await analyze('3', 24), [await soro()])).toEqual([]);
  // The divided purchase is the last one finalized, and its two lots have to count as one purchase
  // of 10 + 14 = 24.
  const suggestions = await clinic.comprasUseCases.suggestions.execute([await soro()]);
  expect(suggestions.get('soro')).toMatchObject({ lastPurchaseQuantity: 24 });
});

// Linking the second lot applies the product to both items. A product that does not ask for an
// expiry leaves the first lot without the demand, and the second keeps it because the invoice gave
// a date. Either of the two product settings demands it for both.
it('asks for an expiry because the product does, not because another lot of its line has one', async () => {
  const { clinic, soro } = await openClinic();
  const lots = [
    { number: 'L1', quantity: 4 },
    { number: 'L2', quantity: 6, expiry: '2027-12-31' },
  ];
  const { items } = await analyzeNfe(clinic, { lines: [{ name: 'GAZE', quantity: 10, unitCost: 1, lots }] });
  const product = await soro();
  const link = (known: Partial<Product>) =>
    resolvePurchaseItems(items, 1, (lot) => {
      const linked = { ...product, ...known };
      return describeLink(lot, linked, { ...proposeUnits(lot, linked), ean: '' });
    }).map(({ productId, requiresExpiryTracking }) => [productId, requiresExpiryTracking]);
  expect(link({})).toEqual([
    ['soro', false],
    ['soro', true],
  ]);
  for (const asked of [{ validityMonths: 12 }, { requiresExpirationDate: true }]) {
    expect(link(asked)).toEqual([
      ['soro', true],
      ['soro', true],
    ]);
  }
});

// An entry may have been stored with one item for both lots, named 'L1 / L2', while reading the
// file now yields two items. The merge must leave the stored item as it is, and merging a fresh
// reading with itself must change nothing either.
it('gives no line that was stored with all its lots the number of the first when its file is read again', async () => {
  const { clinic } = await openClinic();
  const lots = [
    { number: 'L1', quantity: 10, expiry: '2026-06-30' },
    { number: 'L2', quantity: 20, expiry: '2027-12-31' },
  ];
  const fresh = await analyzeNfe(clinic, { lines: [{ name: 'SORO', quantity: 30, unitCost: 1, lots }] });
  const [line] = withItem(fresh, 0, { lotNumber: 'L1 / L2', quantityPurchase: 30 }).items;
  const stored = { ...fresh, items: line ? [line] : [] };
  expect(mergeReanalyzedTraceability(stored, fresh).items).toEqual(stored.items);
  expect(mergeReanalyzedTraceability(fresh, fresh).items).toEqual(fresh.items);
});

// Both invoices have the number 48213, and neither names a lot. Reversing the other supplier's
// five must leave the first one's ten under their made-up number.
it('keeps apart what two suppliers sent under one invoice number, until both name the lot', async () => {
  const { clinic, finalized, reopened, reverse, lots } = await openClinic();
  const other = { name: 'Casa do Campo', cnpj: '11222333000181' };
  const first = await finalized(await analyzeNfe(clinic, nfe(10)));
  const second = await finalized(
    await analyzeNfe(clinic, { ...nfe(5), supplier: other, accessKey: accessKeyOf('1') }),
  );
  expect(await reverse(second)).toMatchObject({ success: true });
  expect(await lots()).toEqual([['DOC-48213-001', 10]]);
  // Once the first delivery is corrected to the real lot L1, a third that names the same lot joins
  // it, 10 + 5 = 15.
  await finalized(withItem(await reopened(first), 0, { lotNumber: 'L1' }));
  const named = { ...nfe().lines[0], name: 'SORO', quantity: 5, unitCost: 10 };
  const third = { number: '2', lines: [{ ...named, lots: [{ number: 'L1', quantity: 5 }] }] };
  await finalized(await analyzeNfe(clinic, third));
  expect(await lots()).toEqual([['L1', 15]]);
});

// The reversed invoice has a line at 20 and a free one, so undoing it line by line could stop at a
// wrong cost. The cost goes back to 10 if an earlier purchase told it, and to the 8 of the first
// count if there was none.
it.each([
  ['of the delivery before', true, 10],
  ['at which it was counted in', false, 8],
])(
  'gives a product back its cost %s when an invoice with a mistyped one is reversed',
  async (_as, isBought, cost) => {
    const { clinic, finalized, reverse, soro } = await openClinic({
      stockQuantity: 10,
      avgCost: 8,
      realCost: 8,
    });
    if (isBought) await finalized(await analyzeNfe(clinic, nfe(10)));
    const { avgCost } = await soro();
    const mistyped = { name: 'SORO', ean: SORO, quantity: 10, unitCost: 20 };
    const lines = [mistyped, { ...mistyped, unitCost: 0 }];
    await reverse(await finalized(await analyzeNfe(clinic, { number: '2', lines })));
    expect(await soro()).toMatchObject({ avgCost, realCost: cost, lastCost: cost });
  },
);

// Nine are left where ten must be taken back. The refusal has to come before any change, so the
// lot still holds nine and both bills remain approved.
it('reverses nothing of an invoice whose goods were used', async () => {
  const { clinic, finalized, use, lots, reverse, titles } = await openClinic();
  const document = await finalized(await analyzeNfe(clinic, nfe(10)));
  await use(1);
  expect(await reverse(document)).toMatchObject({ message: expect.stringMatching(/saldo 9.0000.*10.0000/) });
  expect(await lots()).toEqual([['DOC-48213-001', 9]]);
  expect((await titles(document)).map(([, , , status]) => status)).toEqual(['approved', 'approved']);
});

// A correction goes on under the product that the goods were posted to, even when it is out of use
// by then; the nine that are left show that nothing came in twice.
it('brings in no line anew: neither with another product nor after its own was taken out of use', async () => {
  const { clinic, finalize, finalized, reopened, soro, use } = await openClinic();
  const document = await finalized(await analyzeNfe(clinic, nfe(10)));
  await use(1);
  await clinic.products.upsert({ ...(await soro()), status: 'INATIVO' });
  const again = await finalized(await reopened(document));
  expect(await soro()).toMatchObject({ stockQuantity: 9 });
  await clinic.products.upsert(aProduct({ id: 'other' }));
  const other = { productId: 'other', stockUnit: 'ML', conversionFactor: 500 };
  // Once goods were posted, the line cannot be moved to another product: the old goods would stay
  // where they are while the same delivery came in again elsewhere.
  const relinked = withItem(await reopened(again), 0, other);
  expect(await finalize(relinked)).toMatchObject({ message: expect.stringMatching(/já impactou estoque/) });
});

// The line is linked while its product is in use; before the invoice is finalized, that product is
// retired and another one gets the barcode. A first entry may still follow the barcode, and the
// blank stock unit is filled in from the product that receives the goods.
it('brings goods in under the product that has their barcode now, when the linked one is out of use', async () => {
  const { clinic, finalized, soro } = await openClinic();
  const analyzed = withItem(await analyzeNfe(clinic, nfe(10)), 0, { stockUnit: ' ' });
  await clinic.products.upsert({ ...(await soro()), status: 'INATIVO' });
  await clinic.products.upsert(aProduct({ id: 'heir', ean: SORO, stockUnit: 'FR' }));
  expect((await finalized(analyzed)).items).toMatchObject([{ productId: 'heir' }]);
  expect(await clinic.products.getById('heir')).toMatchObject({ stockQuantity: 10, stockUnit: 'FR' });
});

// The two lines share a new barcode and become one product with 3 + 3 = 6. The line without a
// barcode gets its own, and the two new products must not end up with the same code.
it('makes one product of two lines with the same new barcode', async () => {
  const { clinic, finalized } = await openClinic();
  const line = { name: 'LUVA', ean: '7891000200209', quantity: 3, unitCost: 2 };
  const analyzed = await analyzeNfe(clinic, { lines: [line, line, { ...line, name: 'GAZE', ean: '' }] });
  const items = analyzed.items.map((item) => ({ ...item, resolutionStatus: 'CRIADO_DO_DOCUMENTO' as const }));
  const { items: posted } = await finalized({ ...analyzed, items });
  const created = await clinic.products.getMany(posted.map(({ productId }) => productId));
  expect([...created.values()].map(({ name, stockQuantity }) => [name, stockQuantity])).toEqual([
    ['LUVA', 6],
    ['GAZE', 3],
  ]);
  expect(new Set([...created.values()].map(({ code }) => code)).size).toBe(2);
});

// The product has 50 doses to a bottle, with the bottle as its default sale unit. The suggestion
// is set to 2, the price of a dose, so a product price taken from the wrong place would show at
// once.
it('sells the product at the approved price of its bottle, not at that of a dose', async () => {
  const { clinic, finalized, reopened, soro } = await openClinic({
    saleUnits: [
      saleUnit('dose', { conversionFactorToBase: 50, price: 1 }),
      saleUnit('bottle', { isDefault: true, price: 20 }),
    ],
  });
  const approve = (bottle: number) => ({
    priceReviewApproved: true,
    salePriceSuggestion: 2,
    priceReviewSaleUnits: [approved('dose', 2), approved('bottle', bottle)],
  });
  const document = await finalized(withItem(await analyzeNfe(clinic, nfe()), 0, approve(30)));
  expect(await soro()).toMatchObject({ salePrice: 30, saleUnits: [{ price: 2 }, { price: 30 }] });
  // A price approved in a correction has to take effect as well, not just the one approved on
  // first entry.
  await finalized(withItem(await reopened(document), 0, approve(35)));
  expect(await soro()).toMatchObject({ salePrice: 35 });
});

describe('what the clinic owes', () => {
  // Each bill is 100 and the first is paid. Finalizing again unchanged must keep it paid; raising
  // it to 150 leaves 50 to pay, so the same bill turns partial with its payment kept.
  it('leaves a payment with its bill, and opens a paid one that grew', async () => {
    const { clinic, finalized, reopened, titles } = await openClinic();
    const document = await finalized(await analyzeNfe(clinic, nfe(20)));
    const [first] = await clinic.payableTitles.getBySourceKey(document.documentKey);
    await clinic.payableTitles.upsert({ ...(first ?? never()), paidAmount: 100, status: 'paid' });
    const unchanged = await finalized(await reopened(document));
    expect((await titles(document)).map(([, , , status]) => status)).toEqual(['paid', 'approved']);
    const installments = unchanged.installments.map((each, place) => ({
      ...each,
      amount: place === 0 ? 150 : 50,
    }));
    await finalized({ ...(await reopened(unchanged)), installments });
    expect(await titles(document)).toEqual([
      ['001', '2026-04-05', 150, 'partial'],
      ['002', '2026-05-05', 50, 'approved'],
    ]);
  });

  // Half of an invoice of 200 was paid before its reversal. An entry with another number and other
  // goods starts with nothing paid, so the old payment is not handed to just any invoice of that
  // supplier.
  it('asks for nothing that was paid of an invoice before it was reversed and typed anew', async () => {
    const { clinic, finalized, reverse, prepareManualEntry } = await openClinic();
    const document = await finalized(await analyzeNfe(clinic, nfe(20)));
    const [first] = await clinic.payableTitles.getBySourceKey(document.documentKey);
    await clinic.payableTitles.upsert({ ...(first ?? never()), paidAmount: 100, status: 'paid' });
    expect(await reverse(document)).toMatchObject({ success: true });
    const enter = async (invoiceNumber: string, quantity: string) => {
      const line = { description: 'Soro', ean: SORO, quantity, unitCost: '10' };
      const numbers = { invoiceNumber, internalDocumentNumber: `Balcão ${invoiceNumber}` };
      const { documentKey } = await finalized(
        done(await prepareManualEntry.execute(typeEntry([line], numbers))),
      );
      return clinic.payableTitles.getBySourceKey(documentKey);
    };
    expect(await enter('48214', '5')).toMatchObject([{ netAmount: 50, paidAmount: 0 }]);
    // The same number written with a zero and a dot is recognised. The old bill goes on under the
    // new document with its own id, and its 100 count towards the 200 typed.
    expect(await enter('048.213', '20')).toMatchObject([
      { id: first?.id, paidAmount: 100, status: 'partial' },
    ]);
  });

  // Of two bills of 100, 80 each were paid, so 200 − 160 = 40 remain. The new entry types
  // instalments of 150 and 50 on other dates, but the paid parts keep their old numbers and dates,
  // and just the rest is asked for.
  it('asks for the rest alone when several bills were paid before, whatever instalments are typed anew', async () => {
    const { clinic, finalized, reopened, reverse, prepareManualEntry, titles } = await openClinic();
    const paid = await finalized(await analyzeNfe(clinic, nfe(20)));
    for (const title of await clinic.payableTitles.getBySourceKey(paid.documentKey)) {
      await clinic.payableTitles.upsert({ ...title, paidAmount: 80, status: 'partial' });
    }
    await reverse(paid);
    const line = { description: 'Soro', ean: SORO, quantity: '20', unitCost: '10' };
    const installments = [
      { ...createManualInstallment(1), dueAt: '2026-06-30', isDated: true, amount: '150' },
      { ...createManualInstallment(2), dueAt: '2026-07-30', isDated: true, amount: '50' },
    ];
    const entry = typeEntry([line], { invoiceNumber: '48213', installments });
    const typed = await finalized(done(await prepareManualEntry.execute(entry)));
    const owed = [
      ['001', '2026-04-05', 80, 'paid'],
      ['002', '2026-05-05', 80, 'paid'],
      ['2', '2026-07-30', 40, 'approved'],
    ];
    expect((await titles(typed)).sort()).toEqual(owed);
    // Opening and finalizing once more must give the same three bills; this time the paid
    // instalments come from the stored document and not from the search for a reversed one.
    await finalized(await reopened(typed));
    expect((await titles(typed)).sort()).toEqual(owed);
  });

  // The second bill of 100 is fully paid. Lowering it to 50 or dropping it would leave paid money
  // without a bill, so both are refused; raising it to 150 is fine. A refused try changes nothing,
  // which is why the same reopened document serves all three.
  it('asks for no money twice when a corrected instalment falls below what was paid of it', async () => {
    const { clinic, finalize, finalized, reopened } = await openClinic();
    const document = await finalized(await analyzeNfe(clinic, nfe(20)));
    const [, second] = await clinic.payableTitles.getBySourceKey(document.documentKey);
    await clinic.payableTitles.upsert({ ...(second ?? never()), paidAmount: 100, status: 'paid' });
    const open = await reopened(document);
    const correct = (...amounts: number[]) =>
      finalize({
        ...open,
        installments: open.installments
          .slice(0, amounts.length)
          .map((each, place) => ({ ...each, amount: amounts[place] ?? 0 })),
      });
    const refused = { success: false, message: expect.stringMatching(/pagos R\$\s100,00 da parcela 002/) };
    expect(await correct(150, 50)).toMatchObject(refused);
    expect(await correct(200)).toMatchObject(refused);
    expect(await correct(50, 150)).toMatchObject({ success: true });
  });

  // Reprocessing works on a final invoice without opening it first. With 40 already paid, other
  // amounts are refused there, while the same amounts pass and raise the revision from 1 to 2.
  it('refuses other amounts for an invoice that is final and partly paid', async () => {
    const { clinic, finalized, reprocess } = await openClinic();
    const document = await finalized(await analyzeNfe(clinic, nfe(20)));
    const [first] = await clinic.payableTitles.getBySourceKey(document.documentKey);
    await clinic.payableTitles.upsert({ ...(first ?? never()), paidAmount: 40, status: 'partial' });
    const installments = document.installments.map((each, place) => ({
      ...each,
      amount: place === 0 ? 150 : 50,
    }));
    expect(await reprocess({ ...document, installments })).toMatchObject({
      message: expect.stringMatching(/baixas parciais/),
    });
    expect(await reprocess(document)).toMatchObject({
      document: { status: 'REPROCESSADO', revisionNumber: 2 },
    });
  });
});

// The second line points to a product that does not exist. The first line alone could be posted,
// so the stock, the bills and the supplier list are all read to show that the refusal came before
// any write.
it('never stores half an invoice, an older revision or a reversed one', async () => {
  const { clinic, finalize, finalized, reopened, reverse, soro, titles } = await openClinic();
  const unresolved = { name: 'ALGO', quantity: 1, unitCost: 0 };
  const analyzed = await analyzeNfe(clinic, { ...nfe(), lines: [...nfe().lines, unresolved] });
  const broken = withItem(analyzed, 1, { productId: 'gone' });
  expect(await finalize(broken)).toMatchObject({ message: 'Item 2 ainda não possui produto resolvido.' });
  expect([await soro(), await titles(broken), await clinic.suppliers.list()]).toMatchObject([
    { stockQuantity: 0 },
    [],
    [],
  ]);

  const document = await finalized(await analyzeNfe(clinic, nfe()));
  // Sending the same invoice again is answered as already done, not as an error. Sending a
  // reopened copy a second time is different: its revision is behind the stored one, and that is a
  // conflict.
  expect(await finalize(await analyzeNfe(clinic, nfe()))).toMatchObject({ alreadyFinalized: true });
  const left = await reopened(document);
  await finalized(left);
  expect(await finalize(left)).toMatchObject({ message: expect.stringMatching(/Conflito/) });
  await reverse(document);
  // The revision is set by hand so that the refusal is about the reversal; a reversed invoice must
  // not be entered again under its old document.
  expect(await finalize({ ...left, revisionNumber: 4 })).toMatchObject({
    message: expect.stringMatching(/foi estornada/),
  });
});

// Numbers are typed the Brazilian way: 2,5 × 1.234,56 + 3 = 3089.40. The second entry has its
// lines in reverse order and with product codes added, and it must still be recognised as the same
// paper.
it('notices a paper invoice that was typed before, also once its products bear codes', async () => {
  const { finalized, prepareManualEntry } = await openClinic();
  const lines = [
    { description: 'Luva', quantity: '2,5', unitCost: '1.234,56' },
    { description: 'Gaze', quantity: '1', unitCost: '3' },
  ];
  const prepared = done(await prepareManualEntry.execute(typeEntry(lines, { internalDocumentNumber: '77' })));
  expect(prepared.totals.totalAmount).toBe(3089.4);
  const items = prepared.items.map((item) => ({ ...item, resolutionStatus: 'CRIADO_DO_DOCUMENTO' as const }));
  await finalized({ ...prepared, items });
  const coded = [...lines].reverse().map((line, place) => ({ ...line, supplierItemCode: `PRD-${place}` }));
  const again = await prepareManualEntry.execute(typeEntry(coded));
  expect(again).toMatchObject({ duplicate: { documentKey: '77' } });
  // Another purchase under the internal number 77 is refused outright, because that number becomes
  // the document key, as the duplicate found above shows.
  const other = typeEntry([{ description: 'Soro', quantity: '1', unitCost: '1' }], {
    internalDocumentNumber: '77',
  });
  expect(await prepareManualEntry.execute(other)).toMatchObject({
    message: 'Já existe uma entrada com este número interno.',
  });
});

// The second entry is prepared before the first one is finalized, so the duplicate is not noticed
// at that time; compareAgain finds it later. Finalizing is refused until the check is approved
// with a reason, and then both count: 2 + 2 = 4.
it('enters a purchase that was made twice on one day once somebody says why, and corrects either', async () => {
  const { finalize, finalized, reopened, prepareManualEntry, soro } = await openClinic();
  const prepare = async (internalDocumentNumber: string) => {
    const line = { description: 'Soro', supplierItemCode: 'S1', quantity: '2', unitCost: '10' };
    return done(await prepareManualEntry.execute(typeEntry([line], { internalDocumentNumber })));
  };
  const begun = await prepare('2');
  const first = await finalized(await prepare('1'));
  const second = await prepareManualEntry.compareAgain(begun);
  expect(await finalize(second)).toMatchObject({ message: expect.stringMatching(/override formal/) });
  const manualDuplicateCheck = second.manualDuplicateCheck && {
    ...second.manualDuplicateCheck,
    approvedOverride: true,
    overrideReason: 'Comprado de manhã e à tarde',
  };
  await finalized({ ...second, manualDuplicateCheck });
  expect(await soro()).toMatchObject({ stockQuantity: 4 });
  // Correcting the first purchase needs no approval although its twin is stored, because its goods
  // were applied already. Three instead of two make the stock 5.
  await finalized(withItem(await reopened(first), 0, { quantityPurchase: 3 }));
  expect(await soro()).toMatchObject({ stockQuantity: 5 });
});

// A missing tax number and an unreadable due date are reported by the preparation itself, before
// any line is linked. The date error names the instalment that it belongs to.
it('asks for what a paper invoice lacks before its lines are linked, and keeps the day that was chosen', async () => {
  const { prepareManualEntry } = await openClinic();
  const [begun] = typeEntry([]).installments;
  const prepare = (due: object, known = {}) =>
    prepareManualEntry.execute(
      typeEntry([{ description: 'Soro', quantity: '1', unitCost: '50' }], {
        issuedAt: '2026-03-01',
        installments: begun ? [{ ...begun, ...due }] : [],
        ...known,
      }),
    );
  expect(await prepare({}, { supplierDocument: '' })).toMatchObject({
    errors: { supplierDocument: 'Informe o CNPJ ou CPF do fornecedor.' },
  });
  expect(await prepare({ dueAt: '', unreadableDueAt: 'Vencimento: data inválida.' })).toMatchObject({
    message: 'Parcela 1 — Vencimento: data inválida.',
  });
  const dueDays = async (due: object) => done(await prepare(due)).installments.map(({ dueAt }) => dueAt);
  // A day that was chosen is kept, while an instalment that nobody dated falls due on the day of
  // issue.
  expect(await dueDays({ dueAt: '2026-05-30', isDated: true })).toEqual(['2026-05-30']);
  expect(await dueDays({})).toEqual(['2026-03-01']);
});

// The first entry teaches that a box has 12 pieces: 24 at 10 each. Twenty loose pieces then count
// as 20, and a further box counts as 12 without being told again, so the stock is 24 + 20 + 12 =
// 56.
it('counts loose pieces as pieces after the first box whose content was typed', async () => {
  const { prepareManualEntry, finalized, soro } = await openClinic();
  const enter = async (quantity: string, purchaseUnit: string, content?: string) => {
    const unitCost = purchaseUnit === 'CX' || content ? '120' : '10';
    const line = { description: 'Soro', supplierItemCode: 'S1', unitCost, quantity, purchaseUnit };
    const document = done(
      await prepareManualEntry.execute(
        typeEntry([line], { internalDocumentNumber: `${quantity} ${purchaseUnit}` }),
      ),
    );
    const items = document.items.map((item) =>
      applyPurchaseItemEdit(item, { conversionFactor: content ?? '1' }),
    );
    return finalized({ ...document, items: content ? items : document.items });
  };
  await enter('2', 'CX', '12');
  expect(await soro()).toMatchObject({ baseCost: 10, realCost: 10 });
  await enter('20', 'UN');
  await enter('1', 'CX');
  expect((await soro()).stockQuantity).toBe(56);
  // This supplier calls a box a piece.
  await enter('3', 'UN', '12');
  // The three "pieces" before this were boxes of 12, which adds 36. The four here cost 10 each and
  // have to count singly in spite of that, for 56 + 36 + 4 = 96.
  await enter('4', 'UN');
  expect((await soro()).stockQuantity).toBe(96);
});

// Three of lot L1 lie in a car when five more arrive. They must form an entry of their own without
// a place, since adding them to the existing one would put goods in the car that never went there.
it('puts goods on the shelf that they came to, though the rest of their lot lies in a car', async () => {
  const held = { batchNumber: 'L1', quantity: 3, batchSource: 'xml_valid', locationId: 'car' };
  const { clinic, finalized, soro } = await openClinic({
    batches: normalizeProduct({ batches: [held] }).batches,
  });
  const line = { name: 'SORO', ean: SORO, quantity: 5, unitCost: 10, lots: [{ number: 'L1', quantity: 5 }] };
  await finalized(await analyzeNfe(clinic, { lines: [line] }));
  expect((await soro()).batches.map(({ locationId, quantity }) => [locationId, quantity])).toEqual([
    ['car', 3],
    [undefined, 5],
  ]);
});

/**
 * Builds an active sale unit with a factor of 1, a markup of 30 percent and no price; what is
 * passed in comes last and overrides these.
 */
function saleUnit(id: string, known: Partial<Product['saleUnits'][number]>): Product['saleUnits'][number] {
  const prices = { price: 0, markupPercent: 30, minMarkupPercent: 30 };
  const names = { id, code: id, displayName: id, saleUnit: 'UN', pricingPolicy: 'standard' as const };
  return {
    ...names,
    ...prices,
    conversionFactorToBase: 1,
    isDefault: false,
    active: true,
    createdAt: '',
    updatedAt: '',
    ...known,
  };
}

/**
 * An approved price for one sale unit, matched by its id. Costs, previous prices and the
 * suggestion are zero on purpose, so the selected price is the only figure that could reach the
 * product.
 */
function approved(saleUnitId: string, selectedPrice: number) {
  const unit = { saleUnitId, saleUnitCode: '', saleUnitName: '', saleUnit: 'UN', conversionFactorToBase: 1 };
  const before = {
    previousPrice: 0,
    previousMarkupPercent: 0,
    minMarkupPercent: 0,
    pricingPolicy: 'standard' as const,
  };
  const costs = { newBaseUnitCost: 0, newSaleUnitCost: 0, suggestedPrice: 0, selectedMarkupPercent: 0 };
  return {
    ...unit,
    ...before,
    ...costs,
    selectedPrice,
    approved: true,
    decision: 'manual' as const,
    reason: '',
  };
}

/**
 * Ends a test with a clear message when an expected bill is absent, and spares the callers a check
 * for undefined after each read.
 */
function never(): never {
  throw new Error('The invoice has no title.');
}
