/*
 * Puts together the body of a visit's paper: header, identification, clinical record, items,
 * amounts, attachments and footer. The middle part is built apart from the header and footer, so
 * that a batch dossier can use the same sections, and whatever belongs under the amounts is handed
 * in as ready markup. Sections without content come back as null and leave no empty heading. The
 * type of document decides whether clinical notes and payment details appear.
 */
import type { CompanyProfile } from '@/admin/model/company-profile.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import { formatCurrencyBRL, joinPresent } from '@/lib/formats.ts';
import { html, type Markup } from '@/lib/markup.ts';
import { isOneOf } from '@/lib/values.ts';
import { markProvisionalNumber } from '../document-names.ts';
import {
  ENCOUNTER_LOCATION_PRINT_LABELS,
  ENCOUNTER_STATUS_PRINT_LABELS,
  ITEM_TYPE_PRINT_LABELS,
  printDocumentTitle,
} from '../document-types.ts';
import { buildInstitutionalHeader, type DocumentEmission } from '../institutional-header.ts';
import { formatPrintDate, formatPrintDateTime, infoRow, printLabel } from '../print-formats.ts';
import { buildSignatureSection } from '../print-signer.ts';
import { buildAttachmentsSection } from './attachments.ts';
import { buildClinicalRecordSection } from './clinical-record.ts';
import { animalNamesOf, type EncounterDocument } from './encounter-print-input.ts';
import { buildFinancialSummarySection } from './financial-summary.ts';

/** A visit as a document of its own. */
export function buildEncounterPrintBody(printed: EncounterDocument): Markup {
  const { encounter, company, documentType, emission, signer, printedBy } = printed;
  // The second name reaches the signature section only when both people are known and their user
  // ids differ; otherwise an empty text is passed.
  const isPrintedBySomebodyElse = signer && printedBy && printedBy.userId !== signer.userId;
  // Payment details need one of these three types and a known company. Other papers close with the
  // signature alone.
  const isPayable = isOneOf(['completed', 'batch_finalized', 'receipt'], documentType);
  return html`${buildInstitutionalHeader({
    company,
    title: printDocumentTitle(documentType),
    documentNumber: encounter.encounterNumber,
    emission,
    signer,
  })}
${buildEncounterSections(
  printed,
  html`${isPayable && company && buildPaymentMethodsSection(company)}
${buildSignatureSection(signer, isPrintedBySomebodyElse ? printedBy.fullName : '')}`,
)}
${buildPrintFooter(encounter.encounterNumber, emission, company?.footerText)}`;
}

/** What a visit's own document and the dossier of its batch have in common; `closing` stands below the amounts. */
export function buildEncounterSections(printed: EncounterDocument, closing: Markup | null = null): Markup {
  const { encounter, items, kmRate, documentType, preparedAttachments } = printed;
  // The clinical record and the attachments share this one map, so an animal goes by the same name
  // in both.
  const animalNames = animalNamesOf(encounter);
  // A receipt leaves out the clinical record but keeps the items, amounts and attachments.
  return html`${buildIdentificationSection(printed)}
${documentType !== 'receipt' && buildClinicalRecordSection(encounter, animalNames)}
${buildItemsSection(items)}
<div class="print-closing-block">
${buildFinancialSummarySection(encounter, items, kmRate)}
${closing}
</div>
${buildAttachmentsSection(preparedAttachments, animalNames)}`;
}

