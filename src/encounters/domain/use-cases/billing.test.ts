/*
 * Drives the billing of one visit through the clinic's use cases, from finalising and reopening to
 * batch closing, cancelling and the payments of Finance, and checks what the client owes
 * afterwards. Each test starts with a freshly opened clinic that holds a visit in progress called
 * 'visit'; the small helpers below act on that visit, and most results are read as the four sums
 * of money(). The use cases are taken from the container once, while the clinic is replaced before
 * each test, so openTestClinic has to run before any of them is executed.
 */
import { clinicContainer } from '@tests/support/clinic-container.ts';
import {
  aCharge,
  anEncounter,
  anEncounterItem,
  aPayment,
  aProduct,
  aUserWho,
} from '@tests/support/records.ts';
import { openTestClinic, TEST_NOW } from '@tests/support/test-clinic.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import { normalizeProductBatch } from '@/catalog/model/batches.ts';
import { normalizeProduct } from '@/catalog/model/product.ts';
import { NOTHING_PAID } from '@/finance/model/paid-before.ts';
import { isInForce } from '@/finance/model/supersession.ts';
import { PERMISSION_CATALOG } from '@/identity/model/permission-catalog.ts';
import { localNoonIso } from '@/lib/dates.ts';
import type { EncounterStatus } from '../model/status.ts';
import { buildVisitSettlements } from '../synced.ts';
import type { FinalizeEncounterInput } from './finalize-encounter.ts';

const {
  finalizeEncounter,
  transitionEncounterStatus,
  cancelEncounter,
  sendEncounterToBatch,
  batchClose,
  mutateEncounterItem,
  loadAlreadyPaid,
} = clinicContainer.encountersUseCases;
/**
 * Holds each permission of the catalog, for the calls to Finance. The calls about visits take an
 * actor and a list of permission codes instead, which is why both forms exist.
 */
const user = aUserWho(...PERMISSION_CATALOG.map(({ code }) => code));
const by = {
  actor: { id: 'user_vet', login: 'vet' },
  userPermissions: PERMISSION_CATALOG.map(({ code }) => code),
};
const TODAY = '2026-03-10';
const owners = [
  { clientId: 'client_ana', clientName: 'Ana Souza', percent: 50 },
  { clientId: 'client_beto', clientName: 'Beto Lima', percent: 50 },
];

let clinic: Awaited<ReturnType<typeof openTestClinic>>;
beforeEach(async () => {
  clinic = await openTestClinic();
  await clinic.encounters.upsert(anEncounter({ id: 'visit' }));
});

/**
 * The default is one instalment by credit card, which stays open unless a test says otherwise.
 * What is passed as known is spread last and replaces defaults whole, so a test that gives its own
 * instalments must make them add up itself.
 */
const finalize = (total: number, known: Partial<FinalizeEncounterInput> = {}) =>
  finalizeEncounter.execute({
    ...by,
    encounterId: 'visit',
    paymentMethod: 'credit_card',
    installments: [{ amount: total, dueAt: TODAY }],
    notes: '',
    ...known,
  });
/**
 * A pix instalment that is due today is settled while the visit is finalised, so this stands for a
 * client who pays on the spot.
 */
const paidNow = { paymentMethod: 'pix' } as const;
const move = (target: EncounterStatus) =>
  transitionEncounterStatus.execute({ ...by, encounterId: 'visit', target, reason: 'Correção' });
const cancel = () => cancelEncounter.execute({ ...by, encounterId: 'visit', reason: 'Engano' });

/** What the client is asked for, what counts as paid on it, and the credit beside it. */
async function money() {
  // Charges that were cancelled or replaced stay in the store. Without the two filters, a visit
  // corrected twice would seem to be billed three times.
  const charges = (await clinic.charges.list()).filter(isInForce);
  const installments = (await clinic.installments.list()).filter(({ status }) => status !== 'cancelled');
  const sum = (amounts: number[]) => amounts.reduce((total, amount) => total + amount, 0);
  return {
    billed: sum(charges.map(({ totalAmount }) => totalAmount)),
    paid: sum(charges.map(({ paidAmount }) => paidAmount)),
    open: sum(installments.map(({ totalDue, paidAmount }) => totalDue - paidAmount)),
    credit: sum((await clinic.clientCredits.list()).map(({ amount }) => amount)),
  };
}

