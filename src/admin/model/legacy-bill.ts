/*
 * Turns one entry of a financial plan into the charge, installments and payments of a visit. The
 * order matters: what the reused charge already holds decides which payments are missing, both
 * together give the paid amount, and the finished charge then hands its id, client and installment
 * count to the installments. Money is compared in cents, so that rounding in decimal sums cannot
 * make equal amounts differ. Nothing is saved here; the caller receives the new records along with
 * the earlier installments to cancel.
 */
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { CHARGE_SCHEMA_VERSION, type Charge } from '@/finance/model/charge.ts';
import {
  balanceOfCharge,
  type ChargeRecords,
  createOpeningPayment,
  listPayableInstallments,
  spreadOverInstallments,
} from '@/finance/model/charge-balance.ts';
import type { PaymentMethod } from '@/finance/model/receivable-labels.ts';
import { deriveChargeStatus } from '@/finance/model/receivable-rules.ts';
import {
  createInstallment,
  createPayment,
  type Installment,
  type Payment,
} from '@/finance/model/receivables.ts';
import { NO_CANCELLATION } from '@/finance/model/supersession.ts';
import { fromCents, sumCents, sumMoney, toCents } from '@/lib/money.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { codeOr } from '@/lib/stored-values.ts';
import type { LegacyInstallment, LegacyReceivable } from './legacy-financial-plan.ts';

const LEGACY_BILLING_ACTOR = { actorId: 'system', actorLogin: 'system-marendo-financial' };

interface LegacyBillInput {
  planId: string;
  entry: LegacyReceivable;
  encounter: Encounter;
  chargeId: string;
  /** The visit's earlier charge, which asks for nothing any more. */
  reused: ChargeRecords | undefined;
  /**
   * One moment for the whole bill, so that its records carry the same time.
   */
  now: string;
}

interface PlannedPayment {
  amount: number;
  method: string | undefined;
  receivedAt: string;
}

/** What the earlier system knew of a visit's bill, as this one keeps it. */
export function buildLegacyBill(input: LegacyBillInput) {
  const { entry, reused, now } = input;
  // Counted first, or money that the reused charge already holds would be entered a second time.
  const paidBefore = reused ? balanceOfCharge(reused, now).paidAmount : 0;
  const planned = listPlannedInstallments(entry);
  const payments = buildPayments(input, listMissingPayments(entry, planned, paidBefore, now));
  const paidAmount = sumMoney([paidBefore, ...payments.map(({ amount }) => amount)]);
  const charge = buildCharge(input, planned.length, paidAmount);
  const installments = planned.map((installment, index) =>
    buildInstallment(charge, installment, { number: index + 1, now }),
  );
  // The paid flags of the installments cannot express a part payment. If 40 of a single bill of
  // 100 was received, its one installment is not flagged as paid and knows nothing of the 40, so
  // the amount is spread over the installments instead.
  const saysWhatIsPaid = sumCents(installments.map((each) => each.paidAmount)) === toCents(paidAmount);
  const paidAt = entry.paidAt ?? now;
  return {
    charge,
    installments: [
      ...cancelEarlier(reused?.installments ?? [], installments, now),
      ...(saysWhatIsPaid
        ? installments
        : spreadOverInstallments(installments, charge.totalAmount, paidAmount, paidAt, now)),
    ],
    // From its first payment on, payments alone say what is paid on a charge.
    payments: [reused ? createOpeningPayment(reused, now) : null, ...payments],
  };
}

/** By due date. A single one says no more than the bill itself. */
function listPlannedInstallments(entry: LegacyReceivable): LegacyInstallment[] {
  const { installments = [], totalAmount, paidAmount, dueAt, paidAt } = entry;
  // Sorting makes a copy, so the plan keeps its own order. The position after sorting becomes the
  // installment number, and earlier due dates are the first to be matched with money already held.
  if (installments.length > 1) return installments.toSorted((a, b) => compareCodeUnits(a.dueAt, b.dueAt));
  const paid = toCents(paidAmount) === toCents(totalAmount);
  return [{ amount: totalAmount, dueAt, paid, ...(paidAt && { paidAt }) }];
}

