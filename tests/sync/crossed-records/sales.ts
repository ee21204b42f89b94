/*
 * Sells two bottles from a stock of ten and checks that the stock still adds up after two people
 * have worked on the sale. The starting state has three products and a visit with one line, all
 * with ids derived from the crossing's id, so that works and check find them without sharing
 * variables. The works correct the product, move or count stock, and change, cancel or bill the
 * line. Then findWrong works out each product's stock anew from the line as it now stands and
 * compares.
 */
import { CATALOG_MASTER, typeInto } from '../../support/catalog-at-work.ts';
import { anEncounter, anEncounterItem } from '../../support/records.ts';
import { addClient, BY, type Crossing, done, type Program, type Work } from './crossing.ts';

/**
 * The line starts on "sold"; "right" and "other" are the two products it can be corrected to. The
 * names also lead the ids, as in "sold 7" for the id 7.
 */
const PRODUCTS = ['sold', 'right', 'other'] as const;
type ProductName = (typeof PRODUCTS)[number];

const productOf = (name: ProductName, id: string) => `${name} ${id}`;
const lineOf = (id: string) => `line ${id}`;

/** The line was booked on the wrong product; the bottle came from another shelf. */
const correct =
  (to: ProductName): Work =>
  ({ container }, id) =>
    done(
      container.catalogUseCases.correctMisidentifiedProductHistory.execute({
        ...{ fromProductId: productOf('sold', id), toProductId: productOf(to, id) },
        ...{ historicalNameFilter: '', reason: 'Cadastro trocado', user: CATALOG_MASTER },
      }),
    );

/**
 * Reads the line as it is now, so that useMore and takeOff act on its present product and not on
 * the one booked in begin.
 */
const find = async ({ container }: Program, id: string) =>
  (await container.encounterItems.getById(lineOf(id))) ?? anEncounterItem();

export const SALES: Crossing = {
  async begin(program, id) {
    const { container, records, aProduct } = program;
    await addClient(program, `client ${id}`, 'Ana');
    for (const name of PRODUCTS) {
      const product = aProduct({ id: productOf(name, id), name, category: 'Outros' });
      await records.products.put(product);
      // The ten bottles are typed in through saveProduct with a reason, after the bare product has
      // been put into the records.
      const edited = typeInto(product, { stockQuantity: '10', stockAdjustmentReason: 'Contagem' });
      await done(
        container.catalogUseCases.saveProduct.execute({ edited, products: [], user: CATALOG_MASTER }),
      );
    }
    const visit = anEncounter({ id, clientId: `client ${id}`, clientName: 'Ana', encounterNumber: id });
    await records.encounters.change(id, () => visit);
    // Two bottles at 10 make 20, and leave eight of the ten on the shelf before any work starts.
    const item = anEncounterItem({
      ...{ id: lineOf(id), encounterId: id, type: 'product', catalogItemId: productOf('sold', id) },
      ...{ catalogItemName: 'sold', quantity: 2, unitPrice: 10, totalPrice: 20 },
    });
    await done(container.encountersUseCases.mutateEncounterItem.addItem({ item }));
  },
  works: {
    correct: correct('right'),
    correctOtherwise: correct('other'),
    // Moves four bottles between two places. findWrong makes no allowance for it, so stockQuantity
    // has to stay the same after a transfer.
    load: ({ container }, id) =>
      done(
        container.catalogUseCases.transferStock.execute({
          ...{ productId: productOf('sold', id), quantity: 4, user: CATALOG_MASTER },
          ...{ fromLocationId: 'stock-location-clinic-default', toLocationId: 'truck' },
        }),
      ),
    /** One of the eight that are left is missing. */
    async count({ container }, id) {
      const edited = typeInto(await container.products.getById(productOf('sold', id)), {
        ...{ stockQuantity: '7', stockAdjustmentReason: 'Contagem' },
      });
      await done(
        container.catalogUseCases.saveProduct.execute({ edited, products: [], user: CATALOG_MASTER }),
      );
    },
    async useMore(program, id) {
      // The total is typed along with the quantity: three at 10 make 30. One more bottle is used,
      // so seven are to be left.
      const next = { ...(await find(program, id)), quantity: 3, totalPrice: 30 };
      await done(program.container.encountersUseCases.mutateEncounterItem.updateItem({ ...BY, next }));
    },
    async takeOff(program, id) {
      const item = await find(program, id);
      await done(program.container.encountersUseCases.mutateEncounterItem.deleteItem({ ...BY, item }));
    },
    cancel: ({ container }, encounterId) =>
      done(container.encountersUseCases.cancelEncounter.execute({ ...BY, encounterId, reason: 'Engano' })),
    async bill({ container }, encounterId) {
      const terms = { paymentMethod: 'bank_transfer', settlementMode: 'manual', notes: '' } as const;
      // One instalment covers the line as begin booked it, 20 in all.
      const installments = [{ amount: 20, dueAt: '2026-04-10' }];
      const { finalizeEncounter } = container.encountersUseCases;
      await done(finalizeEncounter.execute({ ...BY, ...terms, encounterId, installments }));
    },
  },
  async findWrong({ container }, { id, office, stable }) {
    const found: string[] = [];
    // A count is taken as one bottle missing and not as a fixed stock of seven. If both people
    // count, two are missing and 10 - 2 - 2 = 6 are expected.
    const missing = [office, stable].filter((work) => work === 'count').length;
    const [visit, line] = [
      await container.encounters.getById(id),
      await container.encounterItems.getById(lineOf(id)),
    ];
    if (!visit || !line) return ['the visit or its line is gone'];
    // A cancelled visit or a deleted line uses nothing, so its bottles have to be back in stock.
    const isUsed = visit.status !== 'cancelled' && !line.deletedAt;
    for (const name of PRODUCTS) {
      const product = await container.products.getById(productOf(name, id));
      // The bottles are charged to the product the line points to now. After correct and count,
      // "right" should have 10 - 2 = 8 and "sold" 10 - 0 - 1 = 9.
      const used = isUsed && line.catalogItemId === product?.id ? line.quantity : 0;
      const left = 10 - used - (name === 'sold' ? missing : 0);
      // A product that has vanished has no stockQuantity and so differs from any number: it is
      // reported too.
      if (product?.stockQuantity !== left)
        found.push(`${product?.stockQuantity} of "${name}" in stock instead of ${left}`);
      // The total can be right while one lot is overdrawn and another makes up for it, so the lots
      // are looked at one by one.
      if (product?.batches.some(({ quantity }) => quantity < 0)) found.push(`a lot of "${name}" below zero`);
    }
    return found;
  },
};
