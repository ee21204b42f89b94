/*
 * Lets two devices work on the same visit without hearing of each other, syncs them, and checks
 * that both end up with books that add up. Functions of one shape, a clinic and a visit id, are
 * chained into states a visit may be in and works done from there. The main test draws a random
 * sample from all pairs of works, plays the first in the office and the second in the stable, then
 * syncs and asks findWrong on both devices. Visit ids carry the names of the works, and the checks
 * read from them what to expect. Further tests play single stories through the same helpers.
 */
import { expect, it } from 'vitest';
import type { BatchCloseFinancialForm } from '@/encounters/domain/model/batch-review.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import { isOpenEncounterStatus } from '@/encounters/domain/model/status.ts';
import { type EncounterForm, encounterToForm } from '@/encounters/workspace/model/encounter-form.ts';
import type { FinalizeForm } from '@/encounters/workspace/model/finalize-plan.ts';
import { balanceOfCharge } from '@/finance/model/charge-balance.ts';
import { sumAvailableClientCredit } from '@/finance/model/client-credit-rules.ts';
import { enteredIdOf } from '@/finance/model/moved-payments.ts';
import { NOTHING_PAID } from '@/finance/model/paid-before.ts';
import { isPaymentReversal, listEffectivePayments } from '@/finance/model/receivable-rules.ts';
import { isInForce, keepsPayments } from '@/finance/model/supersession.ts';
import type { RegisterChargePaymentInput } from '@/finance/use-cases/register-charge-payment.ts';
import { PERMISSION_CATALOG } from '@/identity/model/permission-catalog.ts';
import { createId } from '@/lib/ids.ts';
import { sumMoney } from '@/lib/money.ts';
import { SeededRandom } from '../support/clinic/random.ts';
import { drawSeed } from '../support/clinic/seeds.ts';
import { closeVisit, closeBatch as closeVisits } from '../support/closing.ts';
import { aClient, anAnimal, anEncounter, anEncounterItem, aProduct, aUserWho } from '../support/records.ts';
import type { Device } from './installation/device.ts';
import { meetThreeDevices } from './three-devices.ts';

/** All of them take some minutes: VISIT_TEST_PAIRS=1000. */
const PAIRS = Number(process.env['VISIT_TEST_PAIRS'] ?? 40);
/**
 * Drawn anew for each run unless given. The main test prints it when it fails; the same seed with
 * the same VISIT_TEST_ONLY and VISIT_TEST_PAIRS picks the same pairs again.
 */
const SEED = Number(process.env['VISIT_TEST_SEED'] ?? drawSeed());
/** Only pairs in whose names this stands: VISIT_TEST_ONLY='open: cancel'. */
const ONLY = process.env['VISIT_TEST_ONLY'] ?? '';

/**
 * What Device.run hands to its callback, taken from the signature itself so that it follows any
 * change there.
 */
type Program = Parameters<Parameters<Device['run']>[0]>[0];
type Clinic = Program['container'];
type Work = (clinic: Clinic, visit: string) => Promise<unknown>;

/**
 * Holds every permission in the catalog, so that no work is refused for want of a right.
 */
const user = aUserWho(...PERMISSION_CATALOG.map(({ code }) => code));
const by = { actor: { id: user.id, login: user.login }, userPermissions: user.permissionSnapshot };

/**
 * Turns a refusal into an exception. Use cases answer with success: false instead of throwing, and
 * a work that was quietly refused would leave its pair testing nothing.
 */
async function done<Answer extends { success: boolean }>(answer: Promise<Answer>): Promise<Answer> {
  const given = await answer;
  if (!given.success) throw new Error(JSON.stringify(given));
  return given;
}

/**
 * Saves the visit as its form would: what is stored now counts as opened, and the given fields are
 * laid over it as typed. Since the last parameter has a default, save fits wherever a Work is
 * expected.
 */
async function save(clinic: Clinic, visit: string, typed: Partial<EncounterForm> = {}) {
  const opened = encounterToForm((await clinic.encounters.getById(visit)) ?? anEncounter());
  const edited = { opened, typed: Object.assign({}, opened, typed) };
  // The key joins the visit, the id of its first dose line and the visit's id again, which its
  // animal and its vaccine both bear. Other dose lines get no booster date here.
  const boosters = { [`vaccine_encounter_${visit}_dose ${visit}_${visit}`]: '2027-03-10' };
  const rights = { ...by, actorRoleCodes: [], hasFreshReauth: false, vaccinatedBy: null };
  const { saveEncounter } = clinic.encounterWorkspace;
  return done(saveEncounter.execute({ encounterId: visit, edited, boosters, kmRate: 0, ...rights }));
}

/**
 * Adds a line for the mare. Chains call it with two arguments and so get R$ 70, while open passes
 * 100 for the first line of each visit.
 */
const addLine = (clinic: Clinic, visit: string, price = 70) =>
  done(
    clinic.encountersUseCases.mutateEncounterItem.addItem({
      item: anEncounterItem({ encounterId: visit, animalId: visit, unitPrice: price, totalPrice: price }),
    }),
  );

/**
 * Takes a visit back to an earlier status: in_progress from a bill of its own or from waiting,
 * batch_pending from a closed batch.
 */
const move =
  (target: 'in_progress' | 'batch_pending'): Work =>
  ({ encountersUseCases }, encounterId) =>
    done(
      encountersUseCases.transitionEncounterStatus.execute({
        ...{ ...by, encounterId, target, reason: 'Correção' },
      }),
    );

/**
 * Fixes what is typed into the closing form and leaves a Work, so that closings can be chained and
 * paired like everything else.
 */
const close =
  (typed: Partial<FinalizeForm>): Work =>
  (clinic, visit) =>
    closeVisit(clinic, visit, typed);

