/*
 * Runs the receivables use cases against a clinic opened anew before each test. Bills are written
 * straight to the stores, payments and reversals go through the use cases, and the outcome is
 * mostly read back from the stores rather than taken from the answers. The helpers share the
 * `clinic` variable and fall back to charge 'ch1', so a bill has to be stored before it can be
 * paid. Later tests cover automatic settlement, the repair runs, and records that lack fields or
 * hold amounts as text.
 */
import type { ClinicContainer } from '@tests/support/clinic-container.ts';
import { aCharge, aClient, anEncounter, anInstallment, aPayment, aUserWho } from '@tests/support/records.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { beforeEach, expect, it } from 'vitest';
import { getDatabase } from '@/store/database.ts';
import { type Charge, createEncounterFinancialSnapshot, type SettlementMode } from '../model/charge.ts';
import { filterReceivableRows, NO_RECEIVABLE_FILTERS } from '../model/receivable-list.ts';
import { listEffectivePayments } from '../model/receivable-rules.ts';
import type { RegisterChargePaymentInput } from './register-charge-payment.ts';

/**
 * Taking a payment needs the first permission and a discount on it also the second. Tests about
 * refusals pass another user through `terms`.
 */
const user = aUserWho('financeiro.baixa.force', 'financeiro.parcela.edit', 'financeiro.titulo.cancel');

let clinic: ClinicContainer;
// Tests reuse the ids 'ch1' and 'ch2' and check the client's whole list of credits, so each
// depends on starting without the records of the one before.
beforeEach(async () => {
  clinic = await openTestClinic();
});

/**
 * Stores a charge with one installment per amount. `known` may override any field, and the
 * installments follow the resulting charge id: 'ch2' gives 'ch2_1', 'ch2_2'. Due dates run monthly
 * from 2026-03-10, and the built month stays valid for up to seven amounts.
 */
async function bill(amounts: readonly number[], known: Partial<Charge> = {}): Promise<Charge> {
  const total = amounts.reduce((sum, amount) => sum + amount, 0);
  const charge = aCharge({ id: 'ch1', total, idempotencyKey: 'finalize', ...known });
  await clinic.charges.upsert(charge);
  await clinic.installments.saveMany(
    amounts.map((amount, index) =>
      anInstallment({
        id: `${charge.id}_${index + 1}`,
        chargeId: charge.id,
        installmentNumber: index + 1,
        totalInstallments: amounts.length,
        amount,
        dueAt: `2026-0${3 + index}-10`,
      }),
    ),
  );
  return charge;
}

/**
 * `terms` is spread last, so a test can replace any default, even the user with null. The default
 * date lies one day before the first installment falls due.
 */
function pay(amount: number, terms: Partial<RegisterChargePaymentInput> = {}) {
  const { registerChargePayment } = clinic.financeiroUseCases;
  return registerChargePayment.execute({
    chargeId: 'ch1',
    amount,
    method: 'pix',
    receivedAt: '2026-03-09',
    notes: '',
    user,
    ...terms,
  });
}

/**
 * A payment is reversed under the charge it was made on, so one made on 'ch2' needs the second
 * argument.
 */
async function reverse(paymentId: string, chargeId = 'ch1') {
  return clinic.financeiroUseCases.removeChargePayment.execute({ chargeId, paymentId, user });
}

/**
 * Reads stored records, so a correct answer that was never saved would still fail the test. Each
 * installment becomes [totalDue, paidAmount, status]; a missing charge gives undefined fields.
 */
async function show(chargeId = 'ch1') {
  const charge = await clinic.charges.getById(chargeId);
  const installments = await clinic.installments.listByCharge(chargeId);
  return {
    total: charge?.totalAmount,
    paid: charge?.paidAmount,
    status: charge?.status,
    installments: installments.map(({ totalDue, paidAmount, status }) => [totalDue, paidAmount, status]),
  };
}

it('grants a discount on the last installment and settles the charge with it', async () => {
  await bill([100, 100, 100]);
  // 150 fills the first installment of 100 and puts the remaining 50 on the second.
  await pay(150);
  expect(await show()).toMatchObject({
    paid: 150,
    status: 'partial',
    installments: [
      [100, 100, 'paid'],
      [100, 50, 'partial'],
      [100, 0, 'open'],
    ],
  });
  // 150 is open, and 100 received plus 50 discount closes it: the total drops from 300 to 250,
  // which equals the 150 + 100 paid.
  expect(await pay(100, { settlementDiscountAmount: 50 })).toMatchObject({ success: true });
  expect(await show()).toMatchObject({ total: 250, paid: 250, status: 'paid' });
  // Compared as sets, since one type may be queued several times; what matters is that payments,
  // installments and the charge are all sent.
  const sent = (await clinic.outbox.listAll()).map(({ aggregateType }) => aggregateType);
  expect(new Set(sent)).toEqual(new Set(['payments', 'installments', 'charges']));
});