/** What the earlier system had received beyond the money that the charge already holds. */
function listMissingPayments(
  entry: LegacyReceivable,
  installments: readonly LegacyInstallment[],
  paidBefore: number,
  now: string,
): PlannedPayment[] {
  const { paidAmount, paymentMethod } = entry;
  const paid = installments.filter((installment) => installment.paid);
  // Several paid installments become a payment each, with the entry's method where they name none.
  // Otherwise the entry's own paid amount is the one payment; when that is zero, it drops out
  // below because nothing is missing.
  const received: PlannedPayment[] =
    paid.length > 1
      ? paid.map(({ amount, method = paymentMethod, paidAt, dueAt }) => ({
          amount,
          method,
          receivedAt: paidAt ?? dueAt,
        }))
      : [{ amount: paidAmount, method: paymentMethod, receivedAt: entry.paidAt ?? now }];
  // The money already held is used up from the first payment on. With 70 held and three payments
  // of 50, the first is covered, the second is reduced to 30 and the third stays 50.
  let knownCents = toCents(paidBefore);
  return received.flatMap((payment) => {
    const coveredCents = Math.min(knownCents, toCents(payment.amount));
    knownCents -= coveredCents;
    const missingCents = toCents(payment.amount) - coveredCents;
    return missingCents > 0 ? [{ ...payment, amount: fromCents(missingCents) }] : [];
  });
}

function buildPayments(
  { chargeId, reused, now }: LegacyBillInput,
  planned: readonly PlannedPayment[],
): Payment[] {
  // A payment that was taken back keeps its id: a new one under it would count as taken back too.
  const taken = new Set(reused?.payments.map(({ id }) => id));
  let number = 0;
  // The counter is shared by all payments of this bill and moves on past ids in use: if `:pay:1`
  // is taken, the first new payment becomes `:pay:2` and the next one starts looking at 3.
  const nextId = (): string => {
    number += 1;
    const id = `${chargeId}:pay:${number}`;
    return taken.has(id) ? nextId() : id;
  };
  return planned.map(({ amount, method, receivedAt }) =>
    createPayment({
      ...LEGACY_BILLING_ACTOR,
      id: nextId(),
      chargeId,
      amount,
      method: codeOr<PaymentMethod>(method, 'cash'),
      receivedAt,
      notes: '',
      now,
    }),
  );
}

function buildCharge(input: LegacyBillInput, installmentCount: number, paidAmount: number): Charge {
  const { planId, entry, encounter, chargeId, reused, now } = input;
  const { totalAmount, dueAt, notes = '', discountAmount = 0 } = entry;
  // Whatever took the earlier charge out of use, or made it one owner's share, no longer holds.
  const { ownerSplitGroupId: _shared, ...earlier } = reused?.charge ?? {};
  // The earlier charge is spread first, so that what is set below replaces its values, while
  // members not named here survive.
  const charge: Charge = {
    ...earlier,
    id: chargeId,
    schemaVersion: CHARGE_SCHEMA_VERSION,
    encounterId: encounter.id,
    batchCloseId: null,
    // The plan's client may have been merged into another one since.
    clientId: encounter.clientId,
    clientName: encounter.clientName,
    idempotencyKey: `${planId}:${encounter.id}`,
    source: 'encounter_finalize',
    billingType: installmentCount > 1 ? 'installment' : 'single',
    installmentCount,
    grossAmount: sumMoney([totalAmount, discountAmount]),
    discountAmount,
    netAmount: totalAmount,
    totalAmount,
    paidAmount,
    status: 'pending',
    dueAt,
    notes,
    ...NO_CANCELLATION,
    createdAt: reused?.charge.createdAt ?? now,
    updatedAt: now,
  };
  // Derived last, once amounts and due date are in place; the pending status above lasts only
  // until here.
  return { ...charge, status: deriveChargeStatus(charge) };
}

function buildInstallment(
  { id: chargeId, clientId, clientName, installmentCount }: Charge,
  { amount, dueAt, paid, paidAt }: LegacyInstallment,
  { number, now }: { number: number; now: string },
): Installment {
  // The id follows from charge and number, so building the bill again for the same charge yields
  // the same ids. Only the day of the due date is kept: 2025-03-10T12:00 becomes 2025-03-10.
  const installment = createInstallment({
    id: `${chargeId}:inst:${number}`,
    chargeId,
    clientId,
    clientName,
    installmentNumber: number,
    totalInstallments: installmentCount,
    amount,
    dueAt: dueAt.slice(0, 10),
    now,
  });
  return paid ? { ...installment, paidAmount: amount, paidAt: paidAt ?? dueAt, status: 'paid' } : installment;
}

function cancelEarlier(
  earlier: readonly Installment[],
  installments: readonly Installment[],
  now: string,
): Installment[] {
  // An earlier installment whose id is used again is left out, because the new record takes its
  // place. If `:inst:1` to `:inst:3` were payable and the new bill has two, only `:inst:3` comes
  // back as cancelled.
  const replaced = new Set(installments.map(({ id }) => id));
  return listPayableInstallments(earlier)
    .filter(({ id }) => !replaced.has(id))
    .map((installment) => ({ ...installment, status: 'cancelled', cancelledAt: now }));
}
