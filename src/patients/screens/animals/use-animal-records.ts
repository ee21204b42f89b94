import { useCallback } from 'react';
import { useLiveQuery } from '@/app/live-query.ts';
import { clinicalHistoryOf, groupVaccinesByAnimal } from '@/clinical/model/animal-history.ts';
import {
  encountersRepository,
  prescriptionsRepository,
  vaccineRecordsRepository,
} from '@/container/index.ts';
import { withLastWeight } from '@/encounters/workspace/model/last-weighing.ts';
import { isNonBlankText } from '@/lib/values.ts';
import type { Animal } from '@/patients/model/animal.ts';

/** What the clinic wrote down about one animal, kept current; all newest first. */

export function useVaccines(animalId: string) {
  return useLiveQuery(
    useCallback(async () => {
      const vaccines = await vaccineRecordsRepository.listByAnimal(animalId);
      return groupVaccinesByAnimal(vaccines).get(animalId) ?? [];
    }, [animalId]),
  );
}

export function usePrescriptions(animalId: string) {
  return useLiveQuery(useCallback(() => prescriptionsRepository.listByAnimal(animalId), [animalId]));
}

/** The one that a prescription is worked out with; null until it is known. */
export function useLastWeight(animal: Animal): number | null {
  const { result } = useLiveQuery(
    useCallback(
      async () => withLastWeight(animal, await encountersRepository.listByAnimal(animal.id)).weightKg,
      [animal],
    ),
  );
  return result ?? null;
}

/** Without the drafts that nobody has saved yet. */
export function useClinicalHistory(animalId: string) {
  return useLiveQuery(
    useCallback(async () => {
      const encounters = await encountersRepository.listByAnimal(animalId);
      return clinicalHistoryOf(
        animalId,
        encounters.filter(({ encounterNumber }) => isNonBlankText(encounterNumber)),
      );
    }, [animalId]),
  );
}
