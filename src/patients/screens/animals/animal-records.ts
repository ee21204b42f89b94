/*
 * Reads one animal's vaccines, prescriptions and clinical history from the repositories, passing
 * vaccines and encounters through the shared history helpers.
 */
import {
  encountersRepository,
  prescriptionsRepository,
  vaccineRecordsRepository,
} from '@/container/index.ts';
import { isNonBlankText } from '@/lib/values.ts';
import { clinicalHistoryOf, groupVaccinesByAnimal } from '@/patients/model/animal-history.ts';

/** For `useRecordsOfAnimal`; all newest first. */

export async function listVaccines(animalId: string) {
  // The grouping is used for a single animal here; without any vaccines the map has no entry,
  // hence the empty list.
  const vaccines = await vaccineRecordsRepository.listByAnimal(animalId);
  return groupVaccinesByAnimal(vaccines).get(animalId) ?? [];
}

export function listPrescriptions(animalId: string) {
  return prescriptionsRepository.listByAnimal(animalId);
}

/** Without the drafts that nobody has saved yet. */
export async function listClinicalHistory(animalId: string) {
  // An encounter counts as saved once its number is not blank.
  const encounters = await encountersRepository.listByAnimal(animalId);
  return clinicalHistoryOf(
    animalId,
    encounters.filter(({ encounterNumber }) => isNonBlankText(encounterNumber)),
  );
}