// The first instalment is settled because it is pix, the second stays open because autoSettle is
// false, and the third is settled by autoSettle although it falls due in April. That makes 200
// paid and 100 open. The third names no method and takes the visit's credit card, and it is dated
// now instead of at noon of its due date.
it('bills a visit and settles what is paid at once', async () => {
  const result = await finalize(300, {
    installments: [
      { amount: 100, dueAt: TODAY, paymentMethod: 'pix' },
      { amount: 100, dueAt: TODAY, paymentMethod: 'pix', autoSettle: false },
      { amount: 100, dueAt: '2026-04-10', autoSettle: true },
    ],
  });
  expect(result).toMatchObject({ success: true, installmentCount: 3, encounter: { status: 'completed' } });
  expect(await money()).toEqual({ billed: 300, paid: 200, open: 100, credit: 0 });
  expect((await clinic.payments.list()).map(({ method, receivedAt }) => [method, receivedAt])).toEqual([
    ['pix', localNoonIso(TODAY)],
    ['credit_card', TEST_NOW],
  ]);
});

// Follows 150 through three corrections. At 120, the surplus of 30 becomes credit; closing at 120
// again must not add another 30. At 200, the 120 and the credit of 30 are both used up, which
// leaves 50 open and no credit.
it('counts what was paid before for as long as the visit is corrected, and the credit that came of it', async () => {
  await finalize(150, paidNow);
  await move('in_progress');
  // While the visit is open for correction no bill is in force, so the 150 doesn't show in any
  // sum, though it isn't lost.
  expect(await money()).toEqual({ billed: 0, paid: 0, open: 0, credit: 0 });
  await finalize(120);
  expect(await money()).toEqual({ billed: 120, paid: 120, open: 0, credit: 30 });
  await move('in_progress');
  await finalize(120);
  expect(await money()).toEqual({ billed: 120, paid: 120, open: 0, credit: 30 });
  await move('in_progress');
  await finalize(200);
  expect(await money()).toEqual({ billed: 200, paid: 150, open: 50, credit: 0 });
});

// On a bill of 100, the client either pays 90 with a discount of 10 or pays 110 with 10 of
// interest. The last value in a row is what this adds to the bill, and it has to survive each
// correction exactly once.
it.each([
  ['a discount', { amount: 90, settlementDiscountAmount: 10 }, -10],
  ['interest', { amount: 110, overpaymentAction: 'apply_as_interest' }, 10],
] as const)(
  'keeps %s given with a payment, however often the visit is corrected',
  async (_, terms, change) => {
    await finalize(100);
    const [charge] = await clinic.charges.list();
    const payment = { chargeId: charge?.id ?? '', method: 'pix', receivedAt: '', notes: '', user } as const;
    await clinicContainer.financeiroUseCases.registerChargePayment.execute({ ...payment, ...terms });
    const paid = 100 + change;
    // Each total comes twice, so that a correction without any change is tried as well. With the
    // discount the bill runs 90, 90, 120, 120, and with the interest 110, 110, 140, 140. A change
    // that was applied again would show in the second of a pair.
    for (const total of [100, 100, 130, 130]) {
      await move('in_progress');
      await finalize(total, paidNow);
      const billed = Math.max(paid, total + change);
      expect(await money()).toEqual({ billed, paid: billed, open: 0, credit: 0 });
      // The visit remembers its own total, without the discount or interest that only the charge
      // carries.
      expect(await clinic.encounters.getById('visit')).toMatchObject({
        financialSnapshot: { totalAmount: total, openAmount: 0 },
      });
    }
    await move('in_progress');
    await sendEncounterToBatch.execute({ ...by, encounterId: 'visit' });
    // Finalising takes its total from the instalments, but a batch adds up the visit's lines.
    // Without this line there would be nothing to bill for the 130.
    await clinic.encounterItems.upsert(anEncounterItem({ encounterId: 'visit', totalPrice: 130 }));
    const terms130 = { encounterIds: ['visit'], installments: [{ amount: 130, dueAt: TODAY }] };
    // The second round closes the same visit at the same amount after a reopening. It must replace
    // the first batch and carry the discount or interest over, not count it twice.
    for (const _time of ['first', 'corrected']) {
      await batchClose.execute({ ...by, ...terms130, paymentMethod: 'credit_card' });
      expect(await money()).toEqual({ billed: 130 + change, paid: 130 + change, open: 0, credit: 0 });
      await move('batch_pending');
    }
  },
);

