import type { PlannedInstallment, SnapshotParcel } from '@/finance/model/charge.ts';
import {
  type BillingType,
  isImmediatePaymentMethod,
  type PaymentMethod,
} from '@/finance/model/receivable-labels.ts';
import {
  createInstallment,
  createPayment,
  type Installment,
  type Payment,
} from '@/finance/model/receivables.ts';
import { localDateOf, localNoonIso } from '@/lib/dates.ts';
import { sumMoney } from '@/lib/money.ts';

/** What holds for all installments of a charge, where one doesn't say otherwise. */
export interface BillingTerms {
  paymentMethod: PaymentMethod;
  /** Everything is paid while it is billed. */
  autoSettle?: boolean | undefined;
  now: string;
}

export interface Payer {
  clientId: string;
  clientName: string;
}

interface Receiver {
  id: string;
  login?: string | undefined;
}

/** Cash, PIX or a debit card on the due date or later: the money is there as the bill is made. */
export function isImmediateAndDue(method: PaymentMethod, dueAt: string, today: string): boolean {
  return isImmediatePaymentMethod(method) && dueAt.slice(0, 10) <= today;
}

/** `autoSettle` left open lets the method decide; `false` keeps a PIX that is due today open. */
export function settlesAtOnce(
  planned: PlannedInstallment,
  defaultMethod: PaymentMethod,
  today: string,
): boolean {
  if (planned.autoSettle === false) return false;
  return isImmediateAndDue(planned.paymentMethod ?? defaultMethod, planned.dueAt, today);
}

export function dueDateNoonIso(dueAt: string, fallback: string): string {
  return dueAt === '' ? fallback : localNoonIso(dueAt);
}

/** When an installment counts as paid while it is billed; null for one that stays open. */
export function settlementTimeOf(planned: PlannedInstallment, terms: BillingTerms): string | null {
  const { paymentMethod, autoSettle, now } = terms;
  if (!planned.wasOwed && settlesAtOnce(planned, paymentMethod, localDateOf(now)))
    return dueDateNoonIso(planned.dueAt, now);
  return autoSettle || planned.autoSettle ? now : null;
}

export function sumPlanned(installments: readonly PlannedInstallment[]): number {
  return sumMoney(installments.map(({ amount }) => amount));
}

export function billingTypeOf(installmentCount: number): BillingType {
  return installmentCount > 1 ? 'installment' : 'single';
}

/**
 * One installment of a new charge, still open. Its id follows from the charge's: two devices that bill the same
 * visit agree on it.
 */
export function buildInstallment(
  charge: Payer & { id: string },
  { amount, dueAt, feeAmount = 0 }: PlannedInstallment,
  { number, total }: { number: number; total: number },
  now: string,
): Installment {
  const installment = createInstallment({
    id: `inst_${charge.id}_${number}`,
    chargeId: charge.id,
    clientId: charge.clientId,
    clientName: charge.clientName,
    installmentNumber: number,
    totalInstallments: total,
    amount,
    dueAt,
    now,
  });
  if (feeAmount <= 0) return installment;
  return { ...installment, feeAmount, totalDue: sumMoney([amount, feeAmount]) };
}

export function settleInstallment(installment: Installment, paidAt: string | null): Installment {
  return paidAt === null
    ? installment
    : { ...installment, paidAmount: installment.totalDue, paidAt, status: 'paid' };
}

/** The money received for an installment while it was billed. */
export function buildInstallmentPayment(
  installment: Installment,
  amount: number,
  notes: string,
  { method, receiver, now }: { method: PaymentMethod; receiver: Receiver; now: string },
): Payment {
  const { chargeId, installmentNumber, totalInstallments } = installment;
  return createPayment({
    id: `payment_${installment.id}`,
    chargeId,
    amount,
    method,
    receivedAt: installment.paidAt ?? now,
    notes: `${notes} Parcela ${installmentNumber}/${totalInstallments}.`,
    actorId: receiver.id,
    actorLogin: receiver.login ?? receiver.id,
    now,
  });
}

export function toSnapshotParcels(
  installments: readonly PlannedInstallment[],
  { autoSettle = false, paymentMethod }: Omit<BillingTerms, 'now'>,
): SnapshotParcel[] {
  return installments.map((planned, index) => ({
    installmentNumber: index + 1,
    amount: planned.amount,
    dueAt: planned.dueAt,
    autoSettle: autoSettle || planned.autoSettle === true,
    paymentMethod: planned.paymentMethod ?? paymentMethod,
  }));
}
