import {
  type AgreedTerms,
  AT_ONCE,
  listAgreedAmounts,
  listKeptDays,
  NOTHING_AGREED,
  readSchedule,
} from '@/encounters/domain/model/agreed-terms.ts';
import {
  findUndatedLine,
  findWrongTerm,
  type InstallmentLine,
  splitInstallments,
} from '@/encounters/domain/model/installment-schedule.ts';
import {
  settlementTimeOf,
  settlesAtOnce,
  sumPlanned,
} from '@/encounters/domain/model/planned-installments.ts';
import { listUnpaid } from '@/encounters/domain/model/refinalization.ts';
import type { PlannedInstallment } from '@/finance/model/charge.ts';
import { coveredBefore, type PaidBefore } from '@/finance/model/paid-before.ts';
import { isImmediatePaymentMethod, type MoneyPaymentMethod } from '@/finance/model/receivable-labels.ts';
import { localDateOf, todayLocalDate } from '@/lib/dates.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { fromCents, sumMoney, toCents } from '@/lib/money.ts';

export const FINALIZE_PAYMENT_TYPES = {
  receivable: 'Gerar contas a receber',
  cash_sale: 'Recebimento imediato',
} as const;
export const FINALIZE_BILLING_TYPES = {
  single: 'Cobrança única',
  installment: 'Parcelado',
  recurring: 'Recorrente',
} as const;

/** The terms under which a visit is billed, as its closing dialog edits them. */
export interface FinalizeForm {
  paymentType: keyof typeof FINALIZE_PAYMENT_TYPES;
  method: MoneyPaymentMethod;
  paymentCondition: string;
  billingType: keyof typeof FINALIZE_BILLING_TYPES;
  /** A calendar date; empty for today. */
  firstDueAt: string;
  /** Says so where what stands in its field is no date: the bill would be due, or even paid, today. */
  unreadableDate: string;
  installmentsCount: number;
  installmentIntervalDays: number;
  /** Money changes hands while the visit is closed. */
  receivesNow: boolean;
  /** Before the visit was corrected; without due dates where it wasn't owed. */
  agreed: AgreedTerms;
  /** Null for all that is still owed. */
  receivedPart: number | null;
  notes: string;
}

/** What the visit comes to, and what its next bill counts as paid before. */
export interface BilledTotal extends PaidBefore {
  total: number;
}

/** What the client is to pay, now or later. */
export function owedOf(bill: BilledTotal): number {
  return fromCents(Math.max(0, toCents(bill.total) - toCents(coveredBefore(bill.total, bill))));
}

export interface FinalizePlan {
  /** They ask for the whole total, also where part of it was paid before: less would become a credit. */
  installments: readonly PlannedInstallment[];
  /** Those that can be edited; none where there is only one. */
  lines: readonly InstallmentLine[];
  /** Everything is paid while it is billed. */
  autoSettle: boolean;
  /** What closing the visit will book as received, and what it will leave open. */
  receivedNow: number;
  openAmount: number;
  error: string | undefined;
}

/** A line as somebody edited it; what nobody has touched, and isn't there, follows the bill's method. */
export type EditedLine = Pick<InstallmentLine, 'amount' | 'dueAt'> & Partial<InstallmentLine>;

/**
 * By the terms of a visit that was billed before and not paid. Proposed as a PIX of today, whose money is there at once, a debt
 * would be gone with every correction; by another method than agreed, once somebody puts that right on the day after.
 */
export function createFinalizeForm(earlier: Partial<AgreedTerms> = {}): FinalizeForm {
  const agreed = { ...NOTHING_AGREED, ...earlier };
  const { dueDates, method } = agreed;
  const worded = agreed.paymentCondition === AT_ONCE ? '' : agreed.paymentCondition;
  const { firstDueAt, count, intervalDays } = readSchedule(agreed);
  return {
    paymentType: 'receivable',
    method,
    paymentCondition: worded || (dueDates.length > 0 ? '' : AT_ONCE),
    billingType: dueDates.length > 1 ? 'installment' : 'single',
    firstDueAt,
    installmentsCount: count,
    installmentIntervalDays: intervalDays,
    unreadableDate: '',
    receivesNow: false,
    agreed,
    receivedPart: null,
    notes: '',
  };
}

/** Keeps together what belongs together, whichever of it was changed. */
export function changeFinalizeForm(form: FinalizeForm, change: Partial<FinalizeForm>): FinalizeForm {
  const changed = {
    ...form,
    ...(change.billingType === 'single' && { installmentsCount: 1 }),
    ...(change.billingType && followBillingType(form, change.billingType)),
    // Who typed what was received has received it, whatever becomes of the rest.
    ...(change.paymentType && {
      receivesNow: change.paymentType === 'cash_sale' || form.receivedPart !== null,
    }),
    ...(change.receivesNow !== undefined && { receivedPart: null }),
    ...change,
  };
  // A date that somebody typed stays.
  return changed.firstDueAt === proposeDueDate(form)
    ? { ...changed, firstDueAt: proposeDueDate(changed) }
    : changed;
}

