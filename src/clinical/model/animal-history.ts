import { isChildEncounter } from '@/encounters/domain/model/animal-group.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { localDateOf, todayLocalDate } from '@/lib/dates.ts';
import { groupBy } from '@/lib/group-by.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { firstNonBlankText, isNonBlankText, isPlainObject, storedFields } from '@/lib/values.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { findLastApplications, isBoosterOpen } from './vaccine-booster.ts';
import type { VaccineRecord } from './vaccine-record.ts';

const NOTES = ['chiefComplaint', 'anamnesis', 'physicalExam', 'diagnosis', 'treatmentPlan'] as const;

function hasNotes({ clinicalRecord }: Pick<Encounter, 'clinicalRecord'>): boolean {
  return [...NOTES, 'prognosis', 'additionalNotes'].some((field) =>
    isNonBlankText(storedFields<Record<string, string>>(clinicalRecord)[field]),
  );
}

/**
 * The encounters with notes about the animal, newest first. Of a visit to several animals, its own part stands
 * for the whole.
 */
export function clinicalHistoryOf(animalId: string, encounters: readonly Encounter[]): Encounter[] {
  const own = encounters.filter((encounter) => encounter.animalIds.includes(animalId));
  const byId = new Map(own.map((encounter) => [encounter.id, encounter]));
  const noted = own.map((encounter) => withNotesOf(findMaster(encounter, byId), encounter)).filter(hasNotes);
  const mastersWithPart = new Set(
    noted.filter(isChildEncounter).map(({ groupMeta }) => groupMeta.masterEncounterId),
  );
  return newestFirst(
    noted.filter((encounter) => isChildEncounter(encounter) || !mastersWithPart.has(encounter.id)),
    ({ encounterDate }) => encounterDate,
  );
}

function findMaster(encounter: Encounter, byId: ReadonlyMap<string, Encounter>): Encounter | undefined {
  return isChildEncounter(encounter) ? byId.get(encounter.groupMeta.masterEncounterId ?? '') : undefined;
}

/** A part holds a copy of the visit's notes, which lacks what another device wrote in them. */
function withNotesOf(master: Encounter | undefined, part: Encounter): Encounter {
  return master && hasNotes(master) ? { ...part, clinicalRecord: master.clinicalRecord } : part;
}

export interface AnimalMedicalSummary {
  totalVaccines: number;
  lastVaccineAt: string | null;
  nextBoosterAt: string | null;
  overdueBoosters: number;
}

/** Takes the vaccine records of one animal. */
export function summarizeVaccines(
  vaccines: readonly VaccineRecord[],
  animal: Pick<Animal, 'status'>,
): AnimalMedicalSummary {
  const today = todayLocalDate();
  const lastApplications = findLastApplications(vaccines);
  const applied = vaccines.map(({ appliedAt }) => localDateOf(appliedAt)).sort();
  const boosters = vaccines
    .filter((record) => isBoosterOpen(record, animal, lastApplications))
    .map(({ nextBoosterAt }) => localDateOf(nextBoosterAt ?? ''))
    .filter(isNonBlankText)
    .sort();
  return {
    totalVaccines: vaccines.length,
    lastVaccineAt: applied.at(-1) || null,
    nextBoosterAt: boosters.find((date) => date >= today) ?? boosters[0] ?? null,
    overdueBoosters: boosters.filter((date) => date < today).length,
  };
}

/** Each animal's vaccine records, newest first. */
export function groupVaccinesByAnimal(vaccines: readonly VaccineRecord[]): Map<string, VaccineRecord[]> {
  return groupBy(
    newestFirst(vaccines, ({ appliedAt }) => appliedAt),
    ({ animalId }) => animalId,
  );
}

const SUMMARY_FIELDS = ['summary', 'diagnosis', 'therapeuticPlan', 'chiefComplaint', 'anamnesis'] as const;

/** One line that says what the visit was about. Imported encounters hold texts under names of their own. */
export function encounterHistoryLine(encounter: Encounter): string {
  const { description, summary, notes } = storedFields<Record<string, string>>(encounter);
  const record: unknown = encounter.clinicalRecord;
  const fields = storedFields<Record<string, string>>(record);
  const texts = isPlainObject(record)
    ? [...SUMMARY_FIELDS, 'physicalExam', 'prognosis', 'notes', 'observacoes'].map((field) => fields[field])
    : [record];
  return firstNonBlankText(description, summary, notes, ...texts, 'Registro clínico disponível');
}

/** By day; within a day the records keep their order, and those without a date come last. */
function newestFirst<Entry>(records: readonly Entry[], dateOf: (record: Entry) => string): Entry[] {
  const dated = records.map((record) => ({ record, date: localDateOf(dateOf(record)) }));
  dated.sort((a, b) => compareCodeUnits(b.date, a.date));
  return dated.map(({ record }) => record);
}
