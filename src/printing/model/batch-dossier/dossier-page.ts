/*
 * Assembles the complete HTML page of a batch dossier: cover, one section for each visit,
 * financial summary, manifest table and footer. The input is first turned into a Dossier, and the
 * sections read their numbers, dates and amounts from that one object. The attachments of all
 * visits are gathered twice, once for the embedded JSON manifest and once for the table that
 * people read. Styles, data and the script that opens the print dialog are part of the returned
 * text.
 */
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { html, type Markup, ownMarkup } from '@/lib/markup.ts';
import { fromCents, toCents } from '@/lib/money.ts';
import {
  buildPrintableArtifactManifest,
  embedJsonForScript,
  MANIFEST_ELEMENT_ID,
} from '../artifact-manifest.ts';
import { buildBatchDossierFileName, markProvisionalNumber } from '../document-names.ts';
import { buildEncounterSections } from '../encounter-document/encounter-body.ts';
import { describeEncounterDocument } from '../encounter-document/encounter-print-input.ts';
import { formatDossierDate, formatDossierDateTime, formatDossierUtc, printLabel } from '../print-formats.ts';
import { PRINT_DOCUMENT_CSS } from '../print-styles.ts';
import {
  buildDossierCover,
  chargeStatusLabel,
  DOSSIER_EMISSION_POLICY,
  DOSSIER_SCHEMA,
  describeAnimals,
} from './cover.ts';
import {
  type BatchCloseDossierInput,
  type Dossier,
  describeDossier,
  type EncounterPrintDetail,
  hasAnimalLink,
} from './dossier-facts.ts';
import { DOSSIER_CSS } from './dossier-styles.ts';
import { buildInstallmentTable } from './installments.ts';

/**
 * The same JSON stands in the page twice, under this id and under MANIFEST_ELEMENT_ID, so a
 * program can find it by either.
 */
const BATCH_MANIFEST_ELEMENT_ID = 'ost-batch-printable-artifact-manifest';

/** All visits of a batch, with what is owed for them, as one self-contained page that prints itself. */
export function buildBatchCloseDossierHtml(input: BatchCloseDossierInput): string {
  // Must come first: document number, version, signer and financials are derived here, and the
  // sections below expect them.
  const dossier = describeDossier(input);
  const { batchClose, encounterDetails } = dossier;
  const title = buildBatchDossierFileName(batchClose.batchNumber, batchClose.clientName);
  // The JSON goes in as markup of its own, unchanged. That relies on embedJsonForScript having
  // escaped "<" and "&", so a file name can't end the script element.
  const manifest = ownMarkup(embedJsonForScript(buildManifest(dossier)));
  // The load event waits for the page's images, so attachments drawn as images are there before
  // the dialog opens, a further 250 ms later.
  return html`<!doctype html>
<html lang="pt-BR">
<head>
<meta charset="utf-8">
<title>${title}</title>
<script type="application/json" id="${BATCH_MANIFEST_ELEMENT_ID}">${manifest}</script>
<style>${ownMarkup(PRINT_DOCUMENT_CSS + DOSSIER_CSS)}</style>
<script type="application/json" id="${MANIFEST_ELEMENT_ID}">${manifest}</script>
</head>
<body>
${buildDossierCover(dossier)}
${encounterDetails.map((detail) => buildEncounterDocument(dossier, detail))}
${buildFinalSummary(dossier)}
${buildManifestSection(dossier)}
${buildDossierFooter(dossier)}
<script>
window.addEventListener('load', () => {
  document.title = ${ownMarkup(embedJsonForScript(title))};
  setTimeout(() => window.print(), 250);
});
</script>
</body>
</html>`.text;
}

/**
 * One manifest covers the whole batch: the attachments of all visits are joined in printing order,
 * without saying which visit each belongs to.
 */
function buildManifest({ documentId, emittedAt, version, snapshotSource, encounterDetails }: Dossier) {
  return buildPrintableArtifactManifest(
    {
      documentKind: 'batch_close',
      documentId,
      documentType: 'batch_close_summary',
      emittedAt,
      version,
      snapshotSource,
    },
    encounterDetails.flatMap((detail) => detail.preparedAttachments),
  );
}