/**
 * Paid after all, a debt is paid today. Thought better of, or to be a bank transfer, it is owed since its day, and so is what a
 * part payment leaves. One bill in place of installments is due with the first unpaid: with a paid one, it would be overdue.
 */
function proposeDueDate(form: FinalizeForm): string {
  const { dueDates, paidInstallments } = form.agreed;
  const today = todayLocalDate();
  const hasSeveral = hasSeveralInstallments(form);
  const isPaidInPart = form.receivedPart !== null && !hasSeveral;
  if (dueDates.length > 1 && hasSeveral) return dueDates[0] ?? today;
  const owedSince = dueDates[paidInstallments.length] ?? today;
  // Split only now, an old debt would have its next installment overdue at once.
  if (hasSeveral && owedSince < today) return today;
  return isStillOwed(form) || isPaidInPart ? owedSince : today;
}

/** Three installments that read "À vista" say what nobody agreed upon. */
function followBillingType(
  { paymentCondition }: FinalizeForm,
  billingType: FinalizeForm['billingType'],
): Partial<FinalizeForm> {
  if (billingType === 'single') return { paymentCondition: paymentCondition || AT_ONCE };
  return { paymentCondition: paymentCondition === AT_ONCE ? '' : paymentCondition };
}

export function hasSeveralInstallments({ billingType, installmentsCount }: FinalizeForm): boolean {
  return billingType !== 'single' && installmentsCount > 1;
}

/** Ticked for a card, a PIX of next week would count as received, with no checkbox left to untick. */
export function isReceivedNow(form: FinalizeForm): boolean {
  const { receivesNow, receivedPart, paymentType } = form;
  return paymentType === 'cash_sale' || (receivesNow && (receivedPart !== null || !isLeftToMethod(form)));
}

export function wasOwed({ agreed }: FinalizeForm): boolean {
  return agreed.dueDates.length > 0;
}

/** Of a first bill, cash, PIX or a debit card says by itself whether the money is there. */
export function isLeftToMethod(form: FinalizeForm): boolean {
  return isImmediatePaymentMethod(form.method) && !wasOwed(form);
}

/**
 * Until somebody says that it is paid now. A method alone says so of a first bill: of a corrected one, debts were gone once
 * their method or due date was put right.
 */
export function isStillOwed(form: FinalizeForm): boolean {
  return wasOwed(form) && !isReceivedNow(form);
}

/** What edited lines were made for: they hold until it changes. */
export function identifyFinalizePlan(form: FinalizeForm, { total }: BilledTotal): string {
  const { firstDueAt, installmentsCount, installmentIntervalDays, paymentType, billingType, receivedPart } =
    form;
  return JSON.stringify([
    total,
    receivedPart,
    firstDueAt,
    installmentsCount,
    installmentIntervalDays,
    paymentType,
    billingType === 'single',
  ]);
}

export function splitIntoLines(form: FinalizeForm, bill: BilledTotal): EditedLine[] {
  const { firstDueAt, installmentsCount: count, installmentIntervalDays: intervalDays } = form;
  const schedule = { total: bill.total, firstDueAt: firstDueAt || todayLocalDate(), count, intervalDays };
  const amounts = splitAmounts(form, bill);
  const days = keptDaysOf(form);
  return splitInstallments(schedule).map((line, place) => ({
    dueAt: days[place] ?? line.dueAt,
    amount: amounts[place] ?? line.amount,
  }));
}

/**
 * Planned anew, in equal parts of what is still owed, what was paid before being in the first: split too, R$ 520 more on a paid
 * bill of R$ 245 were asked for as R$ 137,50 now and R$ 382,50 next month. As agreed, a part payment is the first one's alone.
 */
function splitAmounts(form: FinalizeForm, bill: BilledTotal): readonly number[] {
  const { installmentsCount, receivedPart } = form;
  const known = receivedPart ? [receivedPart] : listKeptInstallments(form, bill);
  const isPlannedAnew = receivedPart || (known.length === 0 && keptDaysOf(form).length === 0);
  const covered = isPlannedAnew ? coveredBefore(bill.total, bill) : 0;
  const total = sumMoney([bill.total, -covered, -sumMoney(known)]);
  if (total <= 0) return [];
  const count = installmentsCount - known.length;
  const rest = splitInstallments({ total, count, firstDueAt: todayLocalDate(), intervalDays: 0 });
  const [first = 0, ...others] = [...known, ...rest.map(({ amount }) => amount)];
  return [sumMoney([covered, first]), ...others];
}

