import { localDateOf, localNoonIso } from '@/lib/dates.ts';
import { fromCents, sumMoney, toCents } from '@/lib/money.ts';
import type { Charge } from './charge.ts';
import { type ChargeStatus, type InstallmentStatus, isLiveInstallmentStatus } from './receivable-labels.ts';
import type { Installment, Payment } from './receivables.ts';
import { isFinancialRecordSuperseded, isInForce, type Supersession } from './supersession.ts';

export function isChargeOpen(charge: Pick<Charge, 'status'>): boolean {
  return charge.status !== 'paid' && charge.status !== 'cancelled';
}

export function chargeHasPayments(charge: Pick<Charge, 'status' | 'paidAmount'>): boolean {
  return charge.paidAmount > 0 || charge.status === 'paid' || charge.status === 'partial';
}

export function isInstallmentPayable(installment: Pick<Installment, 'status'> & Supersession): boolean {
  return isLiveInstallmentStatus(installment.status) && !isFinancialRecordSuperseded(installment);
}

/**
 * Amounts are compared in cents: 50.10 + 50.20 is stored as 100.30000000000001, and a client who pays 100.30
 * owes nothing more.
 */
export function deriveChargeStatus(
  charge: Pick<Charge, 'status' | 'paidAmount' | 'totalAmount'>,
): ChargeStatus {
  if (charge.status === 'cancelled') return 'cancelled';
  return statusFromAmounts(charge.paidAmount, charge.totalAmount) ?? 'pending';
}

/** Overdue from the clinic's next day on: by the date in UTC, what is due today would be late by nine in the evening. */
export function deriveInstallmentStatus(
  installment: Pick<Installment, 'status' | 'paidAmount' | 'totalDue' | 'dueAt'>,
  now: string,
): InstallmentStatus {
  if (installment.status === 'cancelled') return 'cancelled';
  const overdue = installment.dueAt !== '' && installment.dueAt < localDateOf(now);
  return statusFromAmounts(installment.paidAmount, installment.totalDue) ?? (overdue ? 'overdue' : 'open');
}

function statusFromAmounts(paid: number, due: number): 'paid' | 'partial' | null {
  if (toCents(paid) >= toCents(due)) return 'paid';
  return toCents(paid) > 0 ? 'partial' : null;
}

export function isPaymentReversal(payment: Pick<Payment, 'entryType'>): boolean {
  return payment.entryType === 'reversal';
}

/** The payments that still stand: neither reversals nor what a reversal took back. */
export function listEffectivePayments(payments: readonly Payment[]): Payment[] {
  const kept = payments.filter(({ deletedAt }) => !deletedAt);
  const reversedIds = new Set(kept.filter(isPaymentReversal).map((reversal) => reversal.reversalOfPaymentId));
  return kept.filter((payment) => !isPaymentReversal(payment) && !reversedIds.has(payment.id));
}

export function sumEffectivePayments(payments: readonly Payment[]): number {
  return sumMoney(listEffectivePayments(payments).map((payment) => payment.amount));
}

export function hasEffectivePayments(payments: readonly Payment[]): boolean {
  return toCents(sumEffectivePayments(payments)) > 0;
}

interface PaymentApplicationInput {
  totalAmountCents: number;
  previousPaidCents: number;
  paymentAmountCents: number;
}

export interface PaymentApplication {
  /** What the charge counts as paid afterwards, earlier payments included. */
  appliedPaidCents: number;
  overpaymentCents: number;
  remainingBeforePaymentCents: number;
}

export function computePaymentApplication(input: PaymentApplicationInput): PaymentApplication {
  const { totalAmountCents, previousPaidCents, paymentAmountCents } = input;
  const paidCents = previousPaidCents + paymentAmountCents;
  return {
    appliedPaidCents: Math.min(paidCents, totalAmountCents),
    overpaymentCents: Math.max(0, paidCents - totalAmountCents),
    remainingBeforePaymentCents: Math.max(0, totalAmountCents - previousPaidCents),
  };
}

/** A day picked in a form becomes noon of that day; a full time stays. */
export function toReceivedAtTimestamp(received: string | null | undefined, fallback: string): string {
  if (!received) return fallback;
  return received.includes('T') ? received : localNoonIso(received);
}

/**
 * Spreads all that was paid on a charge over its installments, the first ones first whatever their due dates.
 * Money beyond their sum belongs to none of them. Whatever was paid of an installment before keeps its date.
 */
export function distributePaidAmountOverInstallments(
  installments: readonly Installment[],
  paidAmount: number,
  paidAt: string,
  now: string,
): Installment[] {
  let remainingCents = Math.max(0, toCents(paidAmount));
  return [...installments]
    .sort((a, b) => a.installmentNumber - b.installmentNumber)
    .map((installment) => {
      if (installment.status === 'cancelled') return { ...installment, updatedAt: now };
      const shareCents = Math.min(toCents(installment.totalDue), remainingCents);
      remainingCents -= shareCents;
      const isUnchanged = shareCents === toCents(installment.paidAmount);
      const filled = {
        ...installment,
        paidAmount: fromCents(shareCents),
        paidAt: shareCents > 0 ? (isUnchanged && installment.paidAt) || paidAt : null,
        updatedAt: now,
      };
      return { ...filled, status: deriveInstallmentStatus(filled, now) };
    });
}

/** The charge that stands for an encounter billed more than once: the one that holds the money, else the newest. */
export function pickPrimaryEncounterCharge(charges: readonly Charge[]): Charge | null {
  const active = charges.filter(isInForce);
  const paid = active.filter(chargeHasPayments);
  return (paid.length > 0 ? paid : active).reduce<Charge | null>(
    (best, charge) => (best === null || outranks(charge, best) ? charge : best),
    null,
  );
}

function outranks(charge: Charge, other: Charge): boolean {
  if (charge.paidAmount !== other.paidAmount) return charge.paidAmount > other.paidAmount;
  return charge.createdAt > other.createdAt;
}

/** Charges that bill an encounter a second time. One that holds money is never among them. */
export function findRedundantEncounterCharges(charges: readonly Charge[]): Charge[] {
  const candidates = charges.filter((charge) => !charge.ownerSplitGroupId && isInForce(charge));
  const primary = pickPrimaryEncounterCharge(candidates);
  return candidates.filter((charge) => charge !== primary && !chargeHasPayments(charge));
}
