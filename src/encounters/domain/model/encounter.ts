import type { DiscountType, EncounterFinancialSnapshot } from '@/finance/model/charge.ts';
import { codeOr, textFields, textOr } from '@/lib/stored-values.ts';
import { isNonBlankText, isOneOf, isPlainObject, type Stored, storedFields } from '@/lib/values.ts';
import { numberOrZero } from './amounts.ts';
import { createSingleEncounterGroupMeta, type GroupMeta, readGroupMeta } from './animal-group.ts';
import { type EncounterAttachment, readAttachments } from './attachment.ts';
import type { EncounterStatus } from './status.ts';
import { createEmptyVitalSigns, normalizeVitalSignsByAnimal, type VitalSigns } from './vital-signs.ts';

export const ENCOUNTER_SCHEMA_VERSION = 3;
export const ENCOUNTER_NUMBER_PREFIX = 'ATD';
export const ENCOUNTER_NUMBER_SEQUENCE_DIGITS = 5;

export interface ClinicalRecord {
  chiefComplaint: string;
  anamnesis: string;
  physicalExam: string;
  diagnosis: string;
  treatmentPlan: string;
  prognosis: string;
  additionalNotes: string;
}

/** One animal's notes and vital signs as last saved. */
export interface AnimalClinicalSnapshot {
  animalId: string;
  encounterId: string;
  encounterNumber: string;
  recordedAt: string;
  clinicalRecord: ClinicalRecord;
  vitalSigns: VitalSigns;
  cancelledAt?: string;
  cancellationReason?: string;
}

/** Further data of an encounter. Whoever reads a member checks its shape; unknown members are kept. */
interface EncounterExtension {
  /** On a child encounter. */
  derivedFromMasterEncounterId?: string;
  inventoryState?: unknown;
  reopenedFinancialContext?: unknown;
  [member: string]: unknown;
}

/** One visit or case of a client with one or more of the client's animals ("atendimento"). */
export interface Encounter {
  id: string;
  schemaVersion: number;
  /** "ATD-2026-00042"; empty until the first save. Child encounters carry their master's. */
  encounterNumber: string;
  clientId: string;
  clientName: string;
  animalIds: string[];
  /** Runs parallel to `animalIds`. */
  animalNames: string[];
  /** For each animal that was chosen by mistake the one in its place. */
  replacedAnimals?: Readonly<Record<string, string>>;
  responsibleUserId: string;
  status: EncounterStatus;
  /** An instant in UTC, a local time without zone once edited, or an imported date alone: see `localDateOf`. */
  encounterDate: string;
  /** A code of the configured locations. */
  location: string;
  locationNote: string;
  clinicalRecord: ClinicalRecord;
  vitalSigns: Record<string, VitalSigns>;
  animalClinicalSnapshots: Record<string, AnimalClinicalSnapshot>;
  /** Reais or a percentage, as `discountType` says. */
  discountAmount: number;
  discountType: DiscountType;
  /** Where its products are taken from; absent means every stock location. */
  consumptionLocationId?: string;
  kmRidden: number;
  /** Reais per kilometre. */
  kmRateApplied: number;
  isBatchClose: boolean;
  batchCloseGroupId: string | null;
  tags: string[];
  attachments: EncounterAttachment[];
  /** Null while the encounter isn't billed. */
  financialSnapshot: EncounterFinancialSnapshot | null;
  groupMeta: GroupMeta;
  openedAt: string;
  completedAt: string | null;
  cancelledAt: string | null;
  createdAt: string;
  updatedAt: string;
  deletedAt?: string | null;
  /** Clock stamp of the last local change of each field. */
  fieldHlc?: Record<string, string>;
  raw?: EncounterExtension;
}

interface NewEncounterOptions {
  encounterNumber: string;
  initialStatus: Extract<EncounterStatus, 'quote' | 'in_progress'>;
  now?: string | undefined;
}

/** The caller gives it its id. */
export function createEncounterRecord(
  clientId: string,
  clientName: string,
  responsibleUserId: string,
  { encounterNumber, initialStatus, now = new Date().toISOString() }: NewEncounterOptions,
): Encounter {
  return {
    id: '',
    schemaVersion: ENCOUNTER_SCHEMA_VERSION,
    encounterNumber,
    clientId,
    clientName,
    animalIds: [],
    animalNames: [],
    responsibleUserId,
    status: initialStatus,
    encounterDate: now,
    location: 'clinica',
    locationNote: '',
    clinicalRecord: createEmptyClinicalRecord(),
    vitalSigns: {},
    animalClinicalSnapshots: {},
    discountAmount: 0,
    discountType: 'value',
    kmRidden: 0,
    kmRateApplied: 0,
    isBatchClose: false,
    batchCloseGroupId: null,
    tags: [],
    attachments: [],
    financialSnapshot: null,
    groupMeta: createSingleEncounterGroupMeta(),
    openedAt: now,
    completedAt: null,
    cancelledAt: null,
    createdAt: now,
    updatedAt: now,
  };
}