function keptDaysOf(form: FinalizeForm): readonly string[] {
  const { firstDueAt, installmentsCount: count, installmentIntervalDays: intervalDays } = form;
  return listKeptDays(form.agreed, { firstDueAt, count, intervalDays });
}

/** Split over paid installments too, a part of what a correction adds would be overdue at once for who paid on time. */
function listKeptInstallments(form: FinalizeForm, bill: BilledTotal): readonly number[] {
  const agreed = keptDaysOf(form).length > 0 ? listAgreedAmounts(form.agreed, bill.total) : [];
  if (agreed.length > 0) return agreed;
  const { paidInstallments: paid } = form.agreed;
  const paidCents = toCents(sumMoney(paid));
  // One of before an earlier correction still counts as paid once its payment was given back.
  const isCovered = paidCents <= toCents(coveredBefore(bill.total, bill));
  return isCovered && paid.length < form.installmentsCount && paidCents < toCents(bill.total) ? paid : [];
}

/** The one plan: what the review shows is what the bill will do. */
export function buildFinalizePlan(
  form: FinalizeForm,
  bill: BilledTotal,
  edited: readonly EditedLine[],
  now: string,
): FinalizePlan {
  const covered = coveredBefore(bill.total, bill);
  const lines = hasSeveralInstallments(form)
    ? edited.map((line, place) => ({
        ...line,
        paymentMethod: line.paymentMethod ?? form.method,
        autoSettle: isCovered(edited.slice(0, place + 1), covered) || isTicked(line, place, form, now),
        wasOwed: wasOwed(form),
      }))
    : [];
  const installments = lines.length > 0 ? lines : planSinglePayment(form, bill, now);
  const unpaid = listUnpaid(installments, covered);
  const booked = unpaid.filter(
    (planned) => settlementTimeOf(planned, { paymentMethod: form.method, now }) !== null,
  );
  const receivedNow = sumPlanned(booked);
  return {
    installments,
    lines,
    autoSettle: bill.total > 0 && installments.every(({ autoSettle }) => autoSettle === true),
    receivedNow,
    openAmount: fromCents(toCents(sumPlanned(unpaid)) - toCents(receivedNow)),
    error:
      form.unreadableDate ||
      (findWrongNumber(form) ??
        findUndatedLine(lines) ??
        findUndatedLine(installments) ??
        findError(installments, bill.total)),
  };
}

/** Paid before. Left without its tick, the first was ticked for the money of the second, which then stayed owed. */
function isCovered(upToHere: readonly EditedLine[], covered: number): boolean {
  return covered > 0 && toCents(sumPlanned(upToHere)) <= toCents(covered);
}

function isTicked(line: EditedLine, place: number, form: FinalizeForm, now: string): boolean {
  const { method, receivedPart } = form;
  if (line.autoSettle !== undefined) return line.autoSettle;
  // Who typed a part, and splits the bill then, has received the first of several, and no other that is due.
  if (receivedPart !== null) return place === 0 && receivedPart > 0;
  return isReceivedNow(form) || (!isStillOwed(form) && settlesAtOnce(line, method, localDateOf(now)));
}

function planSinglePayment(form: FinalizeForm, bill: BilledTotal, now: string): PlannedInstallment[] {
  const { total } = bill;
  const covered = toCents(coveredBefore(total, bill));
  const { method: paymentMethod, receivedPart } = form;
  const today = localDateOf(now);
  const dueAt = form.firstDueAt || today;
  // The method then decides: a PIX that is due today is there at once.
  if (!isReceivedNow(form))
    return [{ amount: total, dueAt, paymentMethod, ...(isStillOwed(form) && { autoSettle: false }) }];
  const owed = Math.max(0, toCents(total) - covered);
  const received = receivedPart === null ? owed : Math.min(owed, toCents(receivedPart));
  if (received === owed || received === 0) {
    return [{ amount: total, dueAt, autoSettle: received === owed, paymentMethod }];
  }
  // The first installment takes in what was paid before, which covers the first ones.
  const first = covered + received;
  return [
    { amount: fromCents(first), dueAt: today, autoSettle: true, paymentMethod },
    { amount: fromCents(toCents(total) - first), dueAt, autoSettle: false, paymentMethod },
  ];
}

/** Only of what is asked for. */
function findWrongNumber(form: FinalizeForm): string | undefined {
  const { billingType, installmentsCount: count, installmentIntervalDays: intervalDays, receivedPart } = form;
  return findWrongTerm({
    ...(billingType !== 'single' && { count, intervalDays }),
    ...(isReceivedNow(form) && !hasSeveralInstallments(form) && { receivedPart }),
  });
}

function findError(installments: readonly PlannedInstallment[], total: number): string | undefined {
  const planned = sumPlanned(installments);
  return toCents(planned) === toCents(total)
    ? undefined
    : `As parcelas somam ${formatCurrencyBRL(planned)}, mas o total é ${formatCurrencyBRL(total)}.`;
}