const ENCOUNTER_TITLES = {
  batch_pending: 'Atendimento em Lote Pendente',
  batch_finalized: 'Atendimento em Lote Finalizado',
  completed: 'Atendimento Finalizado',
  in_progress: 'Atendimento em Atendimento',
  quote: 'Orçamento',
  cancelled: 'Atendimento Cancelado',
};

/**
 * Prints one visit under a compact title of its own. A visit without an animal isn't left out: its
 * title gets a warning class and a paragraph asks for the link to be checked.
 */
function buildEncounterDocument(dossier: Dossier, detail: EncounterPrintDetail): Markup {
  const { kmRate, emittedAt } = dossier;
  const { encounter, items, preparedAttachments, numberIsProvisional, otherVet } = detail;
  const isLinked = hasAnimalLink(encounter);
  const title = printLabel(ENCOUNTER_TITLES, encounter.status);
  // The flag is turned round because markProvisionalNumber is told whether the number is final,
  // while the detail says whether it is provisional.
  const facts = [
    `Doc: ${markProvisionalNumber(encounter.encounterNumber, !numberIsProvisional)}`,
    formatDossierDate(encounter.encounterDate),
    describeAnimals(encounter.animalNames),
  ];
  // The number's mark stands in the title: the identification shows the plain one.
  const printed = describeEncounterDocument({
    encounter,
    items,
    preparedAttachments,
    otherVet,
    kmRate,
    documentMeta: { emittedAt, snapshotSource: 'persisted_encounter' },
  });
  // A title equal to the raw status means that no label was found for it, so the general word is
  // printed instead of an internal name.
  return html`<section class="batch-encounter-document">
<div class="print-compact-document-title batch-encounter-title${!isLinked && ' batch-encounter-title--warning'}">
<strong>${title === encounter.status ? 'Atendimento' : title}</strong><span>${facts.join(' · ')}</span></div>
${
  !isLinked &&
  html`<p class="batch-data-quality-warning">Atenção documental: registro legado sem animal vinculado. Conferir vínculo clínico antes de usar este dossiê como prontuário individual.</p>`
}
${buildEncounterSections(printed)}
</section>`;
}

/**
 * Goes from the gross total by way of the discount to the net one, then to what was received and
 * what is open. Rows for the discount, settlement terms and credit appear only above zero, and the
 * reason for a discount only along with the discount itself. Without a balance the status row is
 * missing and the installment table gets an empty list.
 */
function buildFinalSummary(dossier: Dossier): Markup {
  const { batchClose, balance, financials, creditGenerated, settlement } = dossier;
  const { gross, discount, net, paid, remaining } = financials;
  // In cents, so that adding it to the paid amount is exact. A negative credit counts as zero.
  // With 100 paid on the charge and 20 above it, the table shows 120 received and 20 as credit.
  const credit = toCents(Math.max(0, creditGenerated));
  const row = (label: string, value: string) =>
    html`<tr><th>${label}</th><td class="print-num">${value}</td></tr>`;
  return html`<section class="print-section batch-final-summary">
<h2>Resumo financeiro consolidado do lote</h2>
<table class="print-financial-table batch-financial-table"><tbody>
${row('Total bruto dos atendimentos', formatCurrencyBRL(gross))}
${
  discount > 0 &&
  html`<tr class="batch-discount-row"><th class="print-discount">Desconto concedido</th><td class="print-num print-discount">− ${formatCurrencyBRL(discount)}</td></tr>
${batchClose.discountReason && html`<tr><th>Motivo do desconto</th><td>${batchClose.discountReason}</td></tr>`}`
}
<tr class="print-total-row"><th>Valor real com desconto</th><td class="print-num">${formatCurrencyBRL(net)}</td></tr>
${settlement.settlementDiscount > 0 && row('Desconto na baixa', `− ${formatCurrencyBRL(settlement.settlementDiscount)}`)}
${settlement.settlementInterest > 0 && row('Juros na baixa', formatCurrencyBRL(settlement.settlementInterest))}
${row('Recebido', formatCurrencyBRL(fromCents(toCents(paid) + credit)))}
${
  credit > 0 &&
  html`<tr class="batch-credit-row"><th class="print-credit">Haver gerado (crédito ao cliente)</th><td class="print-num print-credit">${formatCurrencyBRL(fromCents(credit))}</td></tr>`
}
${row('Saldo', formatCurrencyBRL(remaining))}
${balance && row('Status financeiro', chargeStatusLabel(balance))}
</tbody></table>
${buildInstallmentTable(balance?.installments ?? [])}
</section>`;
}

