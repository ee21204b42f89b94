import type { BatchClose } from '@/finance/model/batch-close.ts';
import type { BatchDiscountMode, SettlementMode } from '@/finance/model/charge.ts';
import { countTowards, NOTHING_PAID, type PaidBefore, totalOwed } from '@/finance/model/paid-before.ts';
import type { MoneyPaymentMethod } from '@/finance/model/receivable-labels.ts';
import { addDays, todayLocalDate } from '@/lib/dates.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { fromCents, sumCents, sumMoney, toCents } from '@/lib/money.ts';
import {
  type AgreedTerms,
  listAgreedAmounts,
  listKeptDays,
  NOTHING_AGREED,
  readSchedule,
} from './agreed-terms.ts';
import { type BatchAmounts, computeBatchAmounts } from './batch-amounts.ts';
import type { CollectionMode } from './batch-installments.ts';
import type { BatchPaymentType } from './batch-receipt.ts';
import {
  findUndatedLine,
  findWrongTerm,
  type InstallmentLine,
  splitInstallments,
} from './installment-schedule.ts';

export const BATCH_PAYMENT_TYPE_LABELS: Record<BatchPaymentType, string> = {
  receivable: 'Gerar conta a receber',
  cash_sale: 'Venda à vista / quitado agora',
};
export const BATCH_BILLING_TYPE_LABELS = { single: 'Cobrança única', installment: 'Parcelado' } as const;
export const SETTLEMENT_MODE_LABELS: Record<SettlementMode, string> = {
  manual: 'Baixa manual',
  auto: 'Baixa automática',
};
export const BATCH_DISCOUNT_MODE_LABELS: Record<BatchDiscountMode, string> = {
  amount: 'Valor em R$',
  percent: 'Percentual (%)',
};
export const OVERPAYMENT_ACTION_LABELS = {
  manual: 'Bloquear e exigir ação manual',
  create_credit: 'Gerar crédito somente após esta confirmação',
} as const;

/** The terms under which a batch is closed, as they stand in its review. */
export interface BatchCloseFinancialForm {
  paymentType: BatchPaymentType;
  paymentMethod: MoneyPaymentMethod;
  paymentCondition: string;
  billingType: keyof typeof BATCH_BILLING_TYPE_LABELS;
  installmentsCount: number;
  /** Empty: today. */
  firstDueAt: string;
  /** Says so where what stands in its field is no date. */
  unreadableDate: string;
  intervalDays: number;
  settlementMode: SettlementMode;
  collectionMode: CollectionMode;
  /** Null: all of it, where something is received at the closing. */
  receivedPart: number | null;
  autoSettle: boolean;
  reuseReopenedPayments: boolean;
  overpaymentAction: keyof typeof OVERPAYMENT_ACTION_LABELS;
  discountMode: BatchDiscountMode;
  discountValue: number;
  discountReason: string;
  notes: string;
  /** Before its visits were corrected; without due dates where they weren't owed. */
  agreed: AgreedTerms;
}

/** A batch whose visits were reopened. */
export interface BatchBefore {
  agreed: Partial<AgreedTerms>;
  /** The batch that gave it, where it holds for the next one. */
  discount?: Pick<BatchClose, 'discountMode' | 'discountValue' | 'discountReason'> | undefined;
}

/** By the terms of the batch that it takes the place of: due today, a farm that pays on the 10th would be late tomorrow. */
export function createBatchCloseForm(before?: BatchBefore): BatchCloseFinancialForm {
  const agreed = { ...NOTHING_AGREED, ...before?.agreed };
  const { firstDueAt, count, intervalDays } = readSchedule(agreed);
  return {
    paymentType: 'receivable',
    paymentMethod: agreed.method,
    paymentCondition: agreed.paymentCondition,
    billingType: count > 1 ? 'installment' : 'single',
    installmentsCount: count,
    firstDueAt,
    unreadableDate: '',
    intervalDays,
    settlementMode: 'manual',
    collectionMode: 'open',
    receivedPart: null,
    autoSettle: false,
    reuseReopenedPayments: true,
    overpaymentAction: 'manual',
    discountMode: before?.discount?.discountMode ?? 'amount',
    discountValue: before?.discount?.discountValue ?? 0,
    discountReason: before?.discount?.discountReason ?? '',
    notes: '',
    agreed,
  };
}

