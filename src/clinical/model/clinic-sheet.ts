/*
 * Puts together a complete HTML page as a string: the clinic's header, the caller's body, then
 * signatures and footer. Styles and the print script are embedded in the page, so it can be opened
 * in a window without a stylesheet of its own. The caller supplies the body as `Markup` and texts
 * that are ready to print.
 */
import { type CompanyProfile, logoForPapers } from '@/admin/model/company-profile.ts';
import { joinPresent } from '@/lib/formats.ts';
import { html, type Markup, nameSheet, ownMarkup } from '@/lib/markup.ts';

export interface ClinicSheet {
  /** "Certificado de Vacinação" */
  documentType: string;
  animalName: string;
  company: CompanyProfile;
  /**
   * Printed in header and footer. From `company` itself the page takes just the logo and the CNPJ.
   */
  companyName: string;
  /** How to reach the clinic, and its numbers; empty ones are left out. */
  companyFacts: readonly string[];
  /**
   * Printed as it stands, in header and footer, so it must already be formatted for the reader.
   */
  issuedAt: string;
  body: Markup;
}

/** A page about one animal under the clinic's name, with room for two signatures. It prints itself. */
export function buildClinicSheet(sheet: ClinicSheet): string {
  const { documentType, animalName, company, companyName, companyFacts, issuedAt, body } = sheet;
  const logo = logoForPapers(company);
  return html`<!doctype html>
<html lang="pt-BR">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${documentType} — ${animalName}</title>
${STYLES}
${ownMarkup(`<style>@page { @bottom-center { content: ${nameSheet(joinPresent([documentType, animalName]))}; } }</style>`)}
</head>
<body>
<header>
<div class="clinic">
${logo && html`<img src="${logo}" alt="">`}
<div><strong>${companyName}</strong><p>${joinPresent(companyFacts)}</p></div>
</div>
<div class="type"><h1>${documentType}</h1><p>Emitido: ${issuedAt}</p></div>
</header>
${body}
<div class="end">
<div class="signatures"><p>Médico Veterinário / CRMV</p><p>Proprietário / Responsável</p></div>
<footer>${companyName}${company.cnpj && ` · CNPJ: ${company.cnpj}`} · Documento gerado em ${issuedAt}</footer>
</div>
${PRINT_SCRIPT}
</body>
</html>`.text;
}

/**
 * `load` fires once the logo has been fetched, so the print dialog doesn't open on a page without
 * it; the 300 ms come on top.
 */
const PRINT_SCRIPT = html`<script>addEventListener('load', () => setTimeout(() => print(), 300));</script>`;

/**
 * The margin box gets only colour and font here and stays unprinted until the per-sheet rule gives
 * it `content`. Rules for `.animal`, `.text`, `.muted`, `dl`, tables and articles serve the bodies
 * that callers pass in, as the frame uses none of them: renaming one breaks those pages.
 */
const STYLES = html`<style>
@page { size: A4; margin: 1.5cm 2cm; @bottom-center { color: #55636f; font: 8pt/1.3 system-ui, sans-serif; } }
* { box-sizing: border-box; print-color-adjust: exact; -webkit-print-color-adjust: exact; }
body { max-width: 760px; margin: 0 auto; color: #13202a; font: 10.5pt/1.45 system-ui, sans-serif; }
p, h1, h2, h3 { margin: 0; }
header { display: flex; justify-content: space-between; gap: 24px; padding-bottom: 12px; border-bottom: 2px solid #0f8a5f; }
.clinic { display: flex; gap: 12px; align-items: center; }
.clinic strong { font-size: 14pt; }
.clinic img { max-width: 110px; max-height: 56px; }
header p, footer, dt, .muted { color: #55636f; font-size: 9pt; }
.type { text-align: right; }
h1, h2 { break-after: avoid; font-size: 10.5pt; letter-spacing: .04em; text-transform: uppercase; }
h2 { margin: 18px 0 6px; color: #0b7a52; }
.animal { margin: 14px 0; padding: 10px 14px; border-radius: 6px; background: #eff3f6; font-size: 13pt; font-weight: 650; }
.animal p { font-size: 10pt; font-weight: 400; }
dl { display: grid; grid-template-columns: 1fr 1fr; gap: 8px 24px; margin: 10px 0; }
dd { margin: 0; overflow-wrap: anywhere; }
table { width: 100%; border-collapse: collapse; font-size: 9pt; }
th, td { padding: 5px 6px; border: 1px solid #cbd4dc; text-align: left; vertical-align: top; overflow-wrap: break-word; }
th { background: #eff3f6; }
tr, article { break-inside: avoid; }
article { padding: 6px 0; border-bottom: 1px solid #e4e9ee; }
.text { white-space: pre-line; overflow-wrap: anywhere; }
td .overdue { color: #a3231b; font-weight: 700; }
td .due-soon { color: #7a4b00; font-weight: 700; }
/* What is signed stands above the signatures: a sheet of them alone could be put under anything. */
.end { break-before: avoid; break-inside: avoid; }
.signatures { display: flex; gap: 48px; margin-top: 64px; }
.signatures p { flex: 1; padding-top: 6px; border-top: 1px solid #13202a; text-align: center; font-size: 9pt; }
footer { margin-top: 24px; text-align: center; }
</style>`;
