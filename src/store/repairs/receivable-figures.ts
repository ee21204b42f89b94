import type { StoredRow } from '../upgrades/transaction.ts';
import { toCentsLoose } from './money.ts';
import { readPaid } from './payments.ts';

type StoredInstallment = StoredRow<'installments'>;

/** What a charge, its ledger and its installments say together; cents. */
export interface ReceivableFigures {
  readonly totalCents: number;
  /** The total with the card fees on top of it. */
  readonly owedCents: number;
  readonly ledgerCents: number;
  /** Never more than is owed. */
  readonly paidCents: number;
  readonly paidAt: string;
  /** What the installments still ask for. */
  readonly openCents: number;
  /** What was paid on them. */
  readonly allocatedCents: number;
  readonly liveInstallments: number;
}

export function readReceivableFigures(
  charge: StoredRow<'charges'>,
  payments: readonly StoredRow<'payments'>[],
  installments: readonly StoredInstallment[],
  now: string,
): ReceivableFigures {
  const live = installments.filter((installment) => installment.status !== 'cancelled');
  const totalCents = toCentsLoose(charge.totalAmount);
  const owedCents = totalCents + readFeeCents(live, totalCents);
  const { ledgerCents, paidCents, paidAt } = readPaid(charge, payments, now);
  return {
    totalCents,
    owedCents,
    ledgerCents,
    paidCents: Math.max(0, Math.min(paidCents, owedCents)),
    paidAt,
    openCents: sumOf(live, readOpenCents),
    allocatedCents: sumOf(live, (installment) => toCentsLoose(installment.paidAmount)),
    liveInstallments: live.length,
  };
}

/** Interest is a fee of its installment too, but the charge's total has it already. */
function readFeeCents(installments: readonly StoredInstallment[], totalCents: number): number {
  const feeCents = sumOf(installments, (installment) => toCentsLoose(installment.feeAmount));
  const dueCents = sumOf(installments, (installment) => toCentsLoose(installment.totalDue));
  return Math.max(0, Math.min(feeCents, dueCents - totalCents));
}

/** Early versions marked installments as paid without an amount. */
function readOpenCents({ status, totalDue, paidAmount }: StoredInstallment): number {
  return status === 'paid' ? 0 : Math.max(0, toCentsLoose(totalDue) - toCentsLoose(paidAmount));
}

function sumOf(
  installments: readonly StoredInstallment[],
  centsOf: (installment: StoredInstallment) => number,
): number {
  return installments.reduce((total, installment) => total + centsOf(installment), 0);
}
