/*
 * Checks which bills, payments and credit remain after visits are closed in a batch, reopened,
 * corrected, cancelled or settled with another device's records. Each test starts from a new
 * clinic with visit `a` at 100 and visit `b` at 200, both waiting for the same client. Closing and
 * reopening go through the use cases, while states that these would not produce are written
 * straight into the tables. `money` then sums up what stands.
 */
import { clinicContainer } from '@tests/support/clinic-container.ts';
import {
  aCharge,
  anEncounter,
  anEncounterItem,
  anInstallment,
  aPayment,
  aUserWho,
} from '@tests/support/records.ts';
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import { normalizeBatchClose } from '@/finance/model/batch-close.ts';
import { sumAvailableClientCredit } from '@/finance/model/client-credit-rules.ts';
import type { OverpaymentAction } from '@/finance/model/payment-form.ts';
import { isInForce } from '@/finance/model/supersession.ts';
import { PERMISSION_CATALOG } from '@/identity/model/permission-catalog.ts';
import { sumMoney } from '@/lib/money.ts';
import { createBatchCloseForm } from '../model/batch-review.ts';
import type { Encounter } from '../model/encounter.ts';
import { loadBatchPendingRows } from '../screens/batch-closing/load-batch-pending-rows.ts';
import { buildVisitSettlements } from '../synced.ts';
import type { BatchCloseInput } from './batch-close.ts';

const { batchClose, transitionEncounterStatus, finalizeEncounter, sendEncounterToBatch } =
  clinicContainer.encountersUseCases;
/**
 * Holds every permission in the catalog, so a refusal has another cause unless a test passes its
 * own `userPermissions`.
 */
const by = {
  actor: { id: 'user_vet', login: 'vet' },
  userPermissions: PERMISSION_CATALOG.map(({ code }) => code),
};
const TODAY = '2026-03-10';

let clinic: Awaited<ReturnType<typeof openTestClinic>>;
beforeEach(async () => {
  stubStringStorage();
  clinic = await openTestClinic();
  await addVisit('a', 100);
  await addVisit('b', 200);
});

/**
 * The price sits on a line of the visit, not on the visit. Calling it again with the same id
 * overwrites both records, which is how a test turns `a` into a visit that is already closed.
 */
async function addVisit(id: string, price: number, known: Partial<Encounter> = {}) {
  await clinic.encounters.upsert(anEncounter({ id, status: 'batch_pending', ...known }));
  await clinic.encounterItems.upsert(
    anEncounterItem({ id: `${id}-line`, encounterId: id, unitPrice: price, totalPrice: price }),
  );
}

/**
 * `total` feeds the single default installment and nothing else. `known` is spread last, so a test
 * that brings its own installments replaces that one, and `total` then has no effect.
 */
const close = (encounterIds: string[], total: number, known: Partial<BatchCloseInput> = {}) =>
  batchClose.execute({
    ...by,
    encounterIds,
    paymentMethod: 'credit_card',
    installments: [{ amount: total, dueAt: TODAY, autoSettle: false }],
    ...known,
  });
/**
 * The same single installment, but received at once: closing with `paid(300)` leaves a charge of
 * 300 with 300 paid.
 */
const paid = (total: number) => ({ installments: [{ amount: total, dueAt: TODAY, autoSettle: true }] });
const reopen = (encounterId: string) =>
  transitionEncounterStatus.execute({ ...by, encounterId, target: 'batch_pending', reason: 'Correção' });

/**
 * Replaced and cancelled charges are left out, as they would count the same visits twice. Credits
 * are listed in full, so one that was taken back shows as 0 and does not vanish.
 */
async function money() {
  const charges = (await clinic.charges.list()).filter(isInForce);
  return {
    billed: charges.map(({ totalAmount }) => totalAmount),
    paid: charges.map(({ paidAmount }) => paidAmount),
    credit: (await clinic.clientCredits.list()).map(({ amount }) => amount),
  };
}