/** With the one next to it, or alone. */
const closeBatch =
  (typed: Partial<BatchCloseFinancialForm> = {}, { isAlone = false } = {}): Work =>
  (clinic, visit) =>
    closeVisits(clinic, isAlone ? [visit] : [visit, `next ${visit}`], { ...OWED_BATCH, ...typed });

/**
 * The same debt twice, because the form for one visit calls the field method and the one for a
 * batch paymentMethod.
 */
const OWED = { method: 'bank_transfer', firstDueAt: '2026-04-10' } as const;
const OWED_BATCH = { paymentMethod: 'bank_transfer', firstDueAt: '2026-04-10' } as const;
const PAID_BATCH = { paymentType: 'cash_sale' } as const;
/** An installment of R$ 50. */
const PART = { receivesNow: true, receivedPart: 50 } as const;
/**
 * The two visits come to 150 + 100 = 250, so 100 covers neither the whole bill nor one of its two
 * equal installments of 125.
 */
const PART_OF_BATCH: Partial<BatchCloseFinancialForm> = {
  ...{ billingType: 'installment', installmentsCount: 2, collectionMode: 'receive_now', receivedPart: 100 },
};

/**
 * Finds the charge to be paid at this moment: the visit's own if one is in force, or else that of
 * a batch in force. Batches are looked up by client, which works because the visit's first client
 * has the same id as the visit. Without either it gives an empty string, and the use case that
 * gets it has to answer for that.
 */
async function findCharge({ charges, batchCloses }: Clinic, visit: string): Promise<string> {
  const own = (await charges.listByEncounter(visit)).find(isInForce);
  const batches = await batchCloses.listByClient(visit);
  return own?.id ?? batches.find((batch) => isInForce(batch))?.chargeId ?? '';
}

/**
 * The charge is looked up when the work runs, not when it is defined, so a payment after a
 * reopening and a new closing goes to the new bill. What goes beyond the debt becomes credit
 * unless the caller says otherwise: 450 on a bill of 150 leaves 300.
 */
const pay =
  (amount: number, known: Partial<RegisterChargePaymentInput> = {}): Work =>
  async (clinic, visit) =>
    done(
      clinic.financeiroUseCases.registerChargePayment.execute({
        ...{
          chargeId: await findCharge(clinic, visit),
          amount,
          method: 'pix',
          // The form gives a day, and several people may receive as much on it.
          receivedAt: '2026-03-10',
          notes: '',
          user,
        },
        ...{ overpaymentAction: 'create_credit', ...known },
      }),
    );

/**
 * Runs the works strictly one after another, since each builds on what the one before has stored.
 * It passes on only the clinic and the visit, so further parameters of a work keep their defaults.
 */
const inTurn =
  (...works: readonly Work[]): Work =>
  async (clinic, visit) => {
    for (const work of works) await work(clinic, visit);
  };

/** Each person takes another animal of the client into the visit, and vaccinates it. */
const takeIn =
  (animal: string): Work =>
  async (clinic, visit) => {
    // Has to match the ids under which open stores the foal and the stallion.
    const animalId = `${animal} ${visit}`;
    const dose = { id: `dose ${animalId}`, encounterId: visit, animalId, unitPrice: 50, totalPrice: 50 };
    const item = anEncounterItem({ ...dose, type: 'product', catalogItemId: visit });
    await done(clinic.encountersUseCases.mutateEncounterItem.addItem({ item }));
    // The whole list of animals is typed, not just the new one. With the foal taken in on one
    // device and the stallion on the other, the two lists contradict each other, though each
    // person only added something.
    return save(clinic, visit, { animalIds: [visit, animalId], animalNames: ['', animal] });
  };

/**
 * Changes the first dose line from what is stored at that moment. The values in changes are
 * absolute: two people who both set the quantity to 3 still mean 3 doses.
 */
const correctDose =
  (changes: Partial<EncounterItem>): Work =>
  async ({ encounterItems, encountersUseCases }, visit) => {
    const line = (await encounterItems.getById(`dose ${visit}`)) ?? anEncounterItem();
    const next = { ...line, ...changes };
    return done(encountersUseCases.mutateEncounterItem.updateItem({ ...by, next }));
  };