// The bill of 100 is settled by 97 and a discount of 3, so the 20 that follow are interest alone.
// Once they are given back, the corrected 110 must lose the interest but keep the discount: 110
// less 3 is 107, of which 97 is paid and 10 is open.
it('keeps the discount of one payment where another one was given back with its interest', async () => {
  const { registerChargePayment, removeChargePayment } = clinicContainer.financeiroUseCases;
  await finalize(100);
  const [charge] = await clinic.charges.list();
  const payment = { chargeId: charge?.id ?? '', method: 'pix', receivedAt: '', notes: '', user } as const;
  await registerChargePayment.execute({ ...payment, amount: 97, settlementDiscountAmount: 3 });
  const overpaymentAction = 'apply_as_interest';
  const interest = await registerChargePayment.execute({ ...payment, amount: 20, overpaymentAction });
  const correct = async () => {
    await move('in_progress');
    await finalize(110);
  };
  await correct();
  const paymentId = interest.success ? interest.payment.id : '';
  // The payment is given back through the charge that first received it, although the visit has
  // been billed anew since.
  await removeChargePayment.execute({ chargeId: payment.chargeId, paymentId, user });
  await correct();
  expect(await money()).toEqual({ billed: 107, paid: 97, open: 10, credit: 0 });
});

// The first client pays 80 with a discount of 20, gets the money back, and the visit then passes
// to another client. His bill must be the full 100: if the discount followed the visit, he would
// be asked for 80.
it('leaves what another client paid and got back in his name, with the discount that he was given', async () => {
  const { registerChargePayment, removeChargePayment } = clinicContainer.financeiroUseCases;
  await finalize(100);
  const [ofAna] = await clinic.charges.list();
  const payment = { chargeId: ofAna?.id ?? '', method: 'pix', receivedAt: '', notes: '', user } as const;
  const paid = await registerChargePayment.execute({ ...payment, amount: 80, settlementDiscountAmount: 20 });
  const paymentId = paid.success ? paid.payment.id : '';
  await removeChargePayment.execute({ chargeId: payment.chargeId, paymentId, user });
  await move('in_progress');
  // Ends the test if the visit is missing, and tells the compiler that it is there.
  const visit = (await clinic.encounters.getById('visit')) ?? expect.fail();
  await clinic.encounters.upsert({ ...visit, clientId: 'client_beto', clientName: 'Beto Lima' });
  expect(await loadAlreadyPaid.execute('visit', 100)).toMatchObject(NOTHING_PAID);
  await finalize(100);
  expect(await money()).toEqual({ billed: 100, paid: 0, open: 100, credit: 0 });
  const bills = (await clinic.charges.list()).map(({ clientId, status }) => [clientId, status]);
  // Compares without regard to the order in which the store lists the charges.
  expect(bills).toEqual(
    expect.arrayContaining([
      [ofAna?.clientId, 'cancelled'],
      ['client_beto', 'pending'],
    ]),
  );
});

// The visit is in progress while a charge of 200, with 100 paid, is still live. Finalising at 250
// settles the other 150, and that payment is found under the old charge's id, so the charge was
// carried on and not replaced by a second one.
it('bills a corrected visit on its live charge as well', async () => {
  await clinic.charges.upsert(aCharge({ id: 'old', encounterId: 'visit', total: 200, paidAmount: 100 }));
  await clinic.payments.upsert(aPayment({ chargeId: 'old', amount: 100 }));
  await finalize(250, { installments: [{ amount: 250, dueAt: '2026-04-10', autoSettle: true }] });
  expect(await money()).toEqual({ billed: 250, paid: 250, open: 0, credit: 0 });
  const payments = await clinic.payments.listByCharge('old');
  expect(payments.find(({ amount }) => amount === 150)).toMatchObject({ method: 'credit_card' });
});

