/*
 * Turns a visit's clinical notes and vital signs into the "Prontuário Clínico" section of a
 * printed page. The notes belong to the visit as a whole, while vital signs are stored by animal
 * id, so an animal's block pairs its own signs with the shared notes. Stored data comes in as
 * unknown and is reduced to label and text pairs before it becomes markup. The builders answer
 * null when they find nothing to print, and their callers rely on that to leave out blocks,
 * headings and finally the section itself.
 */
import type { ClinicalRecord, Encounter } from '@/encounters/domain/model/encounter.ts';
import {
  HYDRATION_LABELS,
  INTENSITY_LABELS,
  type VitalSigns,
} from '@/encounters/domain/model/vital-signs.ts';
import { html, type Markup } from '@/lib/markup.ts';
import { isNonBlankText, storedFields } from '@/lib/values.ts';
import { printLabel } from '../print-formats.ts';
import type { AnimalNames } from './encounter-print-input.ts';

/**
 * The order of the keys is the order on paper, because listPresent walks them as they stand. A
 * field added to ClinicalRecord doesn't compile until it has a label here.
 */
const CLINICAL_FIELD_LABELS = {
  chiefComplaint: 'Queixa Principal',
  anamnesis: 'Anamnese',
  physicalExam: 'Exame Físico',
  diagnosis: 'Diagnóstico',
  treatmentPlan: 'Plano Terapêutico',
  prognosis: 'Prognóstico',
  additionalNotes: 'Observações',
} as const satisfies Record<keyof ClinicalRecord, string>;

const VITAL_SIGN_LABELS = {
  fc: 'FC (bpm)',
  fr: 'FR (rpm)',
  temperature: 'Temperatura (°C)',
  tpc: 'TPC',
  pulso: 'Pulso',
  mucosas: 'Mucosas',
  hydration: 'Hidratação',
  pain: 'Dor',
  motility: 'Motilidade',
  abdome: 'Abdômen',
  currentWeightKg: 'Peso atual (kg)',
  weightVariation: 'Variação de peso',
  bodyScore: 'Escore corporal',
} as const satisfies Record<keyof VitalSigns, string>;

interface AnimalFindings {
  clinicalRecord: unknown;
  vitalSigns: unknown;
}

/** Each animal has the whole record, so that its owner or an authority can be given it alone. */
export function buildClinicalRecordSection(encounter: Encounter, names: AnimalNames): Markup | null {
  const { animalIds } = encounter;
  // A visit without animals prints its notes alone: there is no id under which vital signs could
  // be looked up.
  const blocks =
    animalIds.length === 0
      ? [buildClinicalFields(encounter.clinicalRecord)]
      : animalIds.map((id) => buildAnimalBlock(names.get(id) ?? id, findingsOf(encounter, id)));
  const written = blocks.filter((block) => block !== null);
  if (written.length === 0) return null;
  // The index counts the blocks that were kept, so a blank animal leaves no stray rule: of three
  // animals with the second blank, two blocks and one rule remain.
  return html`<section class="print-section">
<h2>Prontuário Clínico</h2>
${written.map((block, index) => html`${index > 0 && html`<hr class="print-hr-light">`}${block}`)}
</section>`;
}

/**
 * The snapshots are copies that the last save made: they lack what was typed since and what came from other
 * devices. Only records of early versions have nothing else.
 */
function findingsOf(encounter: Encounter, animalId: string): AnimalFindings {
  const { clinicalRecord, vitalSigns, animalClinicalSnapshots } = encounter;
  // One filled note, or one sign of one animal, is enough to turn the whole visit away from the
  // snapshots. An animal without signs then shows none, even if its snapshot has some.
  const hasOwnFindings =
    buildClinicalFields(clinicalRecord) !== null ||
    Object.values(vitalSigns).some((signs) => buildVitalSignsBlock(signs) !== null);
  // The nulls stand before the spread so that a snapshot overrides them; an animal without a
  // snapshot adds nothing and keeps them.
  return hasOwnFindings
    ? { clinicalRecord, vitalSigns: vitalSigns[animalId] }
    : { clinicalRecord: null, vitalSigns: null, ...animalClinicalSnapshots[animalId] };
}

function buildAnimalBlock(name: string, { clinicalRecord, vitalSigns }: AnimalFindings): Markup | null {
  const signs = buildVitalSignsBlock(vitalSigns);
  const fields = buildClinicalFields(clinicalRecord);
  if (!signs && !fields) return null;
  return html`<div class="print-animal-block">
<h3 class="print-animal-title">Animal: ${name}</h3>
${signs}${fields}
</div>`;
}

function buildClinicalFields(clinicalRecord: unknown): Markup | null {
  const fields = listPresent(CLINICAL_FIELD_LABELS, storedFields<ClinicalRecord>(clinicalRecord));
  if (fields.length === 0) return null;
  return html`${fields.map(
    ([label, value]) => html`<div class="print-clinical-field"><h4>${label}</h4><p>${value}</p></div>`,
  )}`;
}

function buildVitalSignsBlock(vitalSigns: unknown): Markup | null {
  const signs = storedFields<VitalSigns>(vitalSigns);
  // The labels must come after the spread, or the stored codes of hydration and pain would be
  // printed in their place.
  const readable = {
    ...signs,
    hydration: printLabel(HYDRATION_LABELS, signs.hydration),
    pain: printLabel(INTENSITY_LABELS, signs.pain),
  };
  const measures = listPresent(VITAL_SIGN_LABELS, readable);
  if (measures.length === 0) return null;
  return html`<h4>Sinais Vitais</h4>
<dl class="print-info-grid">${measures.map(
    ([label, value]) => html`<div><dt>${label}</dt><dd>${value}</dd></div>`,
  )}</dl>`;
}

/** The fields that hold something, in the order of their labels. */
function listPresent<Field extends string>(
  labels: Readonly<Record<Field, string>>,
  values: { readonly [Name in Field]?: unknown },
): [string, string][] {
  // A number is made text before the test for blanks, so a measured 0 is printed as "0", while a
  // text of mere spaces drops out together with its label.
  return Object.entries<string>(labels).flatMap(([field, label]): [string, string][] => {
    const value = values[field as Field]; // `entries` forgets which keys the labels have
    const text = typeof value === 'number' ? String(value) : value;
    return isNonBlankText(text) ? [[label, text.trim()]] : [];
  });
}