it("closes a client's visits with one charge, and each remembers its part", async () => {
  // 10 percent off 300 leaves 270, in three installments of 90.
  const result = await close(['a', 'b'], 270, {
    discountMode: 'percent',
    discountValue: 10,
    discountReason: 'Mensalista',
    installments: [
      { amount: 90, dueAt: TODAY, autoSettle: true },
      { amount: 90, dueAt: '2026-04-10', autoSettle: false },
      { amount: 90, dueAt: '2026-05-10', autoSettle: false },
    ],
  });
  expect(result).toMatchObject({ success: true, closedCount: 2 });
  expect(await money()).toEqual({ billed: [270], paid: [90], credit: [] });
  expect((await clinic.installments.list()).map(({ status }) => status).sort()).toEqual([
    'open',
    'open',
    'paid',
  ]);
  // `a` is 100 of 300, so a third of each sum falls to it: 30 of the 90 received and 60 of the 180
  // still open. Its own total stays at 100, before the discount.
  expect(await clinic.encounters.getById('a')).toMatchObject({
    status: 'batch_finalized',
    financialSnapshot: { totalAmount: 100, amountReceivedNow: 30, openAmount: 60 },
  });
});

it('makes one batch, however many windows close it', async () => {
  // Both calls start before either has ended and name the visits in opposite order. They must give
  // the same answer and leave one charge of 300, not two.
  const results = await Promise.all([close(['a', 'b'], 300), close(['b', 'a'], 300)]);
  expect(results[0]).toEqual(results[1]);
  expect(await money()).toMatchObject({ billed: [300] });
});

it('replaces the batch that is corrected, and counts its payments once', async () => {
  await close(['a', 'b'], 300, paid(300));
  await reopen('a');
  // One charge covers both visits, so reopening `a` this way sets `b` waiting as well.
  expect(await clinic.encounters.getById('b')).toMatchObject({ status: 'batch_pending' });
  await addVisit('c', 50);
  // The 300 paid earlier count towards the 350, so 50 stay open. After `c` is taken out again, the
  // same 300 cover the whole bill; counted per closing, they would have grown to 600 or more.
  await close(['a', 'b', 'c'], 350);
  expect(await money()).toEqual({ billed: [350], paid: [300], credit: [] });
  await reopen('c');
  expect(await close(['a', 'b'], 300)).toMatchObject({ success: true });
  expect(await money()).toEqual({ billed: [300], paid: [300], credit: [] });
});

it('takes what was given back along, or it would leave the cash books of its months', async () => {
  await close(['a', 'b'], 300, paid(300));
  const [payment] = await clinic.payments.list();
  const user = aUserWho(...by.userPermissions);
  const { chargeId = '', id: paymentId = '' } = payment ?? {};
  await clinic.financeiroUseCases.removeChargePayment.execute({ chargeId, paymentId, user });
  await reopen('a');
  await close(['a', 'b'], 300);
  const [standing] = (await clinic.charges.list()).filter(isInForce);
  const moved = await clinic.payments.listByCharge(standing?.id ?? '');
  // Giving a payment back adds an entry of -300 beside the 300, and both must move to the new
  // charge. They add up to 0, which is why nothing counts as paid. The sort compares as text,
  // where the minus sign comes first.
  expect(moved.map(({ amount }) => amount).sort()).toEqual([-300, 300]);
  expect(await money()).toMatchObject({ billed: [300], paid: [0] });
});

it('books what comes in with a corrected batch beside what was paid before', async () => {
  await close(['a', 'b'], 300, {
    installments: [
      { amount: 50, dueAt: TODAY, autoSettle: true },
      { amount: 250, dueAt: TODAY, autoSettle: false },
    ],
  });
  await reopen('a');
  const terms = {
    collectionMode: 'receive_now',
    installments: [
      { amount: 30, dueAt: TODAY, autoSettle: true },
      { amount: 270, dueAt: TODAY, autoSettle: false },
    ],
  } as const;
  // Another window took the 50 after the review.
  expect(await close(['a', 'b'], 300, { ...terms, amountReceivedNow: 270 })).toMatchObject({
    code: 'PAYMENTS_CHANGED',
  });
  await close(['a', 'b'], 300, { ...terms, amountReceivedNow: 30 });
  // The 50 from the first closing and the 30 from the second. The refused attempt in between has
  // added nothing.
  expect(await money()).toEqual({ billed: [300], paid: [80], credit: [] });
});

