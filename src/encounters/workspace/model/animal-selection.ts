import type { Animal } from '@/patients/model/animal.ts';
import { type EncounterForm, readVitalSigns, vitalSignField, vitalSignsToForm } from './encounter-form.ts';
import { countRecordedSigns } from './workflow-steps.ts';

const byName = new Intl.Collator('pt-BR', { sensitivity: 'base' });

/** Whom a visit to the client can treat. */
export function activeAnimalsOfClient(animals: readonly Animal[], clientId: string): Animal[] {
  if (!clientId) return [];
  return animals
    .filter((animal) => animal.clientId === clientId && animal.status === 'ativo')
    .sort((a, b) => byName.compare(a.name, b.name));
}

/** `allAnimals` of any status: one that died during the visit keeps its name, its place and its vital signs. */
export function buildAnimalSelection(
  form: EncounterForm,
  allAnimals: readonly Animal[],
  animalIds: readonly string[],
): Partial<EncounterForm> {
  const selection: Partial<EncounterForm> = {
    animalIds: [...animalIds],
    animalNames: animalIds.map(
      (id) =>
        allAnimals.find((animal) => animal.id === id)?.name ??
        form.animalNames[form.animalIds.indexOf(id)] ??
        '',
    ),
  };
  const unseen = animalIds.filter((id) => form[vitalSignField(id, 'fc')] === undefined);
  for (const animalId of unseen) Object.assign(selection, vitalSignsToForm(animalId));
  return selection;
}

export function hasRecordedSigns(form: EncounterForm): boolean {
  return form.animalIds.some((animalId) => countRecordedSigns(readVitalSigns(form, animalId)) > 0);
}
