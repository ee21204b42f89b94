/*
 * Crosses a whole day's work around one client: merging, selling the horse, billing, cancelling,
 * receiving goods, correcting products. `begin` builds on the credits' records and adds a buyer, a
 * horse, two products and an open visit with a product line; the works then change these by ids
 * derived from the pair's id. Afterwards `findWrong` runs the credits' own check, compares the
 * bills with the visit, looks for records without a living owner and recounts the stock.
 * Quantities in the works and in the stock check depend on each other and have to be changed
 * together.
 */
import { computeBillableTotal, findUnbilledAmount } from '@/encounters/domain/model/batch-amounts.ts';
import { isInForce } from '@/finance/model/supersession.ts';
import { sumMoney } from '@/lib/money.ts';
import { CATALOG_MASTER, typeInto } from '../../support/catalog-at-work.ts';
import { accessKeyOf, type Nfe } from '../../support/nfe.ts';
import { anAnimal, anEncounterItem } from '../../support/records.ts';
import { merge } from './clients.ts';
import { CREDITS } from './credits.ts';
import { addClient, BY, type Crossing, done, openVisit, type Program, type Work } from './crossing.ts';

/**
 * Must give the same id as the twin that `CREDITS.begin` registers, for the merges use that
 * client.
 */
const twinOf = (id: string) => `twin ${id}`;
const horseOf = (id: string) => `horse ${id}`;
const buyerOf = (id: string) => `buyer ${id}`;
/**
 * The space matters: `findWrong` cuts the id there to name the product in its message.
 */
const productOf = (id: string) => `product ${id}`;
const rightOf = (id: string) => `right ${id}`;
const lineOf = (id: string) => `line ${id}`;
const visitOf = (id: string) => `visit ${id}`;

/** An invoice's number has digits only. */
const numberOf = (id: string) =>
  String([...id].reduce((sum, sign) => (sum * 31 + sign.charCodeAt(0)) % 1_000_000_007, 7));

/**
 * Reads the visit as it stands on the device at that moment, so an installment fits the lines
 * which that device knows. Without a visit the total is 0.
 */
async function totalOf({ container }: Program, id: string): Promise<number> {
  const visit = await container.encounters.getById(visitOf(id));
  return visit ? computeBillableTotal(visit, await container.encounterItems.listByEncounter(visit.id)) : 0;
}

/**
 * Read afresh by whoever needs it, because another work may have changed the line's quantity or
 * product since `begin`.
 */
const findLine = async ({ container }: Program, id: string) =>
  (await container.encounterItems.getById(lineOf(id))) ?? anEncounterItem();

const itself = (id: string) => id;

/**
 * `satisfies` checks that these are works and still keeps their names in the type. The two merges
 * take the same clients with the roles swapped, so crossing them sends each client towards the
 * other.
 */
