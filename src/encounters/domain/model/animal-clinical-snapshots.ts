/*
 * Rebuilds the snapshots from the visit's current state and returns a copy, leaving the given
 * encounter as it was.
 */
import { createAnimalClinicalSnapshot, type Encounter } from './encounter.ts';
import { createEmptyVitalSigns } from './vital-signs.ts';

/** Keeps with each animal the visit's notes and its own vital signs. */
export function withAnimalClinicalSnapshots(encounter: Encounter, recordedAt: string): Encounter {
  const { id, encounterNumber, clinicalRecord, vitalSigns } = encounter;
  // Later fields win over those of the old snapshot, which survive only where nothing replaces
  // them. Animals no longer in the visit lose theirs.
  const snapshots = encounter.animalIds.map((animalId) => [
    animalId,
    {
      ...encounter.animalClinicalSnapshots[animalId],
      ...createAnimalClinicalSnapshot(animalId, id, encounterNumber, recordedAt),
      clinicalRecord,
      vitalSigns: vitalSigns[animalId] ?? createEmptyVitalSigns(),
    },
  ]);
  return { ...encounter, animalClinicalSnapshots: Object.fromEntries(snapshots) };
}