/**
 * The readable counterpart of the embedded JSON, with facts that the JSON lacks, such as the
 * number of installments and the visits without an animal. Its attachment counts are worked out
 * here from the prepared attachments, not read from the manifest, so a change to the counting
 * rules has to consider both places.
 */
function buildManifestSection(dossier: Dossier): Markup {
  const { documentId, emittedAt, snapshotSource, encounterDetails, balance } = dossier;
  const attachments = encounterDetails.flatMap((detail) => detail.preparedAttachments);
  const pdfs = attachments.filter(({ mimeType }) => mimeType.toLowerCase() === 'application/pdf');
  // Either list may be missing or shorter, so the longer one counts: 3 images with 2 page numbers
  // make 3 pages.
  const pages = pdfs.map(({ images = [], renderedPageNumbers = [] }) =>
    Math.max(images.length, renderedPageNumbers.length),
  );
  // An attachment counts once, however many of the conditions it meets. An error is enough for any
  // type; a PDF also counts when it has no images, even without an error.
  const unavailable = attachments.filter(
    (attachment) =>
      attachment.error || attachment.errorDetail || (pdfs.includes(attachment) && !attachment.images?.length),
  );
  // Uses the same test as the warning on each visit, so the visits listed here are those that
  // carry it.
  const unlinked = encounterDetails
    .filter(({ encounter }) => !hasAnimalLink(encounter))
    .map(({ encounter }) => encounter.encounterNumber);
  const facts = [
    ['Documento público', documentId],
    ['Tipo documental', 'Fechamento em lote consolidado'],
    ['Schema documental', DOSSIER_SCHEMA],
    ['Política de emissão', DOSSIER_EMISSION_POLICY],
    ['Fonte do snapshot', snapshotSource],
    ['Emissão UTC', formatDossierUtc(emittedAt)],
    ['Atendimentos consolidados', encounterDetails.length],
    ['Parcelas vinculadas', balance?.installments.length ?? 0],
    ['Anexos no dossiê', attachments.length],
    ['PDFs anexados', pdfs.length],
    ['Páginas de PDF renderizadas', pages.reduce((sum, count) => sum + count, 0)],
    ['Anexos indisponíveis no momento da emissão', unavailable.length],
    ['Registros sem animal vinculado', unlinked.filter(Boolean).join(', ') || 'Nenhum'],
    ['Manifesto estruturado', 'Embutido em script application/json no HTML de impressão'],
  ];
  return html`<section class="print-section batch-document-manifest">
<h2>Manifesto documental do dossiê</h2>
<table class="print-info-table"><tbody>${facts.map(
    ([label, value]) => html`<tr><th>${label}</th><td>${value}</td></tr>`,
  )}</tbody></table>
</section>`;
}

function buildDossierFooter({ batchClose, company, version, emittedAt }: Dossier): Markup {
  // Trimmed first, so a footer of nothing but spaces leaves no empty paragraph.
  const footerText = company.footerText.trim();
  // The version and closing time come from the dossier's derived facts, but the number is the
  // batch's own, not the documentId of the manifest table.
  return html`<footer class="print-footer batch-master-footer">
${footerText && html`<p class="print-footer__custom-text">${footerText}</p>`}
<div class="print-footer__trace-row"><span>Doc: ${batchClose.batchNumber} · Versão: v${version}</span><span>Emissão: ${formatDossierDateTime(emittedAt)}</span></div>
</footer>`;
}