const WORKS = {
  mergeAway: merge(itself, twinOf),
  takeIn: merge(twinOf, itself),
  erase: ({ container }, id) =>
    done(container.clientsUseCases.anonymizeClient.execute({ ...BY, clientId: id })),
  async sellHorse({ container }, id) {
    const clients = await container.clients.list();
    const changes = { clientId: buyerOf(id) };
    await done(container.animalsUseCases.saveAnimal.execute({ ...BY, id: horseOf(id), changes, clients }));
  },
  useCredit: CREDITS.works['useSome'] ?? CREDITS.begin,
  giveBack: CREDITS.works['giveBack'] ?? CREDITS.begin,
  async bill(program, id) {
    const terms = { paymentMethod: 'bank_transfer', settlementMode: 'manual', notes: '' } as const;
    // One installment carries the whole amount. With the visit's first item of 100 and the line of
    // 2 × 10, the items come to 120.
    const installments = [{ amount: await totalOf(program, id), dueAt: '2026-04-10' }];
    const { finalizeEncounter } = program.container.encountersUseCases;
    await done(finalizeEncounter.execute({ ...BY, ...terms, encounterId: visitOf(id), installments }));
  },
  async closeBatch(program, id) {
    const { sendEncounterToBatch, batchClose } = program.container.encountersUseCases;
    const terms = { paymentMethod: 'bank_transfer', overpaymentAction: 'create_credit' } as const;
    // The visit goes to the batch first, and the total is read after that, so the installment is
    // taken from the visit as the batch closes it.
    await done(sendEncounterToBatch.execute({ ...BY, encounterId: visitOf(id) }));
    const installments = [{ amount: await totalOf(program, id), dueAt: '2026-04-10' }];
    await done(batchClose.execute({ ...BY, ...terms, encounterIds: [visitOf(id)], installments }));
  },
  cancel: ({ container }, id) =>
    done(
      container.encountersUseCases.cancelEncounter.execute({
        ...{ ...BY, encounterId: visitOf(id), reason: 'Engano' },
      }),
    ),
  async useMore(program, id) {
    // The line's total isn't worked out here: 3 × 10 has to be written as 30, and must follow if
    // the unit price in `begin` changes.
    const next = { ...(await findLine(program, id)), quantity: 3, totalPrice: 30 };
    await done(program.container.encountersUseCases.mutateEncounterItem.updateItem({ ...BY, next }));
  },
  async takeOff(program, id) {
    const item = await findLine(program, id);
    await done(program.container.encountersUseCases.mutateEncounterItem.deleteItem({ ...BY, item }));
  },
  async receiveGoods({ container, analyzeNfe, BUYER }, id) {
    // Name and code are those `begin` gave the product, which lets the invoice's line be matched
    // to it. The 5 return as `arrived` in `findWrong`.
    const line = { name: productOf(id), code: productOf(id), quantity: 5, unitCost: 4 };
    const nfe: Nfe = { number: numberOf(id), lines: [line] };
    const document = await analyzeNfe(container, nfe);
    await done(container.importacaoXmlUseCases.finalize.execute({ document, user: BUYER }));
  },
  deleteProduct: ({ records }, id) =>
    records.products.change(productOf(id), (stored) => {
      // Without a stored product there would be nothing to mark, and the crossing would test no
      // deletion; so it stops with an error.
      if (!stored) throw new Error('The device has no such product.');
      // The record stays and is only marked, which lets the check still read its stock and notice
      // goods that arrived for it.
      return { ...stored, deletedAt: new Date().toISOString() };
    }),
  // Moves what was booked on one product to the other; the stock check follows by asking which
  // product the line names now.
  moveProduct: ({ container }, id) =>
    done(
      container.catalogUseCases.correctMisidentifiedProductHistory.execute({
        ...{ fromProductId: productOf(id), toProductId: rightOf(id) },
        ...{ historicalNameFilter: '', reason: 'Cadastro trocado', user: CATALOG_MASTER },
      }),
    ),
} satisfies Record<string, Work>;

async function findWrongBills({ container }: Program, id: string): Promise<string[]> {
  const found: string[] = [];
  const visit = await container.encounters.getById(visitOf(id));
  if (!visit) return ['the visit is gone'];
  const items = await container.encounterItems.listByEncounter(visit.id);
  const total = computeBillableTotal(visit, items);
  // Bills that no longer stand are left out, or one that was replaced would be added to its
  // successor.
  const own = (await container.charges.listByEncounter(visit.id)).filter(isInForce);
  // Batch closes are listed by client, and the visit's client may have changed by now, so all
  // three people are searched.
  const people = [id, twinOf(id), buyerOf(id)];
  const batches = (await Promise.all(people.map((each) => container.batchCloses.listByClient(each))))
    .flat()
    .filter((batch) => isInForce(batch));
  // A batch without a charge adds nothing here, since `flatMap` drops the empty list.
  const ofBatches = await container.charges.getMany(batches.flatMap(({ chargeId }) => chargeId ?? []));
  const charges = [...own, ...[...ofBatches.values()].filter(isInForce)];
  const billed = sumMoney(charges.map(({ totalAmount }) => totalAmount));
  // Either sign is enough: a completed visit without any bill counts as billed with 0 and is
  // reported unless its total less the unbilled part is 0 too.
  const isBilled = visit.status === 'completed' || charges.length > 0;
  // Of what somebody did without knowing of the bill, the visit tells.
  const unbilled = findUnbilledAmount(visit, items);
  if (visit.status === 'cancelled' && charges.length > 0) found.push(`cancelled, it is billed`);
  // Work added after the bill isn't an error as long as the visit reports it: for a total of 130
  // with 10 unbilled, 120 billed is right.
  if (isBilled && billed !== sumMoney([total, -unbilled]))
    found.push(`${billed} billed instead of ${total}, ${visit.status}`);
  for (const charge of charges)
    if (charge.clientId !== visit.clientId)
      found.push(`the bill is ${charge.clientId}'s, the visit ${visit.clientId}'s`);
  return found;
}

