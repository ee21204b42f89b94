/*
 * Follows an invoice through its review: matching it with an order, warning of a repeated number,
 * suggesting prices, linking or creating products, changing units, filling in lots and typing
 * manual rows. Most tests start from one line of ten pieces for R$ 120 or from a product built by
 * aProduct, and override only what the case is about. Where a screen would pass the result of one
 * function to the next, the test does so too, since several rules show only in the second step.
 * Amounts that a person types are texts with a decimal comma, while stored ones are numbers.
 */
import { aProduct } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import type { Product } from '@/catalog/model/product-record.ts';
import { searchedBy } from '@/lib/search-text.ts';
import { changeCreation, createdProductToForm, describeCreation } from './created-product-form.ts';
import { createEmptyPurchaseDocument, type PurchaseDocument } from './document.ts';
import { createEmptyPurchaseDocumentItem } from './document-item.ts';
import { findSameNumber, toHistoryEntry } from './entry-history.ts';
import { collectFinalizeBlockers } from './finalize-blockers.ts';
import { applyPurchaseItemEdit } from './item-edit.ts';
import { changeStockUnit, describeLink, unitsToForm } from './item-link.ts';
import { createManualEntryItem, type ManualEntryItemInput } from './manual-entry-form.ts';
import { createEmptyPurchaseOrder } from './order.ts';
import { changeOrderLink, evaluatePurchaseOrderLink } from './order-matching.ts';
import { normalizePurchaseOrder } from './order-reader.ts';
import { applyBatchOverrides, buildPendingBatchDrafts } from './pending-lots.ts';
import {
  buildPriceReviewDrafts,
  describeDoubt,
  editPriceReviewDraft,
  keepDecidedPrices,
} from './price-review.ts';
import {
  applyProductToManualItem,
  changeManualUnit,
  findProductByAnyKey,
  findProductByLookup,
  forgetProduct,
  mayBeOf,
  offerProduct,
  withoutOthersCodes,
} from './product-lookup.ts';
import { mergeItemTraceability } from './reanalysis.ts';

/**
 * The figures agree with each other: 120 for 10 pieces is 12 each. The price tests below rely on
 * that 12 as the new cost.
 */
const LINE = {
  productId: 'soro',
  quantityPurchase: 10,
  quantityStock: 10,
  grossTotal: 120,
  realUnitCost: 12,
};

/**
 * What the test names is spread last, so it can replace the items as well. The document's own
 * totals stay at zero unless they are given.
 */
function anInvoice(known: Partial<PurchaseDocument> = {}): PurchaseDocument {
  const items = [createEmptyPurchaseDocumentItem(LINE)];
  return { ...createEmptyPurchaseDocument(), items, ...known };
}

// The line asks for 120. Against 119.99 it is one cent over, which the tolerance of 0.01 still
// allows; against 119.98 it is two cents over and the reason names both figures.
it.each([
  ['what was ordered, to the cent', 119.99, 'MATCHED', ''],
  ['more than was ordered', 119.98, 'DIVERGENT', 'Soro: Cobrança 0.02 acima do pedido (tolerância 0.01).'],
])('compares the invoice with its order: it asks for %s', (_case, totalAmount, status, divergenceReason) => {
  // A new invoice has no order link, so one is made first and put into the copy that is evaluated.
  const invoice = anInvoice();
  const purchaseOrderLink = changeOrderLink(invoice, { purchaseOrderNumber: 'PC-1' });
  const ordered = {
    id: 'i',
    productId: 'soro',
    productName: 'Soro',
    quantityOrdered: 1,
    unitCost: totalAmount,
  };
  // The order holds one unit at the full amount while the invoice has ten pieces. That difference
  // in count alone is no divergence here.
  const order = normalizePurchaseOrder({ ...createEmptyPurchaseOrder(), id: 'o', items: [ordered] });
  const link = evaluatePurchaseOrderLink({ ...invoice, purchaseOrderLink }, order);
  expect(link).toMatchObject({ status, divergenceReason });
});

