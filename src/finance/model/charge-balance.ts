import { localDateOf } from '@/lib/dates.ts';
import { fromCents, sumCents, sumMoney, toCents } from '@/lib/money.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import type { Charge } from './charge.ts';
import { sumCreditsFromCharge, withdrawClientCredits } from './client-credit-rules.ts';
import {
  deriveChargeStatus,
  distributePaidAmountOverInstallments,
  hasEffectivePayments,
  isInstallmentPayable,
  isPaymentReversal,
  listEffectivePayments,
  sumEffectivePayments,
} from './receivable-rules.ts';
import {
  type ClientCredit,
  createInstallment,
  createPayment,
  type Installment,
  type Payment,
} from './receivables.ts';
import { isInForce } from './supersession.ts';

/** A charge with everything that hangs off it. */
export interface ChargeRecords {
  charge: Charge;
  /** All of them, in any state and order. */
  installments: readonly Installment[];
  /** All of them, reversals included. */
  payments: readonly Payment[];
  /** Credits that come from other charges are passed over. */
  credits: readonly ClientCredit[];
}

export interface ChargeBalance {
  /** The charge with the total, paid amount, status and count of installments that hold by its payments. */
  charge: Charge;
  /** Money received for the charge that did not become the client's credit. It may exceed the total. */
  paidAmount: number;
  /** What the client still owes; nothing on a charge that was cancelled or replaced. */
  openAmount: number;
  /** The installments that take payments, by number. */
  installments: Installment[];
}

/**
 * What is paid on a charge, and which installments ask for the rest. The stored amounts alone can't tell: after
 * two devices took a payment each they are those of the later device, and a visit billed anew stores only what
 * its earlier payments left open, which is too little once such a payment is reversed.
 */
export function balanceOfCharge(records: ChargeRecords, now = new Date().toISOString()): ChargeBalance {
  const { payments } = records;
  const stored = listPayableInstallments(records.installments);
  const charge = withFeesBesideTotal(settleCharge(records), stored);
  const { paidAmount } = charge;
  if (!isInForce(charge)) return { charge, paidAmount, openAmount: 0, installments: stored };

  const owed = fromCents(Math.max(0, toCents(charge.totalAmount) - toCents(paidAmount)));
  if (stored.length === 0 && payments.length === 0)
    return { charge, paidAmount, openAmount: owed, installments: [] };
  // Without any payment record the stored amounts are all there is to go by, on a bill of early versions.
  // But of two devices that corrected the bill each made installments.
  const isAskedTwice = !isLegacy(charge) && toCents(paidAmount) === 0 && sumOpenParts(stored) > owed;
  if ((payments.length === 0 && !isAskedTwice) || sumOpenParts(stored) === owed)
    return { charge, paidAmount, openAmount: sumOpenParts(stored), installments: stored };

  const asking = askForReversedMoney({ ...records, charge }, stored, paidAmount, now);
  const paidAt = lastReceivedAt(payments) ?? now;
  const installments = spreadOverInstallments(asking, charge.totalAmount, paidAmount, paidAt, now);
  return {
    charge: asking === stored ? charge : withInstallmentCount(charge, asking.length),
    paidAmount,
    openAmount: sumOpenParts(installments),
    installments,
  };
}

/**
 * A bill's total knows nothing of its installments' card fees. They are owed like the rest: the first payment
 * stores a total that holds them, as it holds interest. Whoever had paid the bare total by then owes none.
 */