it('counts what was paid on a batch before payments were recorded', async () => {
  // Both visits are written anew as closed under one batch, whose charge says 300 paid without any
  // payment record. The sum has to be carried over from the charge itself, or the client would owe
  // it again.
  const batchCloseGroupId = 'old';
  await addVisit('a', 100, { status: 'batch_finalized', batchCloseGroupId });
  await addVisit('b', 200, { status: 'batch_finalized', batchCloseGroupId });
  const { clientId } = anEncounter();
  await clinic.batchCloses.upsert(
    normalizeBatchClose({ id: 'old', clientId, encounterIds: ['a', 'b'], chargeId: 'old', totalAmount: 300 }),
  );
  await clinic.charges.upsert(
    aCharge({ id: 'old', batchCloseId: 'old', total: 300, paidAmount: 300, idempotencyKey: '' }),
  );
  await reopen('a');
  await close(['a', 'b'], 300);
  expect(await money()).toEqual({ billed: [300], paid: [300], credit: [] });
});

it('makes credit of what was paid too much only when told to, and takes it back before it asks for more', async () => {
  await close(['a', 'b'], 300, paid(300));
  await reopen('a');
  // 300 were paid and `a` alone costs 100. The 200 too much need a decision, so the closing is
  // refused until one is given.
  expect(await close(['a'], 100)).toMatchObject({ code: 'OVERPAYMENT_REQUIRES_DECISION' });
  await close(['a'], 100, { overpaymentAction: 'create_credit' });
  expect(await money()).toEqual({ billed: [100], paid: [100], credit: [200] });
  // `b` is billed with nothing paid, although 200 of credit lie there: credit is not used up
  // unasked.
  await close(['b'], 200);
  expect(await money()).toEqual({ billed: [100, 200], paid: [100, 0], credit: [200] });
  await reopen('a');
  await addVisit('c', 50);
  // `a` and `c` cost 150. The 100 already on `a` count first and the missing 50 come back out of
  // the credit, which drops from 200 to 150.
  await close(['a', 'c'], 150);
  expect(await money()).toEqual({ billed: [200, 150], paid: [0, 150], credit: [150] });
});

// The two ways to split the 300 that came in. Either 100 pay for `a` and 200 become credit, or
// nothing is counted and all 300 become credit.
it.each([
  ['the new total is lower', { overpaymentAction: 'create_credit' }, [100, 0], 200],
  ['what was paid is not to count', { reuseReopenedPayments: false }, [0, 0], 300],
] as const)(
  'forgets no money that came in before a batch was corrected: %s',
  async (_, terms, paidNow, credit) => {
    await close(['a', 'b'], 300, paid(300));
    await reopen('a');
    // Closed twice on the same terms, so that money lost or doubled by a further correction would
    // show up.
    await close(['a'], 100, terms);
    await reopen('a');
    await close(['a'], 100, terms);
    await close(['b'], 200);
    expect(await money()).toMatchObject({ billed: [100, 200], paid: paidNow });
    // Looks at payments on standing charges alone. One left behind on a replaced charge would be
    // missing, and the sum would fall short of 300. The part that became credit still counts as
    // received.
    const charges = new Set((await clinic.charges.list()).filter(isInForce).map(({ id }) => id));
    const received = (await clinic.payments.list()).filter(({ chargeId }) => charges.has(chargeId));
    expect(sumMoney(received.map(({ amount }) => amount))).toBe(300);
    expect(sumAvailableClientCredit(await clinic.clientCredits.list())).toBe(credit);
  },
);

it('counts what was paid on a visit before it came into the batch', async () => {
  await finalizeEncounter.execute({
    ...by,
    encounterId: 'a',
    paymentMethod: 'pix',
    installments: [{ amount: 100, dueAt: TODAY }],
    notes: '',
  });
  // `a` was billed and paid by itself first. It has to go back to `in_progress` before it can be
  // sent to the batch, and its 100 then count towards the 300.
  const move = { ...by, encounterId: 'a', target: 'in_progress', reason: 'Juntar ao lote' } as const;
  await transitionEncounterStatus.execute(move);
  await sendEncounterToBatch.execute({ ...by, encounterId: 'a' });
  await close(['a', 'b'], 300);
  expect(await money()).toEqual({ billed: [300], paid: [100], credit: [] });
});