function buildIdentificationSection(printed: EncounterDocument): Markup | null {
  const { encounter, numberIsProvisional, responsibleVet, otherVet } = printed;
  const { encounterNumber, location, locationNote } = encounter;
  // The note is an addition to the location: without a location it isn't printed either.
  const place =
    location && joinPresent([printLabel(ENCOUNTER_LOCATION_PRINT_LABELS, location), locationNote], ' — ');
  // Pairs with an empty value are filtered out below, so a missing fact takes its label with it. A
  // number counts as final unless numberIsProvisional is exactly true; undefined is enough for a
  // final one. The date falls back to the day the visit was opened.
  const facts = [
    ['Nº Atendimento', markProvisionalNumber(encounterNumber, numberIsProvisional !== true)],
    ['Data', formatPrintDate(encounter.encounterDate || encounter.openedAt)],
    ['Status', printLabel(ENCOUNTER_STATUS_PRINT_LABELS, encounter.status)],
    ['Cliente', encounter.clientName],
    ['Animal(is)', joinPresent(encounter.animalNames, ', ')],
    ['Local', place],
    // Whoever has left the clinic signs nothing any more, and still treated the animal.
    ['Veterinário', responsibleVet ? '' : otherVet],
  ].filter(([, value]) => value);
  if (facts.length === 0) return null;
  return html`<section class="print-section">
<h2>Identificação do Atendimento</h2>
<dl class="print-info-grid">${facts.map(([label, value]) => html`<div><dt>${label}</dt><dd>${value}</dd></div>`)}</dl>
</section>`;
}

/**
 * Unit price and line total are printed as stored, and nothing is multiplied here. The financial
 * summary adds up the same totalPrice values, so a change to how lines are totalled has to reach
 * both.
 */
function buildItemsSection(items: readonly EncounterItem[]): Markup | null {
  if (items.length === 0) return null;
  return html`<section class="print-section">
<h2>Itens do Atendimento</h2>
<table class="print-items-table">
<thead><tr><th>Descrição</th><th>Tipo</th><th class="print-num">Qtd</th><th class="print-num">Unit.</th><th class="print-num">Total</th><th>Obs.</th></tr></thead>
<tbody>${items.map(
    (item) => html`<tr>
<td>${item.catalogItemName}</td><td>${printLabel(ITEM_TYPE_PRINT_LABELS, item.type)}</td>
<td class="print-num">${item.quantity}</td><td class="print-num">${formatCurrencyBRL(item.unitPrice)}</td>
<td class="print-num">${formatCurrencyBRL(item.totalPrice)}</td><td>${item.notes}</td>
</tr>`,
  )}</tbody>
</table>
</section>`;
}

/**
 * The holder depends on the type of key. With "CNPJ" and a legal name, the legal name is printed;
 * with another type, or with "CNPJ" but no legal name, it is the technical responsible's name.
 */
function buildPaymentMethodsSection(company: CompanyProfile): Markup | null {
  const { legalName, technicalResponsibleName, pixKeyType, pixKey } = company;
  // The key or its type is enough for the section to appear; with neither there is nothing to show
  // a payer.
  if (!(pixKey || pixKeyType)) return null;
  // The payer's bank names whose key it is: with a person's name on the bill, a company's looks like fraud.
  const holder = (pixKeyType === 'CNPJ' && legalName) || technicalResponsibleName;
  return html`<section class="print-section print-payment-methods">
<h2>Formas de Pagamento</h2>
<table class="print-info-table"><tbody>
${infoRow('Titular', holder)}${infoRow('Tipo de chave PIX', pixKeyType)}${infoRow('Chave PIX', pixKey)}
</tbody></table>
</section>`;
}

/**
 * The default text covers a visit printed without a company, where the caller passes undefined and
 * trim would otherwise fail.
 */
function buildPrintFooter(number: string, emission: DocumentEmission, footerText = ''): Markup {
  // The version is printed in any case, the other two parts only when they exist. Number 12 in
  // version 2, replacing an earlier document, gives "Doc: 12", "Versão: v2" and "reemissão
  // registrada".
  const trace = [
    number && `Doc: ${number}`,
    `Versão: v${emission.version}`,
    emission.previousDocumentId && 'reemissão registrada',
  ];
  return html`<footer class="print-footer">
${footerText.trim() && html`<p class="print-footer__custom-text">${footerText.trim()}</p>`}
<div class="print-footer__trace-row"><span>${joinPresent(trace)}</span><span>Emissão: ${formatPrintDateTime(emission.emittedAt)}</span></div>
</footer>`;
}