it('remembers a payment through the batch queue, and refuses to cancel the visit that holds it', async () => {
  // The line matters for the refusal below: a visit that still has something to bill can't be
  // cancelled over a payment, while an emptied one can.
  await clinic.encounterItems.upsert(anEncounterItem({ encounterId: 'visit', totalPrice: 100 }));
  await finalize(100, paidNow);
  await move('in_progress');
  await sendEncounterToBatch.execute({ ...by, encounterId: 'visit' });
  await move('in_progress');
  expect(await cancel()).toMatchObject({
    code: 'CHARGE_PAID_BLOCKS_CANCEL',
    message: expect.stringContaining('reaberto com pagamento registrado'),
  });
  // After the new bill the refusal has another ground, a live charge with money on it, but the
  // code is the same.
  await finalize(130);
  expect(await money()).toEqual({ billed: 130, paid: 100, open: 30, credit: 0 });
  expect(await cancel()).toMatchObject({ code: 'CHARGE_PAID_BLOCKS_CANCEL' });
});

// The batch queue in between must not wipe what was agreed when the visit was first finalised.
// Both the method and the free text of the condition have to come back.
it('remembers how and by what a visit was to be paid, also through the batch queue', async () => {
  await clinic.encounterItems.upsert(anEncounterItem({ encounterId: 'visit', totalPrice: 100 }));
  const paymentCondition = 'Entrada no leilão';
  await finalize(100, { paymentMethod: 'check', paymentCondition });
  await move('in_progress');
  await sendEncounterToBatch.execute({ ...by, encounterId: 'visit' });
  await move('in_progress');
  expect(await loadAlreadyPaid.execute('visit', 100)).toMatchObject({
    agreed: { method: 'check', paymentCondition },
  });
});

// Here Finance cancels the bill first and the visit is reopened afterwards, so the due date has to
// be found on a cancelled charge. Asking about 130 instead of 100 doesn't change it.
it('remembers when a visit was to be paid whose bill was cancelled before it was reopened', async () => {
  await finalize(100, { paymentMethod: 'cash', installments: [{ amount: 100, dueAt: '2026-04-10' }] });
  const [bill] = await clinic.charges.list();
  await clinicContainer.financeiroUseCases.cancelCharge.execute({ chargeId: bill?.id ?? '', user });
  await move('in_progress');
  expect(await loadAlreadyPaid.execute('visit', 130)).toMatchObject({ agreed: { dueDates: ['2026-04-10'] } });
});

// The charge says that 90 was paid, but no payment record backs it. Closing the visit again must
// write one, with an id made from the charge's id, so that the 90 counts towards the new 100 and
// 10 stays open. The match on the array also fails if there is a second payment.
it('stores what an old charge held before payments were recorded', async () => {
  await clinic.charges.upsert(
    aCharge({ id: 'old', encounterId: 'visit', total: 90, paidAmount: 90, idempotencyKey: '' }),
  );
  // A visit has to be completed before it can be reopened, and this one never went through
  // finalising.
  await clinic.encounters.upsert(anEncounter({ id: 'visit', status: 'completed' }));
  await move('in_progress');
  await finalize(100);
  expect(await money()).toEqual({ billed: 100, paid: 90, open: 10, credit: 0 });
  expect(await clinic.payments.list()).toMatchObject([{ id: 'payment_opening_old', amount: 90 }]);
});

