/*
 * Turns one stored stay into a printable sheet in Portuguese. The exported function passes the
 * clinic's details and a body to `buildClinicSheet`; the body is put together from one writer for
 * each section. The list sections sort their entries by time through `inOrder`, and give a plain
 * sentence instead when they have none. The same `now` dates the sheet and decides which open
 * tasks count as late, so the two can't disagree.
 */
import type { CompanyProfile } from '@/admin/model/company-profile.ts';
import { formatDateTimeBR, joinPresent, MISSING_VALUE } from '@/lib/formats.ts';
import { html, type Markup } from '@/lib/markup.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { isKeyOf } from '@/lib/stored-values.ts';
import { firstNonBlankText, isFiniteNumber, isNonBlankText } from '@/lib/values.ts';
import { buildClinicSheet } from './clinic-sheet.ts';
import { hospitalizationStatusLabel, taskStatusIn, triageLevelLabel } from './hospitalization.ts';
import type { HospitalizationVitalSigns } from './hospitalization-log.ts';
import type { Hospitalization } from './hospitalization-record.ts';
import {
  describeCompletion,
  describeDose,
  treatmentTaskStatusLabel,
  treatmentTaskTypeLabel,
} from './treatment-task.ts';
import { wardTypeLabel } from './wards.ts';

/**
 * A category that has no key here is printed as stored, so a note of an unknown kind still
 * appears.
 */
const NOTE_LABELS = {
  shift: 'Passagem de plantão',
  evolution: 'Evolução',
  alert: 'Alerta',
  handoff: 'Transferência',
  discharge: 'Alta',
} as const;

/** All that happened to one animal in its stall, in the order in which it happened. */
export function buildHospitalizationReport(
  stay: Hospitalization,
  company: CompanyProfile,
  now = new Date().toISOString(),
): string {
  // A missing discharge summary counts as empty text, so that its heading is built only when there
  // is something to put under it.
  const { animalName, clientName, responsibleVet, dischargeSummary = '' } = stay;
  return buildClinicSheet({
    documentType: 'Relatório de internação',
    animalName,
    company,
    companyName: firstNonBlankText(company.tradeName, company.legalName, 'Clínica'),
    companyFacts: [company.cnpj && `CNPJ: ${company.cnpj}`, company.phone, company.email],
    issuedAt: formatDateTimeBR(now),
    body: html`<div class="animal">${animalName}
<p>Proprietário: ${clientName} · Veterinário(a): ${responsibleVet}</p></div>
${writeAdmission(stay)}
<h2>Sinais vitais</h2>
${writeReadings(stay.vitalSigns)}
<h2>Plano terapêutico</h2>
${writeTasks(stay, now)}
<h2>Evolução</h2>
${writeNotes(stay)}
${isNonBlankText(dischargeSummary) && html`<h2>Resumo de alta</h2><p class="text">${dischargeSummary}</p>`}`,
  });
}

function writeAdmission(stay: Hospitalization): Markup {
  // `as const` keeps each row a pair of label and value, which the destructuring below relies on.
  // The rows are printed in this order.
  const fields = [
    ['Status', hospitalizationStatusLabel(stay.status)],
    ['Prioridade', triageLevelLabel(stay.triageLevel)],
    ['Setor', `${stay.ward.name} (${wardTypeLabel(stay.ward.type)})`],
    ['Baia', stay.bed.label],
    ['Isolamento', stay.isolationRequired ? 'Sim' : 'Não'],
    ['Admitido em', formatDateTimeBR(stay.admittedAt)],
    ['Alta prevista', formatDateTimeBR(stay.expectedDischargeAt)],
    ['Alta em', formatDateTimeBR(stay.dischargedAt)],
    ['Motivo da admissão', stay.admissionReason],
    ['Diagnóstico suspeito', stay.suspectedDiagnosis],
  ] as const;
  return html`<h2>Internação</h2>
<dl>${fields.map(([label, value]) => html`<div><dt>${label}</dt><dd>${value}</dd></div>`)}</dl>`;
}

/**
 * The order has to match the cells in `writeReadings`, which are joined to these headings by
 * position alone: one for time and author, three numbers, two more numbers, then three texts, nine
 * in total. A column added here needs its cell there.
 */