/** What somebody does to a visit of R$ 150, a third of it a vaccine. Each has a client, an animal and a vaccine of its own. */
const WORK = {
  write: (clinic, visit) => save(clinic, visit, { 'clinicalRecord.anamnesis': 'Mancando' }),
  addLine: inTurn(addLine, save),
  vaccinateMore: correctDose({ quantity: 3, totalPrice: 150 }),
  reduceDose: correctDose({ discountAmount: 10, totalPrice: 40 }),
  // Merges one more dose into the existing line instead of adding a line. Unlike correctDose this
  // is relative: done by both people it makes 1 + 1 + 1 = 3 doses.
  async addDose({ encounterItems, encountersUseCases }, visit) {
    const existing = (await encounterItems.getById(`dose ${visit}`)) ?? anEncounterItem();
    const incoming = { ...existing, id: createId('enc_item'), quantity: 1, discountAmount: 0 };
    return done(encountersUseCases.mutateEncounterItem.mergeItems({ existing, incoming }));
  },
  /** Another line for the mare. */
  async vaccinateAgain(clinic, visit) {
    const item = anEncounterItem({
      encounterId: visit,
      animalId: visit,
      type: 'product',
      catalogItemId: visit,
    });
    await done(clinic.encountersUseCases.mutateEncounterItem.addItem({ item }));
    return save(clinic, visit);
  },
  // Deletes the line first and saves after that, so that the form is saved for a visit that no
  // longer has the dose.
  async dropVaccine(clinic, visit) {
    const item = { id: `dose ${visit}`, encounterId: visit };
    await done(clinic.encountersUseCases.mutateEncounterItem.deleteItem({ ...by, item }));
    return save(clinic, visit);
  },
  takeFoal: takeIn('foal'),
  takeStallion: takeIn('stallion'),
  /** The foal was seen, not the mare. */
  replaceMare: (clinic, visit) =>
    save(clinic, visit, { animalIds: [`foal ${visit}`], animalNames: ['foal'] }),
  // Differs from replaceMare in the animal alone, so that a pair of the two disagrees about which
  // one was seen.
  replaceMareToo: (clinic, visit) =>
    save(clinic, visit, { animalIds: [`stallion ${visit}`], animalNames: ['stallion'] }),
  discount: (clinic, visit) => save(clinic, visit, { discountAmount: '20' }),
  // The second client is there from the start, created by open. Whatever looks up charges, batches
  // or credits of a visit has to ask for both clients.
  changeClient: (clinic, visit) => save(clinic, visit, { clientId: `other ${visit}`, clientName: 'Bia' }),
  send: ({ encountersUseCases }, encounterId) =>
    done(encountersUseCases.sendEncounterToBatch.execute({ ...by, encounterId })),
  cancel: ({ encountersUseCases }, encounterId) =>
    done(encountersUseCases.cancelEncounter.execute({ ...by, encounterId, reason: 'Engano' })),
  bill: close(OWED),
  billPaid: close({ receivesNow: true }),
  billPart: close(PART),
  billSplit: close({ ...PART, billingType: 'installment', installmentsCount: 3 }),
  reopen: move('in_progress'),
  reopenBatch: move('batch_pending'),
  closeBatch: closeBatch({}, { isAlone: true }),
  closeBoth: closeBatch(),
  closeBothPaid: closeBatch(PAID_BATCH),
  closeBothPart: closeBatch(PART_OF_BATCH),
  pay: pay(40),
  payTooMuch: pay(450),
  payInterest: pay(400, { overpaymentAction: 'apply_as_interest' }),
  payDiscount: pay(60, { settlementDiscountAmount: 10 }),
  // Takes back the first payment that is still effective on the charge in force. Both are read
  // afresh on each call, so running it twice in a row can return two payments.
  async giveBack(clinic, visit) {
    const chargeId = await findCharge(clinic, visit);
    const [payment] = listEffectivePayments(await clinic.payments.listByCharge(chargeId));
    const { removeChargePayment } = clinic.financeiroUseCases;
    return done(removeChargePayment.execute({ chargeId, paymentId: payment?.id ?? '', user }));
  },
} satisfies Record<string, Work>;

/**
 * These keep their names as keys in STATES, and the names have a meaning there: findWrong takes
 * "Less" as a sign that the dose was dropped. billMore comes to 150 + 70 = 220, billLess to 100.
 */
const billMore = inTurn(addLine, save, WORK.bill);
const billMorePaid = inTurn(addLine, save, WORK.billPaid);
const billLess = inTurn(WORK.dropVaccine, WORK.bill);
/**
 * A batch takes only what was sent to it, so the sending comes first.
 */
const closeAlone = inTurn(WORK.send, WORK.closeBatch);
const closeAlonePaid = inTurn(WORK.send, closeBatch(PAID_BATCH, { isAlone: true }));
/**
 * Runs a work for the neighbour by handing it the neighbour's id. That only suits works that need
 * no more than the id of the encounter; findCharge, for one, would look for a client of that name.
 */
const sendNext: Work = (clinic, visit) => WORK.send(clinic, `next ${visit}`);
const both = inTurn(WORK.send, sendNext);
const closeNext: Work = (clinic, visit) => WORK.closeBatch(clinic, `next ${visit}`);

