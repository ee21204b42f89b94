import { refuse } from '@/lib/refusal.ts';
import { isOneOf } from '@/lib/values.ts';
import {
  HOSPITALIZATION_STATUS_LABELS,
  type Hospitalization,
  type HospitalizationStatus,
  TRIAGE_LEVEL_LABELS,
  type TriageLevel,
} from './hospitalization-record.ts';
import {
  countDelayedTasks,
  resolveTaskStatus,
  type TreatmentTask,
  type TreatmentTaskStatus,
} from './treatment-task.ts';

/** Under which earlier versions kept the list of all stays. */
export const HOSPITALIZATIONS_KEY = 'internacao:hospitalizations:v1';

/** Each stay is a row of its own: writing all of ten years for each dose would take a second. */
export function hospitalizationRowKey(id: string): string {
  return `${HOSPITALIZATIONS_KEY}:${id}`;
}

/** Undefined for the rows of others. */
export function hospitalizationIdOf(rowKey: string): string | undefined {
  const prefix = hospitalizationRowKey('');
  return rowKey.startsWith(prefix) ? rowKey.slice(prefix.length) : undefined;
}

export const ACTIVE_HOSPITALIZATION_STATUSES = ['admitted', 'in_treatment', 'ready_for_discharge'] as const;

type AdmissionField =
  | ('animalId' | 'animalName' | 'clientId' | 'clientName')
  | ('responsibleVet' | 'admissionReason' | 'suspectedDiagnosis' | 'triageLevel')
  | ('ward' | 'bed' | 'isolationRequired' | 'admittedAt');

export interface HospitalizationAdmissionInput extends Pick<Hospitalization, AdmissionField> {
  encounterId?: string | undefined;
  encounterNumber?: string | undefined;
  expectedDischargeAt?: string | undefined;
}

export interface HospitalizationSummary {
  activeCount: number;
  criticalCount: number;
  isolationCount: number;
  delayedTasksCount: number;
  readyForDischargeCount: number;
}

export type AdmissionErrors = Partial<Record<keyof HospitalizationAdmissionInput, string>>;

export function hospitalizationStatusLabel(status: HospitalizationStatus): string {
  return HOSPITALIZATION_STATUS_LABELS[status] ?? '';
}

export function triageLevelLabel(level: TriageLevel): string {
  return TRIAGE_LEVEL_LABELS[level] ?? '';
}

/** An active stay holds its bed and keeps its animal from being admitted again. */
export function isActiveHospitalization(stay: Pick<Hospitalization, 'status'>): boolean {
  return isOneOf(ACTIVE_HOSPITALIZATION_STATUSES, stay.status);
}

type Owner = Pick<Hospitalization, 'clientId' | 'clientName'>;

/** By now: whoever brings a horse at night is often entered as its owner. Once it has left, a sale changes nothing. */
export function ownerOfPatient(stay: Owner & Pick<Hospitalization, 'status'>, animal?: Owner): Owner {
  const { clientId, clientName } = animal?.clientId && isActiveHospitalization(stay) ? animal : stay;
  return { clientId, clientName };
}

/** In a stay that has ended nothing is late any more. */
export function taskStatusIn(
  stay: Pick<Hospitalization, 'status'>,
  task: TreatmentTask,
  at: string,
): TreatmentTaskStatus {
  const status = resolveTaskStatus(task, at);
  return status === 'delayed' && !isActiveHospitalization(stay) ? 'scheduled' : status;
}

/** Two people did it at devices that knew nothing of each other: one of the two stays has to end. */
export function isAdmittedTwice(stay: Hospitalization, stays: readonly Hospitalization[]): boolean {
  const isOther = (other: Hospitalization) => other.animalId === stay.animalId && other.id !== stay.id;
  return (
    isActiveHospitalization(stay) && stays.some((other) => isOther(other) && isActiveHospitalization(other))
  );
}

export function isBedOccupied(bedId: string, stays: readonly Hospitalization[]): boolean {
  return stays.some((stay) => isActiveHospitalization(stay) && stay.bed.id === bedId);
}

/** The errors in the order of the form, so that the first is the one to show alone. */
export function validateHospitalizationAdmission(input: HospitalizationAdmissionInput): AdmissionErrors {
  return {
    ...(isBlank(input.animalId) && { animalId: 'Animal obrigatório.' }),
    ...(isBlank(input.clientId) && { clientId: 'Proprietário obrigatório.' }),
    ...(isBlank(input.responsibleVet) && { responsibleVet: 'Veterinário responsável obrigatório.' }),
    ...(isBlank(input.admissionReason) && { admissionReason: 'Motivo da internação obrigatório.' }),
    ...(isBlank(input.ward.id) && { ward: 'Setor obrigatório.' }),
    ...(isBlank(input.bed.id) && { bed: 'Baia/leito obrigatório.' }),
    ...(isBlank(input.admittedAt) && { admittedAt: 'Data/hora obrigatória.' }),
  };
}

/** `ownId` is the stay that is being changed; a new admission has none. */
export function assertNoOtherActiveHospitalization(
  stays: readonly Hospitalization[],
  animalId: string,
  ownId?: string,
): void {
  const other = stays.find(
    (stay) => stay.animalId === animalId && stay.id !== ownId && isActiveHospitalization(stay),
  );
  if (other) {
    refuse(
      `Animal já possui internação ativa em ${other.bed.label}. Finalize ou transfira a internação existente antes de admitir novamente.`,
    );
  }
}

export function assertDischargeSummary(summary: string): void {
  if (isBlank(summary)) refuse('Resumo de alta obrigatório para registrar a alta.');
}

export function summarizeHospitalizations(
  stays: readonly Hospitalization[],
  at: string,
): HospitalizationSummary {
  const active = stays.filter(isActiveHospitalization);
  return {
    activeCount: active.length,
    criticalCount: active.filter(({ triageLevel }) => triageLevel === 'critical' || triageLevel === 'urgent')
      .length,
    isolationCount: active.filter((stay) => stay.isolationRequired).length,
    delayedTasksCount: active.reduce((total, stay) => total + countDelayedTasks(stay, at), 0),
    readyForDischargeCount: active.filter((stay) => stay.status === 'ready_for_discharge').length,
  };
}

function isBlank(text: string): boolean {
  return text.trim() === '';
}
