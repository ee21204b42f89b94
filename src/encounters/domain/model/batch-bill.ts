/*
 * Bills several visits of one client as a single batch: one charge with its installments and
 * payments, the client's credits, and a financial snapshot for each visit. The amounts come first,
 * because charges from before a reopening may already hold money; what they hold counts towards
 * the new total, and what exceeds it turns into credit. Then the installments are filled, the
 * earlier payments are copied onto the new charge, and the paid amount is added up. The visits'
 * snapshots come last, since they divide the finished charge. All records go back to the caller in
 * one object.
 */
import {
  appendNoteLine,
  type BatchClose,
  buildBatchNumber,
  createBatchClose,
} from '@/finance/model/batch-close.ts';
import {
  CHARGE_SCHEMA_VERSION,
  type Charge,
  createEncounterFinancialSnapshot,
  type EncounterFinancialSnapshot,
} from '@/finance/model/charge.ts';
import { type ChargeRecords, lastReceivedAt } from '@/finance/model/charge-balance.ts';
import { withdrawClientCredits } from '@/finance/model/client-credit-rules.ts';
import { nameCorrectionCredit, passCredits } from '@/finance/model/excess-credits.ts';
import { enteredIdOf, nameCopy } from '@/finance/model/moved-payments.ts';
import { countPaidBefore, countTowards, type PaidBefore, totalOwed } from '@/finance/model/paid-before.ts';
import { deriveChargeStatus, isPaymentReversal } from '@/finance/model/receivable-rules.ts';
import {
  type ClientCredit,
  createClientCredit,
  createPayment,
  type Installment,
  type Payment,
} from '@/finance/model/receivables.ts';
import { createId } from '@/lib/ids.ts';
import { fromCents, sumMoney, toCents } from '@/lib/money.ts';
import type { BatchAmounts } from './batch-amounts.ts';
import { allocateBatchInstallments, distributeAcrossEncounters } from './batch-installments.ts';
import { type BatchTerms, resolveBatchReceipt } from './batch-receipt.ts';
import type { Encounter } from './encounter.ts';
import { receivedSoFar } from './finalize-financials.ts';
import { billingTypeOf, type Payer, toSnapshotParcels } from './planned-installments.ts';

export interface BatchedEncounter {
  encounter: Encounter;
  /**
   * What the visit costs before the batch's discount; also the weight by which the batch's amounts
   * are spread over the visits.
   */
  total: number;
}

export interface BatchBillInput extends BatchTerms, Payer {
  visits: readonly BatchedEncounter[];
  amounts: BatchAmounts;
  /** On which the visits were billed before they were reopened. */
  earlier: readonly ChargeRecords[];
  /** Whether what was paid on them pays the batch; it does unless refused. */
  reuseReopenedPayments?: boolean | undefined;
  /**
   * Stored on both the batch and the charge, and repeated in the summary.
   */
  idempotencyKey: string;
  actor: { id: string; login?: string | undefined };
  now: string;
}

export interface BatchBill {
  batch: BatchClose;
  charge: Charge;
  installments: Installment[];
  payments: Payment[];
  /** Of the payments, what comes in with the closing. */
  receivedNow: number;
  /**
   * Those carried over from the earlier charges, then at most one that this closing creates.
   */
  credits: ClientCredit[];
  /** With how each visit remembers its part. */
  closed: { encounter: Encounter; financialSnapshot: EncounterFinancialSnapshot }[];
  /** For the audit trail. */
  summary: Readonly<Record<string, unknown>>;
}