function withFeesBesideTotal(charge: Charge, payable: readonly Installment[]): Charge {
  const feeCents = sumCents(payable.map(({ feeAmount }) => feeAmount));
  const [totalCents, paidCents] = [toCents(charge.totalAmount), toCents(charge.paidAmount)];
  const withFeesCents = totalCents + feeCents;
  // Interest is a fee of its installment, too, but the total has it already.
  const areBesideTotal = sumCents(payable.map(({ totalDue }) => totalDue)) === withFeesCents;
  if (feeCents <= 0 || !areBesideTotal) return charge;
  // Fees that were paid may add up to more than an installment that nobody has paid, or whose money was given back: until the
  // bill is settled anew, that still stands on its installment.
  const isHeld = sumCents(payable.map(({ paidAmount }) => paidAmount)) <= paidCents;
  const isBareTotalPaid = paidCents >= totalCents && isHeld && payable.every(isPaidButForFee);
  const owedCents = isBareTotalPaid ? Math.min(paidCents, withFeesCents) : withFeesCents;
  return withPaidAmount({ ...charge, totalAmount: fromCents(owedCents) }, charge.paidAmount);
}

function isPaidButForFee({ totalDue, feeAmount, paidAmount }: Installment): boolean {
  return toCents(paidAmount) >= toCents(totalDue) - toCents(feeAmount);
}

/** For figures that need no installments: the charge with the paid amount and status that hold by its payments. */
export function settleCharge(records: Omit<ChargeRecords, 'installments'>): Charge {
  return withPaidAmount(records.charge, paidOnCharge(records));
}

/**
 * Spreads what is paid on a charge over its payable installments. Where they ask for less than its total, earlier
 * money covered the difference and must not pay them as well; where they ask for more, the oldest ones give way,
 * so that what was agreed last stays.
 */
export function spreadOverInstallments(
  payable: readonly Installment[],
  totalAmount: number,
  paidAmount: number,
  paidAt: string,
  now: string,
): Installment[] {
  const dueCents = sumCents(payable.map((installment) => installment.totalDue));
  let excessCents = dueCents - toCents(totalAmount);
  const coveredBeforeCents = Math.max(0, -excessCents);
  const reductions = new Map<string, number>();
  for (const { id, totalDue } of payable.toSorted((a, b) => compareCodeUnits(a.createdAt, b.createdAt))) {
    const reductionCents = Math.min(toCents(totalDue), Math.max(0, excessCents));
    excessCents -= reductionCents;
    reductions.set(id, reductionCents);
  }
  const fitting = payable.map((installment) => {
    const reductionCents = reductions.get(installment.id) ?? 0;
    if (reductionCents === 0) return installment;
    return {
      ...installment,
      amount: fromCents(Math.max(0, toCents(installment.amount) - reductionCents)),
      totalDue: fromCents(toCents(installment.totalDue) - reductionCents),
    };
  });
  const spreadCents = toCents(paidAmount) - coveredBeforeCents;
  return distributePaidAmountOverInstallments(fitting, fromCents(spreadCents), paidAt, now);
}

export function listPayableInstallments(installments: readonly Installment[]): Installment[] {
  return installments.filter(isInstallmentPayable).sort((a, b) => a.installmentNumber - b.installmentNumber);
}

/** The part of an installment that nobody has paid yet. */
export function openPartOf(installment: Pick<Installment, 'totalDue' | 'paidAmount'>): number {
  return fromCents(Math.max(0, toCents(installment.totalDue) - toCents(installment.paidAmount)));
}

/**
 * The payment that stands for what a client paid before payments were recorded. It has to be stored with the
 * charge's first payment of any kind: from then on payment records alone say what is paid.
 */
export function createOpeningPayment(records: ChargeRecords, now: string): Payment | null {
  const { charge, installments, payments, credits } = records;
  // Any later charge has its payments stored; where they are missing they are still on their way here.
  if (!isLegacy(charge) || payments.length > 0 || toCents(charge.paidAmount) <= 0) return null;
  const paidTimes = installments.map((installment) => installment.paidAt ?? '').sort();
  return createPayment({
    id: `payment_opening_${charge.id}`,
    chargeId: charge.id,
    amount: fromCents(toCents(charge.paidAmount) + toCents(sumCreditsFromCharge(credits, charge.id))),
    method: 'other',
    receivedAt: paidTimes.at(-1) || charge.createdAt,
    notes: 'Valor recebido antes do histórico de pagamentos.',
    actorId: 'system',
    actorLogin: 'system',
    now,
  });
}

