import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { Animal } from '@/patients/model/animal.ts';

/**
 * With the weight that an earlier visit took, unless another one was typed into the register since: a foal would get its
 * dose by what it weighed when it was registered.
 */
export function withLastWeight(animal: Animal, visits: readonly Encounter[]): Animal {
  const weighings = visits.flatMap(({ status, vitalSigns, encounterDate, openedAt }) => {
    const weightKg = status === 'cancelled' ? null : vitalSigns[animal.id]?.currentWeightKg;
    return weightKg ? [{ weightKg, at: Date.parse(encounterDate || openedAt) }] : [];
  });
  const [last] = weighings.sort((a, b) => b.at - a.at);
  return last && last.at > changedInRegisterAt(animal) ? { ...animal, weightKg: last.weightKg } : animal;
}

/** Each field's stamp begins with its time; one that was never changed has none. */
function changedInRegisterAt({ fieldHlc }: Animal): number {
  return Number.parseInt(fieldHlc?.['weightKg'] ?? '0', 10);
}