it('asks again for approval of what differs once another order is named', () => {
  const approved = { approvedOverride: true, overrideReason: 'Frete combinado' };
  const purchaseOrderLink = changeOrderLink(anInvoice(), { purchaseOrderNumber: 'PC-1', ...approved });
  const invoice = anInvoice({ purchaseOrderLink });
  // Another tolerance still concerns the same order, so the approval and its reason stay. Naming
  // PC-2 withdraws it, because it was given for the differences from PC-1.
  expect(changeOrderLink(invoice, { toleranceTotal: 1 })).toMatchObject(approved);
  expect(changeOrderLink(invoice, { purchaseOrderNumber: 'PC-2' })).toMatchObject({
    approvedOverride: false,
  });
});

it.each([
  ['the same number, as it is printed on paper', { invoiceNumber: '000.048.213' }, true],
  ['another number', { invoiceNumber: '482130' }, false],
  ['the same number of another supplier', { supplierDocumentDigits: '2' }, false],
  ['an entry that was reversed', { status: 'ESTORNADO_COMPENSATORIAMENTE' }, false],
] as const)('warns of %s until the invoice is final', (_case, known, isWarned) => {
  // The invoice itself is in the history under key 'a', as it would be once stored, and must not
  // be reported as its own duplicate.
  const named = anInvoice({ documentKey: 'a', invoiceNumber: '48213', supplierDocumentDigits: '1' });
  // The case's values come after the status, so the reversed entry replaces FINALIZADO and no
  // longer counts.
  const history = [named, { ...named, documentKey: 'b', status: 'FINALIZADO', ...known } as const].map(
    toHistoryEntry,
  );
  // "000.048.213" loses its dots and leading zeros and becomes 48213. The zero at the end of
  // 482130 is kept, so that is another number.
  expect(findSameNumber(named, history)?.id).toBe(isWarned ? 'b' : undefined);
  // The status alone silences the warning, as this document's downstreamImpact flags are all still
  // false.
  expect(findSameNumber({ ...named, status: 'FINALIZADO' }, history)).toBeUndefined();
});

it('lets three instalments of a hundred be a cent short, and no more', () => {
  // The empty due date brings a blocker of its own, but that message says "parcela". The checks
  // below look for "parcelas", which is only in the one about the sum.
  const dated = { id: '', number: '', dueAt: '', source: 'xml', editable: true } as const;
  const pay = (...amounts: number[]) => {
    const totals = { ...anInvoice().totals, totalAmount: 100 };
    const installments = amounts.map((amount) => ({ ...dated, amount }));
    return collectFinalizeBlockers(anInvoice({ totals, installments })).join(' ');
  };
  // Three times 3333 cents is 9999, one short of 10000. With 33.32 as the last instalment it is
  // 9998, two short.
  expect(pay(33.33, 33.33, 33.33)).not.toMatch('parcelas');
  expect(pay(33.33, 33.33, 33.32)).toMatch('parcelas');
});

it('suggests a price only where the purchase made a product dearer, to whoever may set prices', () => {
  const product = aProduct({ id: 'soro', realCost: 10, salePrice: 15, markupPercent: 50 });
  // The cost rises from 10 to 12, which is 20 percent. The markup of 50 percent is kept, so the
  // suggested price is 12 times 1.5, or 18.
  const [draft] = buildPriceReviewDrafts(anInvoice(), [product]);
  expect(draft).toMatchObject({
    selected: true,
    nextSalePrice: '18',
    nextMarkupPercent: '50',
    costDeltaPercent: 20,
  });
  // The first draft may be undefined to the type checker; flatMap drops it then, and the next
  // expectation would fail on an empty list.
  const typed = [draft].flatMap((each) =>
    each ? [editPriceReviewDraft(each, { field: 'nextSalePrice', value: '1.200,00' })] : [],
  );
  // "1.200,00" is read as 1200, with the dot for thousands. Over a cost of 12 that is a markup of
  // 9900 percent.
  expect(typed).toMatchObject([{ nextMarkupPercent: '9900' }]);
  const reviewAgain = (previous: Product) =>
    keepDecidedPrices(buildPriceReviewDrafts(anInvoice(), [previous]), typed).map(
      ({ nextSalePrice }) => nextSalePrice,
    );
  // A typed price survives a new review while the product is as it was. Once its sale price has
  // become 16, the decision was made on old figures, so the suggestion of 18 returns.
  expect(reviewAgain(product)).toEqual(['1.200,00']);
  expect(reviewAgain({ ...product, salePrice: 16, saleUnits: [] })).toEqual(['18']);
  // Without the right to set prices the draft is still listed, only not selected. An unchanged
  // cost of 12 gives no draft at all.
  expect(buildPriceReviewDrafts(anInvoice(), [product], false)).toMatchObject([{ selected: false }]);
  expect(buildPriceReviewDrafts(anInvoice(), [{ ...product, realCost: 12 }])).toEqual([]);
});