/** From each state, what two people may do without knowing of each other. */
const STATES: Record<string, { begin: Work; works: Record<string, Work> }> = {
  open: {
    // The visit stays as open leaves it: two lines of R$ 100 and R$ 50, saved once and not billed.
    begin: async () => {},
    works: {
      ...{ write: WORK.write, addLine: WORK.addLine, vaccinateMore: WORK.vaccinateMore },
      ...{ reduceDose: WORK.reduceDose, addDose: WORK.addDose },
      ...{ dropVaccine: WORK.dropVaccine, takeFoal: WORK.takeFoal, takeStallion: WORK.takeStallion },
      ...{
        replaceMare: WORK.replaceMare,
        replaceMareToo: WORK.replaceMareToo,
        vaccinateAgain: WORK.vaccinateAgain,
        discount: WORK.discount,
      },
      ...{ changeClient: WORK.changeClient, send: WORK.send },
      ...{ cancel: WORK.cancel, bill: WORK.bill, billMore, closeAlone },
      ...{ billPaid: WORK.billPaid, billPart: WORK.billPart, billSplit: WORK.billSplit },
      ...{ billMorePaid, closeAlonePaid },
    },
  },
  billed: {
    begin: WORK.bill,
    works: {
      ...{ pay: WORK.pay, payTooMuch: WORK.payTooMuch, payInterest: WORK.payInterest },
      ...{ payDiscount: WORK.payDiscount, reopen: WORK.reopen, cancel: WORK.cancel },
      billAgain: inTurn(WORK.reopen, WORK.bill),
      billMore: inTurn(WORK.reopen, billMore),
      billPaid: inTurn(WORK.reopen, WORK.billPaid),
      billPart: inTurn(WORK.reopen, WORK.billPart),
      billMorePaid: inTurn(WORK.reopen, billMorePaid),
      billLess: inTurn(WORK.reopen, billLess),
      closeAlone: inTurn(WORK.reopen, closeAlone),
      closeAlonePaid: inTurn(WORK.reopen, closeAlonePaid),
      closeAndReopen: inTurn(WORK.reopen, closeAlone, WORK.reopenBatch),
      closeWithNext: inTurn(WORK.reopen, both, WORK.closeBoth),
      payAndCloseNext: inTurn(WORK.pay, sendNext, closeNext),
    },
  },
  split: {
    begin: WORK.billSplit,
    works: {
      ...{ pay: WORK.pay, payDiscount: WORK.payDiscount, giveBack: WORK.giveBack },
      billAgain: inTurn(WORK.reopen, close({})),
      billPaid: inTurn(WORK.reopen, WORK.billPaid),
      billMorePaid: inTurn(WORK.reopen, billMorePaid),
      closeAlonePaid: inTurn(WORK.reopen, closeAlonePaid),
    },
  },
  paid: {
    begin: inTurn(WORK.bill, pay(150)),
    works: {
      ...{ pay: WORK.pay, giveBack: WORK.giveBack, reopen: WORK.reopen },
      billMore: inTurn(WORK.reopen, billMore),
      billMorePaid: inTurn(WORK.reopen, billMorePaid),
      billLess: inTurn(WORK.reopen, billLess),
      closeAlone: inTurn(WORK.reopen, closeAlone),
    },
  },
  waiting: {
    begin: both,
    works: {
      ...{ takeBack: WORK.reopen, dropVaccine: WORK.dropVaccine, bill: WORK.bill, cancel: WORK.cancel },
      ...{ closeBatch: WORK.closeBatch, closeBoth: WORK.closeBoth },
      ...{ closeBothPaid: WORK.closeBothPaid, closeBothPart: WORK.closeBothPart },
      closeAndPay: inTurn(WORK.closeBoth, pay(250)),
      closeAndReopen: inTurn(WORK.closeBoth, WORK.reopenBatch),
    },
  },
  batched: {
    begin: inTurn(both, WORK.closeBoth),
    works: {
      ...{ pay: WORK.pay, payTooMuch: WORK.payTooMuch, reopenBatch: WORK.reopenBatch },
      payAndCloseApart: inTurn(WORK.pay, WORK.reopenBatch, WORK.closeBatch, closeNext),
      closeMore: inTurn(WORK.reopenBatch, addLine, save, WORK.closeBoth),
      closePart: inTurn(WORK.reopenBatch, WORK.closeBothPart),
    },
  },
  batchPaid: {
    begin: inTurn(both, WORK.closeBoth, pay(300)),
    works: {
      ...{ pay: WORK.pay, giveBack: WORK.giveBack },
      closeAgain: inTurn(WORK.reopenBatch, WORK.closeBoth),
      closeMorePaid: inTurn(WORK.reopenBatch, addLine, save, WORK.closeBothPaid),
      closeLess: inTurn(WORK.reopenBatch, WORK.dropVaccine, WORK.closeBoth),
      closeLessAndReopen: inTurn(WORK.reopenBatch, WORK.dropVaccine, WORK.closeBoth, WORK.reopenBatch),
    },
  },
};

/**
 * Pairs each work of a state with every work of that state, itself included, and in both orders,
 * since the office does the first and the stable the second, later one. The seven works of split
 * alone make 49 pairs.
 */
const ALL = Object.entries(STATES).flatMap(([state, { begin, works }]) =>
  Object.entries(works).flatMap(([first, office]) =>
    Object.entries(works).map(([second, stable]) => {
      // Name and id in one. findWrong counts the works' names in it and sumHandedOver splits it at
      // the colon and the comma, so renaming a state or a work can change what is expected.
      return { visit: `${state}: ${first}, ${second}`, begin, office, stable };
    }),
  ),
);

/**
 * Stores all that a visit needs under ids derived from its own, so that many cases share one
 * clinic without touching each other. The state's own steps run last, on a visit that is complete
 * and saved.
 */
async function open({ container, records }: Program, visit: string, begin: Work): Promise<void> {
  await records.clients.change(visit, () => aClient({ id: visit }));
  await records.clients.change(`other ${visit}`, () => aClient({ id: `other ${visit}`, name: 'Bia' }));
  for (const id of [visit, `foal ${visit}`, `stallion ${visit}`])
    await records.animals.change(id, () => anAnimal({ id, clientId: visit }));
  const vaccine = { id: visit, name: 'Raiva', formaFarmaceutica: 'vacina' } as const;
  await records.products.change(visit, () => aProduct(vaccine));
  // The neighbour has the same client and the same mare, and a line of R$ 100. It gets no dose, so
  // stock and vaccinations concern the first visit alone.
  for (const id of [visit, `next ${visit}`]) {
    const known = { id, clientId: visit, animalIds: [visit], encounterNumber: id };
    await records.encounters.change(id, () => anEncounter(known));
    await addLine(container, id, 100);
  }
  // The fixed id lets the works and findWrong find this line again. With it the visit comes to 100
  // + 50 = 150.
  const dose = { id: `dose ${visit}`, encounterId: visit, animalId: visit, unitPrice: 50, totalPrice: 50 };
  const item = anEncounterItem({ ...dose, type: 'product', catalogItemId: visit });
  await done(container.encountersUseCases.mutateEncounterItem.addItem({ item }));
  await save(container, visit);
  await begin(container, visit);
}

/** Both write the same text, too. Nobody chooses between the two here: that may hold back nothing else. */
function note({ records }: Program, visit: string, locationNote: string) {
  return records.encounters.change(visit, (stored = anEncounter()) => ({ ...stored, locationNote }));
}

/** All that came in and wasn't given back, whatever it counts for. */
async function sumReceived(clinic: Clinic, visit: string): Promise<number> {
  // A visit may have changed its client on one device, and its money may stand with either of
  // them.
  const clients = [visit, `other ${visit}`];
  const charges = (await Promise.all(clients.map((id) => clinic.charges.listByClient(id)))).flat();
  // Charges that don't keep their payments are left out, superseded ones that do are not: what was
  // received on them came in all the same.
  const payments = await clinic.payments.listOfCharges(charges.filter(keepsPayments).map(({ id }) => id));
  const returned = payments.filter(isPaymentReversal).map(({ reversalOfPaymentId }) => reversalOfPaymentId);
  // A payment counts as given back if any record with the same entered id was reversed, not only
  // the one the reversal names.
  const isReturned = (entered: string) =>
    payments.some((payment) => enteredIdOf(payment) === entered && returned.includes(payment.id));
  // Records with the same entered id are one payment. If 150 were listed under two charges with
  // one entered id, the map would hold 150 once instead of 300. Only amounts above zero are added
  // up below.
  const received = new Map(payments.map((payment) => [enteredIdOf(payment), payment.amount]));
  return sumMoney(
    [...received].flatMap(([entered, amount]) => (amount > 0 && !isReturned(entered) ? amount : [])),
  );
}

