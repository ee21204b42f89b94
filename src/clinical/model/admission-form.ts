/*
 * Prepares the form for admitting an animal and turns it back into the input for a
 * hospitalization. The form holds ids of ward and bed and local times as text; reading it looks
 * the places up and converts the times to instants. Both steps should get the same places, or a
 * chosen id may no longer be found.
 */
import { toInstant, toLocalDateTime } from './form-times.ts';
import { type HospitalizationAdmissionInput, isBedOccupied } from './hospitalization.ts';
import type { Hospitalization, TriageLevel } from './hospitalization-record.ts';
import type { Bed, Ward } from './wards.ts';

export interface ClinicPlaces {
  wards: readonly Ward[];
  beds: readonly Bed[];
}

export type AdmissionForm = ReturnType<typeof createAdmissionForm>;

export function createAdmissionForm(
  places: ClinicPlaces,
  stays: readonly Hospitalization[],
  responsibleVet: string,
) {
  // The copy matters because setDate changes its object. It also rolls over the month: 31 January
  // becomes 1 February.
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
    ...placeIn(places, stays, places.wards[0]?.id ?? ''),
    admittedAt: toLocalDateTime(now),
    expectedDischargeAt: toLocalDateTime(tomorrow),
  };
}

/** A ward without a free bed leaves it open: in another animal's stall, each would get the other's doses. */
export function placeIn({ wards, beds }: ClinicPlaces, stays: readonly Hospitalization[], wardId: string) {
  const isIsolation = wards.some(({ id, type }) => id === wardId && type === 'isolation');
  // The isolation key appears only for an isolation ward. Spread over a form, another ward
  // therefore leaves the mark as it was and does not clear it.
  return {
    wardId,
    bedId: beds.find((bed) => bed.wardId === wardId && !isBedOccupied(bed.id, stays))?.id ?? '',
    ...(isIsolation && { isolationRequired: true }),
  };
}

export function readAdmission(
  form: AdmissionForm,
  { wards, beds }: ClinicPlaces,
): HospitalizationAdmissionInput {
  // Ids and times are taken out here, so that the rest can be passed on unchanged. An unknown ward
  // or bed becomes one with an empty id.
  const { wardId, bedId, admittedAt, expectedDischargeAt, ...admission } = form;
  return {
    ...admission,
    ward: wards.find(({ id }) => id === wardId) ?? { id: '', name: '', type: 'hospital' },
    bed: beds.find(({ id }) => id === bedId) ?? { id: '', wardId, label: '', status: 'available' },
    admittedAt: toInstant(admittedAt) ?? '',
    expectedDischargeAt: toInstant(expectedDischargeAt),
  };
}
