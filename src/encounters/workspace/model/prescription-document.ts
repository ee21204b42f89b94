/*
 * Builds the prescription as one HTML text ready to print, with an article for each copy that its
 * kind calls for. The list of captions drives it: the same index names the article's class and the
 * page style that puts number, animal and caption at the foot of its sheets. Values go through the
 * html tag, which escapes plain text, while ownMarkup lets through what is markup already. Blank
 * facts are never dropped silently from the sections on animal and owner: they print as a mark or
 * as a dash.
 */
import type { CompanyProfile } from '@/admin/model/company-profile.ts';
import { ADMINISTRATION_ROUTE_LABELS } from '@/catalog/model/posology.ts';
import {
  PRESCRIPTION_KIND_TITLES,
  type Prescription,
  type PrescriptionItem,
  type PrescriptionKind,
} from '@/encounters/domain/model/prescription.ts';
import { showCrmv } from '@/identity/model/user.ts';
import { joinPresent, MISSING_VALUE } from '@/lib/formats.ts';
import { formatDocument, formatPhone } from '@/lib/input-masks.ts';
import { html, type Markup, nameSheet, ownMarkup } from '@/lib/markup.ts';
import { buildPrintWaitScript } from '@/printing/model/print-when-ready.ts';
import { formatDecimalComma } from './prescription-numbers.ts';

export interface PrescriptionPrintOptions {
  /** One more copy, for the clinic. */
  fileCopy?: boolean;
}

/** Who keeps which copy, as the law has it. */
const PRESCRIPTION_COPY_CAPTIONS: Readonly<Record<PrescriptionKind, readonly string[]>> = {
  simples: [''],
  antimicrobiano: ['1ª via — do responsável pelo animal', '2ª via — retida pela farmácia'],
  controlado: ['1ª via — retenção da farmácia ou drogaria', '2ª via — orientação ao responsável pelo animal'],
};
/**
 * Comes after the copies that the law asks for, so their numbering stays as it is.
 */
const FILE_COPY_CAPTION = 'Cópia para arquivo — SEM VALOR PARA DISPENSAÇÃO';

/** The pharmacy counts the days by the date in Brazil, wherever the device believes to be. */
const date = new Intl.DateTimeFormat('pt-BR', {
  day: '2-digit',
  month: '2-digit',
  year: 'numeric',
  timeZone: 'America/Sao_Paulo',
});

export function buildPrescriptionDocument(
  prescription: Prescription,
  company: CompanyProfile,
  { fileCopy = false }: PrescriptionPrintOptions = {},
): string {
  // Serves both as the page's title and as what the print script is given, so the two can't
  // differ.
  const title = `Receituário ${prescription.prescriptionNumber}`;
  // One entry is one copy, even an empty one: a simple prescription has a single '' and prints a
  // single article. An antimicrobial one with the file copy has 2 + 1 = 3, numbered 0 to 2.
  const captions = [
    ...PRESCRIPTION_COPY_CAPTIONS[prescription.kind],
    ...(fileCopy ? [FILE_COPY_CAPTION] : []),
  ];
  // The stylesheet is put in unescaped, so whatever is typed must be escaped before it gets there,
  // which nameSheet does for the name of the animal. Styles and articles are made from the same
  // list in the same order; otherwise an article would bear the foot of another copy.
  return html`${ownMarkup('<!doctype html>')}
<html lang="pt-BR">
<head><meta charset="utf-8"><title>${title}</title>
${ownMarkup(`<style>${PRESCRIPTION_PRINT_CSS}${captions.map((caption, copy) => nameSheets(prescription, caption, copy)).join('')}</style>`)}</head>
<body>
${captions.map((caption, copy) => renderCopy(prescription, company, caption, copy))}
${buildPrintWaitScript(title)}
</body>
</html>`.toString();
}

/** A sheet that bears only a signature is refused by the pharmacy, and anybody could write above it. */
function nameSheets({ prescriptionNumber, animalName }: Prescription, caption: string, copy: number): string {
  // The caption is part of the name, so a sheet that comes loose still tells which copy it belongs
  // to.
  const sheet = joinPresent([`Receituário Nº ${prescriptionNumber}`, animalName.trim(), caption]);
  return `article.copy${copy} { page: copy${copy}; }
@page copy${copy} { @bottom-center { content: ${nameSheet(sheet)}; } }
`;
}

function renderCopy(
  prescription: Prescription,
  company: CompanyProfile,
  caption: string,
  copy: number,
): Markup {
  // Warnings and signature share one block that CSS keeps on one page, and the last medicine
  // avoids a break after it. Taken out of that block, the signature could end up alone on a sheet.
  return html`<article class="copy${copy}">
${caption && html`<p class="caption">${caption}</p>`}
${renderHeader(prescription, company)}
${renderAnimal(prescription)}
${renderResponsible(prescription)}
${renderMedicines(prescription)}
<div class="end">
${renderWarnings(prescription)}
${renderFooter(prescription)}
</div>
</article>`;
}

