/*
 * Plays through what two people can do to the same invoice apart from each other, then compares
 * stock, lots and bills with what the invoice says. `STATES` holds the starting points and the
 * works possible from each, and `ALL` pairs each work with each other one and with itself, giving
 * every pair an invoice number of its own. All pairs run on the same devices and sync together,
 * which needs far fewer rounds than one sync for each. `findWrong` then returns its findings in
 * words. A second test follows the lot number from the invoice into a vaccination record.
 */
import { expect, it } from 'vitest';
import { encounterToForm } from '@/encounters/workspace/model/encounter-form.ts';
import { sumMoney } from '@/lib/money.ts';
import type { PurchaseDocument } from '@/purchasing/model/document.ts';
import { accessKeyOf, type Nfe, type NfeLine } from '../support/nfe.ts';
import { withItem } from '../support/purchasing-at-work.ts';
import { aClient, anAnimal } from '../support/records.ts';
import type { Device } from './installation/device.ts';
import { meetThreeDevices } from './three-devices.ts';

/** Only pairs in whose names this stands: INVOICE_TEST_ONLY='final: reverse'. */
const ONLY = process.env['INVOICE_TEST_ONLY'] ?? '';

type Program = Parameters<Parameters<Device['run']>[0]>[0];
/**
 * The number names the invoice and also the product on its line, so a work needs nothing else to
 * find its own goods among those of the other pairs.
 */
type Work = (program: Program, number: string) => Promise<unknown>;
/**
 * Returns a new document and leaves the given one as it is. The number matters only to
 * `linkOther`, which builds a product id from it.
 */
type Change = (document: PurchaseDocument, number: string) => PurchaseDocument;

/**
 * The first amount falls due on 2026-04-05, the second on 2026-05-05, and so on. The month is
 * written after a fixed zero, so six amounts are the most that give valid dates.
 */
const bills = (...amounts: number[]) =>
  amounts.map((amount, place) => ({ due: `2026-0${place + 4}-05`, amount }));

/**
 * Turns a refusal into an exception. Without it a work that was turned down would count as done,
 * and the pair would be judged on something that never happened.
 */
async function done<Answer extends { success: boolean }>(answer: Promise<Answer>): Promise<Answer> {
  const given = await answer;
  if (!given.success) throw new Error(JSON.stringify(given));
  return given;
}

/**
 * Waits for each work before the next, since the later ones build on the earlier: `reverse` needs
 * the invoice that `enter` has just stored.
 */
const inTurn =
  (...works: readonly Work[]): Work =>
  async (program, number) => {
    for (const work of works) await work(program, number);
  };

const enter =
  (change: Change = (document) => document, lots: NfeLine['lots'] = []): Work =>
  async ({ container, analyzeNfe, BUYER }, number) => {
    // Ten pieces at 20 make 200, which the two bills of 100 cover. Name and code are the number,
    // like those of the product that the tests store beforehand.
    const line = { name: number, code: number, quantity: 10, unitCost: 20, lots };
    const nfe: Nfe = { number, lines: [line], installments: bills(100, 100) };
    const document = change(await analyzeNfe(container, nfe), number);
    return done(container.importacaoXmlUseCases.finalize.execute({ document, user: BUYER }));
  };

const reopen: Work = ({ container, BUYER: user }, number) =>
  done(
    container.importacaoXmlUseCases.reopen.execute({
      ...{ documentKey: accessKeyOf(number), reason: 'Conferir', user },
    }),
  );

/**
 * Reopens the invoice, changes it and makes it final again. It is read only after reopening, so
 * the change starts from the reopened version and not from the final one.
 */
const correct =
  (change: Change): Work =>
  async (program, number) => {
    await reopen(program, number);
    const { container, BUYER: user } = program;
    const stored = await container.xmlImportsKV.get(accessKeyOf(number), null);
    if (!stored) throw new Error('The device has no such invoice.');
    const document = change(stored, number);
    return done(container.importacaoXmlUseCases.finalize.execute({ document, user }));
  };