function isLegacy({ idempotencyKey }: Charge): boolean {
  return idempotencyKey.trim() === '';
}

/** Whether anybody ever paid on the charge and nobody gave it back: then it can't be cancelled. */
export function hasReceivedMoney({ charge, payments }: Pick<ChargeRecords, 'charge' | 'payments'>): boolean {
  return payments.length === 0 ? toCents(charge.paidAmount) > 0 : hasEffectivePayments(payments);
}

/** Credit that came of money which was given back since. */
export function uncoveredCreditOf({
  charge,
  payments,
  credits,
}: Pick<ChargeRecords, 'charge' | 'payments' | 'credits'>): number {
  const granted = toCents(sumCreditsFromCharge(credits, charge.id));
  return fromCents(Math.max(0, granted - toCents(sumEffectivePayments(payments))));
}

/** Takes such credit back from the client, but for what is used of it. */
export function withdrawUncovered(
  records: Pick<ChargeRecords, 'charge' | 'payments' | 'credits'>,
  now: string,
): ClientCredit[] {
  const uncovered = records.payments.length > 0 ? uncoveredCreditOf(records) : 0;
  return uncovered > 0 ? withdrawClientCredits(records.credits, uncovered, now) : [];
}

function paidOnCharge({ charge, payments, credits }: Omit<ChargeRecords, 'installments'>): number {
  if (payments.length === 0) return Math.max(0, fromCents(toCents(charge.paidAmount)));
  const creditCents = toCents(sumCreditsFromCharge(credits, charge.id));
  return fromCents(Math.max(0, toCents(sumEffectivePayments(payments)) - creditCents));
}

export function sumOpenParts(installments: readonly Installment[]): number {
  return sumMoney(installments.map(openPartOf));
}

export function lastReceivedAt(payments: readonly Payment[]): string | undefined {
  return listEffectivePayments(payments)
    .map((payment) => payment.receivedAt)
    .sort()
    .at(-1);
}

/**
 * Adds an installment for money that had covered a part of the charge and was given back: no stored one asks
 * for it. Nor does any where another device cancelled the charge without knowing of its payment.
 */
function askForReversedMoney(
  { charge, installments, payments }: ChargeRecords,
  payable: Installment[],
  paidAmount: number,
  now: string,
): Installment[] {
  const dueCents = sumCents(payable.map((installment) => installment.totalDue));
  const missingCents = toCents(charge.totalAmount) - dueCents - toCents(paidAmount);
  const isAskedFor = payable.length > 0 && !payments.some(isPaymentReversal);
  if (missingCents <= 0 || isAskedFor) return payable;

  const installmentNumber = (payable.at(-1)?.installmentNumber ?? 0) + 1;
  const added = createInstallment({
    id: freeInstallmentId(charge.id, installmentNumber, installments),
    chargeId: charge.id,
    clientId: charge.clientId,
    clientName: charge.clientName,
    installmentNumber,
    totalInstallments: installmentNumber,
    amount: fromCents(missingCents),
    dueAt: charge.dueAt || localDateOf(now),
    now,
  });
  const totalInstallments = payable.length + 1;
  return [...payable, added].map((installment) => ({ ...installment, totalInstallments }));
}

/** Two devices that add the same installment must give it the same id, or the client would owe it twice. */
function freeInstallmentId(chargeId: string, number: number, stored: readonly Installment[]): string {
  const taken = new Set(stored.map((installment) => installment.id));
  let suffix = number;
  while (taken.has(`inst_${chargeId}_${suffix}`)) suffix += 1;
  return `inst_${chargeId}_${suffix}`;
}

function withPaidAmount(charge: Charge, paidAmount: number): Charge {
  const paid = { ...charge, paidAmount };
  return { ...paid, status: deriveChargeStatus(paid) };
}

function withInstallmentCount(charge: Charge, installmentCount: number): Charge {
  return { ...charge, installmentCount, billingType: installmentCount > 1 ? 'installment' : 'single' };
}
