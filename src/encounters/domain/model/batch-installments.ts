import type { PlannedInstallment } from '@/finance/model/charge.ts';
import { carryOver, type PaidBefore } from '@/finance/model/paid-before.ts';
import type { Installment, Payment } from '@/finance/model/receivables.ts';
import { localDateOf } from '@/lib/dates.ts';
import { fromCents, sumCents, toCents } from '@/lib/money.ts';
import {
  type BillingTerms,
  buildInstallment,
  buildInstallmentPayment,
  dueDateNoonIso,
  type Payer,
  settlesAtOnce,
} from './planned-installments.ts';

export type CollectionMode = 'open' | 'receive_now';

export interface BatchInstallmentsInput extends BillingTerms {
  charge: Payer & { id: string };
  installments: readonly PlannedInstallment[];
  collectionMode: CollectionMode;
  /** What the earlier payments cover, and what they changed about the amount. */
  before: PaidBefore;
  /** When the last of them came in. */
  paidBeforeAt: string;
  /** What comes in with the closing. */
  receivedNow: number;
  actor: { id: string; login?: string | undefined };
}

export interface BilledInstallments {
  installments: Installment[];
  /** For what comes in with the closing. */
  payments: Payment[];
}

/** Fills the installments in their order, with the earlier payments first. */
export function allocateBatchInstallments(input: BatchInstallmentsInput): BilledInstallments {
  const { charge, installments: planned, paymentMethod, now } = input;
  const today = localDateOf(now);
  const total = planned.length;
  let preservedLeft = toCents(input.before.alreadyPaid);
  let receivedLeft = toCents(input.receivedNow);
  const payments: Payment[] = [];
  const asked = planned.map((plan, index) =>
    buildInstallment(charge, plan, { number: index + 1, total }, now),
  );
  const installments = carryOver(asked, input.before).flatMap((open, index) => {
    const plan = planned[index];
    if (!plan) return [];
    const due = toCents(open.totalDue);
    const fromPreserved = Math.min(due, preservedLeft);
    const isPaidAtOnce = settlesAtOnce(plan, paymentMethod, today);
    const takesReceipt =
      input.autoSettle || plan.autoSettle || input.collectionMode === 'receive_now' || isPaidAtOnce;
    const received = takesReceipt ? Math.min(due - fromPreserved, receivedLeft) : 0;
    preservedLeft -= fromPreserved;
    receivedLeft -= received;
    const paid = fromPreserved + received;
    // One that an earlier discount covers is paid as well.
    if (paid === 0 && due > 0) return open;
    const receivedAt = isPaidAtOnce && !plan.wasOwed ? dueDateNoonIso(plan.dueAt, now) : now;
    const installment: Installment = {
      ...open,
      paidAmount: fromCents(paid),
      paidAt: received > 0 ? receivedAt : input.paidBeforeAt,
      status: paid >= due ? 'paid' : 'partial',
    };
    if (received > 0) {
      const receipt = { method: plan.paymentMethod ?? paymentMethod, receiver: input.actor, now };
      payments.push(buildInstallmentPayment(installment, fromCents(received), RECEIPT_NOTE, receipt));
    }
    return installment;
  });
  return { installments, payments };
}

const RECEIPT_NOTE = 'Recebimento registrado no fechamento em lote.';

/**
 * Spreads an amount of the batch over its encounters by what each costs. The last one that costs anything takes
 * the odd cents.
 */
export function distributeAcrossEncounters(amount: number, totals: readonly number[]): number[] {
  const weights = totals.map((total) => Math.max(0, toCents(total)));
  const sum = sumCents(totals.map((total) => Math.max(0, total)));
  const cents = toCents(amount);
  const shares = weights.map((weight) => (sum > 0 ? Math.floor((cents * weight) / sum) : 0));
  const last = weights.findLastIndex((weight) => weight > 0);
  const odd = cents - shares.reduce((total, share) => total + share, 0);
  return shares.map((share, index) => fromCents(index === last ? share + odd : share));
}