// The new cost is 12 in each row. Twelve times or four times the old cost looks like a mistake and
// is left unselected; twice or 2.4 times is believed, even where the present price of 11 lies
// below the new cost.
it.each([
  ['a cost that was mistyped', 1, 15, false],
  ['twice the cost', 6, 15, true],
  ['a price below the new cost', 5, 11, true],
  ['a cost that looks like that of a box', 3, 11, false],
])('proposes another price, or leaves it, after %s', (_case, realCost, salePrice, selected) => {
  // The markup is derived from the row's own cost and price, so the product is consistent: 15 over
  // 6 is 150 percent.
  const markupPercent = (salePrice / realCost - 1) * 100;
  const product = aProduct({ id: 'soro', realCost, salePrice, markupPercent });
  expect(buildPriceReviewDrafts(anInvoice(), [product])).toMatchObject([{ selected }]);
});

// From 4 to 12 is exactly three times and already counts, while from 5 it is 2.4 times. An old
// cost of zero allows no ratio, so the price is compared instead: 12 is above 1.50 but not above
// 15. A price of zero says nothing, so it raises no doubt.
it.each([
  [4, 15, 'O custo ao menos triplicou'],
  [5, 15, undefined],
  // Nobody had typed one: a box of syringes came in as one of them.
  [0, 1.5, 'O custo passa do preço atual'],
  [0, 15, undefined],
  [0, 0, undefined],
])('doubts a cost of R$ 12 after one of R$ %d, at a price of R$ %d: %s', (realCost, salePrice, doubt) => {
  const product = aProduct({ id: 'soro', realCost, salePrice });
  // Expecting a list with one undefined also proves that a draft exists; an empty list would not
  // be equal to it.
  expect(buildPriceReviewDrafts(anInvoice(), [product]).map(describeDoubt)).toEqual([doubt]);
});

it('unlinks a line that is to become a product of its own', () => {
  // Both product ids are filled at the start, so the test shows that each is cleared. One left
  // behind would still tie the line to the old product.
  const item = createEmptyPurchaseDocumentItem({ ...LINE, canonicalProductId: 'soro', description: 'LUVA' });
  const created = applyPurchaseItemEdit(item, describeCreation(item, createdProductToForm(item)));
  expect(created).toMatchObject({
    productId: '',
    canonicalProductId: '',
    resolutionStatus: 'CRIADO_DO_DOCUMENTO',
  });
});

it('is called again what the invoice calls it once it is no new product after all', () => {
  const line = createEmptyPurchaseDocumentItem({
    ...LINE,
    description: 'SORO 500',
    rawDescription: 'SORO 500',
  });
  // The new product's name takes the place of the line's description. The invoice's wording
  // survives in rawDescription, and linking the line brings it back from there.
  const created = applyPurchaseItemEdit(
    line,
    describeCreation(line, { ...createdProductToForm(line), name: 'Luva' }),
  );
  const link = describeLink(created, aProduct(), { ...unitsToForm(created), ean: '' });
  expect(applyPurchaseItemEdit(created, link).description).toBe('SORO 500');
});

// The first is recognized by its tax class, as its words do not say vaccine; the second by its
// word, as it has no class. "VACINADORA" only begins alike, so the syringe gets no category.
it.each([
  ['ENCEFALOMIELITE FR 10 DS', '30024220', 'Vacina'],
  ['Vacina antirrábica', '', 'Vacina'],
  ['SERINGA VACINADORA', '90183119', ''],
])('files a new "%s" of the tax class "%s" under "%s"', (description, ncm, category) => {
  const line = { ...createEmptyPurchaseDocumentItem(), description, ncm };
  expect(describeCreation(line, createdProductToForm(line))).toMatchObject({ category });
});