/**
 * What the client handed over, by what each of the two noted alone. Whoever closes a visit notes the same money; what Finance
 * is told, each has received. Of two closings that differ, either may be right.
 */
function sumHandedOver(visit: string, [begun = 0, first = 0, second = 0]: readonly number[]) {
  // Drops the state before the colon and keeps the two works. The numbers are what had come in
  // before, then what the office and the stable each added.
  const [one, other] = visit.replace(/^.*: /, '').split(', ');
  // Real payments add up even if they look alike: "billed: pay, pay" gives 0 + 40 + 40 = 80.
  if (/pay/i.test(visit.replace(/^.*: /, ''))) return begun + first + second;
  // Two equal closings note the same money: "open: billPaid, billPaid" gives 150, not 300. It
  // holds for giving back as well, where 150 - 150 leaves 0.
  if (one === other) return begun + first;
  // Undefined means that no single sum can be demanded, because two different closings both took
  // money. If only one of them did, the other adds 0 and the sum is certain.
  return first > 0 && second > 0 ? undefined : begun + first + second;
}

/** What the clinic's owner would call wrong. */
async function findWrong({ container: clinic }: Program, visit: string): Promise<string[]> {
  const found: string[] = [];
  const encounter = (await clinic.encounters.getById(visit)) ?? anEncounter();
  const { status, financialSnapshot } = encounter;
  const lines = await clinic.encounterItems.listByEncounter(visit);
  const clients = [visit, `other ${visit}`];
  const charges = (await Promise.all(clients.map((id) => clinic.charges.listByClient(id)))).flat();
  const batches = (await Promise.all(clients.map((id) => clinic.batchCloses.listByClient(id)))).flat();
  const live = charges.filter(isInForce);
  // Bills that cover this visit: its own charge, or that of a batch which names it. For a batch
  // both have to be in force, the charge and the batch itself.
  const bills = live.filter(({ id, encounterId }) => {
    const batch = batches.find(({ chargeId }) => chargeId === id);
    return encounterId === visit || (batch?.encounterIds.includes(visit) && isInForce(batch));
  });
  const isClosed = status === 'completed' || status === 'batch_finalized';
  // Reopened, a batch stands until it is closed anew.
  const asking = isOpenEncounterStatus(status) ? bills.filter(({ encounterId }) => encounterId) : bills;
  // One bill for a closed visit, none in any other status. For an open one only charges of its own
  // count, by the filter above.
  if (asking.length !== (isClosed ? 1 : 0)) found.push(`${status}, but billed ${asking.length} times`);
  if (isClosed && bills.some(({ id }) => id !== financialSnapshot?.chargeId))
    found.push('names another bill');
  // Only a bill of its own can be compared with the visit's total. A batch's charge covers several
  // visits, such as 250 for one of 150 and one of 100.
  for (const { encounterId, netAmount } of isClosed ? bills : [])
    if (encounterId === visit && netAmount !== financialSnapshot?.totalAmount)
      found.push(`says ${financialSnapshot?.totalAmount}, ${netAmount} billed`);
  // Catches a bill made out on one device while the other gave the visit to another client.
  if (isClosed && bills.some(({ clientId }) => clientId !== encounter.clientId))
    found.push('billed to another');

  // How often a work's name stands in the visit's id: twice for "open: addDose, addDose". Tests
  // that write their own ids use this too, by putting a name such as vaccinateMore into them.
  const count = (work: string) => visit.split(work).length - 1;
  const dose = lines.find(({ id }) => id === `dose ${visit}`);
  // vaccinateMore sets the quantity, however many do it, while each addDose adds one.
  // "vaccinateMore, addDose" makes 3 + 1 = 4 doses for 200; "reduceDose, addDose" makes 2 for 100
  // - 10 = 90.
  const quantity = (count('vaccinateMore') > 0 ? 3 : 1) + count('addDose');
  const price = quantity * 50 - (count('reduceDose') > 0 ? 10 : 0);
  const isKept = !/dropVaccine|Less/.test(visit);
  if (isKept && (dose?.quantity !== quantity || dose.totalPrice !== price))
    found.push(`${dose?.quantity} doses for ${dose?.totalPrice} instead of ${quantity} for ${price}`);

  // Paying 400 as interest on a bill of 150 raises what is owed by 250, and a settlement discount
  // lowers it by 10. Each such payment counts, so two discounts make 20.
  const differences = count('payInterest') * 250 - count('payDiscount') * 10;
  for (const { totalAmount, netAmount = totalAmount } of visit.startsWith('billed') ? bills : [])
    if (totalAmount !== netAmount + differences) found.push(`owes ${totalAmount}, ${netAmount} billed`);

  // A cancelled visit has used nothing, though its lines may still be there.
  const used = status === 'cancelled' ? [] : lines.filter(({ type }) => type === 'product');
  const stock = (await clinic.products.getById(visit))?.stockQuantity;
  // Stock is taken to begin at 0, so three doses have to leave -3.
  if (stock !== 0 - sumMoney(used.map(({ quantity }) => quantity))) found.push(`${stock} in stock`);
  const vaccinations = await clinic.vaccineRecords.listByEncounter(visit);
  const named = vaccinations.filter(({ vaccineName }) => vaccineName !== '');
  // One vaccination for each product line, whatever its quantity: a line of three doses still
  // makes one.
  if (named.length !== used.length) found.push(`${vaccinations.length} vaccinations`);

  const payments = await clinic.payments.listOfCharges(charges.map(({ id }) => id));
  const paid = live.map(async (charge) => {
    // The installments have to come first. Waiting for them lets the rest of findWrong run on
    // until readCredits, a const declared further down, has its value; called before that, it
    // would throw.
    const [installments, credits] = [await clinic.installments.listByCharge(charge.id), await readCredits()];
    const ofCharge = payments.filter(({ chargeId }) => chargeId === charge.id);
    const balance = balanceOfCharge({ charge, installments, payments: ofCharge, credits });
    if (balance.paidAmount > balance.charge.totalAmount) found.push('paid more than is owed');
    return balance.paidAmount;
  });
  const readCredits = async () =>
    (await Promise.all(clients.map((id) => clinic.clientCredits.listByClient(id)))).flat();
  // An open visit may have money from an earlier bill waiting for the next one. Once it is closed,
  // the bill itself counts that money, and adding it here would count it twice.
  const { alreadyPaid: kept } = isClosed
    ? NOTHING_PAID
    : await clinic.encountersUseCases.loadAlreadyPaid.execute(visit, 0);
  // If a bill still covers the visit, as that of a reopened batch does, its balance already
  // contains what was paid, so the kept money is left out.
  const isKeptByBatch = bills.length > 0;
  // Everything that came in has to turn up in exactly one place: on a bill in force, as available
  // credit, or kept for the open visit. Of 450 paid on a bill of 150, 150 count on the bill and
  // 300 as credit.
  const counts = [...(await Promise.all(paid)), sumAvailableClientCredit(await readCredits())];
  const [sum, known] = [await sumReceived(clinic, visit), sumMoney([...counts, isKeptByBatch ? 0 : kept])];
  if (sum !== known) found.push(`${sum} came in, ${known} count`);
  return found;
}