const READING_COLUMNS = [
  'Data/hora',
  'T °C',
  'FC',
  'FR',
  'TPC',
  'Dor',
  'Mucosas',
  'Hidratação',
  'Outros',
] as const;

/**
 * Numbers go through `showNumber` and not through `||`, because a pain score of 0 is a finding and
 * must not turn into the placeholder. For the texts `||` is right: an empty one says nothing.
 */
function writeReadings(readings: readonly HospitalizationVitalSigns[]): Markup {
  if (readings.length === 0) return html`<p>Nenhum sinal vital registrado.</p>`;
  return html`<table>
<thead><tr>${READING_COLUMNS.map((title) => html`<th>${title}</th>`)}</tr></thead>
<tbody>${inOrder(readings, ({ recordedAt }) => recordedAt).map(
    (reading) =>
      html`<tr>${[
        joinPresent([formatDateTimeBR(reading.recordedAt), reading.recordedBy]),
        ...[reading.temperatureC, reading.heartRateBpm, reading.respiratoryRateRpm].map(showNumber),
        ...[reading.capillaryRefillSeconds, reading.painScore].map(showNumber),
        reading.mucousMembrane || MISSING_VALUE,
        reading.hydrationStatus || MISSING_VALUE,
        describeFurtherSigns(reading) || MISSING_VALUE,
      ].map((cell) => html`<td>${cell}</td>`)}</tr>`,
  )}</tbody>
</table>`;
}

/**
 * Gathers the signs that have no column of their own. Gives an empty string when there are none,
 * which the caller replaces with the placeholder.
 */
function describeFurtherSigns(reading: HospitalizationVitalSigns): string {
  const { intestinalMotility, appetite, fecesUrine, locomotion, notes } = reading;
  return [
    intestinalMotility && `Motil.: ${intestinalMotility}`,
    appetite && `Apetite: ${appetite}`,
    fecesUrine && `Fezes/Urina: ${fecesUrine}`,
    locomotion && `Locom.: ${locomotion}`,
    notes,
  ]
    .filter(isNonBlankText)
    .join(' · ');
}

/**
 * The status is worked out from `now` and the state of the stay rather than read from the task: at
 * 05:00 a dose due at 10:00 is still scheduled, and an overdue one is called late only while the
 * stay is active.
 */
function writeTasks(stay: Hospitalization, now: string): Markup {
  const { treatmentTasks } = stay;
  if (treatmentTasks.length === 0) return html`<p>Nenhuma tarefa terapêutica registrada.</p>`;
  return html`${inOrder(treatmentTasks, ({ dueAt }) => dueAt).map((task) => {
    const status = treatmentTaskStatusLabel(taskStatusIn(stay, task, now));
    const details = [status, task.assignedTo, task.instructions];
    return html`<article>
<b>${formatDateTimeBR(task.dueAt)} · ${treatmentTaskTypeLabel(task.type)} — ${task.title}</b>
<p class="text">${joinPresent(details)}</p>
<p>${joinPresent([describeDose(task), describeCompletion(task)])}</p>
</article>`;
  })}`;
}

/**
 * Blank parts are filtered out before joining, so a note without an author leaves no dangling
 * separator.
 */
function writeNotes({ clinicalNotes }: Hospitalization): Markup {
  if (clinicalNotes.length === 0) return html`<p>Nenhuma evolução registrada.</p>`;
  return html`${inOrder(clinicalNotes, ({ occurredAt }) => occurredAt).map(
    ({ occurredAt, category, author, text }) => html`<article>
<b>${[formatDateTimeBR(occurredAt), isKeyOf(NOTE_LABELS, category) ? NOTE_LABELS[category] : category, author]
      .filter(isNonBlankText)
      .join(' · ')}</b>
<p class="text">${text}</p>
</article>`,
  )}`;
}

function showNumber(value: number | undefined): string {
  return isFiniteNumber(value) ? String(value) : MISSING_VALUE;
}

/**
 * Sorts a copy, so the lists of the stay keep their stored order. Times are compared as text,
 * which is chronological as long as they share one ISO format and zone; an empty time comes first,
 * and entries of the same time stay in stored order.
 */
function inOrder<Entry>(entries: readonly Entry[], timeOf: (entry: Entry) => string): Entry[] {
  return entries.toSorted((a, b) => compareCodeUnits(timeOf(a), timeOf(b)));
}