it('proposes for a piece the price of a piece, wherever its count is typed', () => {
  const box = createEmptyPurchaseDocumentItem({ ...LINE, salePriceSuggestion: 15.6 });
  const typed = createdProductToForm(box);
  // changeCreation returns just the fields that change, so they are laid over the form. A box at
  // 15.60 that holds 10 gives 1.56 a piece.
  const counted = { ...typed, ...changeCreation(box, typed, { conversionFactor: '10' }) };
  expect(counted.salePrice).toBe('1,56');
  // The same count typed on the line, before the form is opened, has to lead to the same price.
  expect(createdProductToForm(applyPurchaseItemEdit(box, { conversionFactor: '10' })).salePrice).toBe('1,56');
  // A price typed by hand is not divided when the count follows: the second change holds the
  // factor and nothing else.
  const priced = { ...typed, ...changeCreation(box, typed, { salePrice: '2,50' }) };
  expect(changeCreation(box, priced, { conversionFactor: '10' })).toEqual({ conversionFactor: '10' });
});

it('stocks two boxes as two boxes, and as their bottles again, wherever the unit is typed', () => {
  const taxed = { tributaryUnit: 'FR', quantityPurchase: 2, quantityTributary: 24, grossTotal: 1080 };
  const units = { purchaseUnit: 'CX', stockUnit: 'FR', conversionFactor: 12 };
  // Two boxes of twelve bottles for 1080. The stock quantity and unit cost taken from LINE do not
  // fit these figures; the edits below work them out again.
  const line = createEmptyPurchaseDocumentItem({ ...LINE, ...taxed, ...units });
  // Stocked in the unit of purchase, the factor becomes 1: two boxes at 540 each. Any later count
  // of bottles must come from the taxed quantity, 24 for 2 boxes, because the factor of 12 is gone
  // by then.
  const boxes = applyPurchaseItemEdit(line, { stockUnit: 'CX' });
  const bottles = applyPurchaseItemEdit(boxes, { stockUnit: 'UN' });
  // The form follows the same rule as the line, and "cx" in lower case is still the box.
  const typed = changeStockUnit(line, unitsToForm(line), 'cx');
  expect([boxes.quantityStock, boxes.realUnitCost, bottles.quantityStock]).toEqual([2, 540, 24]);
  expect([typed, changeStockUnit(line, typed, 'FR')]).toMatchObject([
    { stockUnit: 'cx', conversionFactor: '1' },
    { conversionFactor: '12' },
  ]);
  // Here UN is the bag that was bought and not a piece: 2 bags of 25 kg are 50 kg. Stocked as bags
  // they are 2, and weighed again they are 50. Litres renamed to bottles keep their 50, since a
  // bottle is not the box they were bought in.
  const feed = { purchaseUnit: 'UN', stockUnit: 'KG', tributaryUnit: 'KG', quantityTributary: 50 };
  const kilos = createEmptyPurchaseDocumentItem({ ...line, ...feed, conversionFactor: 25 });
  const bags = applyPurchaseItemEdit(kilos, { stockUnit: 'UN' });
  const weighed = applyPurchaseItemEdit(bags, { stockUnit: 'KG' });
  const litres = { ...kilos, purchaseUnit: 'CX', stockUnit: 'L', tributaryUnit: 'L' };
  const bottled = applyPurchaseItemEdit(litres, { stockUnit: 'FR' });
  expect([bags, weighed, bottled].map(({ quantityStock }) => quantityStock)).toEqual([2, 50, 50]);
  // Some boxes hold boxes: whoever types that is believed.
  expect(applyPurchaseItemEdit(boxes, { conversionFactor: '10' }).quantityStock).toBe(20);
});

