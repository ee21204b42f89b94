/*
 * Builds the first section of a batch dossier from facts that were worked out before: header,
 * status stamp, summary cards, document control, installments and an index of the visits. The
 * parts only format and choose, and take their amounts from the dossier's financials and balance.
 * A part that doesn't apply yields null or false in place of markup. The schema names and two of
 * the text helpers also serve the rest of the dossier.
 */
import type { BatchClose } from '@/finance/model/batch-close.ts';
import type { ChargeBalance } from '@/finance/model/charge-balance.ts';
import { CHARGE_STATUS_LABELS } from '@/finance/model/receivable-labels.ts';
import { formatCurrencyBRL, joinPresent, MISSING_VALUE, pluralize } from '@/lib/formats.ts';
import { html, type Markup } from '@/lib/markup.ts';
import { markProvisionalNumber } from '../document-names.ts';
import { buildInstitutionalHeader } from '../institutional-header.ts';
import { formatDossierDate, formatDossierDateTime, formatDossierUtc } from '../print-formats.ts';
import type { Dossier, EncounterPrintDetail } from './dossier-facts.ts';
import { buildInstallmentCards } from './installments.ts';

/**
 * Printed in the cover's control list and again in the closing manifest table; both read this
 * constant, so they can't differ.
 */
export const DOSSIER_SCHEMA = 'batch-close-dossier/v2';
export const DOSSIER_EMISSION_POLICY = 'financial-clinical-compact-audit';

/**
 * The header receives the moment of printing, while the cards and the control list show the
 * dossier's emittedAt, when the batch was closed. Printing again changes only the former. Without
 * a balance the installment warning is left out and the cards get an empty list.
 */
export function buildDossierCover(dossier: Dossier): Markup {
  const { batchClose, balance, company, version, signer, encounterDetails } = dossier;
  return html`<section class="print-section batch-cover">
${buildInstitutionalHeader({
  company,
  title: 'Dossiê Consolidado de Fechamento em Lote',
  documentNumber: batchClose.batchNumber,
  emission: { version, emittedAt: new Date().toISOString() },
  signer,
})}
${buildStatusStamp(batchClose)}
${buildSummaryCards(dossier)}
${buildDocumentControl(dossier)}
${balance && buildInstallmentWarning(balance)}
${buildInstallmentCards(balance?.installments ?? [])}
${buildEncounterIndex(encounterDetails)}
</section>`;
}

/**
 * Any one of three signs is enough: the cancelled status, a supersededAt time, or the id of a
 * successor. A batch with another status but a replacedByBatchId is stamped too, and the note on
 * the substitute appears only when such an id exists.
 */
function buildStatusStamp(batchClose: BatchClose): Markup | null {
  const { status, supersededAt, supersededByBatchId, replacedByBatchId } = batchClose;
  const hasSuccessor = Boolean(supersededByBatchId || replacedByBatchId);
  if (status !== 'cancelled' && !supersededAt && !hasSuccessor) return null;
  return html`<div class="batch-status-stamp">SUBSTITUÍDO/CANCELADO
${hasSuccessor && html`<p>Lote substituto registrado no financeiro.</p>`}</div>`;
}

function buildSummaryCards({ batchClose, balance, emittedAt, financials, printedBy }: Dossier): Markup {
  const { gross, discount, net, paid, remaining } = financials;
  const { clientName, encounterCount } = batchClose;
  const responsible = printedBy
    ? `Responsável documental: ${printedBy.fullName}`
    : 'Responsável documental registrado no lote';
  // False without a discount, and then the card shows the total alone. A total of 100 with 10 off
  // adds two lines, one for the 10 and one for the 90 left.
  const discountLines = discount > 0 && [
    html`<p><strong class="print-discount">Desconto concedido: − ${formatCurrencyBRL(discount)}</strong></p>`,
    html`<p>Valor real com desconto: ${formatCurrencyBRL(net)}</p>`,
  ];
  return html`<div class="batch-cover__summary-grid">
${buildCard('Cliente', clientName, html`<p>${pluralize(encounterCount, 'atendimento consolidado', 'atendimentos consolidados')}</p>`, true)}
${buildCard('Fechamento', formatDossierDateTime(emittedAt), html`<p>${responsible}</p>`)}
${buildCard('Total dos atendimentos', formatCurrencyBRL(gross), html`${discountLines}`)}
${buildCard(
  'Situação financeira',
  balance ? chargeStatusLabel(balance) : MISSING_VALUE,
  html`<p>Recebido: ${formatCurrencyBRL(paid)} · Saldo: ${formatCurrencyBRL(remaining)}</p>`,
)}
</div>`;
}

/**
 * A status that has no label gives empty text, not the raw status.
 */
export function chargeStatusLabel({ charge }: ChargeBalance): string {
  return CHARGE_STATUS_LABELS[charge.status] ?? '';
}

/**
 * The lines must already be markup; label and value are plain text. Only the client's card is
 * primary, which adds a class.
 */
function buildCard(label: string, value: string, lines: Markup, isPrimary = false): Markup {
  return html`<div class="batch-summary-card${isPrimary && ' batch-summary-card--primary'}"><h3>${label}</h3><strong>${value}</strong>${lines}</div>`;
}

function buildDocumentControl({ documentId, emittedAt }: Dossier): Markup {
  const facts = [
    ['Documento público', documentId],
    ['Schema documental', DOSSIER_SCHEMA],
    ['Política de emissão', DOSSIER_EMISSION_POLICY],
    ['Emissão UTC', formatDossierUtc(emittedAt)],
  ];
  return html`<dl class="batch-document-control print-info-grid" aria-label="Controle documental do dossiê">${facts.map(
    ([label, value]) => html`<div><dt>${label}</dt><dd>${value}</dd></div>`,
  )}</dl>`;
}

/** Another device's installments may still be on their way. */
function buildInstallmentWarning({ charge, installments }: ChargeBalance): Markup | null {
  // Any difference warns, in either direction: 3 declared and 2 loaded, or 2 declared and 3
  // loaded.
  if (charge.installmentCount === installments.length) return null;
  return html`<p class="batch-data-quality-warning">Atenção documental: a cobrança vigente declara ${pluralize(
    charge.installmentCount,
    'parcela',
    'parcelas',
  )}, mas o dossiê carregou ${installments.length}. Recarregue o fechamento vigente antes de entregar este documento.</p>`;
}

/**
 * Rows are numbered from 1 in the order of the details, which is also the order in which the
 * visits are printed after the cover.
 */
function buildEncounterIndex(details: readonly EncounterPrintDetail[]): Markup {
  return html`<section class="batch-index">
<h2>Índice de atendimentos</h2>
<table class="print-items-table">
<thead><tr><th>#</th><th>Atendimento</th><th>Data</th><th>Animal(is)</th></tr></thead>
<tbody>${details.map(
    ({ encounter, numberIsProvisional }, index) => html`<tr>
<td>${index + 1}</td><td>#${markProvisionalNumber(encounter.encounterNumber, !numberIsProvisional)}</td>
<td>${formatDossierDate(encounter.encounterDate)}</td><td>${describeAnimals(encounter.animalNames)}</td>
</tr>`,
  )}</tbody>
</table>
</section>`;
}

/**
 * The fallback stands in when no name is left to join, as with an empty list.
 */
export function describeAnimals(animalNames: readonly string[]): string {
  return joinPresent(animalNames, ', ') || 'Sem animal vinculado';
}