/** Turns the bill of several visits into records. */
export function buildBatchBill(input: BatchBillInput): BatchBill {
  const { amounts, earlier, actor, idempotencyKey, now } = input;
  const { netAmount } = amounts;
  const owner = { clientId: input.clientId, clientName: input.clientName };
  const paidBefore = countPaidBefore(earlier);
  const preservedAmount = paidBefore.alreadyPaid;
  const before = countTowards(netAmount, paidBefore, input.reuseReopenedPayments);
  // The part of the client's unused credit that the new bill takes as payment: with 50 unused
  // before and 20 after counting, 30 is drawn. `moveCredits` must withdraw the same amount, or the
  // money would count twice.
  const fromCredit = sumMoney([paidBefore.unusedCredit, -before.unusedCredit]);
  const totalAmount = totalOwed(netAmount, before);
  // Capped at what is owed: 130 paid towards 100 applies 100 and leaves 30 over. The installments
  // and the charge's paid amount count only this part, although the payments are copied in full.
  const appliedAmount = fromCents(toCents(before.alreadyPaid) - toCents(overpaymentOf(netAmount, before)));
  // Everything that came in, less what the bill uses: 100 preserved and 30 drawn from credit, with
  // 120 applied, leave 10 for a new credit.
  const creditAmount = sumMoney([preservedAmount, fromCredit, -appliedAmount]);
  // Kept from going below 0 because the applied amount may exceed the total by the one cent that
  // `overpaymentOf` lets go.
  const leftOpen = Math.max(0, toCents(totalAmount) - toCents(appliedAmount));
  const receipt = resolveBatchReceipt(input, netAmount, { hasPreserved: appliedAmount > 0, now });
  const chargeId = createId('charge');
  // The spread comes first so that the values worked out here replace the caller's, above all the
  // resolved collection mode. The receipt is cut to what is open: with 100 owed, 60 applied and
  // 100 requested, only 40 comes in.
  const { installments, payments: receipts } = allocateBatchInstallments({
    ...input,
    charge: { ...owner, id: chargeId },
    collectionMode: receipt.collectionMode,
    before: { ...before, alreadyPaid: appliedAmount },
    paidBeforeAt: lastReceivedAt(earlier.flatMap(({ payments }) => payments)) ?? now,
    receivedNow: fromCents(Math.min(toCents(receipt.requestedReceivedNow), leftOpen)),
  });
  // Each earlier charge is handled by itself, so its reversals and differences are matched only
  // with its own payments.
  const moved = earlier.map((records) => movePayments(records, chargeId, actor, now));
  // Interest that became the client's credit is no part of the new bill.
  const isLeft = ([, difference]: readonly [string, number]) =>
    input.reuseReopenedPayments !== false || difference < 0;
  // If reuse is refused, only reductions stay: of the differences 5 and -10, just -10 goes onto
  // the new charge.
  const differences = moved.flatMap((each) => each.differences).filter(isLeft);
  // Summed from the payments actually made, not from the request, because installments that take
  // no receipt may leave part of it unbooked.
  const receivedNow = sumMoney(receipts.map(({ amount }) => amount));
  const paidAmount = sumMoney([appliedAmount, receivedNow]);
  const discount = describeDiscount(amounts);
  const batch = buildBatch(input, chargeId);
  // The charge belongs to the batch and not to one visit, hence no `encounterId`. Its
  // `totalAmount` can differ from `netAmount`, since it includes what the earlier payments changed
  // about the amount owed.
  const charge: Charge = {
    id: chargeId,
    schemaVersion: CHARGE_SCHEMA_VERSION,
    encounterId: null,
    batchCloseId: batch.id,
    ...owner,
    idempotencyKey,
    source: 'batch_finalize',
    billingType: billingTypeOf(installments.length),
    installmentCount: installments.length,
    ...discount,
    totalAmount,
    ...(differences.length > 0 && { paymentDifferences: Object.fromEntries(differences) }),
    paidAmount,
    status: deriveChargeStatus({ status: 'pending', paidAmount, totalAmount }),
    dueAt: input.installments[0]?.dueAt ?? null,
    notes: input.notes ?? '',
    createdAt: now,
    updatedAt: now,
  };
  const credit = creditAmount > 0 ? buildCredit(input, batch, creditAmount) : null;
  const paymentCondition = input.paymentCondition?.trim() ?? '';
  return {
    batch,
    charge,
    installments,
    payments: [...moved.flatMap((each) => each.payments), ...receipts],
    receivedNow,
    credits: [...moveCredits(input, chargeId, fromCredit), ...(credit ? [credit] : [])],
    closed: describeParts(input, charge, {
      paymentCondition,
      settlementMode: receipt.settlementMode,
    }),
    summary: {
      ...receipt,
      ...discount,
      ...owner,
      batchNumber: batch.batchNumber,
      chargeId,
      totalAmount,
      installmentCount: installments.length,
      paymentMethod: input.paymentMethod,
      paymentCondition,
      autoSettle: input.autoSettle,
      totalPaidAmount: paidAmount,
      preservedPaidAmount: preservedAmount,
      overpaymentAmount: creditAmount,
      clientCreditId: credit?.id ?? null,
      idempotencyKey,
    },
  };
}