/** In the final invoice, without reopening it. */
const postpone: Work = async ({ container, BUYER: user }, number) => {
  const stored = await container.xmlImportsKV.get(accessKeyOf(number), null);
  if (!stored) throw new Error('The device has no such invoice.');
  // Moves the days and leaves the amounts, so the total owed must stay the same.
  const installments = stored.installments.map((each) => ({ ...each, dueAt: '2026-12-05' }));
  return done(
    container.importacaoXmlUseCases.reprocess.execute({ document: { ...stored, installments }, user }),
  );
};

const reverse: Work = ({ container, BUYER: user }, number) =>
  done(
    container.importacaoXmlUseCases.reverse.execute({
      ...{ documentKey: accessKeyOf(number), reason: 'Devolvida', user },
    }),
  );

/**
 * Pays 40 on the first bill found. The smallest bill that a work in `final` leaves is 50, after
 * `count(5)`, and two payments of 40 on a bill of 100 come to 80. So a bill with a payment stays
 * partly paid, which `findWrong` relies on.
 */
const pay: Work = async ({ container }, number) => {
  const [title] = await container.payableTitles.getBySourceKey(accessKeyOf(number));
  const form = { amount: '40', method: 'pix', receivedAt: '2026-03-10', notes: '' } as const;
  return done(container.contasPagarUseCases.settlePayableTitle.execute({ titleId: title?.id ?? '', form }));
};

/** Three of them, in a visit. */
const use: Work = async ({ container, records, anEncounter, anEncounterItem }, number) => {
  // `findWrong` looks for the used goods under this same id, so the two must be spelled alike.
  const id = `visit ${number}`;
  await records.encounters.change(id, () => anEncounter({ id }));
  const item = anEncounterItem({ encounterId: id, type: 'product', catalogItemId: number, quantity: 3 });
  return done(container.encountersUseCases.mutateEncounterItem.addItem({ item }));
};

async function vaccinate({ container, records, anEncounter, anEncounterItem, ...support }: Program) {
  const { BUYER: user } = support;
  const visit = { id: 'visit', clientId: 'ana', animalIds: ['lua'], animalNames: ['Lua'] };
  await records.clients.change('ana', () => aClient({ id: 'ana' }));
  await records.animals.change('lua', () => anAnimal({ id: 'lua', clientId: 'ana' }));
  // The form is taken from the visit before the dose is added, and is handed over below as both
  // opened and typed. Saving therefore changes no field of the visit and serves the vaccination
  // alone.
  const opened = encounterToForm(await records.encounters.change('visit', () => anEncounter(visit)));
  const dose = { id: 'dose', encounterId: 'visit', animalId: 'lua', type: 'product' } as const;
  // The item id 'dose', with the ids of visit and animal, recurs in the key of `boosters` below.
  // If one of them is renamed, the key has to follow.
  const item = anEncounterItem({ ...dose, catalogItemId: 'vaccine' });
  await done(container.encountersUseCases.mutateEncounterItem.addItem({ item }));
  await done(
    container.encounterWorkspace.saveEncounter.execute({
      ...{ encounterId: 'visit', edited: { opened, typed: opened }, kmRate: 0, vaccinatedBy: null },
      boosters: { vaccine_encounter_visit_dose_lua: '2027-03-10' },
      ...{ actor: { id: user.id, login: user.login }, userPermissions: user.permissionSnapshot },
      ...{ actorRoleCodes: [], hasFreshReauth: false },
    }),
  );
}

/** Four of them, onto the truck. */
const load: Work = ({ container, BUYER: user }, productId) =>
  done(
    container.catalogUseCases.transferStock.execute({
      ...{ productId, fromLocationId: 'stock-location-clinic-default', toLocationId: 'truck', quantity: 4 },
      user,
    }),
  );

