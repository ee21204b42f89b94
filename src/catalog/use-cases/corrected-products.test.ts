/*
 * Checks that a typing mistake on a product's page leaves no trace once it is corrected. Each test
 * tells the same story twice, once with the mistake and its correction and once without, and
 * expects both to read alike. The stories go through the real forms, use cases and stores of a
 * test clinic, opened anew for each telling, with text typed character by character. Reading is
 * the last step of a story, because it sells one more of everything to see how the stock reacts.
 */
import { CATALOG_MASTER } from '@tests/support/catalog-at-work.ts';
import { analyzeNfe, BUYER } from '@tests/support/purchasing-at-work.ts';
import { anEncounter } from '@tests/support/records.ts';
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { expect, it } from 'vitest';
import { listCatalogChoices } from '@/clinical/model/catalog-choices.ts';
import { describeStockImpact, listProductOptions } from '@/encounters/workspace/model/catalog-options.ts';
import { buildEncounterItem, createItemForm } from '@/encounters/workspace/model/item-form.ts';
import { editPurchaseItems } from '@/purchasing/model/lot-lines.ts';
import { buildPriceReviewDrafts } from '@/purchasing/model/price-review.ts';
import { buildInvoiceSettlement } from '@/purchasing/synced.ts';
import { assessProduct } from '../model/assessed-product.ts';
import { type ProductForm, productToForm } from '../model/product-form.ts';
import { createSaleUnitForm, type SaleUnitForm } from '../model/sale-unit-form.ts';
import { changeProductFields, changeSaleUnit } from '../model/shared-sale-unit.ts';

/** What somebody types into a product's page, in this order. */
interface Typed extends Partial<Record<NumberField | 'stockUnit' | 'unit', string>> {
  /** The way of selling it below the first. */
  row?: Partial<Record<'displayName' | 'saleUnit' | 'conversionFactorToBase' | 'price', string>>;
}
/**
 * Typed as text with a decimal comma, as on the page.
 */
type NumberField = 'salePrice' | 'realCost' | 'stockQuantity';

/**
 * The factor tells how many of the row's unit one stock unit holds: ten doses to a bottle. A dose
 * costs 80 here, not the 70 that a tenth of the bottle's price would give.
 */
const VACCINE: Typed = {
  ...{ salePrice: '700', realCost: '300', stockUnit: 'FR', unit: 'FR', stockQuantity: '5' },
  row: { displayName: 'Dose', saleUnit: 'DOSE', conversionFactorToBase: '10', price: '80' },
};
/**
 * The row's unit can also be the bigger one: a glove is 0,01 of a box, so a box holds 100.
 */
const GLOVES: Typed = {
  ...{ salePrice: '1,50', realCost: '0,60', stockUnit: 'UN', unit: 'UN', stockQuantity: '200' },
  row: { displayName: 'Caixa', saleUnit: 'CX', conversionFactorToBase: '0,01', price: '120' },
};
/** Its millilitres are sold for what the page proposes. */
const DIPYRONE: Typed = {
  ...{ salePrice: '60', realCost: '30', stockUnit: 'FR', unit: 'FR', stockQuantity: '10' },
  row: { displayName: 'mL', saleUnit: 'ML', conversionFactorToBase: '50' },
};

/**
 * A name, what is right, and what is typed wrongly in its place. The wrong fields are laid over
 * the right ones, so each entry lists just what differs.
 */
const MISTAKES: readonly (readonly [string, Typed, Typed])[] = [
  ['price without its comma', VACCINE, { salePrice: '70000' }],
  ['cost of a dose', VACCINE, { realCost: '30' }],
  ['stock in doses', VACCINE, { stockQuantity: '50' }],
  ['factor the wrong way round', VACCINE, { row: { conversionFactorToBase: '0,1' } }],
  ['price of a bottle for a dose', VACCINE, { row: { price: '700' } }],
  ['price and cost of a box', GLOVES, { salePrice: '120', realCost: '60' }],
  [
    'all of it by the box',
    GLOVES,
    {
      ...{ salePrice: '120', realCost: '60', stockUnit: 'CX', unit: 'CX', stockQuantity: '2' },
      row: { saleUnit: 'UN', conversionFactorToBase: '100', price: '1,50' },
    },
  ],
];
/**
 * How far a mistake gets before it is corrected: still in the open form, already saved, or already
 * on a visit's lines.
 */
const ROADS = ['before it is saved', 'afterwards', 'once some were sold'] as const;

