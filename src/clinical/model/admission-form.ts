import { toInstant, toLocalDateTime } from './form-times.ts';
import type { HospitalizationAdmissionInput } from './hospitalization.ts';
import type { TriageLevel } from './hospitalization-record.ts';
import type { Bed, Ward } from './wards.ts';

export interface ClinicPlaces {
  wards: readonly Ward[];
  beds: readonly Bed[];
}

export type AdmissionForm = ReturnType<typeof createAdmissionForm>;

export function createAdmissionForm(places: ClinicPlaces, responsibleVet: string) {
  const now = new Date();
  const tomorrow = new Date(now);
  tomorrow.setDate(now.getDate() + 1);
  return {
    encounterId: '',
    encounterNumber: '',
    animalId: '',
    animalName: '',
    clientId: '',
    clientName: '',
    responsibleVet,
    admissionReason: '',
    suspectedDiagnosis: '',
    triageLevel: 'attention' as TriageLevel,
    isolationRequired: false,
    ...placeIn(places, places.wards[0]?.id ?? ''),
    admittedAt: toLocalDateTime(now),
    expectedDischargeAt: toLocalDateTime(tomorrow),
  };
}

/** A ward without beds leaves the bed open: one of another ward would be a stall that nobody chose. */
export function placeIn({ wards, beds }: ClinicPlaces, wardId: string) {
  const isIsolation = wards.some(({ id, type }) => id === wardId && type === 'isolation');
  return {
    wardId,
    bedId: beds.find((bed) => bed.wardId === wardId)?.id ?? '',
    ...(isIsolation && { isolationRequired: true }),
  };
}

export function readAdmission(
  form: AdmissionForm,
  { wards, beds }: ClinicPlaces,
): HospitalizationAdmissionInput {
  const { wardId, bedId, admittedAt, expectedDischargeAt, ...admission } = form;
  return {
    ...admission,
    ward: wards.find(({ id }) => id === wardId) ?? { id: '', name: '', type: 'hospital' },
    bed: beds.find(({ id }) => id === bedId) ?? { id: '', wardId, label: '', status: 'available' },
    admittedAt: toInstant(admittedAt) ?? '',
    expectedDischargeAt: toInstant(expectedDischargeAt),
  };
}