// A payment of 100 blocks the cancelling as long as the visit has a line. With the line deleted,
// cancelling turns the 100 into credit, and giving the payment back must take that credit away as
// well, or the client would have the money twice.
it('makes credit of what an emptied visit holds when it is cancelled, and lets Finance give it back', async () => {
  const line = anEncounterItem({ encounterId: 'visit', totalPrice: 100 });
  await clinic.encounterItems.upsert(line);
  await finalize(100, paidNow);
  await move('in_progress');
  expect(await cancel()).toMatchObject({ code: 'CHARGE_PAID_BLOCKS_CANCEL' });
  // Lines are taken out by a deletion date and stay in the store, so the check has to leave such
  // lines out.
  await clinic.encounterItems.upsert({ ...line, deletedAt: TEST_NOW });
  const terms = { encounterId: 'visit', reason: 'Engano', actor: by.actor };
  // Tried before the cancelling that succeeds, as the visit is cancelled after that.
  expect(await cancelEncounter.execute({ ...terms, userPermissions: [] })).toMatchObject({
    code: 'PERMISSION_DENIED',
  });
  expect(await cancel()).toMatchObject({ creditAmount: 100, encounter: { status: 'cancelled' } });
  expect(await money()).toEqual({ billed: 0, paid: 0, open: 0, credit: 100 });

  const [payment] = await clinic.payments.list();
  const given = { chargeId: payment?.chargeId ?? '', paymentId: payment?.id ?? '', user };
  const { removeChargePayment } = clinicContainer.financeiroUseCases;
  expect(await removeChargePayment.execute(given)).toMatchObject({ success: true });
  expect(await money()).toEqual({ billed: 0, paid: 0, open: 0, credit: 0 });
});

// No payment is stored and the charge is cancelled and isn't linked to the visit. Just the context
// of the reopening leads to it, and its paid amount alone must be enough to refuse.
it('refuses to cancel a visit whose earlier bill was paid before payments were recorded', async () => {
  await clinic.charges.upsert(
    aCharge({ id: 'old', total: 90, paidAmount: 90, idempotencyKey: '', status: 'cancelled' }),
  );
  await clinic.encounterItems.upsert(anEncounterItem({ encounterId: 'visit', totalPrice: 90 }));
  const raw = { reopenedFinancialContext: { previousChargeId: 'old' } };
  await clinic.encounters.upsert(anEncounter({ id: 'visit', raw }));
  expect(await cancel()).toMatchObject({ code: 'CHARGE_PAID_BLOCKS_CANCEL' });
});

// Both rows hold a charge of 150 that names no visit. One created at the time of the visit is
// taken over, which leaves a single charge; one from January is another debt, so the visit gets a
// charge of its own beside it.
it.each([
  ['of the day of the visit', TEST_NOW, 1],
  ['of an older debt', '2026-01-10T12:00:00.000Z', 2],
])('takes over a charge without a visit only if it is not that %s', async (_which, createdAt, charges) => {
  await clinic.charges.upsert(aCharge({ id: 'legacy', total: 150, createdAt }));
  await finalize(150);
  expect(await clinic.charges.list()).toHaveLength(charges);
});

// Half of 100.01 can't be had in whole cents, so the odd cent goes to the first owner: 50.01 and
// 50. Once such a visit is reopened, a new split is refused until the payments are removed and the
// charges cancelled.
it('splits a bill between owners, and keeps their charges until Finance has cancelled them', async () => {
  await finalize(100.01, { ownerShares: owners, ...paidNow });
  const split = await clinic.charges.list();
  expect(split.map(({ clientId, totalAmount }) => [clientId, totalAmount]).sort()).toEqual([
    ['client_ana', 50.01],
    ['client_beto', 50],
  ]);
  await move('in_progress');
  const { loadAlreadyPaid } = clinicContainer.encountersUseCases;
  expect(await loadAlreadyPaid.findObstacle('visit')).toBe('owners');
  expect(await finalize(100, { ownerShares: owners })).toMatchObject({ code: 'OWNER_SPLIT_LOCKED' });
  const { removeChargePayment, cancelCharge } = clinicContainer.financeiroUseCases;
  // The list is read once, before the loop starts removing from it.
  for (const { id: paymentId, chargeId } of await clinic.payments.list()) {
    await removeChargePayment.execute({ chargeId, paymentId, user });
    await cancelCharge.execute({ chargeId, user });
  }
  await finalize(100, { ownerShares: owners, ...paidNow });
  expect((await clinic.charges.list()).filter(isInForce)).toMatchObject([
    { totalAmount: 50 },
    { totalAmount: 50 },
  ]);
  // The payments that were given back no longer count: the new split received 100, not 200.01 with
  // the first one.
  const received = (await clinic.payments.list()).map(({ amount }) => amount);
  expect(received.reduce((total, amount) => total + amount)).toBeCloseTo(100);
});