// Seven mistakes on three roads give 21 cases, and the three about followed prices make 24.
it.each([
  ...MISTAKES.flatMap((mistake) => ROADS.map((road) => [...mistake, road] as const)),
  // Saved, a price is the clinic's own, and stays when another is corrected.
  ...[{ salePrice: '600' }, { salePrice: '0' }, { row: { conversionFactorToBase: '5' } }].map(
    (wrong) => ['what another price follows', DIPYRONE, wrong, 'before it is saved'] as const,
  ),
])(
  'sells a product as if it had been entered rightly, mended: %s, %o, %o, %s',
  async (_, right, wrong, road) => {
    const tell = async (first: Typed) => {
      const { edit, sell, takeOff, read } = await openCatalog();
      // The row is merged on its own; otherwise a mistake in one of its fields would drop the
      // others.
      const entered = { ...right, ...first, row: { ...right.row, ...first.row } };
      // Both entries go into one open form and are saved once; on the other roads the mistake is
      // saved first and corrected in a later edit.
      if (road === 'before it is saved') await edit(entered, right);
      else await edit(entered);
      if (road === 'once some were sold') await sell();
      await edit(right);
      // The lines sold under the mistake are deleted after the correction, which must give back
      // the right amount. Where nothing was sold there is nothing to take off.
      await takeOff();
      await edit({ stockQuantity: '4' });
      return read();
    };
    // The telling without a mistake takes the same road, with the same number of saves, so the
    // mistake is the one difference.
    expect(await tell(wrong)).toEqual(await tell({}));
  },
);

// The same three corrections, saved at once or split over several saves in different orders; the
// order must not matter.
it.each([
  [[{ stockQuantity: '400', realCost: '0,30', salePrice: '0,50' }]],
  [[{ stockQuantity: '400' }, { realCost: '0,30', salePrice: '0,50' }]],
  [[{ realCost: '0,30' }, { stockQuantity: '400', salePrice: '0,50' }]],
  [[{ salePrice: '0,50' }, { realCost: '0,30' }, { stockQuantity: '400' }]],
])('values gloves as gloves that an invoice brought as boxes, corrected on their page: %o', async (edits) => {
  const tell = async (factor: number, corrections: readonly Typed[]) => {
    const { edit, receive, read } = await openCatalog();
    // The product exists before the invoice arrives, with a price but neither cost nor stock
    // typed.
    await edit({ salePrice: '39' });
    const hearOfPayment = await receive(factor);
    for (const typed of corrections) await edit(typed);
    // Bought again, they cost something else when the first ones are paid.
    await receive(100, '3', 33);
    await hearOfPayment();
    return read();
  };
  // With a factor of 1, four boxes come in as 4 gloves at 30 each. With 100 they are 400 gloves at
  // 30 / 100 = 0,30, which is what the corrections have to arrive at.
  expect(await tell(1, edits)).toEqual(await tell(100, [{ stockQuantity: '400', salePrice: '0,50' }]));
});

// One cost is a hundred times too high and the other far too low; the invoice brings 30 / 100 =
// 0,30, the cost used in the comparison.
it.each(['30', '0,01'])(
  'values gloves that were entered at a cost of R$ %s as the next invoice does',
  async (mistyped) => {
    const tell = async (realCost: string) => {
      const { edit, receive, sell, read } = await openCatalog();
      await edit({ salePrice: '0,50', realCost, stockQuantity: '200' });
      // Sold before the invoice comes, so a line already carries the mistyped cost when the right
      // one arrives.
      await sell();
      await receive(100);
      // What is offered in hospital and what is proposed for the next prices are left out of this
      // comparison.
      const { ways, costs, stock } = await read();
      return { ways, costs, stock };
    };
    expect(await tell(mistyped)).toEqual(await tell('0,30'));
  },
);

// The invoice set the cost at 0,30 and the next one brings 33 / 100 = 0,33. Whatever is typed in
// between, the outcome must equal that of the telling without edits.
it.each(['30', '0,03', '0,15'])(
  'leaves gloves at what their invoice told when R$ %s is typed on their page, also once the next one came',
  async (mistyped) => {
    const tell = async (...edits: readonly Typed[]) => {
      const { edit, receive, read } = await openCatalog();
      await edit({ salePrice: '0,50' });
      await receive(100);
      for (const typed of edits) await edit(typed);
      await receive(100, '3', 33);
      const { ways, costs, stock } = await read();
      return { ways, costs, stock };
    };
    expect(await tell({ realCost: mistyped })).toEqual(await tell());
  },
);

/**
 * Hands out the steps of a story, all bound to one fresh clinic with one visit. The steps share
 * the stored product, so their order is the story.
 */