it('refuses while the earlier batch still bills another visit, or was billed to another client', async () => {
  await close(['a', 'b'], 300);
  // Through `in_progress`, `a` leaves alone and `b` stays closed in the earlier batch. With
  // `batch_pending` as the target both would be reopened, and there would be nothing to refuse.
  const single = { ...by, encounterId: 'a', target: 'in_progress', reason: 'Correção' } as const;
  await transitionEncounterStatus.execute(single);
  await sendEncounterToBatch.execute({ ...by, encounterId: 'a' });
  expect(await close(['a'], 100)).toMatchObject({ message: expect.stringContaining('ainda cobra outros') });
  await reopen('b');
  // The stored visit overrides the sample one, and the new client comes last so that it wins. By
  // now `b` is reopened too, so the client is the one obstacle left.
  await clinic.encounters.upsert({
    ...anEncounter(),
    ...(await clinic.encounters.getById('a')),
    clientId: 'beto',
  });
  expect(await close(['a'], 100)).toMatchObject({ message: expect.stringContaining('de outro cliente') });
  // The refusals left the earlier charge standing: it is given up when a new closing succeeds, not
  // before.
  expect(await money()).toMatchObject({ billed: [300] });
});

it('leaves what another client paid and got back in his name, with the discount that he was given', async () => {
  await close(['a'], 100);
  // 80 paid and 20 let off settle the 100 in full.
  const payment = await pay(80, 'create_credit', 20);
  await reopen('a');
  const visit = (await clinic.encounters.getById('a')) ?? expect.fail();
  await clinic.encounters.upsert({ ...visit, clientId: 'beto' });
  const { removeChargePayment, cancelCharge, receivables } = clinic.financeiroUseCases;
  // Done while the charge still belongs to the first client. `payment` carries the ids that both
  // calls need.
  await removeChargePayment.execute(payment);
  await cancelCharge.execute(payment);
  await close(['a'], 100);
  // The new client owes the full 100. Had the discount of 20 moved along, the bill would be 80.
  expect(await money()).toEqual({ billed: [100], paid: [0], credit: [] });
  // The payment and its return stay on the earlier charge, and the list gives both although that
  // charge is cancelled.
  const counted = await receivables.listPaymentsSince(TODAY);
  const { chargeId } = payment;
  expect(counted).toMatchObject([
    { chargeId, amount: 80 },
    { chargeId, amount: -80 },
  ]);
});

it('closes a shared visit once, whether its animals are listed or not', async () => {
  await addVisit('shared', 80, { animalIds: ['x', 'y'], animalNames: ['Estrela', 'Trovão'] });
  await sendEncounterToBatch.execute({ ...by, encounterId: 'shared' });
  // A child record of the shared visit, for one of its animals. Its 10 km at a rate of 2 would add
  // 20 if it were billed by itself, but the closing at 80 succeeds.
  const child = anEncounter({
    id: 'shared::animal::x',
    status: 'batch_pending',
    kmRidden: 10,
    kmRateApplied: 2,
  });
  const groupMeta = { ...child.groupMeta, kind: 'child', masterEncounterId: 'shared' } as const;
  await clinic.encounters.upsert({ ...child, groupMeta });
  const listed = await loadBatchPendingRows(0);
  expect(listed.map(({ encounter }) => encounter.id).sort()).toEqual(['a', 'b', 'shared']);
  // Child and master are both named, yet one visit is closed and counted. The child must follow
  // into `batch_finalized`, or it would be left waiting.
  expect(await close(['shared::animal::x', 'shared'], 80)).toMatchObject({ success: true, closedCount: 1 });
  expect(await clinic.encounters.getById(child.id)).toMatchObject({ status: 'batch_finalized' });
});

it('cancels all unpaid charges of a visit, and refuses one that was paid', async () => {
  const own = (id: string) => aCharge({ id, encounterId: 'a', total: 100 });
  await clinic.charges.saveMany([own('one'), own('two')]);
  // Two signs of money are tried one after the other: first a payment record, then, with that
  // removed, a `paidAmount` of 40 that has no record behind it. Either one must stop the closing.
  await clinic.payments.upsert(aPayment({ id: 'paid', chargeId: 'two' }));
  expect(await close(['a'], 100)).toMatchObject({ code: 'ALREADY_FINALIZED' });
  await clinic.payments.remove('paid');
  await clinic.charges.upsert({ ...own('two'), paidAmount: 40 });
  expect(await close(['a'], 100)).toMatchObject({ code: 'ALREADY_FINALIZED' });
  // Puts the second charge back to unpaid. Both old charges then have to go, as one left standing
  // would show up in `billed` beside the new 100.
  await clinic.charges.upsert(own('two'));
  await close(['a'], 100);
  expect(await money()).toMatchObject({ billed: [100] });
});

