import type { NfeLine } from '@tests/support/nfe.ts';
import { analyzeNfe, BUYER, typeEntry } from '@tests/support/purchasing-at-work.ts';
import { aProduct } from '@tests/support/records.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { expect, it } from 'vitest';
import type { Product } from '@/catalog/model/product-record.ts';
import { createdProductToForm, describeCreation } from '../model/created-product-form.ts';
import type { PurchaseDocument } from '../model/document.ts';
import type { PurchaseDocumentItem } from '../model/document-item.ts';
import { applyPurchaseItemEdit } from '../model/item-edit.ts';
import { describeLink, proposeUnits } from '../model/item-link.ts';

const [PIECE, BOX, CRATE] = ['7891000100103', '7891000200209', '7891000315507'] as const;

/** A storekeeper who believes what the dialogs propose. */
async function openShelf(known?: Partial<Product>) {
  const clinic = await openTestClinic();
  if (known) await clinic.products.upsert(aProduct({ id: 'syringe', name: 'Seringa', ...known }));
  let productId = known ? 'syringe' : '';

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

  async function receive(document: PurchaseDocument, factor?: string): Promise<number> {
    const [line] = document.items;
    if (!line) throw new Error('The invoice has no line.');
    const settled = await settle(line);
    const item = factor ? applyPurchaseItemEdit(settled, { conversionFactor: factor }) : settled;
    const finalized = await clinic.importacaoXmlUseCases.finalize.execute({
      document: { ...document, items: [item] },
      user: BUYER,
    });
    if (!finalized.success) throw new Error(finalized.message);
    productId = finalized.document.items[0]?.productId ?? '';
    return (await clinic.products.getById(productId))?.stockQuantity ?? 0;
  }

  let invoices = 0;
  return {
    deliver: async ({ factor, ...line }: Delivery) => {
      invoices += 1;
      const lines = [{ name: 'SERINGA 20ML', unitCost: 6, ...line }];
      return receive(await analyzeNfe(clinic, { number: String(invoices), lines }), factor);
    },
    typeFromPaper: async (quantity: string) => {
      const product = await clinic.products.getById(productId);
      const line = { description: 'Seringa', quantity, unitCost: '6', ean: product?.ean ?? '' };
      const prepared = await clinic.importacaoXmlUseCases.prepareManualEntry.execute(typeEntry([line]));
      if (!prepared.success) throw new Error(prepared.message);
      return receive(prepared.document);
    },
  };
}

type Delivery = Partial<NfeLine> & {
  quantity: number /** Typed over what the line says. */;
  factor?: string;
};

const pieces = (quantity: number, ean?: string): Delivery => ({ quantity, ...(ean && { ean }) });
/** Two boxes of twelve. */
const boxes = (unit: string, ean?: string, taxedEan = ean): Delivery => ({
  unit,
  quantity: 2,
  ...(ean && { ean }),
  taxed: { unit: 'UN', quantity: 24, ...(taxedEan && { ean: taxedEan }) },
});

it.each<[string, Partial<Product> | undefined, readonly Delivery[], readonly number[]]>([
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
      { ...pieces(1, PIECE), unit: 'CX' },
      { ...pieces(10, PIECE), unit: 'Frasco' },
      { ...pieces(1, PIECE), unit: 'Caixa' },
    ],
    [10, 22, 32, 44],
  ],
  [
    'boxes called "UN" without a barcode, then loose pieces',
    undefined,
    [boxes('UNID'), boxes('UN'), pieces(5)],
    [24, 48, 53],
  ],
  [
    'boxes called "UN" under the one barcode that the pieces have too',
    undefined,
    [boxes('UN', PIECE), pieces(5, PIECE), boxes('UNID', PIECE)],
    [24, 29, 53],
  ],
  [
    'boxes called "UN" with a barcode of their own',
    undefined,
    [boxes('UN', BOX, PIECE), pieces(5, PIECE), boxes('UN', BOX, PIECE)],
    [24, 29, 53],
  ],
  [
    'boxes that somebody has corrected to one piece each',
    undefined,
    [{ ...boxes('UN', PIECE), factor: '1' }, boxes('UN', PIECE)],
    [2, 4],
  ],
  ['boxes of a product that is the box itself', { ean: BOX }, [boxes('UN', BOX, PIECE)], [2]],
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
    'bottles of a product whose factor was once learned from their weight',
    { ean: PIECE, purchaseUnit: 'FR', stockUnit: 'FR', conversionFactor: 0.05 },
    [{ ...pieces(10, PIECE), unit: 'FR', taxed: { unit: 'KG', quantity: 0.5, ean: PIECE } }],
    [10],
  ],
])('counts %s', async (_case, known, deliveries, expected) => {
  const { deliver } = await openShelf(known);
  const counted: number[] = [];
  for (const delivery of deliveries) counted.push(await deliver(delivery));
  expect(counted).toEqual(expected);
});

it('counts pieces typed from paper as pieces, though their product came in boxes called "UN"', async () => {
  const { deliver, typeFromPaper } = await openShelf();
  await deliver(boxes('UN', BOX, PIECE));
  expect(await typeFromPaper('5')).toBe(29);
});

const BOTTLES = { name: 'Flunixina frasco 10 ml', code: 'F10', unit: 'FR', quantity: 10, unitCost: 20 };

it.each([
  ['suggested by its name', { name: 'Flunixina frasco 50 ml' }],
  ['linked by a code that means another one with its supplier', { name: 'Dipirona', code: 'F10' }],
])('lets a product that was only %s leave nothing on the line', async (_how, wrong) => {
  const clinic = await openTestClinic();
  const counted = { purchaseUnit: 'FR', stockUnit: 'ML', conversionFactor: 50, validityMonths: 24 };
  await clinic.products.upsert(aProduct({ ...wrong, ...counted, salePrice: 900 }));
  const { items } = await analyzeNfe(clinic, { lines: [BOTTLES] });
  const [item] = items;
  if (!item) throw new Error('The invoice has no line.');
  expect(item).toMatchObject({ stockUnit: 'ML', quantityStock: 500 });

  const created = applyPurchaseItemEdit(item, describeCreation(item, createdProductToForm(item)));
  const bottle = { quantityStock: 10, stockUnit: 'FR', realUnitCost: 20 };
  expect(created).toMatchObject({
    ...bottle,
    ...{ salePriceSuggestion: 26, requiresExpiryTracking: false, rotationPolicy: 'NAO_APLICAVEL' },
  });

  const box = aProduct({ purchaseUnit: 'CX', stockUnit: 'FR', conversionFactor: 12, controlado: true });
  const linked = applyPurchaseItemEdit(
    item,
    describeLink(item, box, { ...proposeUnits(item, box), ean: '' }),
  );
  expect(linked).toMatchObject({ ...bottle, requiresLotTracking: true, requiresExpiryTracking: false });

  const typed = applyPurchaseItemEdit(item, { conversionFactor: '2', stockUnit: 'FR' });
  expect(createdProductToForm(typed)).toMatchObject({ stockUnit: 'FR', conversionFactor: '2' });
  expect(createdProductToForm(applyPurchaseItemEdit(created, { conversionFactor: '3' }))).toMatchObject({
    conversionFactor: '3',
  });
});
