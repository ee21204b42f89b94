import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { localDateOf, toLocalDateString } from '@/lib/dates.ts';
import type { Animal } from '@/patients/model/animal.ts';
import type { StampedVersion } from '@/sync/model/version-stamps.ts';

/**
 * With the weight that an earlier visit took, unless another one was typed into the register since: a foal would get its
 * dose by what it weighed when it was registered.
 */
export function withLastWeight(animal: Animal, visits: readonly Encounter[]): Animal {
  const weighings = visits.flatMap((visit) => {
    const weightKg = visit.status === 'cancelled' ? null : visit.vitalSigns[animal.id]?.currentWeightKg;
    return weightKg ? [{ weightKg, at: weighedAt(visit, animal.id) }] : [];
  });
  const [last] = weighings.sort((a, b) => b.at - a.at);
  return last && last.at > changedAt(animal, 'weightKg') ? { ...animal, weightKg: last.weightKg } : animal;
}

/** Guessed in the register while the visit went on, a weight isn't newer than that of the scales. An old visit may be entered late. */
function weighedAt(visit: Encounter, animalId: string): number {
  const begun = visit.encounterDate || visit.openedAt;
  const typedAt = changedAt(visit, `vitalSigns.${animalId}.currentWeightKg`);
  const isOfThatDay = toLocalDateString(new Date(typedAt)) === localDateOf(begun);
  return isOfThatDay ? typedAt : Date.parse(begun);
}

/** Each part's stamp begins with its time; one that was never changed has none. */
function changedAt({ fieldHlc }: StampedVersion, part: string): number {
  return Number.parseInt(fieldHlc?.[part] ?? '0', 10);
}
