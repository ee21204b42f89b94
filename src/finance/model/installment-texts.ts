import { formatCurrencyBRL, formatDateBR, MISSING_VALUE, pluralize } from '@/lib/formats.ts';
import { toCents } from '@/lib/money.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { openPartOf } from './charge-balance.ts';
import type { InstallmentStatus } from './receivable-labels.ts';
import { deriveInstallmentStatus } from './receivable-rules.ts';
import type { Installment } from './receivables.ts';

/** Of a due date only the day counts: some were stored with a time, which in UTC is already the next day. */
export function formatDueDay(dueAt: string | null | undefined): string {
  return formatDateBR(dueAt?.slice(0, 10));
}

/** "3x de R$ 100,00", "À vista R$ 300,00", "3 parcelas" */
export function formatInstallmentPlanSummary(installments: readonly Installment[]): string {
  const [first, ...others] = installments.toSorted((a, b) => a.installmentNumber - b.installmentNumber);
  if (!first) return MISSING_VALUE;
  const amount = formatCurrencyBRL(first.totalDue);
  if (others.length === 0) return `À vista ${amount}`;
  const areEqual = others.every(({ totalDue }) => toCents(totalDue) === toCents(first.totalDue));
  return areEqual ? `${installments.length}x de ${amount}` : `${installments.length} parcelas`;
}

/** "10/03/2026 / 10/04/2026", or "Próx. 10/03/2026 · 3 parcelas" */
export function formatInstallmentDueSummary(installments: readonly Installment[]): string {
  const byDueDate = installments.toSorted(
    (a, b) => compareCodeUnits(a.dueAt, b.dueAt) || a.installmentNumber - b.installmentNumber,
  );
  const outstanding = byDueDate.filter((each) => each.status !== 'paid' && openPartOf(each) > 0);
  const shown = outstanding.length > 0 ? outstanding : byDueDate;
  if (installments.length < 3)
    return shown.map(({ dueAt }) => formatDueDay(dueAt)).join(' / ') || MISSING_VALUE;
  return `Próx. ${formatDueDay(shown[0]?.dueAt)} · ${installments.length} parcelas`;
}

/** As of today: nobody stores an installment again on the day after it fell due. */
export function currentStatusOf(installment: Installment): InstallmentStatus {
  const { status } = installment;
  const isOwed = status === 'open' || status === 'overdue';
  return isOwed ? deriveInstallmentStatus(installment, new Date().toISOString()) : status;
}

export function formatInstallmentStatusSummary(installments: readonly Installment[]): string {
  return countInstallmentStatuses(installments) || 'Sem parcelas';
}

/** "1 paga · 1 vencida · 2 em aberto"; empty where all are cancelled. */
export function countInstallmentStatuses(installments: readonly Installment[]): string {
  const statuses = installments.map(currentStatusOf);
  const count = (status: InstallmentStatus) => statuses.filter((each) => each === status).length;
  const parts = [
    [count('paid'), 'paga', 'pagas'],
    [count('partial'), 'parcial', 'parciais'],
    [count('overdue'), 'vencida', 'vencidas'],
    [count('open'), 'em aberto', 'em aberto'],
  ] as const;
  return parts
    .filter(([number]) => number > 0)
    .map(([number, one, many]) => pluralize(number, one, many))
    .join(' · ');
}