it('leaves nothing open of an installment that was rounded off, or paid less the fee of the card', async () => {
  await bill([74.97, 74.97, 74.97]);
  // 72.72 + 2.25 and 74.90 + 0.07 both make 74.97, so each payment closes one installment exactly.
  // The total becomes 224.91 - 2.25 - 0.07 = 222.59.
  await pay(72.72, { settlementDiscountAmount: 2.25 });
  await pay(74.9, { settlementDiscountAmount: 0.07 });
  expect(await show()).toMatchObject({
    total: 222.59,
    installments: [
      [72.72, 72.72, 'paid'],
      [74.9, 74.9, 'paid'],
      [74.97, 0, 'open'],
    ],
  });
});

// Columns are the decision, the expected refusal code, the stored charge and the credit left over.
// Without a decision nothing may be stored, so the paid amount stays at 30.
it.each([
  [undefined, 'OVERPAYMENT_REQUIRES_DECISION', { total: 100, paid: 30 }, 0],
  ['create_credit', undefined, { total: 100, paid: 100, status: 'paid' }, 10],
  ['apply_as_interest', undefined, { total: 110, paid: 110, status: 'paid' }, 0],
] as const)(
  'treats 10.00 above the balance as decided: %s',
  async (overpaymentAction, code, charge, credit) => {
    await bill([100]);
    await pay(30);
    // 70 is open after the first payment, so 80 exceeds it by 10. As credit that 10 stays outside
    // the bill; as interest it raises total and paid amount to 110.
    const answer = await pay(80, { overpaymentAction });
    expect(answer).toMatchObject(
      code
        ? { success: false, code, metadata: { overpaymentAmount: 10, remainingAmount: 70 } }
        : { success: true },
    );
    expect(await show()).toMatchObject(charge);
    const credits = await clinic.clientCredits.listByClient('client_ana');
    expect(credits.map(({ availableAmount }) => availableAmount)).toEqual(credit ? [credit] : []);
  },
);

it('asks for a card fee until it is paid, and takes it without a question', async () => {
  await bill([100]);
  // Overwrites the installment that `bill` stored under the same id, now with a fee of 5. The
  // stored charge still says 100 here, and the payment has to bring its total to 105.
  await clinic.installments.saveMany([
    anInstallment({ id: 'ch1_1', chargeId: 'ch1', amount: 100, feeAmount: 5, totalDue: 105 }),
  ]);
  await pay(100);
  expect(await show()).toMatchObject({
    total: 105,
    status: 'partial',
    installments: [[105, 100, 'partial']],
  });
  // Exactly the 5 still open, so no overpayment decision is needed.
  expect(await pay(5)).toMatchObject({ success: true });
  expect(await show()).toMatchObject({ total: 105, paid: 105, status: 'paid' });
});

it('refuses what the person may not do, and what the charge does not take', async () => {
  await bill([100]);
  // May take payments but lacks 'financeiro.parcela.edit', which is needed only when a discount is
  // given.
  const cashier = aUserWho('financeiro.baixa.force');
  expect(await pay(10, { user: null })).toMatchObject({
    code: 'ACCESS_DENIED',
    message: 'Acesso negado: permissão "financeiro.baixa.force" necessária.',
  });
  expect(await pay(10, { user: cashier, settlementDiscountAmount: 5 })).toMatchObject({
    code: 'ACCESS_DENIED',
  });
  // One cent above the open 100 is enough to refuse the discount.
  expect(await pay(10, { settlementDiscountAmount: 100.01 })).toMatchObject({ code: 'INVALID_OPERATION' });
  // NaN <= 0 is false in JavaScript, so this refusal depends on the rounding turning NaN into an
  // amount that is not above zero.
  expect(await pay(Number.NaN)).toMatchObject({ message: 'Informe um valor de pagamento válido.' });
  expect(await pay(10, { chargeId: 'other' })).toMatchObject({ code: 'NOT_FOUND' });
  await pay(10);
  const { cancelCharge } = clinic.financeiroUseCases;
  // A charge with money received on it cannot be cancelled, and the refused attempt must leave the
  // 10 in place.
  expect(await cancelCharge.execute({ chargeId: 'ch1', user })).toMatchObject({ code: 'INVALID_OPERATION' });
  expect(await show()).toMatchObject({ paid: 10 });
});