// Both calls start before either has finished. Exactly one may win, and the loser must leave no
// second charge or payment behind. Sorting makes it irrelevant which of them it is.
it('bills once, however many windows finalise', async () => {
  const results = await Promise.all([finalize(100, paidNow), finalize(100, paidNow)]);
  expect(results.map(({ success }) => success).sort()).toEqual([false, true]);
  expect(await money()).toEqual({ billed: 100, paid: 100, open: 0, credit: 0 });
});

// The same steps are run in two separate clinics and must give the same ids for charges,
// instalments and payments. Devices that can't see each other then write the same records instead
// of duplicates. Ids drawn at random would fail here.
it('makes one charge of a visit that two devices bill, and one payment of what its correction added', async () => {
  const billed = async () => {
    // The second clinic is opened inside the test, past beforeEach, so the visit has to be put in
    // here.
    await clinic.encounters.upsert(anEncounter({ id: 'visit' }));
    await finalize(80);
    // Cancelled in Finance, a bill isn't taken up again.
    const [cancelled] = await clinic.charges.list();
    await clinic.charges.upsert({ ...aCharge(), ...cancelled, status: 'cancelled' });
    await move('in_progress');
    await finalize(100, paidNow);
    await move('in_progress');
    await finalize(150, paidNow);
    const ids = [clinic.charges, clinic.installments, clinic.payments].map(async (records) =>
      (await records.list()).map(({ id }) => id),
    );
    return Promise.all(ids);
  };
  const here = await billed();
  // The helpers read the variable when they run, so from here on they work on the new clinic.
  clinic = await openTestClinic();
  expect(await billed()).toEqual(here);
});

/**
 * Plays the work that follows a synchronisation which brought the visit and nothing from any other
 * table. The steps are awaited one by one, so a later one finds what an earlier one stored.
 */
async function settlePulledVisit() {
  const pulled = (table: string) => (table === 'encounters' ? ['visit'] : []);
  for (const settle of buildVisitSettlements(clinic.foundation))
    for await (const step of settle(pulled)) await step();
}

it('knows what a visit was billed with that an early version corrected: its bill holds the amount of before', async () => {
  await finalize(150);
  const [charge] = await clinic.charges.list();
  // Puts the bill into the state to be tested: the visit was finalised at 150 while its charge
  // holds a net amount of 100. Settling must keep the visit's 150.
  await clinic.charges.upsert({ ...aCharge(), ...charge, netAmount: 100 });
  await settlePulledVisit();
  const visit = await clinic.encounters.getById('visit');
  expect(visit?.financialSnapshot).toMatchObject({ totalAmount: 150 });
});

// Two cancelled bills of 200 belong to one visit. If both carry a time of cancelling, the one that
// the visit names comes back, once, so 200 and not 400 is in force. If the other one or both have
// no such time, neither comes back.
it.each([
  [
    "leaves a visit the bill that it names where two devices took each other's out of use",
    TEST_NOW,
    TEST_NOW,
    [200],
  ],
  ['leaves a bill aside that arrives before its reopened visit', TEST_NOW, null, []],
  ['leaves a bill cancelled that Finance has cancelled', null, null, []],
])('%s', async (_, cancelledAt, othersCancelledAt, billed) => {
  await finalize(200);
  const [charge] = await clinic.charges.list();
  const cancelled = { ...aCharge(), ...charge, status: 'cancelled', cancelledAt } as const;
  await clinic.charges.upsert(cancelled);
  // A copy under another id, as a second device would have stored it, so the two differ just in id
  // and time of cancelling.
  await clinic.charges.upsert({ ...cancelled, id: 'there', cancelledAt: othersCancelledAt });
  await settlePulledVisit();
  const standing = (await clinic.charges.list()).filter(isInForce);
  expect(standing.map(({ totalAmount }) => totalAmount)).toEqual(billed);
});