/** Keeps together what belongs together, whichever of it was changed. */
export function changeBatchCloseForm(
  form: BatchCloseFinancialForm,
  change: Partial<BatchCloseFinancialForm>,
): BatchCloseFinancialForm {
  const changed: BatchCloseFinancialForm = {
    ...form,
    ...(change.billingType === 'single' && { installmentsCount: 1 }),
    ...(change.paymentType === 'cash_sale' && { collectionMode: 'receive_now', autoSettle: true }),
    ...((change.paymentType === 'receivable' || change.settlementMode) && { collectionMode: 'open' }),
    // "10%" of reais is typed anew once it is to be per cent.
    ...(change.discountMode && Number.isNaN(form.discountValue) && { discountValue: 0 }),
    ...change,
  };
  // Whatever still spoke of money at the closing would book money that nobody took.
  const nothingReceived = { paymentType: 'receivable', autoSettle: false, receivedPart: null } as const;
  const settled = changed.collectionMode === 'open' ? { ...changed, ...nothingReceived } : changed;
  // A date that somebody typed stays.
  return settled.firstDueAt === proposeDueDate(form)
    ? { ...settled, firstDueAt: proposeDueDate(settled) }
    : settled;
}

/** Paid after all, a debt is paid today. One bill in place of installments is due with the first unpaid. */
function proposeDueDate({ agreed, billingType, collectionMode }: BatchCloseFinancialForm): string {
  const { dueDates, paidInstallments } = agreed;
  const owedSince = dueDates[billingType === 'single' ? paidInstallments.length : 0];
  return (collectionMode === 'open' && owedSince) || todayLocalDate();
}

/** Only a plan of several installments can begin with a part of the amount. */
export function canReceivePart(form: BatchCloseFinancialForm): boolean {
  const { billingType, collectionMode, paymentType, autoSettle } = form;
  const isPaidWhole = paymentType === 'cash_sale' || autoSettle;
  return billingType === 'installment' && collectionMode === 'receive_now' && !isPaidWhole;
}

function receivedCentsOf(form: BatchCloseFinancialForm, netCents: number): number {
  if (canReceivePart(form) && form.receivedPart !== null)
    return Math.min(toCents(form.receivedPart), netCents);
  const { paymentType, autoSettle, collectionMode } = form;
  return paymentType === 'cash_sale' || autoSettle || collectionMode === 'receive_now' ? netCents : 0;
}

export function buildBatchInstallmentPlan(
  selectedTotal: number,
  form: BatchCloseFinancialForm,
): InstallmentLine[] {
  const { paymentMethod, intervalDays } = form;
  const netCents = toCents(computeBatchAmounts(selectedTotal, form).netAmount);
  const receivedCents = receivedCentsOf(form, netCents);
  const firstDueAt = form.firstDueAt || todayLocalDate();
  const autoSettle = form.autoSettle || form.settlementMode === 'auto';
  const received = { amount: fromCents(receivedCents), dueAt: firstDueAt, autoSettle: true, paymentMethod };
  // What is received at once needs no further installments.
  if (receivedCents > 0 && receivedCents === netCents) return [received];

  const before = receivedCents > 0 ? [received] : [];
  const count = form.billingType === 'single' ? 1 : Math.max(1, form.installmentsCount - before.length);
  const days = receivedCents > 0 ? [] : listKeptDays(form.agreed, { firstDueAt, count, intervalDays });
  // Split over paid installments too, a part of what a correction adds would be overdue at once for who paid on time.
  const paid = days.length > 0 ? form.agreed.paidInstallments : [];
  const agreed = days.length > 0 ? listAgreedAmounts(form.agreed, fromCents(netCents)) : [];
  const known = agreed.length > 0 ? agreed : paid;
  const kept = sumCents(known) < netCents ? known : [];
  const rest = splitInstallments({
    total: fromCents(netCents - receivedCents - sumCents(kept)),
    firstDueAt: addDays(firstDueAt, (before.length + kept.length) * intervalDays),
    count: count - kept.length,
    intervalDays,
  });
  const asked = [...kept.map((amount) => ({ amount, dueAt: firstDueAt })), ...rest];
  return [
    ...before,
    ...asked.map((line, place) => ({
      ...line,
      dueAt: days[place] ?? line.dueAt,
      autoSettle,
      paymentMethod,
    })),
  ];
}