it('gives used credit back when the payment made with it is reversed', async () => {
  await bill([100]);
  await bill([60], { id: 'ch2' });
  // 100 settles 'ch1' and 50 becomes credit. Applied to the 60 of 'ch2', all 50 is used and 10
  // stays open there.
  const overpaid = await pay(150, { overpaymentAction: 'create_credit' });
  const { applyClientCredit } = clinic.financeiroUseCases;
  const applied = await applyClientCredit.execute({ chargeId: 'ch2', user });
  expect(applied).toMatchObject({ success: true, appliedAmount: 50 });
  // Narrows both answers to their successful form, so that `payment` can be read below.
  if (!applied.success || !overpaid.success) throw new Error('refused');

  // The credit has already paid part of 'ch2', so the order matters: first the payment made with
  // it, then the one it came from.
  expect(await reverse(overpaid.payment.id)).toMatchObject({
    message: 'O haver gerado por este pagamento já foi usado. Estorne antes a baixa feita com ele.',
  });
  await reverse(applied.payment.id, 'ch2');
  expect(await show('ch2')).toMatchObject({ paid: 0, status: 'pending' });
  await reverse(overpaid.payment.id);
  expect(await show()).toMatchObject({ paid: 0, status: 'pending' });
  // The credit stays on record, emptied and cancelled, instead of being deleted.
  expect(await clinic.clientCredits.listByClient('client_ana')).toMatchObject([
    { amount: 0, availableAmount: 0, status: 'cancelled' },
  ]);
});

it('leaves on a bill what was paid before a mistyped amount, once that is taken back', async () => {
  await bill([250]);
  await pay(100);
  // 150 of the 1500 fits the bill and 1350 becomes credit. Reversing it has to cancel that credit
  // and leave the earlier 100 untouched.
  const mistyped = await pay(1500, { overpaymentAction: 'create_credit' });
  await reverse(mistyped.success ? mistyped.payment.id : '');
  expect(await show()).toMatchObject({ paid: 100, installments: [[250, 100, 'partial']] });
  expect(await clinic.clientCredits.listByClient('client_ana')).toMatchObject([{ status: 'cancelled' }]);
});

it('takes payments back together that were made with credit from each other', async () => {
  await bill([100]);
  await bill([100], { id: 'ch2' });
  const overpay = { overpaymentAction: 'create_credit' } as const;
  const { applyClientCredit } = clinic.financeiroUseCases;
  const idOf = (made: Awaited<ReturnType<typeof pay | typeof applyClientCredit.execute>>) =>
    made.success ? made.payment.id : '';
  const first = await pay(50);
  // 50 is still open on 'ch1', so 50 of this payment becomes credit, which the next step spends on
  // 'ch2'.
  const here = await pay(100, overpay);
  const used = await applyClientCredit.execute({ chargeId: 'ch2', user });
  // 'ch2' then has 50 open, so this payment leaves a second credit of 50.
  const there = await pay(100, { ...overpay, chargeId: 'ch2' });
  // Gives 'ch1' an open amount again for the second credit to pay. From then on each charge is
  // partly paid with credit that came from the other.
  await reverse(idOf(first));
  await applyClientCredit.execute({ chargeId: 'ch1', user });
  await reverse(idOf(here));
  await reverse(idOf(there), 'ch2');

  // Taking back the credit payment on 'ch2' also takes back one on 'ch1', and the answer names it.
  // Afterwards no payment counts and both credits stand at zero.
  expect(await reverse(idOf(used), 'ch2')).toMatchObject({ reversedWithIt: [{ chargeId: 'ch1' }] });
  expect(listEffectivePayments(await clinic.payments.list())).toEqual([]);
  const open = { paid: 0, status: 'pending', installments: [[100, 0, 'open']] };
  expect([await show('ch1'), await show('ch2')]).toMatchObject([open, open]);
  const credits = await clinic.clientCredits.listByClient('client_ana');
  expect(credits.map(({ amount, usedAmount }) => [amount, usedAmount])).toEqual([
    [0, 0],
    [0, 0],
  ]);
});

it('keeps what a client paid before payments were recorded', async () => {
  // The charge says 40 was paid, yet no payment record backs it. That 40 has to survive each new
  // calculation.
  await bill([100], { idempotencyKey: '', paidAmount: 40, createdAt: '2019-05-02T12:00:00.000Z' });
  // Only 60 is open, so 100 exceeds it by 40 and is refused without a decision. The 50 that
  // follows is accepted and makes 90.
  expect(await pay(100)).toMatchObject({ metadata: { overpaymentAmount: 40 } });
  await pay(50);
  expect(await show()).toMatchObject({ paid: 90, installments: [[100, 90, 'partial']] });
  const { cancelCharge } = clinic.financeiroUseCases;
  await bill([100], { id: 'ch2', idempotencyKey: '', paidAmount: 40 });
  expect(await cancelCharge.execute({ chargeId: 'ch2', user })).toMatchObject({ success: false });
});