type Clinics = Awaited<ReturnType<typeof meetThreeDevices>>;

/** A device that asks for news while another one is still sending has only a part of what was done. */
function syncAfterEachPush(network: Clinics['network'], sync: Clinics['sync'], devices: Device[]) {
  // Bound before it is replaced. Otherwise the new function would call itself, and the original
  // would lose its this.
  const carry = network.carry.bind(network);
  network.carry = async (sender, request) => {
    const answer = await carry(sender, request);
    // The others sync after the push has been carried but before its sender gets the answer, so
    // they ask at a moment when the sender may still have more to send.
    if (request.url.endsWith('/sync/push'))
      for (const device of devices) if (device !== sender) await sync(device);
    return answer;
  };
}

it.each([
  ['office', ''],
  ['stable', ''],
  ['office', ', while each hears of the other bit by bit'],
])(
  'whatever two people do to one visit, it is billed once and its money and stock add up, the %s sending first%s',
  async (first, bitByBit) => {
    // Made anew from the same seed for each of the three variants, so all of them play the same
    // pairs.
    const random = new SeededRandom(SEED);
    // Gives each pair a random place, sorts by it and takes the first ones: a sample without
    // repeats. The test's timeout grows with PAIRS and comes to 100 seconds for 40.
    const cases = ALL.filter(({ visit }) => visit.includes(ONLY))
      .map((each) => ({ ...each, place: random.next() }))
      .sort((a, b) => a.place - b.place)
      .slice(0, PAIRS);
    const { a: office, b: stable, network, sync, syncAll } = await meetThreeDevices();
    await office.run(async (program) => {
      for (const { visit, begin } of cases) await open(program, visit, begin);
    });
    // Both have to start from the same state; from here until the sync below neither hears of the
    // other.
    await syncAll(office, stable);
    // Whatever the stable does is later.
    stable.clockError = 60_000;
    // By visit: what had come in before anybody worked, then what the office added, then what the
    // stable added. sumHandedOver relies on this order, so the office performs first, whoever
    // sends first.
    const noted = new Map<string, number[]>();
    const perform = (device: Device, works: 'office' | 'stable', text: string) =>
      device.run(async (program) => {
        for (const { [works]: work, visit } of cases) {
          await note(program, visit, text);
          const before = await sumReceived(program.container, visit);
          await work(program.container, visit);
          // The difference before and after the work, as this device sees it. It is negative where
          // money was given back.
          const own = sumMoney([await sumReceived(program.container, visit), -before]);
          noted.set(visit, [...(noted.get(visit) ?? [before]), own]);
        }
      });
    await perform(office, 'office', 'Mancando');
    await perform(stable, 'stable', 'Casco quente');
    const order = first === 'office' ? [office, stable] : [stable, office];
    // Only now, so that the common beginning has reached both devices whole and just the crossed
    // works arrive in pieces.
    if (bitByBit) syncAfterEachPush(network, sync, [office, stable]);
    // What follows from both is written once both are known.
    await syncAll(...order, ...order);
    for (const device of [office, stable]) {
      const found = await device.run(async (program) => {
        const wrong: Record<string, string[]> = {};
        for (const { visit } of cases) {
          const cameIn = await sumReceived(program.container, visit);
          // Where sumHandedOver can't tell, the sum is compared with itself and passes. findWrong
          // still checks that this money is accounted for.
          const handedOver = sumHandedOver(visit, noted.get(visit) ?? []) ?? cameIn;
          const isWrong = cameIn !== handedOver;
          wrong[visit] = await findWrong(program, visit);
          if (isWrong) wrong[visit].push(`${cameIn} came in, ${handedOver} were handed over`);
        }
        // Keeps only visits with faults, so that a failure shows the pairs concerned and not the
        // whole sample.
        return Object.fromEntries(Object.entries(wrong).filter(([, faults]) => faults.length > 0));
      });
      expect(found, `seed ${SEED}`).toEqual({});
    }
  },
  60_000 + PAIRS * 1_000,
);