it('keeps the expiry that was typed for a lot without a number, and asks for that number again', () => {
  const rawPayload = { rastroIsPlaceholder: true };
  const item = createEmptyPurchaseDocumentItem({ ...LINE, lotNumber: 'SEM-LOTE', rawPayload });
  const [draft] = buildPendingBatchDrafts(anInvoice({ items: [item] }));
  const typed = draft ? [{ ...draft, expiryDate: '2027-01-31' }] : [];
  expect(applyBatchOverrides([item], typed)).toEqual([{ ...item, expiryDate: '2027-01-31' }]);
});

it('keeps a lot that somebody read off the bottle when the same file is read again', () => {
  const rawPayload = { rastroIsPlaceholder: false, rastroUserOverride: true };
  const typed = createEmptyPurchaseDocumentItem({
    lotNumber: '010/26',
    expiryDate: '2027-01-31',
    rawPayload,
  });
  const fresh = createEmptyPurchaseDocumentItem({
    lotNumber: 'SEM-LOTE-NFE-1-IT001',
    rawPayload: { rastroIsPlaceholder: true },
  });
  expect(mergeItemTraceability(typed, fresh)).toMatchObject({
    lotNumber: '010/26',
    expiryDate: '2027-01-31',
    rawPayload: { rastroIsPlaceholder: false },
  });
});

it('keeps a lot that was corrected when the same file is read again, and learns one that was missing', () => {
  const lot = { lotNumber: 'VT27A', expiryDate: '2027-09-30' };
  // The payload keeps the lot numbers that the file itself gave. The corrected line carries no
  // flag of a manual change, yet its VT27B must stay.
  const fresh = createEmptyPurchaseDocumentItem({ ...lot, rawPayload: { rastroLotNumbers: ['VT27A'] } });
  const corrected = { ...fresh, lotNumber: 'VT27B', expiryDate: '2027-10-31' };
  expect(mergeItemTraceability(corrected, fresh)).toEqual(corrected);
  // A line without any lot has nothing to protect and takes both values from the file.
  expect(mergeItemTraceability(createEmptyPurchaseDocumentItem(), fresh)).toMatchObject(lot);
});

it('fills a typed row from the catalog, a box at the price of a box', () => {
  // The last cost is that of a piece, so a row bought by the box of 12 is filled with 120.
  const boxes = { purchaseUnit: 'CX', conversionFactor: 12, lastCost: 10 };
  const products = [aProduct({ id: 'soro', name: 'Soro', code: 'S1', ...boxes })];
  // The blank at the end is ignored but case is not: "soro" is the product's id, while its name is
  // "Soro", and "SORO" equals neither. findProductByAnyKey ignores case as well.
  expect(findProductByLookup(products, 'soro ')?.id).toBe('soro');
  expect(findProductByLookup(products, 'SORO')).toBeUndefined();
  const found = findProductByAnyKey(products, ' SORO ') ?? aProduct();
  expect(applyProductToManualItem(createManualEntryItem(), found)).toMatchObject({
    description: 'Soro',
    supplierItemCode: 'S1',
    purchaseUnit: 'CX',
    unitCost: '120',
  });
});

it('finds a product that was pasted with marks and blanks that nobody sees', () => {
  // The name holds a double blank, a no-break space and a zero-width mark, none of which a person
  // would type.
  const pasted = aProduct({ id: 'soro', name: 'Soro  fisiológico\u00a0500 ml\u200b' });
  expect(findProductByAnyKey([pasted], 'soro fisiológico 500 ml')?.id).toBe('soro');
  // A barcode made only of an invisible mark is empty once cleaned. It must not match an empty
  // search, or that would pick a product nobody asked for.
  expect(findProductByAnyKey([aProduct({ ean: '\u200b' })], '')).toBeUndefined();
  expect(searchedBy(({ name }: Product) => [name])('soro fisio\u00adlógico')(pasted)).toBe(true);
});

it.each([
  ['', true],
  ['LUVA PROC. M C/100', true],
  ['Seringa 10 ml', false],
  ['Luva estéril', false],
])('takes the goods typed as %j for those of a known code: %s', (description, isTaken) => {
  // A row without a description can't contradict the code, and shortened words still fit the
  // glove. A syringe does not, and "Luva estéril" is the exact name of another product in the
  // list, so that one comes first.
  const glove = aProduct({ id: 'luva', name: 'Luva de procedimento M', code: '789' });
  const products = [glove, aProduct({ id: 'esteril', name: 'Luva estéril' })];
  expect(mayBeOf(glove, { ...createManualEntryItem(), description }, products)).toBe(isTaken);
});