/** The supplier sent, and asks for, another number of pieces. */
const count =
  (quantityPurchase: number): Change =>
  (document) => ({
    ...withItem(document, 0, { quantityPurchase }),
    totals: { ...document.totals, productsAmount: quantityPurchase * 20, totalAmount: quantityPurchase * 20 },
    installments: document.installments.map((each) => ({ ...each, amount: quantityPurchase * 10 })),
  });
/**
 * Keeps the ten pieces and changes their price. At 25 the line and the total become 250 and each
 * of the two bills 125.
 */
const charge =
  (unitCost: number): Change =>
  (document) => ({
    ...withItem(document, 0, { xmlUnitCost: unitCost, grossTotal: 10 * unitCost }),
    totals: { ...document.totals, productsAmount: 10 * unitCost, totalAmount: 10 * unitCost },
    installments: document.installments.map((each) => ({ ...each, amount: 5 * unitCost })),
  });
/** What was sold as one piece holds ten. */
const unpack: Change = (document) => withItem(document, 0, { conversionFactor: 10 });
/**
 * Shifts 50 from the second bill to the first, so the sum stays 200 and only the split changes.
 */
const schedule: Change = (document) => ({
  ...document,
  installments: document.installments.map((each, place) => ({ ...each, amount: [150, 50][place] ?? 0 })),
});
const mistypeDays: Change = (document) => ({
  ...document,
  installments: document.installments.map((each) => ({ ...each, dueAt: '2026-01-05' })),
});
const redate: Change = (document) => withItem(document, 0, { expiryDate: '2027-06-30' });
const name =
  (lotNumber: string): Change =>
  (document) =>
    withItem(document, 0, { lotNumber });
/**
 * Takes the link to the stored product away, so that finalizing creates one. `findWrong` looks for
 * it under an id made from the invoice's key.
 */
const createProduct: Change = (document) =>
  withItem(document, 0, { productId: '', resolutionStatus: 'CRIADO_DO_DOCUMENTO' });
/**
 * Links the line to a second product, which the test stores for each pair. If one device links
 * this and the other the first, the goods must end up with the one that the invoice names.
 */
const linkOther: Change = (document, number) => withItem(document, 0, { productId: `other ${number}` });

interface State {
  /**
   * Done by the office before the first sync, so both devices start from its result.
   */
  begin: Work;
  /** What the office did since, and the stable hasn't heard of. */
  unheard?: Work;
  /**
   * Each of these is tried on either device against each of the others and against itself, so one
   * more work among n adds 2n + 1 pairs.
   */
  works: Record<string, Work>;
}

/** What two people may do with one invoice of R$ 200 without knowing of each other. */
const STATES: Record<string, State> = {
  read: {
    // Nothing is stored yet, so both people enter the invoice themselves. The works of this state
    // therefore all begin by entering it.
    begin: async () => {},
    works: {
      ...{ enter: enter(), enterHalf: enter(count(5)), enterOther: enter(linkOther) },
      enterBoxes: enter(unpack),
      ...{ enterNew: enter(createProduct), enterAndReverse: inTurn(enter(), reverse) },
    },
  },
  final: {
    begin: enter(),
    works: {
      ...{ less: correct(count(5)), more: correct(count(15)), schedule: correct(schedule) },
      ...{ name: correct(name('L1')), rename: correct(name('L2')), reverse, pay },
      unpack: correct(unpack),
      ...{ use, load, charge: correct(charge(25)) },
      correctAndReverse: inTurn(correct(count(5)), reverse),
      ...{ postpone, reopenAndReverse: inTurn(reopen, reverse) },
    },
  },
  dated: { begin: enter(), works: { redate: correct(redate), load } },
  overdue: { begin: inTurn(enter(), correct(mistypeDays)), works: { postpone, pay } },
  renamed: {
    begin: inTurn(enter(), correct(name('L1'))),
    unheard: correct(name('L2')),
    works: { less: correct(count(5)), rename: correct(name('L3')), reverse },
  },
  'two boxes': {
    begin: enter(undefined, [
      { number: 'L1', quantity: 8, expiry: '2027-06-30' },
      { number: 'L2', quantity: 2, expiry: '2027-12-31' },
    ]),
    works: { rename: correct(name('L3')), use },
  },
};