it('bills a visit once that somebody closed while its earlier batch was closed and reopened elsewhere', async () => {
  const { a: office, b: stable, syncAll } = await meetThreeDevices();
  // Contains no name that findWrong looks for, so it expects the one dose for 50 that open
  // entered.
  const visit = 'reopened';
  await office.run((program) => open(program, visit, both));
  await syncAll(office, stable);
  await stable.run(({ container }) => inTurn(WORK.closeBoth, WORK.reopenBatch)(container, visit));
  // Whatever the office does is later.
  office.clockError = 60_000;
  await office.run(({ container }) => WORK.closeBatch(container, visit));
  await syncAll(office, stable);
  for (const device of [office, stable]) {
    expect(await device.run((program) => findWrong(program, visit))).toEqual([]);
    // The office closed the visit alone, so its neighbour has to be waiting still, with nothing
    // left of the batch that was reopened.
    const other = await device.run(({ container }) => container.encounters.getById(`next ${visit}`));
    expect(other).toMatchObject({ status: 'batch_pending', batchCloseGroupId: null });
  }
});

it.each([
  ['closed', '', WORK.closeBoth],
  ['closed and reopened', '', inTurn(WORK.closeBoth, WORK.reopenBatch)],
  ['closed and reopened', ', heard of bit by bit', inTurn(WORK.closeBoth, WORK.reopenBatch)],
])(
  'leaves a visit the bill of its own while others were batched apart, and all of them %s elsewhere%s',
  async (_, bitByBit, close) => {
    const { a: office, b: stable, network, sync, syncAll } = await meetThreeDevices();
    // Beginning with "billed", the id also makes findWrong compare the total of each bill with its
    // net amount.
    const visit = 'billed apart';
    await office.run((program) => open(program, visit, both));
    await syncAll(office, stable);
    // Whatever one of them does is later.
    (bitByBit ? stable : office).clockError = 60_000;
    await stable.run(({ container }) => close(container, visit));
    // The office bills the visit by itself and puts only the neighbour into a batch, while the
    // stable had both in one.
    await office.run(({ container }) => inTurn(WORK.bill, closeNext)(container, visit));
    if (bitByBit) syncAfterEachPush(network, sync, [office, stable]);
    await syncAll(stable, office);
    for (const device of [office, stable]) {
      expect(await device.run((program) => findWrong(program, visit))).toEqual([]);
      const closed = await device.run(({ container }) => container.encounters.getById(visit));
      // Not batch_finalized: the visit's own bill has to win over the stable's batch, whichever of
      // the two is later.
      expect(closed).toMatchObject({ status: 'completed' });
    }
  },
);

it('closes visits again that two people had each closed in a batch and reopened', async () => {
  const { a: office, b: stable, syncAll } = await meetThreeDevices();
  const visit = 'reopened twice';
  await office.run((program) => open(program, visit, both));
  await syncAll(office, stable);
  // Each closes and reopens before any sync, so two separate batches of the same visits meet
  // afterwards.
  for (const device of [office, stable])
    await device.run(({ container }) => inTurn(WORK.closeBoth, WORK.reopenBatch)(container, visit));
  await syncAll(office, stable);
  // Throws if the visits can't be closed any more, so this step is a check in itself.
  await office.run(({ container }) => WORK.closeBoth(container, visit));
  await syncAll(office, stable);
  for (const device of [office, stable]) {
    const closed = await device.run(({ container }) => container.encounters.getById(visit));
    expect(closed).toMatchObject({ status: 'batch_finalized' });
    expect(await device.run((program) => findWrong(program, visit))).toEqual([]);
  }
});

it('asks again for what was given back after two people had closed its batch, each as paid', async () => {
  const { a: office, b: stable, syncAll } = await meetThreeDevices();
  const visit = 'given back';
  await office.run((program) => open(program, visit, both));
  await syncAll(office, stable);
  const closeAgain = inTurn(WORK.reopenBatch, addLine, save, WORK.closeBothPaid);
  // The first round closes the batch as paid on both devices; the second reopens it, adds R$ 70 on
  // each and closes it as paid again. The sync after each round lets the second build on what the
  // first became.
  for (const work of [WORK.closeBothPaid, closeAgain]) {
    for (const device of [office, stable]) await device.run(({ container }) => work(container, visit));
    await syncAll(office, stable);
  }
  // Two calls for two payments, since each takes back only the first that is still effective.
  // Further down nothing may be left as received, on either device.
  await office.run(({ container }) => inTurn(WORK.giveBack, WORK.giveBack)(container, visit));
  await syncAll(office, stable);
  // Whoever hears of the visit settles its money anew.
  await stable.run((program) => note(program, visit, 'Casco quente'));
  await syncAll(office, stable);
  for (const device of [office, stable]) {
    expect(await device.run((program) => findWrong(program, visit))).toEqual([]);
    expect(await device.run(({ container }) => sumReceived(container, visit))).toBe(0);
  }
});

it('counts what was paid once where it came to another batch, and its visit is closed after that', async () => {
  const { a: office, b: stable, syncAll } = await meetThreeDevices();
  const visit = 'paid before';
  // Begins with 150 received on a bill that was then reopened, so the visit goes into the batch
  // with money of its own.
  await office.run((program) => open(program, visit, inTurn(WORK.bill, pay(150), WORK.reopen, both)));
  await syncAll(office, stable);
  stable.clockError = 60_000;
  await office.run(({ container }) => WORK.closeBoth(container, visit));
  // The stable closes only the neighbour, and later than the office closed both. After the sync
  // the first visit has to be open to a batch again, or closing it alone below would throw.
  await stable.run(({ container }) => closeNext(container, visit));
  await syncAll(office, stable);
  await office.run(({ container }) => WORK.closeBatch(container, visit));
  await syncAll(office, stable);
  for (const device of [office, stable])
    expect(await device.run((program) => findWrong(program, visit))).toEqual([]);
});