it('does not count a payment dated ahead that was taken back before its day', async () => {
  await bill([100]);
  const paid = await pay(100, { receivedAt: '2099-05-05' });
  const { receivables } = clinic.financeiroUseCases;
  // The reversal below happens long before 2099, yet this listing, which starts in 2099, has to
  // take it into account.
  expect(listEffectivePayments(await receivables.listPaymentsSince('2099-05-01'))).toHaveLength(1);
  await reverse(paid.success ? paid.payment.id : '');
  expect(listEffectivePayments(await receivables.listPaymentsSince('2099-05-01'))).toEqual([]);
});

it('asks for no interest of a payment that was given back, but for what is left of others', async () => {
  await bill([60, 50]);
  // 60 settles the first installment and the discount lowers the second from 50 to 40, so the
  // total is 100.
  await pay(60, { settlementDiscountAmount: 10 });
  // 40 is open, so 15 of the 55 becomes interest and the total rises to 115. Reversing the payment
  // removes those 15 but keeps the discount given with the other one.
  const last = await pay(55, { overpaymentAction: 'apply_as_interest' });
  expect(await show()).toMatchObject({ total: 115, paid: 115 });
  if (last.success) await reverse(last.payment.id);
  expect(await show()).toMatchObject({
    total: 100,
    paid: 60,
    installments: [
      [60, 60, 'paid'],
      [40, 0, 'open'],
    ],
  });
});

it('stores no installment as paid above what it asks for, once interest was given back', async () => {
  await bill([100]);
  await pay(100);
  // Nothing is open any more, so the whole 20 is interest. Once it is given back, the installment
  // must return to 100 asked and 100 paid.
  const late = await pay(20, { overpaymentAction: 'apply_as_interest' });
  await reverse(late.success ? late.payment.id : '');
  expect(await show()).toMatchObject({ paid: 100, installments: [[100, 100, 'paid']] });
});

it('counts the month of a clinic that has a payment of no charge', async () => {
  // Received in March but created in February: the listing from 1 March has to go by the day of
  // receipt.
  const payment = { amount: 50, receivedAt: '2026-03-05', createdAt: '2026-02-01' };
  await clinic.charges.upsert(aCharge({ id: 'charge' }));
  // Written to the table directly, because one of the payments belongs to no charge. The listing
  // must leave it out without failing.
  await getDatabase()
    .table('payments')
    .bulkPut([
      { ...payment, id: 'imported', chargeId: null },
      { ...payment, id: 'other', chargeId: 'charge' },
    ]);
  const received = await clinic.financeiroUseCases.receivables.listPaymentsSince('2026-03-01');
  expect(received.map(({ id }) => id)).toEqual(['other']);
});

/**
 * Stores a completed visit whose snapshot names the charge. The bill has to carry the matching
 * encounterId, 'visit_ch1' for 'ch1'.
 */
async function finishVisit(chargeId: string, settlementMode: SettlementMode) {
  const financialSnapshot = {
    ...createEncounterFinancialSnapshot('client_ana', 'Ana Souza', 'encounter_finalize'),
    chargeId,
    settlementMode,
    paymentMethod: 'credit_card',
  } as const;
  await clinic.encounters.upsert(
    anEncounter({ id: `visit_${chargeId}`, status: 'completed', financialSnapshot }),
  );
}

it('settles what is due by itself, once, and leaves the rest to people', async () => {
  await bill([100, 50], { encounterId: 'visit_ch1' });
  await finishVisit('ch1', 'auto');
  await bill([100], { id: 'ch2', encounterId: 'visit_ch2' });
  await finishVisit('ch2', 'manual');
  await pay(30);

  const { processAutoSettlements } = clinic.financeiroUseCases;
  // Only the 'auto' visit is evaluated. Of its bill, the 100 due on 10 March has 30 paid, so 70 is
  // settled; the 50 due in April stays open.
  expect(await processAutoSettlements.execute()).toMatchObject({
    evaluatedEncounters: 1,
    paymentsCreated: 1,
    totalAmountSettled: 70,
  });
  expect(await show()).toMatchObject({
    paid: 100,
    installments: [
      [100, 100, 'paid'],
      [50, 0, 'open'],
    ],
  });
  // The id ends in that of the installment, the method comes from the visit's snapshot and the
  // date is the due date, not the time of the run.
  expect(await clinic.payments.getById('payment_auto_ch1_1')).toMatchObject({
    amount: 70,
    method: 'credit_card',
    receivedAt: '2026-03-10',
  });
  expect(await processAutoSettlements.execute()).toMatchObject({ paymentsCreated: 0 });
});