const NOTES = [
  'chiefComplaint',
  'anamnesis',
  'physicalExam',
  'diagnosis',
  'treatmentPlan',
  'prognosis',
  'additionalNotes',
] as const satisfies readonly (keyof ClinicalRecord)[];

export function createEmptyClinicalRecord(): ClinicalRecord {
  return readClinicalRecord({});
}

function readClinicalRecord(value: unknown): ClinicalRecord {
  // Some imported visits have one free text.
  const stored = typeof value === 'string' ? { anamnesis: value } : storedFields<ClinicalRecord>(value);
  return { ...stored, ...textFields(stored, NOTES) };
}

export function createAnimalClinicalSnapshot(
  animalId: string,
  encounterId: string,
  encounterNumber: string,
  recordedAt: string,
): AnimalClinicalSnapshot {
  return {
    animalId,
    encounterId,
    encounterNumber,
    recordedAt,
    clinicalRecord: createEmptyClinicalRecord(),
    vitalSigns: createEmptyVitalSigns(),
  };
}

export function formatEncounterNumber(year: number, sequence: number): string {
  const paddedSequence = String(sequence).padStart(ENCOUNTER_NUMBER_SEQUENCE_DIGITS, '0');
  return `${ENCOUNTER_NUMBER_PREFIX}-${String(year).padStart(4, '0')}-${paddedSequence}`;
}

/**
 * An encounter as it lies in storage or arrives from another device. Fields without a rule of their own pass
 * unchanged: whatever is converted here is stored, and sent to the server, with the next save.
 */
export function normalizeEncounter(value: unknown): Encounter {
  const stored = storedFields<Encounter>(value);
  const encounter = stored as Encounter;
  return {
    ...encounter,
    status: readStatus(stored),
    encounterNumber: readNumber(stored),
    encounterDate: textOr(stored.encounterDate, textOr(stored.openedAt)),
    // A text, a list or the notes missing on a single record would break every screen that shows it.
    ...textFields(stored, ['clientId', 'clientName', 'responsibleUserId', 'location', 'locationNote']),
    ...readAnimals(encounter),
    clinicalRecord: readClinicalRecord(stored.clinicalRecord),
    vitalSigns: normalizeVitalSignsByAnimal(stored.vitalSigns),
    animalClinicalSnapshots: isPlainObject(stored.animalClinicalSnapshots)
      ? encounter.animalClinicalSnapshots
      : {},
    discountAmount: numberOrZero(stored.discountAmount),
    discountType: encounter.discountType ?? 'value',
    kmRidden: numberOrZero(stored.kmRidden),
    kmRateApplied: numberOrZero(stored.kmRateApplied),
    isBatchClose: encounter.isBatchClose ?? false,
    batchCloseGroupId: isNonBlankText(stored.batchCloseGroupId) ? stored.batchCloseGroupId : null,
    tags: listOrEmpty(encounter.tags),
    attachments: readAttachments(stored.attachments),
    financialSnapshot: isPlainObject(stored.financialSnapshot) ? encounter.financialSnapshot : null,
    groupMeta: readGroupMeta(String(stored.id ?? ''), stored.groupMeta),
  };
}

/** A visit without any status could be neither billed nor cancelled. */
function readStatus({ status, completedAt, cancelledAt }: Stored<Encounter>): EncounterStatus {
  if (status === 'draft') return 'quote';
  if (cancelledAt) return codeOr(status, 'cancelled');
  return codeOr(status, completedAt ? 'completed' : 'in_progress');
}

/**
 * A draft gets its number with the first save. Nobody closes one: a closed visit without a number is an imported one,
 * whose money would be missing from every list and report.
 */
function readNumber({ encounterNumber, status }: Stored<Encounter>): string {
  const number = textOr(encounterNumber);
  return !number.trim() && isOneOf(['completed', 'batch_finalized'], status) ? 'S/N' : number;
}

/** Only its client, animal and status find a draft. */
export function isListedEncounter(
  encounter: Stored<Pick<Encounter, 'deletedAt' | 'encounterNumber' | 'status'>>,
): boolean {
  return !encounter.deletedAt && isNonBlankText(readNumber(encounter));
}

/** An entry that names no animal stands for none; its name goes with it. */
function readAnimals({ animalIds, animalNames }: Encounter): Pick<Encounter, 'animalIds' | 'animalNames'> {
  const ids = listOrEmpty(animalIds);
  const isKept = (_entry: string, place: number) => place >= ids.length || isNonBlankText(ids[place]);
  return { animalIds: ids.filter(isKept), animalNames: listOrEmpty(animalNames).filter(isKept) };
}

function listOrEmpty<Entry>(list: Entry[]): Entry[] {
  return Array.isArray(list) ? list : [];
}
