import { findReplacement, rememberReplacement } from '@/encounters/domain/model/replaced-animal.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { type EncounterForm, readVitalSigns, VITAL_SIGNS, vitalSignField } from './encounter-form.ts';
import { countRecordedSigns } from './workflow-steps.ts';

const byName = new Intl.Collator('pt-BR', { sensitivity: 'base' });

/** Whom a visit to the client can treat. */
export function activeAnimalsOfClient(animals: readonly Animal[], clientId: string): Animal[] {
  if (!clientId) return [];
  return animals
    .filter((animal) => animal.clientId === clientId && animal.status === 'ativo')
    .sort((a, b) => byName.compare(a.name, b.name));
}

/**
 * `allAnimals` of any status: one that died during the visit keeps its name, its place and its vital signs. `registered`
 * on the way to this choice are already seen, but may be here to take another's place.
 */
export function buildAnimalSelection(
  form: EncounterForm,
  allAnimals: readonly Animal[],
  animalIds: readonly string[],
  registered: readonly string[] = [],
): Partial<EncounterForm> {
  const before = { animalIds: form.animalIds.filter((id) => !registered.includes(id)) };
  const chosen = { animalIds: [...animalIds], replacedAnimals: form.replacedAnimals };
  const selection: Partial<EncounterForm> = {
    ...rememberReplacement(chosen, before),
    animalNames: animalIds.map(
      (id) =>
        allAnimals.find((animal) => animal.id === id)?.name ??
        form.animalNames[form.animalIds.indexOf(id)] ??
        '',
    ),
  };
  const added = animalIds.filter((id) => !before.animalIds.includes(id));
  // Chosen by mistake, it never was the one that was measured: the heart rate would have to be taken once more.
  const measuredId = findReplacement(before, chosen)?.replacedId ?? '';
  for (const animalId of added.filter((id) => !isMeasured(form, id)))
    for (const sign of VITAL_SIGNS) {
      selection[vitalSignField(animalId, sign)] = form[vitalSignField(measuredId, sign)] ?? '';
      // Seen as well later on, it would have the other's weight, and be dosed by it.
      if (measuredId) selection[vitalSignField(measuredId, sign)] = '';
    }
  return selection;
}

export function hasRecordedSigns(form: EncounterForm): boolean {
  return form.animalIds.some((animalId) => isMeasured(form, animalId));
}

function isMeasured(form: EncounterForm, animalId: string): boolean {
  return countRecordedSigns(readVitalSigns(form, animalId)) > 0;
}