it('does not settle tomorrow what falls due tomorrow in UTC only', async () => {
  await bill([100], { encounterId: 'visit_ch1' });
  await finishVisit('ch1', 'auto');
  const { processAutoSettlements } = clinic.financeiroUseCases;
  // In a time zone west of UTC this moment is still the evening of 9 March, one day before the
  // installment falls due.
  const eveningBefore = () => '2026-03-10T01:00:00.000Z';
  expect(await processAutoSettlements.execute({ now: eveningBefore })).toMatchObject({ paymentsCreated: 0 });
});

it('repairs what two devices left behind, and finds nothing the second time', async () => {
  await clinic.clients.upsert(aClient({ id: 'client_ana', name: 'Ana Prado' }));
  await clinic.encounters.upsert(anEncounter({ id: 'visit', status: 'completed' }));
  await bill([100], { encounterId: 'visit' });
  // A second charge for the same visit. It is the one that stands in the end, with the 60 recorded
  // on 'ch1' counting towards it.
  await bill([100], { id: 'newer', encounterId: 'visit', createdAt: '2026-03-11T00:00:00.000Z' });
  // The other device knew nothing of this payment.
  await clinic.payments.upsert(aPayment({ id: 'p1', chargeId: 'ch1', amount: 60 }));
  await bill([40, 40], { id: 'twice', totalAmount: 40 });
  // Stored again without a number, so it gets the record helper's default. For the run to report
  // 'twice', that must be 1, the number 'twice_1' already has.
  await clinic.installments.upsert(anInstallment({ id: 'twice_2', chargeId: 'twice', amount: 40 }));
  // Out of use, it claims no place: cancelling the other one would leave nothing to pay.
  await bill([50], { id: 'replaced' });
  const replaced = { chargeId: 'replaced', amount: 50, supersededAt: '2026-03-01', updatedAt: '2026-03-11' };
  await clinic.installments.upsert(anInstallment({ id: 'replaced_old', ...replaced }));

  // The properties are awaited in the order written. The status run comes last, and its empty list
  // shows that the earlier repairs already stored matching balances.
  const run = async () => {
    const { financeiroUseCases } = clinic;
    return {
      names: (await financeiroUseCases.repairDenormalizedClientNames.execute()).affectedClientIds,
      charges: (await financeiroUseCases.reconcileDuplicateEncounterCharges.execute()).affectedEncounterIds,
      installments: (await financeiroUseCases.reconcileDuplicateInstallments.execute()).affectedChargeIds,
      status: (await financeiroUseCases.reconcileChargeStatus.execute()).affectedChargeIds,
    };
  };
  expect(await run()).toEqual({
    names: ['client_ana'],
    charges: ['visit'],
    installments: ['twice'],
    status: [],
  });
  expect(await show('newer')).toMatchObject({
    ...{ paid: 60, status: 'partial', installments: [[100, 60, 'partial']] },
  });
  expect(await show()).toMatchObject({ status: 'cancelled', installments: [[100, 0, 'cancelled']] });
  expect(await clinic.charges.getById('ch1')).toMatchObject({ clientName: 'Ana Prado' });
  expect(await run()).toEqual({ names: [], charges: [], installments: [], status: [] });
});

it('follows a charge that lacks most of its fields, and counts amounts that were stored as text', async () => {
  const { receivables } = clinic.financeiroUseCases;
  // Put into the tables directly, so the charge has nothing but an id and a total, and both
  // amounts are text.
  await getDatabase().table('charges').put({ id: 'ch1', totalAmount: '100' });
  await getDatabase().table('payments').put({ id: 'p1', chargeId: 'ch1', amount: '40' });
  await clinic.installments.upsert(anInstallment({ chargeId: 'ch1' }));
  const rows = await receivables.listFirst();
  const search = { ...NO_RECEIVABLE_FILTERS, search: 'ana', dateFrom: '2026-01-01' };
  // The charge has neither a client name nor dates; the filter has to pass over it rather than
  // fail.
  expect(filterReceivableRows(rows, search, '2026-03-10')).toEqual([]);
  expect(await receivables.loadDetail('ch1')).toMatchObject({ row: { paidAmount: 40, remaining: 60 } });
  expect(await pay(60)).toMatchObject({ charge: { status: 'paid' } });
});