// Two of five are used, so finalising leaves 3 and cancelling has to bring back 5. As nothing was
// paid, the bill goes without leaving credit.
it('gives the stock of a cancelled visit back and cancels what it owes', async () => {
  await clinic.products.upsert(aProduct({ id: 'flunixin', stockQuantity: 5 }));
  await clinic.encounterItems.upsert(
    anEncounterItem({ encounterId: 'visit', type: 'product', catalogItemId: 'flunixin', quantity: 2 }),
  );
  await finalize(100);
  expect(await clinic.products.getById('flunixin')).toMatchObject({ stockQuantity: 3 });
  expect(await cancel()).toMatchObject({ encounter: { status: 'cancelled' } });
  expect(await clinic.products.getById('flunixin')).toMatchObject({ stockQuantity: 5 });
  expect(await money()).toEqual({ billed: 0, paid: 0, open: 0, credit: 0 });
});

// Each row spoils one part of a request that would pass otherwise. The empty outbox shows that the
// refusal came before anything was written for sending. A discount with a blank reason is answered
// with the code for instalments here, while the batch has a code of its own for it.
it.each([
  [{ userPermissions: [] }, 'PERMISSION_DENIED'],
  [{ installments: [] }, 'INVALID_INSTALLMENTS'],
  [{ installments: [{ amount: 0, dueAt: '' }] }, 'INVALID_INSTALLMENTS'],
  [{ discountAmount: 5, discountReason: ' ' }, 'INVALID_INSTALLMENTS'],
  [{ encounterId: 'nobody' }, 'ENCOUNTER_NOT_FOUND'],
])('refuses %j with %s', async (input, code) => {
  expect(await finalize(100, input)).toMatchObject({ success: false, code });
  expect(await clinic.outbox.listAll()).toEqual([]);
});

// Two lines sold at 50 carry a cost of 300 that should be 30. At the old cost they would be sold
// far below cost and the closing refused, so it has to read the corrected costs first, and write
// them to the lines and to the stock movement too.
it.each([
  ['a visit', () => finalize(100)],
  [
    'visits of a month',
    () =>
      batchClose.execute({
        ...by,
        encounterIds: ['visit'],
        paymentMethod: 'pix',
        installments: [{ amount: 100, dueAt: TODAY }],
      }),
  ],
])('closes %s at costs that were corrected since, maybe where nobody knew of it', async (what, close) => {
  const lots = (unitCost: number) => [
    normalizeProductBatch({ batchNumber: 'A', quantity: 5, unitCost }, TEST_NOW),
  ];
  const glove = aProduct({ id: 'glove', stockQuantity: 5 });
  await clinic.products.upsert({ ...glove, batches: lots(300) });
  const changes = { name: 'Hemograma', type: 'LABORATORIAL', baseCost: '30' } as const;
  await clinic.examCatalog.save({ id: 'blood', changes, shownCode: '' });
  const line = { encounterId: 'visit', unitPrice: 50, totalPrice: 50, referenceCost: 300 };
  const item = anEncounterItem({ ...line, id: 'gloves', type: 'product', catalogItemId: 'glove' });
  // Added through the use case, so that a stock movement exists whose cost can be corrected. The
  // exam below has no stock and is written directly.
  await mutateEncounterItem.addItem({ item });
  await clinic.encounterItems.upsert(
    anEncounterItem({ ...line, id: 'blood count', type: 'exam', catalogItemId: 'blood' }),
  );
  if (what !== 'a visit') await move('batch_pending');
  // One glove was taken by the line above, hence 4; the lot now costs 30.
  await clinic.products.upsert({ ...glove, stockQuantity: 4, batches: lots(30) });
  expect(await close()).toMatchObject({ success: true });
  const lines = await clinic.encounterItems.listByEncounter('visit');
  const taken = await clinic.inventoryMovements.listBySource('visit');
  expect(new Set(taken.map(({ unitCost }) => unitCost))).toEqual(new Set([30]));
  expect(lines.map(({ referenceCost }) => referenceCost)).toEqual([30, 30]);
});