const PLAN_SHAPING_FIELDS = [
  'paymentType',
  'paymentMethod',
  'billingType',
  'installmentsCount',
  'firstDueAt',
  'intervalDays',
  'settlementMode',
  'collectionMode',
  'receivedPart',
  'autoSettle',
  'discountMode',
  'discountValue',
] as const satisfies readonly (keyof BatchCloseFinancialForm)[];

/** What a plan was made for: edited installments hold until it changes. */
export function identifyPlan(
  selectedIds: readonly string[],
  selectedTotal: number,
  form: BatchCloseFinancialForm,
): string {
  return JSON.stringify([selectedIds, selectedTotal, ...PLAN_SHAPING_FIELDS.map((field) => form[field])]);
}

export interface BatchCloseReview extends BatchAmounts {
  plannedAmount: number;
  /** Between the plan and what is billed. */
  difference: number;
  /** What of the earlier payments counts on this batch. */
  before: PaidBefore;
  /** What the closing will book as paid. */
  receivedNowAmount: number;
  openAmount: number;
  errors: {
    discount?: string;
    discountReason?: string;
    term?: string;
    firstDueAt?: string;
    installments?: string;
    netAmount?: string;
  };
}

export function computeBatchCloseReview(
  selectedTotal: number,
  form: BatchCloseFinancialForm,
  lines: readonly InstallmentLine[],
  paidBefore = NOTHING_PAID,
): BatchCloseReview {
  const amounts = computeBatchAmounts(selectedTotal, form);
  const { netAmount, discountAmount, discountReason } = amounts;
  const plannedAmount = sumLines(lines);
  const before = countTowards(netAmount, paidBefore, form.reuseReopenedPayments);
  const leftCents = Math.max(0, toCents(totalOwed(netAmount, before)) - toCents(before.alreadyPaid));
  const settledCents = toCents(sumLines(lines.filter(({ autoSettle }) => autoSettle)));
  const receivedCents = Math.min(leftCents, settledCents);
  const difference = fromCents(Math.abs(toCents(plannedAmount) - toCents(netAmount)));
  const { billingType, installmentsCount: count, intervalDays, receivedPart } = form;
  const wrongTerm = findWrongTerm({
    ...(billingType === 'installment' && { count, intervalDays }),
    ...(canReceivePart(form) && { receivedPart }),
  });
  const undated = findUndatedLine(lines);
  return {
    ...amounts,
    plannedAmount,
    difference,
    before,
    receivedNowAmount: fromCents(receivedCents),
    openAmount: fromCents(leftCents - receivedCents),
    errors: {
      ...(discountAmount > 0 &&
        discountReason === '' && {
          discountReason: 'Informe o motivo do desconto para manter rastreabilidade financeira.',
        }),
      ...(Number.isNaN(form.discountValue) && { discount: 'Confira o desconto.' }),
      ...(wrongTerm && { term: wrongTerm }),
      ...(form.unreadableDate && { firstDueAt: form.unreadableDate }),
      ...(undated && { installments: undated }),
      ...(difference > 0 && {
        installments: `A soma das parcelas (${formatCurrencyBRL(plannedAmount)}) deve fechar o valor líquido (${formatCurrencyBRL(netAmount)}).`,
      }),
      ...(netAmount <= 0 && { netAmount: 'O valor líquido do fechamento deve ser maior que zero.' }),
    },
  };
}

/** What the closing is asked to do, once somebody has agreed to the review. */
export function toBatchTerms(
  form: BatchCloseFinancialForm,
  lines: readonly InstallmentLine[],
  review: BatchCloseReview,
) {
  const settled = lines.filter(({ autoSettle }) => autoSettle);
  const wasOwed = form.agreed.dueDates.length > 0;
  return {
    ...form,
    installments: lines.map((line) => ({ ...line, wasOwed })),
    installmentIntervalDays: form.intervalDays,
    autoSettle: settled.length === lines.length,
    collectionMode: settled.length > 0 ? ('receive_now' as const) : form.collectionMode,
    amountReceivedNow: review.receivedNowAmount,
  };
}

function sumLines(lines: readonly InstallmentLine[]): number {
  return sumMoney(lines.map(({ amount }) => amount));
}