/**
 * The six works of `read` alone give 36 pairs. Numbers are handed out before the filter, so a pair
 * keeps its number when `ONLY` leaves out the others, and a failure can be repeated with the same
 * data.
 */
const ALL = Object.entries(STATES)
  .flatMap(([state, { works, ...known }]) =>
    Object.entries(works).flatMap(([first, office]) =>
      Object.entries(works).map(([second, stable]) => {
        // The first name is what the office does and the second what the stable does, as in
        // 'final: less, pay'. `known` brings along `begin` and `unheard`.
        return { title: `${state}: ${first}, ${second}`, ...known, office, stable };
      }),
    ),
  )
  .map((each, place) => ({ ...each, number: String(50_000 + place) }))
  .filter(({ title }) => title.includes(ONLY));

/** What the clinic's owner would call wrong. */
async function findWrong({ container }: Program, number: string): Promise<string[]> {
  const found: string[] = [];
  const documentKey = accessKeyOf(number);
  const document = await container.xmlImportsKV.get(documentKey, null);
  if (!document) return ['no invoice'];
  const isReversed = document.status === 'ESTORNADO_COMPENSATORIAMENTE';
  // These are the products a line can be linked to in these works: the usual one, the other one,
  // and one created from the document.
  const products = await container.products.getMany([number, `other ${number}`, `product_${documentKey}_1`]);
  for (const product of products.values()) {
    const entered = document.items.filter(({ productId }) => productId === product.id);
    const visit = await container.inventoryMovements.listBySource(`visit ${number}`);
    const taken = visit.filter((each) => each.movementType === 'OUT' && each.productId === product.id);
    const used = sumMoney(taken.map(({ quantity }) => quantity));
    // Ten entered and 3 used leave 7. After a reversal the 3 are still gone, so -3 is right and
    // not an error. What `load` moved isn't taken off, since it only changes place. A product that
    // the invoice no longer names has no entered items and should stand at 0.
    const expected = (isReversed ? 0 : sumMoney(entered.map(({ quantityStock }) => quantityStock))) - used;
    const { stockQuantity, batches } = product;
    if (stockQuantity !== expected) found.push(`${stockQuantity} in stock instead of ${expected}`);
    // What was used of goods that went back is missing.
    if (isReversed && used > 0) continue;
    const worth = sumMoney(batches.map(({ quantity, unitCost }) => quantity * unitCost));
    // What was used is taken from the first item alone. With boxes of 8 and 2 at a cost of 20 and
    // 3 pieces used, that is 5 × 20 + 2 × 20 = 140.
    const cost = isReversed
      ? 0
      : sumMoney(entered.map((item, box) => (item.quantityStock - (box ? 0 : used)) * item.realUnitCost));
    if (worth !== cost) found.push(`worth ${worth} instead of ${cost}`);
    const expiries = entered.map(({ expiryDate }) => expiryDate);
    // Only lots with something in them are compared, so an emptied lot may keep a date that has
    // since been corrected.
    const misdated = batches.find((lot) => lot.quantity > 0 && !expiries.includes(lot.expiryDate));
    if (misdated && !isReversed) found.push(`a lot that expires on "${misdated.expiryDate}"`);
    // Checked on its own because a lot below zero can hide in a correct total: 12 and -2 also make
    // 10.
    const missing = batches.filter(({ quantity }) => quantity < 0);
    if (missing.length > 0) found.push(`a lot of ${missing[0]?.quantity}`);
  }
  const titles = await container.payableTitles.getBySourceKey(documentKey);
  // Cancelled and blocked bills aren't asked for, so they may remain stored without counting
  // towards what is owed.
  const asked = titles.filter(({ status }) => status !== 'cancelled' && status !== 'blocked');
  const owed = sumMoney(asked.map(({ netAmount }) => netAmount));
  const expected = isReversed ? 0 : document.totals.totalAmount;
  if (owed !== expected) found.push(`${owed} owed instead of ${expected}`);
  // The comparison with 0 is worked out first, so this sets two yes-or-no answers against each
  // other. It finds a payment that the status ignores and also a status that claims a payment
  // nobody made.
  if (asked.some(({ status, paidAmount }) => (status === 'partial') !== paidAmount > 0))
    found.push('a bill whose status knows of no payment');
  return found;
}