/** People who work on different things of one client: whatever belongs together must still do so. */
export const DAYS: Crossing = {
  async begin(program, id) {
    const { container, records, aProduct } = program;
    // Has to come first: it registers the client, whose name `openVisit` copies into the visit.
    await CREDITS.begin(program, id);
    await addClient(program, buyerOf(id), 'Bia');
    await records.animals.change(horseOf(id), () =>
      anAnimal({ id: horseOf(id), clientId: id, clientName: 'Ana Souza' }),
    );
    for (const name of [productOf(id), rightOf(id)]) {
      const product = aProduct({ id: name, name, code: name, category: 'Outros' });
      await records.products.change(name, () => product);
      // The stock is entered as a count with a reason, through the same use case as in the app,
      // after the record itself was written.
      const edited = typeInto(product, { stockQuantity: '10', stockAdjustmentReason: 'Contagem' });
      const input = { edited, products: [], user: CATALOG_MASTER };
      await done(container.catalogUseCases.saveProduct.execute(input));
    }
    await openVisit(program, { id: visitOf(id), clientId: id, animalIds: [horseOf(id)] });
    const item = anEncounterItem({
      ...{ id: lineOf(id), encounterId: visitOf(id), type: 'product', catalogItemId: productOf(id) },
      ...{ catalogItemName: productOf(id), quantity: 2, unitPrice: 10, totalPrice: 20 },
    });
    // Comes last because the line needs both the visit and the product's stock: 2 of the 10 are
    // used up.
    await done(container.encountersUseCases.mutateEncounterItem.addItem({ item }));
  },
  works: WORKS,
  async findWrong(program, pair) {
    const { id, office, stable, records } = pair;
    const { container } = program;
    const did = [office, stable];
    const found = [...(await CREDITS.findWrong(program, pair)), ...(await findWrongBills(program, id))];
    const clients = await container.clients.list();
    // Deleted clients, such as one merged away, don't count as owners. Records that are deleted
    // themselves, or name no client, are passed over below.
    const living = clients.filter(({ deletedAt }) => !deletedAt).map((client) => client.id);
    for (const [name, record] of Object.entries(records)) {
      const owner = record['clientId'];
      if (typeof owner === 'string' && owner && !record['deletedAt'] && !living.includes(owner))
        found.push(`${name} belongs to nobody`);
    }
    const horse = await container.animals.getById(horseOf(id));
    if (did.includes('sellHorse') && horse?.clientId !== buyerOf(id))
      found.push("sold, it is not the buyer's");

    const visit = await container.encounters.getById(visitOf(id));
    const line = await findLine(program, id);
    // A cancelled visit or a deleted line uses nothing, so its goods must be back in stock.
    const isUsed = visit?.status !== 'cancelled' && !line.deletedAt;
    // Still 5 if both received goods: the two invoices have one number, derived from the pair's
    // id, and may count once.
    const arrived = did.includes('receiveGoods') ? 5 : 0;
    for (const [productId, before] of [
      [productOf(id), 10 + arrived],
      [rightOf(id), 10],
    ] as const) {
      const product = await container.products.getById(productId);
      // With goods received and the line raised to 3, the first product stands at 10 + 5 - 3 = 12.
      // If the line names the other product, that one loses the quantity instead.
      const expected = before - (isUsed && line.catalogItemId === productId ? line.quantity : 0);
      if (product && product.stockQuantity !== expected)
        found.push(`${product.stockQuantity} of ${productId.split(' ')[0]} in stock instead of ${expected}`);
      if (product?.deletedAt && arrived) found.push('goods arrived for a deleted product');
    }
    // The access key is rebuilt from the number that `receiveGoods` put on the invoice.
    const document = await container.xmlImportsKV.get(accessKeyOf(numberOf(id)), null);
    if (arrived && document?.status !== 'FINALIZADO') found.push('the invoice is not there');
    return found;
  },
};
