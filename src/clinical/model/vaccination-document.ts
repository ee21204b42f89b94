/*
 * Turns vaccine records into a printable sheet: a certificate for one application, or a booklet
 * table with one row for each record. The builder gathers the clinic's facts, lets the mode choose
 * the body and hands both to the shared clinic sheet. The two bodies take lot and booster from the
 * same helpers, so those read alike on either paper, but each has its own rule for who is named as
 * responsible. Booster flags are only read here, so they must have been worked out on the records
 * beforehand.
 */
import type { CompanyProfile } from '@/admin/model/company-profile.ts';
import { isMakersLotNumber } from '@/catalog/model/batches.ts';
import { MISSING_VALUE } from '@/lib/formats.ts';
import { html, type Markup } from '@/lib/markup.ts';
import { formatNumberInput } from '@/lib/money-input.ts';
import { firstNonBlankText } from '@/lib/values.ts';
import { buildClinicSheet } from './clinic-sheet.ts';
import { showDate, showDateTime } from './shown-dates.ts';
import { isGivenInVisit } from './vaccine.ts';
import type { BoosterStatus } from './vaccine-booster.ts';
import type { VaccineRecord } from './vaccine-record.ts';

export type VaccineWithBooster = VaccineRecord & BoosterStatus;

export interface VaccinationDocument {
  /** "single" certifies one application; "animal" is the booklet with all of them. */
  mode: 'single' | 'animal';
  /**
   * In mode "single" just the first record is printed and the rest are ignored. In mode "animal"
   * the rows keep the order of this list, since nothing here sorts them.
   */
  records: readonly VaccineWithBooster[];
  animalName: string;
  company: CompanyProfile;
  /** Who is signed in; without a name where that is no veterinarian. */
  responsibleProfessional: { fullName: string; crmv: string };
}

export function buildVaccinationDocument(vaccination: VaccinationDocument): string {
  const { mode, records, animalName, company } = vaccination;
  const { phone, email, city, stateCode, cnpj } = company;
  const [record] = records;
  return buildClinicSheet({
    documentType: mode === 'single' ? 'Certificado de Vacinação' : 'Carteira de Vacinação',
    animalName,
    company,
    companyName: firstNonBlankText(company.tradeName, company.legalName, 'Clínica Veterinária'),
    companyFacts: [
      phone && `Tel: ${phone}`,
      email,
      city && stateCode && `${city}/${stateCode}`,
      cnpj && `CNPJ: ${cnpj}`,
    ],
    issuedAt: showDateTime(new Date().toISOString()),
    body: html`<div class="animal">🐴 ${animalName}</div>
${mode === 'animal' ? writeBooklet(vaccination) : record && writeCertificate(record, vaccination)}`,
  });
}

/**
 * The name on the record wins. Without one, the signed-in professional stands in only for a dose
 * given in a visit, and any other dose shows the missing-value mark.
 */
function writeBooklet({ records, responsibleProfessional }: VaccinationDocument): Markup {
  // An old card's doses are another clinic's: whoever prints the booklet hasn't given them.
  const signerOf = ({ id, responsibleName }: VaccineRecord) =>
    responsibleName || (isGivenInVisit(id) && responsibleProfessional.fullName) || MISSING_VALUE;
  return html`<h2>Histórico de Vacinação</h2>
<table>
<thead><tr><th>Vacina</th><th>Fabricante</th><th>Lote</th><th>Aplicação</th><th>Próx. Reforço</th><th>Responsável</th></tr></thead>
<tbody>${records.map(
    (record) => html`<tr>
<td><b>${record.vaccineName}</b></td>
<td>${record.manufacturer || MISSING_VALUE}</td>
<td>${lotOf(record) || MISSING_VALUE}</td>
<td>${showDate(record.appliedAt)}</td>
<td>${writeBooster(record)}</td>
<td>${signerOf(record)}</td>
</tr>`,
  )}</tbody>
</table>`;
}

function writeCertificate(
  record: VaccineWithBooster,
  { responsibleProfessional: professional }: VaccinationDocument,
): Markup {
  // The recorded name comes first: for a dose by "Rui" printed by "Ana", the signer is "Rui", and
  // the comparison below leaves out Ana's registration.
  const signer = record.responsibleName || professional.fullName || MISSING_VALUE;
  // Behind anybody else's name it would certify what that person never signed.
  const crmv = signer === professional.fullName && professional.crmv;
  // A dose of null drops its whole row, while other empty values keep theirs and show the
  // missing-value mark.
  const fields = [
    ['Fabricante', record.manufacturer],
    ['Lote / Partida', lotOf(record)],
    ['Data de Aplicação', showDate(record.appliedAt)],
    ['Via de Administração', record.route],
    ...(record.doseMl === null ? [] : [['Dose', `${formatNumberInput(record.doseMl)} mL`]]),
    ['Próximo Reforço', writeBooster(record)],
    ['Médico Veterinário', crmv ? `${signer} · ${crmv}` : signer],
  ] as const;
  return html`<article>
<h3>${record.vaccineName}</h3>
<dl>${fields.map(([label, value]) => html`<div><dt>${label}</dt><dd>${value || MISSING_VALUE}</dd></div>`)}</dl>
${record.notes && html`<p class="text">Observações: ${record.notes}</p>`}
</article>`;
}

/** Visits of earlier versions also noted the numbers that stand for an unknown lot. */
function lotOf({ encounterId, batchNumber }: VaccineRecord): string {
  // Only records tied to a visit are checked. An empty result makes both papers print the
  // missing-value mark instead of the number.
  return encounterId && !isMakersLotNumber(batchNumber) ? '' : batchNumber;
}

/**
 * A booster already answered by a later dose carries neither flag, so its past date is printed
 * plain, without a warning.
 */
function writeBooster({ nextBoosterAt, isBoosterOverdue, isBoosterDueSoon }: VaccineWithBooster): Markup {
  const date = showDate(nextBoosterAt);
  if (isBoosterOverdue) return html`<span class="overdue">⚠ ${date} (vencido)</span>`;
  if (isBoosterDueSoon) return html`<span class="due-soon">⏰ ${date} (próximo)</span>`;
  return html`${date}`;
}
