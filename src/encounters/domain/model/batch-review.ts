import type { BatchClose } from '@/finance/model/batch-close.ts';
import type { BatchDiscountMode, SettlementMode } from '@/finance/model/charge.ts';
import { countTowards, NOTHING_PAID, type PaidBefore, totalOwed } from '@/finance/model/paid-before.ts';
import type { MoneyPaymentMethod } from '@/finance/model/receivable-labels.ts';
import { addDays, todayLocalDate } from '@/lib/dates.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { fromCents, sumMoney, toCents } from '@/lib/money.ts';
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
}

/** With the discount of the batch that it takes the place of. */
export function createBatchCloseForm(
  before?: Pick<BatchClose, 'discountMode' | 'discountValue' | 'discountReason'>,
): BatchCloseFinancialForm {
  return {
    paymentType: 'receivable',
    paymentMethod: 'pix',
    paymentCondition: '',
    billingType: 'single',
    installmentsCount: 1,
    firstDueAt: todayLocalDate(),
    unreadableDate: '',
    intervalDays: 30,
    settlementMode: 'manual',
    collectionMode: 'open',
    receivedPart: null,
    autoSettle: false,
    reuseReopenedPayments: true,
    overpaymentAction: 'manual',
    discountMode: before?.discountMode ?? 'amount',
    discountValue: before?.discountValue ?? 0,
    discountReason: before?.discountReason ?? '',
    notes: '',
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
  return changed.collectionMode === 'open' ? { ...changed, ...nothingReceived } : changed;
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
  const rest = splitInstallments({
    total: fromCents(netCents - receivedCents),
    firstDueAt: addDays(firstDueAt, before.length * intervalDays),
    count,
    intervalDays,
  });
  return [...before, ...rest.map((line) => ({ ...line, autoSettle, paymentMethod }))];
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
  return {
    ...form,
    installments: lines,
    installmentIntervalDays: form.intervalDays,
    autoSettle: settled.length === lines.length,
    collectionMode: settled.length > 0 ? ('receive_now' as const) : form.collectionMode,
    amountReceivedNow: review.receivedNowAmount,
  };
}

function sumLines(lines: readonly InstallmentLine[]): number {
  return sumMoney(lines.map(({ amount }) => amount));
}
