import { type CompanyProfile, logoForPapers, nameCompany } from '@/admin/model/company-profile.ts';
import { joinPresent } from '@/lib/formats.ts';
import { formatPhone } from '@/lib/input-masks.ts';
import { html, type Markup, ownMarkup } from '@/lib/markup.ts';
import { buildPrintWaitScript } from './print-when-ready.ts';

interface OfficePage {
  company: CompanyProfile;
  /** Becomes the name of the saved file. */
  title: string;
  heading: string;
  /** Below the heading. */
  facts: readonly string[];
  body: Markup;
  /** What was made and when, at the foot. */
  made: string;
  styles: string;
}

/** Papers about money, for clients and accountants. The page opens the print dialogue itself. */
export function buildOfficePage({ company, title, heading, facts, body, made, styles }: OfficePage): string {
  const companyName = nameCompany(company);
  const logo = logoForPapers(company);
  return html`${ownMarkup('<!doctype html>')}
<html lang="pt-BR">
<head><meta charset="utf-8"><title>${title}</title>${ownMarkup(`<style>${styles}</style>`)}</head>
<body>
<header>
<div>${logo && html`<img class="logo" src="${logo}" alt="Logo">`}
<h1>${companyName}</h1>
<p>${describeCompany(company)}</p></div>
<div class="document"><h2>${heading}</h2>${facts.map((fact) => html`<p>${fact}</p>`)}</div>
</header>
${body}
<footer>${companyName}${company.cnpj && ` · CNPJ: ${company.cnpj}`} · ${made}</footer>
${buildPrintWaitScript(title)}
</body>
</html>`.toString();
}

function describeCompany({ phone, email, city, stateCode, cnpj }: CompanyProfile): string {
  const place = city && stateCode && `${city}/${stateCode}`;
  return joinPresent([phone && `Tel: ${formatPhone(phone)}`, email, place, cnpj && `CNPJ: ${cnpj}`]);
}