function renderHeader({ kind, prescriptionNumber }: Prescription, company: CompanyProfile): Markup {
  const { tradeName, legalName, cnpj, phone, mobilePhone, email } = company;
  // The trade name comes first, and the legal name stands in where there is none. With neither,
  // the paragraph is left out.
  const name = tradeName || legalName;
  // A missing part gives an empty text, which is filtered out below so that it leaves no blank
  // line in the header.
  const lines = [
    cnpj && `CNPJ ${cnpj}`,
    addressOf(company),
    joinPresent([formatPhone(phone || mobilePhone), email]),
  ];
  return html`<header>
<div>${name && html`<p class="company">${name}</p>`}${lines.filter(Boolean).map((line) => html`<p>${line}</p>`)}</div>
<div class="title"><h1>Receituário Veterinário</h1><p>${PRESCRIPTION_KIND_TITLES[kind]}</p><p>Nº ${prescriptionNumber}</p></div>
</header>`;
}

function addressOf({ street, streetNumber, district, city, stateCode, zipCode }: CompanyProfile): string {
  // Street and number are joined by a comma, district, city and state form a second group, and
  // dashes set the groups and the postal code apart.
  const parts = [joinPresent([street, streetNumber], ', '), joinPresent([district, city, stateCode])];
  return joinPresent([...parts, zipCode], ' — ');
}

function renderAnimal(prescription: Prescription): Markup {
  // The default covers a weight that was never set; together with a stored zero it fails the test
  // for more than 0 below and is marked as missing. A weight of 452.5 prints as "452,5 kg".
  const { kind, animalAge, animalWeightKg = 0 } = prescription;
  return html`<section><h2>Identificação do animal</h2><dl>
${fact('Nome / identificação', required(prescription.animalName))}
${fact('Espécie', required(prescription.animalSpecies))}
${fact('Sexo', required(prescription.animalSex))}
${fact('Idade', kind === 'antimicrobiano' ? required(animalAge) : optional(animalAge))}
${fact('Raça', required(prescription.animalBreed))}
${fact('Pelagem', required(prescription.animalCoat))}
${fact('Peso', required(animalWeightKg > 0 ? `${formatDecimalComma(animalWeightKg)} kg` : ''))}
</dl></section>`;
}

/**
 * Takes the tax number out of the remaining fields, so that the formatted one can bear the name
 * clientDocument. It must be known for a controlled drug only; a blank one is a dash for the other
 * kinds.
 */
function renderResponsible({ kind, clientName, clientAddress, ...prescription }: Prescription): Markup {
  const clientDocument = formatTaxNumber(prescription.clientDocument);
  return html`<section><h2>Responsável pelo animal</h2><dl>
${fact('Nome', required(clientName))}
${fact('CPF / CNPJ', kind === 'controlado' ? required(clientDocument) : optional(clientDocument))}
${fact('Endereço', required(clientAddress), 'wide')}
</dl></section>`;
}

/**
 * A prescription without medicines still prints, but says so in plain sight where the list would
 * be.
 */
function renderMedicines({ items }: Prescription): Markup {
  return html`<section><h2>Prescrição</h2>${
    items.length > 0
      ? html`<ol>${items.map(renderMedicine)}</ol>`
      : html`<p><strong class="missing">[NENHUM MEDICAMENTO PRESCRITO]</strong></p>`
  }</section>`;
}

/** What the owner measures stands out; the dose by weight is for the pharmacist and the authority. */
function renderMedicine(item: PrescriptionItem, index: number): Markup {
  // The number is written into the text because the stylesheet takes the list's own numbers away;
  // index 0 prints as 1. Instructions and storage are tested trimmed but printed as typed, since
  // their style keeps spaces and line breaks.
  return html`<li>
<p class="drug">${index + 1}. ${required(item.drugName)} · ${required(item.concentration)} · ${required(item.pharmaceuticalForm)}</p>
<p>Quantidade total do tratamento: <strong>${required(item.totalQuantity)}</strong></p>
<p class="give">Administrar <strong>${required(item.amountPerAdministration)}</strong> — ${ADMINISTRATION_ROUTE_LABELS[item.route]}, ${required(item.frequency)}, durante ${required(item.duration)}.</p>
<p class="dose">Dose de referência: ${required(item.dose)}</p>
${item.instructions.trim() && html`<p class="instructions">${item.instructions}</p>`}
${item.storageConditions.trim() && html`<p class="instructions">${item.storageConditions}</p>`}
</li>`;
}

function renderWarnings({ withdrawalPeriod, warnings }: Prescription): Markup | null {
  // Trimmed first, so that spaces alone count as nothing. One of the two is enough for the box;
  // with neither, null is returned and no empty frame is printed.
  const [period, text] = [withdrawalPeriod.trim(), warnings.trim()];
  if (!period && !text) return null;
  return html`<section class="warnings"><h2>Advertências</h2>
${period && html`<p><strong>Período de carência:</strong> ${period}</p>`}
${text && html`<p>${text}</p>`}
</section>`;
}