// Ten tablets are sold at 4.50, but the cost of 28 is that of a box. Counted as single tablets,
// each would cost 28 and the sale is refused. Once the catalog counts 2 boxes of 10, a tablet
// costs 28 / 10 = 2.80 and the visit closes.
it('closes a visit with tablets that were entered as boxes once the catalog says what a box holds', async () => {
  const count = async (stockUnit: string, quantity: number, conversionFactorToBase: number) => {
    const batches = [normalizeProductBatch({ batchNumber: 'A', quantity, unitCost: 28 }, TEST_NOW)];
    const saleUnits = [{ id: 'tablet', saleUnit: 'UN', conversionFactorToBase, price: 4.5, isDefault: true }];
    const counted = { stockUnit, stockQuantity: quantity, batches };
    await clinic.products.upsert(normalizeProduct({ ...aProduct({ id: 'pill' }), ...counted, saleUnits }));
  };
  await count('UN', 30, 1);
  const sold = { saleUnitId: 'tablet', saleUnitConversionFactorToBase: 1, quantity: 10, unitPrice: 4.5 };
  const line = { id: 'pills', encounterId: 'visit', type: 'product', catalogItemId: 'pill' } as const;
  const item = anEncounterItem({ ...line, ...sold, totalPrice: 45, referenceCost: 28 });
  await mutateEncounterItem.addItem({ item });
  expect(await finalize(45)).toMatchObject({ code: 'MARGIN_PROTECTION_VIOLATION' });
  await count('CX', 2, 10);
  expect(await finalize(45)).toMatchObject({ success: true });
  expect(await clinic.encounterItems.getById('pills')).toMatchObject({ referenceCost: 2.8 });
  // The recount stands: closing takes no further stock for a line that was booked when it was
  // added.
  expect(await clinic.products.getById('pill')).toMatchObject({ stockQuantity: 2 });
});

// The catalog has a cost of 40 and a price of 90, and the line has them swapped. Mending the cost
// alone would let the exam go for 40, so the closing is refused until the price is 90 as well;
// after that the cost is set to 40.
it('refuses a line whose price and cost were typed in each other’s place, until its own price is mended, too', async () => {
  const changes = { name: 'Brucelose', type: 'LABORATORIAL', baseCost: '40', salePrice: '90' } as const;
  await clinic.examCatalog.save({ id: 'test', changes, shownCode: '' });
  const line = { id: 'line', encounterId: 'visit', type: 'exam', catalogItemId: 'test' } as const;
  const enter = (price: number) =>
    clinic.encounterItems.upsert(
      anEncounterItem({ ...line, unitPrice: price, totalPrice: price, referenceCost: 90 }),
    );
  await enter(40);
  expect(await finalize(40)).toMatchObject({ code: 'MARGIN_PROTECTION_VIOLATION' });
  await enter(90);
  expect(await finalize(90)).toMatchObject({ success: true });
  expect(await clinic.encounterItems.getById('line')).toMatchObject({ referenceCost: 40 });
});

it('refuses to sell below cost, and says when the bill could not be stored', async () => {
  const line = anEncounterItem({ encounterId: 'visit', referenceCost: 120 });
  await clinic.encounterItems.upsert(line);
  expect(await finalize(100)).toMatchObject({ code: 'MARGIN_PROTECTION_VIOLATION' });
  // The R$ 120 were mistyped, and corrected in the catalog.
  await clinic.products.upsert(aProduct({ id: line.catalogItemId, realCost: 12 }));
  // Fails the next write of a payment and no later one. The visit must be paid at once for this,
  // or no payment would be written and the failure never reached.
  vi.spyOn(clinic.payments, 'upsert').mockRejectedValueOnce(new Error('Disco cheio'));
  expect(await finalize(100, paidNow)).toMatchObject({
    code: 'PERSISTENCE_ERROR',
    message: 'Erro ao salvar o fechamento financeiro: Disco cheio',
  });
  // The failed write must undo the whole closing, so the visit is still in progress and can be
  // finalised again.
  expect(await clinic.encounters.getById('visit')).toMatchObject({ status: 'in_progress' });
});
