/*
 * Works out what a charge still has to bring in, from its installments or, where it has none, from
 * the charge itself. Installments are narrowed step by step: active, then outstanding, then
 * overdue. The due-date order set at the start is kept throughout, so the first entry of a list
 * gives the next or the earliest late date. A charge no longer in force yields empty lists and
 * zero amounts.
 */
import { toLocalDateString } from '@/lib/dates.ts';
import { fromCents, toCents } from '@/lib/money.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import type { Charge } from './charge.ts';
import { openPartOf, sumOpenParts } from './charge-balance.ts';
import { isLiveInstallmentStatus } from './receivable-labels.ts';
import { createInstallment, type Installment } from './receivables.ts';
import { isInForce } from './supersession.ts';

/** What is still to be received of one charge, and by when. */
export interface ReceivableProjection {
  chargeId: string;
  /** Whether anything is expected of the charge at all. */
  isEligible: boolean;
  /** By due date, as the other lists. */
  activeInstallments: Installment[];
  outstandingInstallments: Installment[];
  overdueInstallments: Installment[];
  nextOutstandingDueAt: string | null;
  firstOverdueDueAt: string | null;
  remainingAmount: number;
  overdueAmount: number;
  isOverdue: boolean;
}

/** Asks less than `isInstallmentPayable`: one that a batch replaced is still expected until it is cancelled. */
export function isInstallmentActive(
  installment: Pick<Installment, 'status' | 'cancelledAt' | 'supersededAt'>,
): boolean {
  return isLiveInstallmentStatus(installment.status) && !installment.cancelledAt && !installment.supersededAt;
}

export function buildReceivableProjection(
  charge: Charge,
  installments: readonly Installment[],
  now = new Date(),
): ReceivableProjection {
  const isEligible = isInForce(charge);
  // The filter makes a new array, so sorting leaves the caller's installments in their order.
  const active = isEligible ? installments.filter(isInstallmentActive).sort(byDueDate) : [];
  const isWithoutInstallments = isEligible && installments.length === 0;
  const expected = isWithoutInstallments && charge.dueAt ? [standInInstallment(charge)] : active;
  // Paid installments are still active and drop out here, by their status even if their amounts
  // would leave something open.
  const outstanding = expected.filter((each) => each.status !== 'paid' && openPartOf(each) > 0);
  const today = toLocalDateString(now);
  // Compares calendar days as text, so one due today is not overdue. One without a date is owed
  // but cannot be late.
  const overdue = outstanding.filter(({ dueAt }) => dueAt.trim() !== '' && dueAt.trim().slice(0, 10) < today);
  // Used where there are no installments. It also covers a charge without a due date, which has an
  // amount remaining though its lists are empty. Paying 120 on 100 leaves 0, not -20.
  const openOnCharge = fromCents(Math.max(0, toCents(charge.totalAmount) - toCents(charge.paidAmount)));
  return {
    chargeId: charge.id,
    isEligible,
    activeInstallments: active,
    outstandingInstallments: outstanding,
    overdueInstallments: overdue,
    nextOutstandingDueAt: outstanding[0]?.dueAt ?? null,
    firstOverdueDueAt: overdue[0]?.dueAt ?? null,
    remainingAmount: isWithoutInstallments ? openOnCharge : sumOpenParts(outstanding),
    overdueAmount: sumOpenParts(overdue),
    isOverdue: overdue.length > 0,
  };
}

/** Charges of early versions were stored without installments. This one is never stored either. */
function standInInstallment(charge: Charge): Installment {
  const installment = createInstallment({
    id: `legacy:${charge.id}`,
    chargeId: charge.id,
    clientId: charge.clientId,
    clientName: charge.clientName,
    installmentNumber: 1,
    totalInstallments: 1,
    amount: charge.totalAmount,
    dueAt: charge.dueAt ?? '',
    now: charge.createdAt,
  });
  // Carries over what was paid on the charge: with 30 paid of 100 it counts as partial, not as
  // wholly open.
  return {
    ...installment,
    paidAmount: charge.paidAmount,
    status: toCents(charge.paidAmount) > 0 ? 'partial' : 'open',
    notes: 'Projeção legada de título financeiro sem parcelas explícitas persistidas.',
    updatedAt: charge.updatedAt,
  };
}

function byDueDate(a: Installment, b: Installment): number {
  return compareCodeUnits(a.dueAt, b.dueAt) || a.installmentNumber - b.installmentNumber;
}