function renderFooter({ issuedAt, expiresAt, veterinarianName, veterinarianCrmv }: Prescription): Markup {
  // The date of issue has its line even when it can't be read, while a blank expiry leaves its
  // line out. The name and the registration of the veterinarian are marked when missing, above a
  // signature that is still to be written by hand.
  return html`<footer>
<div><p><strong>Emitida em:</strong> ${formatPrescriptionDate(issuedAt)}</p>
${expiresAt && html`<p><strong>Válida até:</strong> ${formatPrescriptionDate(expiresAt)}</p>`}</div>
<div class="signature"><p>${required(veterinarianName)}</p><p>${required(showCrmv(veterinarianCrmv))}</p>
<p>Médico(a)-Veterinário(a)</p></div>
</footer>`;
}

/**
 * The value may be plain text, which is escaped, or the markup of a missing mark, which is kept.
 * The class "wide" lets a fact take the full row of the three-column grid, as an address needs.
 */
function fact(label: string, value: Markup | string, className = ''): Markup {
  return html`<div class="${className}"><dt>${label}</dt><dd>${value}</dd></div>`;
}

/**
 * Marks a blank value on the sheet and doesn't stop the printing, so a gap can be seen on paper.
 * Spaces alone count as blank, and any other value comes back trimmed.
 */
function required(value: string): Markup | string {
  return value.trim() || html`<strong class="missing">[NÃO INFORMADO]</strong>`;
}

/**
 * For facts that this kind of prescription may lack: a blank prints as a dash, without the mark.
 */
function optional(value: string): string {
  return value.trim() || MISSING_VALUE;
}

/** Clients hold it as digits; what a foreigner gave instead stays as it is. */
function formatTaxNumber(stored: string): string {
  // Eleven digits are a CPF; twelve digits or capitals followed by two digits are a CNPJ, which
  // may hold letters. Anything else, even a number that already has its punctuation, is returned
  // unchanged.
  return /^(\d{11}|[\dA-Z]{12}\d\d)$/.test(stored) ? formatDocument(stored) : stored;
}

function formatPrescriptionDate(time: string): string {
  // An empty or unreadable time gives an invalid Date, on which format would throw and lose the
  // whole document. It has to be tested first, and prints as a dash.
  const instant = new Date(time);
  return Number.isNaN(instant.getTime()) ? MISSING_VALUE : date.format(instant);
}

/**
 * The general page rule sets the font of the foot, and the rule of each copy adds only its
 * content. Each article starts a new page, but the last has no break after it, which could add a
 * blank sheet. Medicines, warnings and footer are kept whole, so a dose isn't torn from the name
 * of its drug.
 */
const PRESCRIPTION_PRINT_CSS = `
@page { size: A4; margin: 12mm 12mm 16mm; @bottom-center { font: 8pt/1.3 Arial, Helvetica, sans-serif; } }
* { box-sizing: border-box; }
body { margin: 0; background: #fff; color: #000; font: 11pt/1.45 Arial, Helvetica, sans-serif; overflow-wrap: anywhere; }
h1, h2, p, dl, dd, ol { margin: 0; padding: 0; }
article { page-break-after: always; break-after: page; }
article:last-of-type { page-break-after: auto; break-after: auto; }
.caption { margin-bottom: 2mm; font-size: 9pt; font-weight: bold; text-align: right; text-transform: uppercase; }
header { display: flex; justify-content: space-between; gap: 8mm; padding-bottom: 3mm; border-bottom: 2px solid #000; font-size: 9.5pt; }
.company { font-size: 12pt; font-weight: bold; }
.title { flex: none; max-width: 50%; text-align: right; }
h1 { font-size: 14pt; line-height: 1.2; text-transform: uppercase; }
section { margin-top: 5mm; }
h2 { margin-bottom: 2mm; padding-bottom: 1mm; border-bottom: 1px solid #000; font-size: 10pt; text-transform: uppercase; break-after: avoid; }
dl { display: grid; grid-template-columns: repeat(3, 1fr); gap: 2mm 6mm; }
dt { font-size: 8pt; text-transform: uppercase; }
.wide { grid-column: 1 / -1; }
ol { list-style: none; }
li { margin-bottom: 3mm; padding: 3mm; border: 1px solid #000; page-break-inside: avoid; break-inside: avoid; }
li:last-child { break-after: avoid; }
.end { break-inside: avoid; }
.drug { font-size: 11.5pt; font-weight: bold; }
.give { margin: 1mm 0; font-size: 11.5pt; }
.give > strong:first-child { font-size: 13pt; }
.dose { color: #555; font-size: 9pt; }
.instructions { font-size: 9.5pt; font-style: italic; white-space: pre-wrap; }
.warnings { padding: 3mm; border: 2px solid #000; break-inside: avoid; }
.warnings p { white-space: pre-line; }
footer { display: flex; align-items: flex-end; justify-content: space-between; gap: 8mm; margin-top: 10mm; page-break-inside: avoid; break-inside: avoid; }
.signature { min-width: 62mm; padding-top: 1mm; text-align: center; }
.signature::before { content: ''; display: block; height: 18mm; margin-bottom: 1mm; border-bottom: 1px solid #000; }
.missing { text-decoration: underline; }
`;
