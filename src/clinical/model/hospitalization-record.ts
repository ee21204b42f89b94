import { withIds } from '@/lib/ids.ts';
import { codeOr, convertedNumberOr, readRecords, textFields } from '@/lib/stored-values.ts';
import { asPlainObject, isPlainObject, type PlainObject, storedFields } from '@/lib/values.ts';
import {
  type HospitalizationChargeCapture,
  type HospitalizationNote,
  type HospitalizationVitalSigns,
  normalizeHospitalizationChargeCapture,
  normalizeHospitalizationNote,
  normalizeHospitalizationVitalSigns,
} from './hospitalization-log.ts';
import { normalizeTreatmentTask, type TreatmentTask } from './treatment-task.ts';
import { type Bed, normalizeBed, normalizeWard, type Ward } from './wards.ts';

export const HOSPITALIZATION_SCHEMA_VERSION = 1;

export const HOSPITALIZATION_STATUS_LABELS = {
  admitted: 'Admitido',
  in_treatment: 'Em tratamento',
  ready_for_discharge: 'Alta prevista',
  discharged: 'Alta realizada',
  cancelled: 'Cancelada',
} as const;
export type HospitalizationStatus = keyof typeof HOSPITALIZATION_STATUS_LABELS;

export const TRIAGE_LEVEL_LABELS = {
  routine: 'Rotina',
  attention: 'Atenção',
  urgent: 'Urgente',
  critical: 'Crítico',
  isolation: 'Isolamento',
} as const;
export type TriageLevel = keyof typeof TRIAGE_LEVEL_LABELS;

/** One stay of one animal. */
export interface Hospitalization {
  id: string;
  schemaVersion: number;
  tenantId?: string;
  /** Stays are never deleted. */
  deletedAt: null;
  encounterId?: string;
  encounterNumber?: string;
  animalId: string;
  animalName: string;
  clientId: string;
  clientName: string;
  responsibleVet: string;
  admissionReason: string;
  suspectedDiagnosis: string;
  triageLevel: TriageLevel;
  status: HospitalizationStatus;
  /** Copies made at admission: later changes to the clinic's lists leave the stay as it was. */
  ward: Ward;
  bed: Bed;
  isolationRequired: boolean;
  /** Orders the list; empty in a record that came without it. */
  admittedAt: string;
  expectedDischargeAt?: string;
  dischargedAt?: string;
  dischargeSummary?: string;
  /** All four in order of creation. */
  treatmentTasks: TreatmentTask[];
  vitalSigns: HospitalizationVitalSigns[];
  clinicalNotes: HospitalizationNote[];
  chargeCaptures: HospitalizationChargeCapture[];
  /** "pending_create", "pending_update", "pending_discharge", or what the server's copy brought. */
  syncStatus: string;
  /** One more with each change. */
  revisionNumber: number;
  correlationId: string;
  idempotencyKey: string;
  createdAt: string;
  updatedAt: string;
  /** When each part was last changed. */
  fieldHlc?: Readonly<Record<string, string>> | undefined;
}

type StoredHospitalization = PlainObject &
  Pick<Hospitalization, 'id' | 'animalId' | 'clientId' | 'updatedAt'>;

export function isHospitalizationRecord(value: unknown): value is StoredHospitalization {
  return (
    isPlainObject(value) &&
    ['id', 'animalId', 'clientId', 'updatedAt'].every((field) => typeof value[field] === 'string')
  );
}

/**
 * The server's copies are stored as they come, and one stay without its bed would keep the whole board from
 * opening.
 */
export function normalizeHospitalizationList(value: unknown): Hospitalization[] {
  return Array.isArray(value) ? value.filter(isHospitalizationRecord).map(normalizeHospitalization) : [];
}

export function normalizeHospitalization(value: unknown): Hospitalization {
  const stored = storedFields<Hospitalization>(value);
  return {
    ...asPlainObject(value),
    ...textFields(stored, ['id', 'animalId', 'clientId', 'updatedAt']),
    ...textFields(stored, ['animalName', 'clientName', 'responsibleVet', 'admissionReason']),
    ...textFields(stored, ['suspectedDiagnosis', 'admittedAt', 'syncStatus', 'createdAt']),
    ...textFields(stored, ['correlationId', 'idempotencyKey', 'encounterId', 'encounterNumber']),
    schemaVersion: HOSPITALIZATION_SCHEMA_VERSION,
    deletedAt: null,
    triageLevel: codeOr(stored.triageLevel, 'attention'),
    status: codeOr(stored.status, 'admitted'),
    ward: normalizeWard(stored.ward),
    bed: normalizeBed(stored.bed),
    isolationRequired: stored.isolationRequired === true,
    treatmentTasks: withIds(readRecords(stored.treatmentTasks, normalizeTreatmentTask), 'htask'),
    vitalSigns: withIds(readRecords(stored.vitalSigns, normalizeHospitalizationVitalSigns), 'hvital'),
    clinicalNotes: withIds(readRecords(stored.clinicalNotes, normalizeHospitalizationNote), 'hnote'),
    chargeCaptures: withIds(
      readRecords(stored.chargeCaptures, normalizeHospitalizationChargeCapture),
      'hcapture',
    ),
    revisionNumber: convertedNumberOr(stored.revisionNumber, 0),
  };
}