/** What was paid above the new amount; a cent of it is let go. */
export function overpaymentOf(netAmount: number, before: PaidBefore): number {
  // Compared in whole cents: 100.01 paid towards 100.00 gives 0, while 100.02 gives 0.02. Paying
  // too little gives 0 as well.
  const excess = toCents(before.alreadyPaid) - toCents(totalOwed(netAmount, before));
  return excess > 1 ? fromCents(excess) : 0;
}

function buildBatch(input: BatchBillInput, chargeId: string): BatchClose {
  const { visits, amounts, clientId, clientName, idempotencyKey, actor, now } = input;
  const id = createId('batch');
  const batch = createBatchClose({
    id,
    batchNumber: buildBatchNumber(id),
    clientId,
    clientName,
    encounterIds: visits.map(({ encounter }) => encounter.id),
    totalAmount: amounts.netAmount,
    ...describeDiscount(amounts),
    idempotencyKey,
    executedByUserId: actor.id,
    now,
  });
  // The batch is complete from the start, as its charge is built in the same step.
  return { ...batch, chargeId, status: 'completed', completedAt: now };
}

function describeDiscount(amounts: BatchAmounts) {
  const { grossAmount, discountAmount, netAmount, discountMode, discountValue, discountReason } = amounts;
  const given = { discountMode, discountValue, discountReason };
  // A discount that comes to nothing, such as 10 percent of 0, leaves no mode, value or reason
  // behind.
  const none = { discountMode: null, discountValue: 0, discountReason: null };
  return { grossAmount, discountAmount, netAmount, ...(discountAmount > 0 ? given : none) };
}

/**
 * All of them, also what became credit or was given back: the money came in and went out on its days, and the charge that
 * told so goes out of use.
 */
function movePayments(
  { charge, payments }: ChargeRecords,
  chargeId: string,
  actor: BatchBillInput['actor'],
  now: string,
) {
  const kept = payments.filter(({ deletedAt }) => !deletedAt);
  // Maps the old id of each payment to the id of its copy. Reversals are left out because their
  // ids are derived from the copy they reverse.
  const moved = new Map(
    kept
      .filter((payment) => !isPaymentReversal(payment))
      .map((payment) => [payment.id, nameCopy(payment, chargeId)]),
  );
  const made = kept.flatMap((payment): Payment[] => {
    // A reversal must point to the copy, not to the old payment. If the payment it reverses was
    // deleted or isn't among these, no id results and the reversal is dropped, so none is left
    // without its counterpart.
    const reversalOfPaymentId = moved.get(payment.reversalOfPaymentId ?? '') ?? null;
    const id = moved.get(payment.id) ?? (reversalOfPaymentId && `payment_reversal_${reversalOfPaymentId}`);
    if (!id) return [];
    const note = `Reaproveitado da cobrança ${payment.chargeId} após reabertura do lote.`;
    const created = createPayment({
      id,
      chargeId,
      amount: payment.amount,
      method: payment.method,
      receivedAt: payment.receivedAt,
      notes: appendNoteLine(payment.notes, note),
      reversalOfPaymentId,
      enteredAs: enteredIdOf(payment),
      actorId: actor.id,
      actorLogin: actor.login ?? actor.id,
      now,
    });
    return [created];
  });
  // The differences are keyed by payment id and need the new ids too; one whose payment wasn't
  // copied is dropped.
  const differences = Object.entries(charge.paymentDifferences ?? {}).flatMap(([id, difference]) => {
    const movedId = moved.get(id);
    return movedId ? [[movedId, difference] as const] : [];
  });
  return { payments: made, differences };
}