async function openCatalog() {
  stubStringStorage();
  const clinic = await openTestClinic();
  await clinic.encounters.upsert(anEncounter({ id: 'visit' }));
  const { mutateEncounterItem } = clinic.encountersUseCases;
  // A story has a single product, so the first one is it. Before the first save there is none, and
  // the form then opens without one.
  const stored = async () => (await clinic.products.list())[0];

  const product = async () => {
    const found = await stored();
    if (!found) throw new Error('Nothing was entered.');
    return found;
  };

  /** One more of each way of selling it. */
  const sell = async () => {
    for (const option of listProductOptions([await product()])) {
      const item = buildEncounterItem(option, createItemForm(option), 'visit');
      await mutateEncounterItem.addItem({ item });
    }
  };

  return {
    sell,
    /** What is typed one after the other, saved at once. */
    edit: async (...entries: readonly Typed[]) => {
      // Opened from what is stored now, so an edit after an invoice or a sale starts from their
      // results. It stays the same while typing, as the state to compare with.
      const opened = productToForm(await stored());
      // The barcode is the one on the invoice lines below, so that an invoice can be matched to
      // this product.
      let typed: ProductForm = { ...opened, name: 'Produto', category: 'Insumos', ean: '7896001000117' };
      const type = (text: string, change: (text: string) => Partial<ProductForm>) => {
        // Each character is a change of its own: 700 passes through 7 and 70. Fields that follow
        // another one therefore see the values in between too.
        for (let end = 1; end <= text.length; end += 1) typed = { ...typed, ...change(text.slice(0, end)) };
      };
      for (const { row = {}, ...fields } of entries) {
        // Fields are typed in the order in which they are written above, which matters where one
        // field follows another.
        for (const [field, text] of Object.entries(fields))
          type(text, (value) => changeProductFields({ opened, typed }, { [field]: value }));
        // The second way of selling is added once, when there is something to type into it; later
        // entries edit the same one.
        if (typed.saleUnits.length === 1 && Object.keys(row).length > 0)
          typed = { ...typed, saleUnits: [...typed.saleUnits, createSaleUnitForm(typed, false)] };
        const id = typed.saleUnits[1]?.id ?? '';
        for (const [field, text] of Object.entries(row))
          type(text, (value) =>
            changeSaleUnit({ opened, typed }, id, { [field]: value } as Partial<SaleUnitForm>),
          );
      }
      // Given with every save, so that a changed stock comes with a reason.
      typed = { ...typed, stockAdjustmentReason: 'Contagem' };
      const edited = { opened, typed };
      const saved = await clinic.catalogUseCases.saveProduct.execute({
        ...{ edited, products: [], user: CATALOG_MASTER, isIdentityConfirmed: true },
      });
      // Two refused saves could otherwise look alike and let the comparison pass.
      if (!saved.success) throw new Error(saved.message);
    },
    takeOff: async () => {
      const by = { actor: { id: 'ana', login: 'ana' }, userPermissions: ['atendimentos.item.delete'] };
      for (const item of await clinic.encounterItems.listByEncounter('visit'))
        await mutateEncounterItem.deleteItem({ ...by, item });
    },
    /** Four boxes of a hundred. Gives what happens once somebody pays them on another device. */
    receive: async (conversionFactor: number, number = '1', unitCost = 30) => {
      const line = { name: 'LUVA', code: 'A1', ean: '7896001000117', unit: 'UN', quantity: 4, unitCost };
      const taxed = { unit: 'UN', quantity: 4 * conversionFactor };
      // The taxed quantity follows the factor: 400 for boxes of a hundred, 4 when a box is taken
      // for one piece.
      const analyzed = await analyzeNfe(clinic, { number, lines: [{ ...line, taxed }] });
      // Beside the price of a box, somebody has to say how many one holds.
      const items = editPurchaseItems(analyzed.items, 0, { conversionFactor: String(conversionFactor) });
      const document = { ...analyzed, items };
      const done = await clinic.importacaoXmlUseCases.finalize.execute({ document, user: BUYER });
      if (!done.success) throw new Error(done.message);
      const { documentKey } = done.document;
      // Payment is heard of when the caller chooses, possibly after another purchase. The settling
      // is told that just this invoice changed, and its steps run one after the other.
      return async () => {
        const settle = buildInvoiceSettlement(clinic.foundation);
        for await (const step of settle((table) => (table === 'xmlImports' ? [documentKey] : [])))
          await step();
      };
    },
    /** With one more of each sold, and what is proposed when the next ones are dearer. */
    read: async () => {
      const before = await product();
      const { realCost, ean, stockUnit: unit } = before;
      // A tenth dearer than the present cost, say 0,33 after 0,30, so there is a price to review.
      // This invoice is analysed but not finalised.
      const lines = [{ name: 'X', ean, unit, quantity: 1, unitCost: realCost * 1.1 }];
      const next = await analyzeNfe(clinic, { number: '2', lines });
      const [offered] = listCatalogChoices({ products: [before], services: [], exams: [] });
      await sell();
      const after = await product();
      const ways = listProductOptions([before]).map((option) => [
        ...[option.name, option.salePrice, option.referenceCost, describeStockImpact(option)],
      ]);
      return {
        ways,
        inHospital: [offered?.unit, offered?.unitPrice],
        costs: [before.realCost, before.avgCost, before.lastCost],
        proposed: buildPriceReviewDrafts(next, [before]).map(({ nextSalePrice }) => nextSalePrice),
        stock: [before, after].map((each) => [each.stockQuantity, assessProduct(each).stockValue]),
      };
    },
  };
}
