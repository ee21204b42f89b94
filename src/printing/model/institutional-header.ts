/*
 * Builds the head of a printed paper: the company's logo, name and contact details beside the
 * title, number, version and time of issue of the document, with the responsible signer below.
 * Missing details are left out together with their labels and separators, so a sparsely filled
 * company profile still gives a tidy head.
 */
import { type CompanyProfile, logoForPapers } from '@/admin/model/company-profile.ts';
import { showCrmv } from '@/identity/model/user.ts';
import { joinPresent } from '@/lib/formats.ts';
import { html, type Markup } from '@/lib/markup.ts';
import { formatPrintDateTime } from './print-formats.ts';
import type { DocumentSigner } from './print-signer.ts';

/** One printing of a document. */
export interface DocumentEmission {
  version: number;
  emittedAt: string;
  /** Set when this one takes the place of an earlier document. */
  previousDocumentId?: string | undefined;
}

/**
 * The company may be undefined and the signer null: the brand area then stays empty and the
 * signer's block is left out. An empty documentNumber drops its line, too.
 */
export interface InstitutionalHeader {
  company: CompanyProfile | undefined;
  title: string;
  documentNumber: string;
  emission: DocumentEmission;
  signer: DocumentSigner | null;
}

export function buildInstitutionalHeader(header: InstitutionalHeader): Markup {
  const { company, title, documentNumber, emission, signer } = header;
  return html`<header class="print-institutional-header" aria-label="Cabeçalho institucional">
<div class="print-brand">${company && buildBrand(company)}</div>
<div class="print-document-identity" aria-label="Identificação documental">
<h1>${title}</h1>
${documentNumber && html`<p>Documento: ${documentNumber}</p>`}
<p>Versão: v${emission.version}</p>
<p>Emissão: ${formatPrintDateTime(emission.emittedAt)}</p>
${emission.previousDocumentId && html`<p>Reemissão</p>`}
${signer && buildResponsible(signer)}
</div>
</header>
<hr class="print-hr-heavy">`;
}

function buildBrand(company: CompanyProfile): Markup {
  const logo = logoForPapers(company);
  // The trade name goes first; the legal name is printed only when there is none.
  const name = company.tradeName || company.legalName;
  // Missing entries are falsy and are filtered out before printing, or they would leave empty
  // paragraphs.
  const lines = [company.cnpj && `CNPJ: ${company.cnpj}`, addressOf(company), contactOf(company)];
  return html`${logo && html`<img class="print-logo" src="${logo}" alt="Logo da empresa">`}
<div>
${name && html`<p class="print-company-name">${name}</p>`}
${lines.filter(Boolean).map((line) => html`<p>${line}</p>`)}
</div>`;
}

/**
 * A street number depends on its street and a state on its city: without the first, the second
 * isn't printed. The parts that remain are joined by dashes.
 */
function addressOf({ street, streetNumber, district, city, stateCode, zipCode }: CompanyProfile): string {
  const parts = [
    street && joinPresent([street, streetNumber], ', '),
    district,
    city && joinPresent([city, stateCode], '/'),
    zipCode && `CEP ${zipCode}`,
  ];
  return joinPresent(parts, ' — ');
}

function contactOf({ phone, mobilePhone, email }: CompanyProfile): string {
  // One number at most is printed: the mobile phone appears only if the other is empty.
  const number = phone || mobilePhone;
  return joinPresent([number && `Tel.: ${number}`, email]);
}

function buildResponsible(signer: DocumentSigner): Markup | null {
  const registration = showCrmv(signer.crmv);
  const name = signer.fullName.trim();
  // The block needs a name or a registration. With a registration alone, the name reads "Não
  // informado"; a name of mere spaces counts as missing, because it was trimmed before.
  if (name === '' && registration === '') return null;
  return html`<div class="print-document-responsible">
<p>${signer.title}</p>
<p><strong>${name || 'Não informado'}</strong></p>
${registration && html`<p>${registration}</p>`}
</div>`;
}