/** The payments that they came of count on the new charge, which takes back what it needs. */
function moveCredits(
  { earlier, now, ...input }: BatchBillInput,
  chargeId: string,
  needed: number,
): ClientCredit[] {
  const moved = earlier
    .flatMap((records) => passCredits(records, input))
    .map((credit) => ({ ...credit, originChargeId: chargeId }));
  // Credits that the withdrawal returns replace their moved versions by id; the others stay as
  // they moved. The order and number of the credits don't change.
  const lowered = new Map(withdrawClientCredits(moved, needed, now).map((credit) => [credit.id, credit]));
  return moved.map((credit) => lowered.get(credit.id) ?? credit);
}

function buildCredit(
  input: BatchBillInput,
  { batchNumber, chargeId }: BatchClose,
  amount: number,
): ClientCredit {
  const { visits, clientId, clientName, earlier, now } = input;
  // Leaving the choice undefined counts as reuse, so only an explicit `false` words the credit as
  // payments not reused. The same flag goes into the credit's id.
  const isExcess = input.reuseReopenedPayments !== false;
  const cause = isExcess ? 'preservados acima do novo total' : 'não reaproveitados';
  return createClientCredit({
    id: nameCorrectionCredit(earlier, { isExcess }),
    clientId,
    clientName,
    originChargeId: chargeId ?? '',
    originEncounterId: visits[0]?.encounter.id ?? null,
    amount,
    reason: `Crédito gerado por regravação de lote com pagamentos ${cause}. Lote ${batchNumber}.`,
    now,
  });
}

function describeParts(
  input: BatchBillInput,
  charge: Charge,
  terms: Pick<EncounterFinancialSnapshot, 'paymentCondition' | 'settlementMode'>,
): BatchBill['closed'] {
  const { visits, clientId, clientName, installments, installmentIntervalDays = 30, now } = input;
  const totals = visits.map(({ total }) => total);
  // Both amounts are spread by the same weights, and the last visit that costs anything takes the
  // odd cents. For visits of 100 and 200, a charge of 270 gives 90 and 180, and 100 paid gives
  // 33.33 and 66.67, so the parts add up to the charge again.
  const netShares = distributeAcrossEncounters(charge.totalAmount, totals);
  const paidShares = distributeAcrossEncounters(charge.paidAmount, totals);
  // Shared by all visits: the parcels, due date and payment terms are those of the whole batch,
  // not of one visit's part.
  const snapshot = {
    ...createEncounterFinancialSnapshot(clientId, clientName, 'batch_finalize'),
    ...terms,
    chargeId: charge.id,
    paymentMethod: input.paymentMethod,
    billingType: charge.billingType,
    installmentsCount: charge.installmentCount,
    firstDueAt: charge.dueAt ?? '',
    installmentIntervalDays,
    parcels: toSnapshotParcels(installments, input),
    notes: charge.notes,
    createdAt: now,
  };
  return visits.map(({ encounter, total }, index) => {
    // Open is what the visit still costs after the batch's discount.
    const received = receivedSoFar(netShares[index] ?? 0, paidShares[index] ?? 0);
    // `totalAmount` stays the visit's own cost without the discount, 100 in the example above,
    // while the received part is worked out from its share of 90.
    return { encounter, financialSnapshot: { ...snapshot, ...received, totalAmount: total } };
  });
}