it('leaves a horse unvaccinated whose vaccination was taken out while somebody else wrote into its visit', async () => {
  const { a: office, b: stable, syncAll } = await meetThreeDevices();
  const visit = 'not vaccinated';
  await office.run((program) => open(program, visit, save));
  await syncAll(office, stable);
  const listVaccinations = (device: Device) =>
    device.run(({ container }) => container.vaccineRecords.listByEncounter(visit));
  // Taken from the office before anything is removed, since the record's id isn't known
  // beforehand.
  const [vaccination] = (await listVaccinations(office)) ?? [];
  stable.clockError = 60_000;
  await office.run(({ container }) =>
    done(container.vacinasUseCases.removeVaccineRecord.execute(vaccination?.id ?? '')),
  );
  // Saves the whole form later than the removal, on a device that still has the vaccination. That
  // must not bring the record back.
  await stable.run(({ container }) => WORK.write(container, visit));
  await syncAll(office, stable);
  for (const device of [office, stable]) expect(await listVaccinations(device)).toEqual([]);
});

it('gives back all that two people moved for a visit that was begun with an earlier program', async () => {
  const { a: office, b: stable, syncAll } = await meetThreeDevices();
  // The name of the work in the id makes findWrong expect three doses for 150.
  const visit = 'vaccinateMore before the update';
  await office.run((program) => open(program, visit, async () => {}));
  await syncAll(office, stable);
  for (const device of [office, stable])
    await device.run(async ({ container: { inventoryMovements } }) => {
      // Writes each movement back without its deviceId, on both devices, so that the visit's first
      // movements don't say who made them.
      for (const { deviceId: _unnamed, ...movement } of await inventoryMovements.listBySource(visit))
        await inventoryMovements.upsert(movement);
    });
  // One device gives back the dose it knows of while the other takes two more out. Whichever
  // status wins, the stock has to fit it: 0 if cancelled, or else -3.
  await office.run(({ container }) => WORK.cancel(container, visit));
  await stable.run(({ container }) => WORK.vaccinateMore(container, visit));
  await syncAll(office, stable);
  for (const device of [office, stable])
    expect(await device.run((program) => findWrong(program, visit))).toEqual([]);
});

it('leaves what one person does as it is, also where another device hears of it bit by bit', async () => {
  const { a: office, b: stable, network, sync, syncAll } = await meetThreeDevices();
  // Each work once, done by one person. With a comma instead of the colon these ids have a form of
  // their own, but findWrong still reads the state and the work from them.
  const acts = Object.entries(STATES).flatMap(([state, { begin, works }]) =>
    Object.entries(works).map(([name, work]) => ({ visit: `${state}, ${name}`, begin, work })),
  );
  for (const { visit, begin } of acts) await office.run((program) => open(program, visit, begin));
  await syncAll(office, stable);
  for (const { visit, work } of acts) await office.run(({ container }) => work(container, visit));
  syncAfterEachPush(network, sync, [office, stable]);
  await syncAll(office, stable);
  const found: Record<string, string> = {};
  // An empty list of faults becomes an empty string, which the filter below leaves out.
  for (const device of [office, stable])
    for (const { visit } of acts)
      found[`${visit}, ${device.name}`] = String(await device.run((program) => findWrong(program, visit)));
  expect(Object.entries(found).filter(([, wrong]) => wrong !== '')).toEqual([]);
}, 120_000);

it('settles what a page had brought when it was killed, whenever that was', async () => {
  const { a: office, b: stable, sync } = await meetThreeDevices();
  const found: Record<string, unknown> = {};
  stable.clockError = 60_000;
  // The page may be killed at any point while it takes in news, so 21 rounds shift that point by
  // two transactions each. Every round has a visit of its own.
  for (let transactions = 40; transactions <= 80; transactions += 2) {
    const visit = `vaccinateMore, killed after ${transactions}`;
    await office.run((program) => open(program, visit, async () => {}));
    await sync(office);
    await sync(stable);
    await office.run(({ container }) => WORK.cancel(container, visit));
    await stable.run(({ container }) => WORK.vaccinateMore(container, visit));
    await sync(stable);
    // The stable has sent its work before the office syncs, so the office's answer to both is
    // among what the stable fetches next.
    await sync(office);
    stable.crash(transactions);
    // The first sync is meant to be cut short and the second to finish what it left. Only the
    // stable is checked afterwards, as it is the one that was killed.
    await sync(stable);
    await sync(stable);
    found[visit] = await stable.run((program) => findWrong(program, visit));
  }
  expect(Object.entries(found).filter(([, wrong]) => String(wrong) !== '')).toEqual([]);
}, 120_000);

it('says whom a batch bills for a visit that was corrected to be another client’s while it was closed', async () => {
  const { a: office, b: stable, syncAll } = await meetThreeDevices();
  const visit = 'of the wrong farm';
  await office.run((program) => open(program, visit, both));
  await syncAll(office, stable);
  // Neither knows of the other: the stable gives the visit to the other client while the office
  // bills the first one for both visits.
  await stable.run(({ container }) => WORK.changeClient(container, visit));
  await office.run(({ container }) => WORK.closeBoth(container, visit));
  await syncAll(office, stable);
  for (const device of [office, stable]) {
    const payersOf = ({ container }: Program) =>
      Promise.all(
        [visit, `next ${visit}`].map((id) => container.encountersUseCases.loadAlreadyPaid.findWrongPayer(id)),
      );
    // The wrong payer is the first client, whom the batch bills for a visit that is no longer
    // theirs. For the neighbour, which did stay with that client, there is nothing to report.
    expect(await device.run(payersOf)).toMatchObject([{ clientId: visit }, undefined]);
  }
});