/**
 * Plays the part of a pull that brought one record. Each step is awaited before the next is asked
 * for, and the batch settlement ends before the visit settlement begins.
 */
async function settlePulled(name = 'batchCloses', id = 'there') {
  const pulled = (table: string) => (table === name ? [id] : []);
  for (const settle of buildVisitSettlements(clinic.foundation))
    for await (const step of settle(pulled)) await step();
}

it('leaves a batch in force of which the visits have yet to arrive', async () => {
  const installments = [{ amount: 100, dueAt: TODAY }];
  await finalizeEncounter.execute({
    ...by,
    encounterId: 'a',
    paymentMethod: 'check',
    installments,
    notes: '',
  });
  const before = await clinic.encounters.getById('a');
  // Moves the clock on by a millisecond, so that what follows is stamped later than the bill made
  // before it.
  vi.setSystemTime(Date.now() + 1);
  await transitionEncounterStatus.execute({ ...by, encounterId: 'a', target: 'in_progress', reason: 'Lote' });
  await sendEncounterToBatch.execute({ ...by, encounterId: 'a' });
  await close(['a'], 100);
  // Puts back the visit as it was before the batch, as if its newer state were still on the way.
  // The batch must not be taken for void because the visit does not point to it.
  await clinic.encounters.upsert({ ...anEncounter(), ...before });
  await settlePulled('encounters', 'a');
  expect(await clinic.batchCloses.list()).toMatchObject([{ status: 'completed' }]);
});

it('leaves a batch in force that an early version closed: its visits say nothing of it', async () => {
  await close(['a', 'b'], 300);
  // Removes the link from both visits, so the batch record alone knows which ones it closed.
  for (const visit of await clinic.encounters.list())
    await clinic.encounters.upsert({ ...visit, batchCloseGroupId: null });
  await settlePulled('encounters', 'a');
  expect(await clinic.batchCloses.list()).toMatchObject([{ status: 'completed' }]);
});

const user = aUserWho(...by.userPermissions);

/** Gives what takes it back. */
async function pay(
  amount: number,
  overpaymentAction: OverpaymentAction = 'create_credit',
  settlementDiscountAmount = 0,
) {
  // Takes the first charge in force, so a test calls it while just one stands. The returned object
  // can be handed to `removeChargePayment` as it is.
  const chargeId = (await clinic.charges.list()).find(isInForce)?.id ?? '';
  const answer = await clinic.financeiroUseCases.registerChargePayment.execute({
    ...{ chargeId, amount, settlementDiscountAmount, overpaymentAction, user },
    ...{ method: 'pix', receivedAt: TODAY, notes: '' },
  });
  return { chargeId, paymentId: answer.success ? answer.payment.id : '', user };
}

it('asks for no interest that was given back, also where earlier interest became credit', async () => {
  await close(['a'], 100);
  // 120 on a bill of 100 book 20 as interest. The next closing does not count the payment, so the
  // interest must not raise the new bill.
  await pay(120, 'apply_as_interest');
  await reopen('a');
  await close(['a'], 100, { reuseReopenedPayments: false });
  // Here 1 is interest, and it goes when the payment is given back. The bill ends at 100, not at
  // 101 or 120.
  await clinic.financeiroUseCases.removeChargePayment.execute(await pay(101, 'apply_as_interest'));
  expect(await money()).toMatchObject({ billed: [100] });
});

it('asks for no discount again, though the interest beside it became credit', async () => {
  await close(['a'], 100);
  // 30 paid and 3 let off leave 67 open, so the 80 that follow hold 13 of interest.
  await pay(30, 'create_credit', 3);
  await pay(80, 'apply_as_interest');
  await reopen('a');
  await close(['a'], 100, { reuseReopenedPayments: false });
  // The 3 stay granted, which makes the bill 97. Both payments, 30 and 80, turn into 110 of
  // credit.
  expect(await money()).toEqual({ billed: [97], paid: [0], credit: [110] });
});

