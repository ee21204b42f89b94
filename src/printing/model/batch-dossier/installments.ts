/*
 * Renders the installments of a batch in two forms: cards under a heading that sums them up, and a
 * table with one row for each. Both keep the order of the list they are given and take position
 * and status from the same helpers, so the two forms can't disagree on them.
 */
import { countInstallmentStatuses, currentStatusOf } from '@/finance/model/installment-texts.ts';
import { INSTALLMENT_STATUS_LABELS } from '@/finance/model/receivable-labels.ts';
import type { Installment } from '@/finance/model/receivables.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { html, type Markup } from '@/lib/markup.ts';
import { formatDossierDate, formatDueDate } from '../print-formats.ts';

/**
 * The status label comes from `currentStatusOf`, while the payment date is added only where the
 * stored `status` is `paid`. An empty list gets one card that says so instead of an empty grid.
 */
export function buildInstallmentCards(installments: readonly Installment[]): Markup {
  return html`<section class="batch-cover__installments">
<div class="batch-section-heading"><h2>Parcelamento do lote</h2><span>${summarizeInstallments(installments)}</span></div>
<div class="batch-installment-grid">
${installments.length === 0 && html`<div class="batch-installment-card">Sem parcelas vinculadas ao fechamento.</div>`}
${installments.map(
  (installment) => html`<div class="batch-installment-card">
<strong>${positionOf(installment)}</strong><strong class="print-num">${formatCurrencyBRL(installment.totalDue)}</strong>
<span>Venc.: ${formatDueDate(installment.dueAt)}</span>
<span class="print-num">${statusOf(installment)}${installment.status === 'paid' && ` · Pago em ${formatDossierDate(installment.paidAt)}`}</span>
</div>`,
)}
</div>
</section>`;
}

/**
 * An installment that isn't paid hands null to the date format, even if it holds a `paidAt`. The
 * `colspan` of the empty row has to follow the number of headings.
 */
export function buildInstallmentTable(installments: readonly Installment[]): Markup {
  return html`<h3>Parcelas</h3>
<table class="print-items-table">
<thead><tr><th>Parcela</th><th>Vencimento</th><th class="print-num">Valor</th><th>Status</th><th>Quitada em</th></tr></thead>
<tbody>
${installments.length === 0 && html`<tr><td colspan="5">Sem parcelas vinculadas ao fechamento.</td></tr>`}
${installments.map(
  (installment) => html`<tr>
<td>${positionOf(installment)}</td><td>${formatDueDate(installment.dueAt)}</td>
<td class="print-num">${formatCurrencyBRL(installment.totalDue)}</td>
<td>${statusOf(installment)}</td><td>${formatDossierDate(installment.status === 'paid' ? installment.paidAt : null)}</td>
</tr>`,
)}
</tbody>
</table>`;
}

/**
 * The empty list is answered first, so that a batch without installments isn't reported as one
 * with nothing left to pay.
 */
function summarizeInstallments(installments: readonly Installment[]): string {
  if (installments.length === 0) return 'Sem parcelas vinculadas';
  return countInstallmentStatuses(installments) || 'Sem saldo pendente';
}

/**
 * The second of three prints as "2/3".
 */
function positionOf({ installmentNumber, totalInstallments }: Installment): string {
  return `${installmentNumber}/${totalInstallments}`;
}

/**
 * A status without a label prints as empty text.
 */
function statusOf(installment: Installment): string {
  return INSTALLMENT_STATUS_LABELS[currentStatusOf(installment)] ?? '';
}