it('offers a product by its present name, and by what it was called when it was first bought', () => {
  // The old name stays visible beside the code, so somebody who knows the goods only from the
  // first invoice still recognizes them.
  const renamed = aProduct({ name: 'Soro fisiológico', canonicalName: 'CLORETO SODIO 0,9%', code: 'S1' });
  const offered = { name: 'Soro fisiológico', detail: 'CLORETO SODIO 0,9% · S1' };
  expect(offerProduct(renamed)).toMatchObject(offered);
});

it('lets go what a product filled in once something else is typed over it, and keeps what was typed', () => {
  const soro = aProduct({ name: 'Soro', code: 'S1', ean: '7891000100103', purchaseUnit: 'CX', lastCost: 10 });
  const row = applyProductToManualItem(createManualEntryItem(), soro);
  // Removing unitCost from the filled fields is how the row records that a person typed the cost
  // over the product's.
  const typed = {
    ...row,
    description: 'Luva',
    unitCost: '35',
    filled: row.filled?.filter((f) => f !== 'unitCost') ?? [],
  };
  // The code, barcode and unit came from the product and go back to their empty or default values.
  // The typed description and cost remain.
  expect(forgetProduct(typed)).toMatchObject({
    ...{ description: 'Luva', unitCost: '35' },
    ...{ supplierItemCode: '', ean: '', purchaseUnit: 'UN' },
  });
  // The next product may set the unit, but not the cost: 35 was typed, so the 8 from the catalog
  // is not used.
  const luva = aProduct({ name: 'Luva', purchaseUnit: 'PCT', lastCost: 8 });
  expect(applyProductToManualItem(typed, luva)).toMatchObject({ purchaseUnit: 'PCT', unitCost: '35' });
});

it('fills in the cost of the unit that the paper names, and none where nobody knows what it holds', () => {
  const soro = aProduct({ name: 'Soro', purchaseUnit: 'CX', conversionFactor: 12, lastCost: 10 });
  const row = applyProductToManualItem(createManualEntryItem(), soro);
  const retype = (typed: ManualEntryItemInput, unit: string) => changeManualUnit(typed, unit, [soro]);
  const asFardo = retype(row, 'FD');
  // A box costs 12 times 10 and a piece 10. Nobody knows what the bundle holds, so its cost is 0
  // and not a guess; going back to the box restores 120.
  expect([row, retype(row, 'UN'), asFardo, retype(asFardo, 'CX')].map(({ unitCost }) => unitCost)).toEqual([
    ...['120', '10', '0', '120'],
  ]);
  // With no field marked as filled, 9,50 counts as typed, and a change of unit leaves it alone.
  const typed = { ...row, unitCost: '9,50', filled: [] };
  expect(retype(typed, 'UN').unitCost).toBe('9,50');
  // The order is reversed here: the unit is typed before the product is known, and a bottle is
  // then priced as one piece, not as the box of the catalog.
  expect(applyProductToManualItem(retype(createManualEntryItem(), 'FR'), soro).unitCost).toBe('10');
});

it('leaves no barcode or code of the product that a row was filled with before', () => {
  const products = [
    aProduct({ id: 'soro', code: '1', ean: '7891000100103' }),
    aProduct({ id: 'luva', code: '' }),
  ];
  // The defaults only satisfy the type checker, for which an element of a list may be undefined.
  const [soro = aProduct(), luva = aProduct()] = products;
  const row = applyProductToManualItem(createManualEntryItem(), soro, '1');
  // The row still holds the barcode and code of the saline. Left there, they would name another
  // product than the glove it now stands for.
  expect(withoutOthersCodes(row, luva, products)).toMatchObject({ ean: '', supplierItemCode: '' });
  // "789" belongs to none of the listed products, so it may be the glove's own barcode and is
  // kept.
  expect(withoutOthersCodes({ ...row, ean: '789' }, luva, products).ean).toBe('789');
});