it('leaves the client credit that was not to pay the batch, once a payment on it was given back', async () => {
  await close(['a'], 100, paid(100));
  await reopen('a');
  // The 100 paid earlier become credit and leave the new bill unpaid. Returning the 30 paid on it
  // later must not draw on that credit.
  await close(['a'], 100, { reuseReopenedPayments: false });
  await clinic.financeiroUseCases.removeChargePayment.execute(await pay(30));
  expect(await money()).toEqual({ billed: [100], paid: [0], credit: [100] });
});

// A fixed amount is proposed when the batch covers all earlier visits that are still to be billed;
// their order and an added visit make no difference. A percentage grows and shrinks with the
// total, so it is proposed for a part of them too.
it.each<{ discountMode: 'percent' | 'amount'; visits: string[]; cancelled?: string; proposed: boolean }>([
  { discountMode: 'amount', visits: ['b', 'a'], proposed: true },
  { discountMode: 'amount', visits: ['forgotten', 'a', 'b'], proposed: true },
  // It would be given once more for the other one.
  { discountMode: 'amount', visits: ['a'], proposed: false },
  { discountMode: 'amount', visits: ['a'], cancelled: 'b', proposed: true },
  { discountMode: 'percent', visits: ['a'], proposed: true },
])('proposes the discount of a batch that is closed again: $discountMode, $visits', async (corrected) => {
  const { discountMode, visits, cancelled, proposed } = corrected;
  const paymentCondition = 'Entrada no leilão';
  const agreed = { discountMode, discountValue: 10, discountReason: 'Mensalista', paymentCondition };
  // 300 less a fixed 10 is 290, and less 10 percent it is 270. The installment must match, or the
  // closing would be refused.
  await close(['a', 'b'], discountMode === 'amount' ? 290 : 270, agreed);
  for (const id of ['a', 'b']) await reopen(id);
  await addVisit('forgotten', 50);
  const { loadAlreadyPaid, cancelEncounter } = clinicContainer.encountersUseCases;
  if (cancelled) await cancelEncounter.execute({ ...by, encounterId: cancelled, reason: 'De outro haras' });
  const form = createBatchCloseForm(await loadAlreadyPaid.findBatchBefore(visits));
  expect(form.discountValue).toBe(proposed ? 10 : 0);
  // The payment condition is proposed in each case, also where the discount is held back.
  expect(form.paymentCondition).toBe(paymentCondition);
  // Another client's after all.
  for (const id of visits) {
    const visit = (await clinic.encounters.getById(id)) ?? expect.fail();
    await clinic.encounters.upsert({ ...visit, clientId: 'other' });
  }
  // With the visits moved to another client, nothing of the earlier terms may be proposed.
  expect(await loadAlreadyPaid.findBatchBefore(visits)).toBeUndefined();
});

it('takes credit back with the payment that made it, also once a batch has taken both over', async () => {
  await close(['a'], 100);
  // 150 on a bill of 100 leave 50 as credit.
  await pay(150);
  await close(['b'], 200, paid(200));
  vi.setSystemTime(Date.now() + 1);
  await reopen('a');
  await reopen('b');
  await close(['a', 'b'], 300);
  const { payments, financeiroUseCases } = clinic;
  const chargeId = (await clinic.charges.list()).find(isInForce)?.id ?? '';
  // Found on the new charge by its amount. Giving back the 150 takes 100 off the bill and the 50
  // of credit with it, so the 200 paid for `b` are what remains.
  const [moved] = (await payments.listByCharge(chargeId)).filter(({ amount }) => amount === 150);
  await financeiroUseCases.removeChargePayment.execute({ chargeId, paymentId: moved?.id ?? '', user });
  expect(await money()).toEqual({ billed: [300], paid: [200], credit: [0] });
});

it('counts what was paid on a batch and given back, also once its visit was cancelled', async () => {
  await close(['a'], 100, paid(100));
  const { financeiroUseCases, payments, encountersUseCases } = clinic;
  const user = aUserWho(...by.userPermissions);
  for (const { id: paymentId, chargeId } of await payments.list())
    await financeiroUseCases.removeChargePayment.execute({ chargeId, paymentId, user });
  await encountersUseCases.cancelEncounter.execute({ ...by, encounterId: 'a', reason: 'Engano' });
  await settlePulled('encounters', 'a');
  const counted = await financeiroUseCases.receivables.listPaymentsSince(TODAY);
  // The payment and its return both stay in the list. Without the pair, the day's takings would
  // change after the fact through a cancelled visit.
  expect(counted.map(({ amount }) => amount).sort()).toEqual([-100, 100]);
});