it.each(['office', 'stable'])(
  'whatever two people do to one invoice, its goods and its bills are what it says, the %s sending first',
  async (first) => {
    const { a: office, b: stable, sync, syncAll } = await meetThreeDevices();
    await office.run(async (program) => {
      const { records, aProduct } = program;
      // Every pair gets both products before `begin`, since entering the invoice links its line to
      // one of them.
      for (const { number, begin } of ALL) {
        for (const id of [number, `other ${number}`])
          await records.products.change(id, () => aProduct({ id, name: id, code: id }));
        await begin(program, number);
      }
    });
    await syncAll(office, stable);
    await office.run(async (program) => {
      for (const { unheard, number } of ALL) await unheard?.(program, number);
    });
    // Only the office syncs here, so its `unheard` work is sent while the stable goes on from the
    // older invoice.
    await sync(office);
    // Whatever the stable does is later.
    stable.clockError = 60_000;
    await office.run(async (program) => {
      for (const { office: work, number } of ALL) await work(program, number);
    });
    await stable.run(async (program) => {
      for (const { stable: work, number } of ALL) await work(program, number);
    });
    const order = first === 'office' ? [office, stable] : [stable, office];
    // One round has to be enough, whoever sends first.
    await syncAll(...order);
    for (const device of [office, stable]) {
      const found = await device.run(async (program) => {
        // Findings are gathered by title and compared at the end, so a failing run lists all the
        // broken pairs at once instead of stopping at the first.
        const wrong: Record<string, string[]> = {};
        for (const { title, number } of ALL) wrong[title] = await findWrong(program, number);
        return Object.fromEntries(Object.entries(wrong).filter(([, faults]) => faults.length > 0));
      });
      expect(found).toEqual({});
    }
  },
  600_000,
);

it.each([
  ['the lot was mistyped', 'L1'],
  ['nobody had typed the lot', ''],
])(
  'certifies what the box says to a horse vaccinated in the stable while in the invoice %s',
  async (_, typed) => {
    const { a: office, b: stable, syncAll } = await meetThreeDevices();
    // Serves as invoice number and product id, and `vaccinate` asks for a product of exactly this
    // id.
    const number = 'vaccine';
    await office.run(async (program) => {
      const vaccine = program.aProduct({
        id: number,
        name: number,
        code: number,
        formaFarmaceutica: 'vacina',
      });
      await program.records.products.change(number, () => vaccine);
      await enter(name(typed))(program, number);
    });
    await syncAll(office, stable);
    // The stable vaccinates from the invoice as first typed, with 'L1' or no lot at all, before it
    // can hear of the correction to 'L7'.
    await stable.run(vaccinate);
    await office.run((program) => correct(name('L7'))(program, number));
    await syncAll(stable, office);
    // Exactly one record is expected on each device, so correcting the lot must change the
    // existing one and not add a second.
    for (const device of [office, stable])
      expect(
        await device.run(({ container }) => container.vaccineRecords.listByEncounter('visit')),
      ).toMatchObject([{ batchNumber: 'L7' }]);
  },
);