it('makes one batch of what two devices closed offline, with the payment that came in on the other', async () => {
  await close(['a', 'b'], 300);
  const [here] = await clinic.batchCloses.list();
  // A second batch over the same visits, with its own charge, installment and payment of 120, as
  // another device would have made it. Visit `a` is then pointed at it, so the two devices'
  // records contradict each other.
  await clinic.batchCloses.upsert({
    ...normalizeBatchClose(here),
    id: 'there',
    chargeId: 'there',
    createdAt: '2026',
  });
  await clinic.charges.upsert(aCharge({ id: 'there', batchCloseId: 'there', total: 300 }));
  await clinic.installments.upsert(anInstallment({ id: 'there', chargeId: 'there', amount: 300 }));
  await clinic.payments.upsert(aPayment({ chargeId: 'there', amount: 120 }));
  const visit = await clinic.encounters.getById('a');
  await clinic.encounters.upsert({ ...anEncounter(), ...visit, batchCloseGroupId: 'there' });

  // Run twice on purpose: settling the same pull again must neither double the 120 nor touch the
  // bill that stands.
  await settlePulled();
  await settlePulled();
  expect(await money()).toEqual({ billed: [300], paid: [120], credit: [] });
  const open = (await clinic.installments.list()).filter(({ status }) => status !== 'cancelled');
  // One installment of 300 is left, and the moved 120 are booked on it. Moving the payment without
  // this would show the bill as partly paid and its installment as untouched.
  expect(open).toMatchObject([{ totalDue: 300, paidAmount: 120, status: 'partial' }]);
  expect(await clinic.encounters.getById('a')).toMatchObject({ batchCloseGroupId: here?.id });
});

it('lets the last word count where two devices closed the same visits at different amounts', async () => {
  await close(['a', 'b'], 300);
  const [here] = await clinic.batchCloses.list();
  await clinic.payments.upsert(aPayment({ chargeId: here?.chargeId ?? '', amount: 120 }));
  // The late `createdAt` makes the other device's batch the last one, so its 250 stand. The 120
  // were paid on the batch that gives way and have to move across.
  const there = { id: 'there', chargeId: 'there', netAmount: 250, totalAmount: 250, createdAt: '2999' };
  await clinic.batchCloses.upsert({ ...normalizeBatchClose(here), ...there });
  await clinic.charges.upsert(aCharge({ id: 'there', batchCloseId: 'there', total: 250 }));
  await clinic.installments.upsert(anInstallment({ id: 'there', chargeId: 'there', amount: 250 }));

  await settlePulled();
  expect(await money()).toEqual({ billed: [250], paid: [120], credit: [] });
  expect(await clinic.encounters.getById('a')).toMatchObject({ batchCloseGroupId: 'there' });
});

// 99.98 misses the total of 100 by two cents. A discount of 10 lacks a reason; one of 150 has a
// reason but is too high, whether read as a percentage or as an amount.
it.each([
  [{ userPermissions: [] }, 'PERMISSION_DENIED'],
  [{ encounterIds: [] }, 'NO_ENCOUNTERS_SELECTED'],
  [{ encounterIds: ['a', 'other'] }, 'MULTIPLE_CLIENTS'],
  [{ encounterIds: ['a', 'quote'] }, 'INVALID_ENCOUNTER_STATUS'],
  [{ installments: [{ amount: 99.98, dueAt: '' }] }, 'INVALID_INSTALLMENTS'],
  [{ discountValue: 10 }, 'INVALID_DISCOUNT'],
  [{ discountValue: 150, discountReason: 'Cortesia' }, 'INVALID_DISCOUNT'],
])('refuses %j with %s', async (input, code) => {
  await addVisit('other', 10, { clientId: 'beto' });
  await addVisit('quote', 10, { status: 'quote' });
  expect(await close(['a'], 100, input)).toMatchObject({ success: false, code });
  // The test writes its visits straight into the tables, so the outbox is empty beforehand. That
  // it still is shows that a refused closing has queued nothing for other devices.
  expect(await clinic.outbox.listAll()).toEqual([]);
});
