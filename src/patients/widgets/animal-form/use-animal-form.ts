import { useState } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { textsIn, useRecordForm } from '@/app/record-form.ts';
import { animalsUseCases } from '@/container/patients.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { type AnimalForm, animalToForm } from '@/patients/model/animal-form.ts';
import type { Client } from '@/patients/model/client.ts';
import { ANIMAL_PARTS } from '@/patients/model/patient-parts.ts';
import { ANIMALS } from '@/patients/widgets/live-patients.ts';
import { useAnimalOptions } from './use-animal-options.ts';
import { useAnimalPhoto } from './use-animal-photo.ts';

export type AnimalFormStep = 'identity' | 'clinical' | 'photo';

export interface AnimalFormInput {
  /** The animal to edit, as it stands when the form opens; without one, a new animal is registered. */
  animal?: Animal | undefined;
  /** What is already known of a new animal: its owner. */
  prefill?: Partial<AnimalForm> | undefined;
  /** What was typed before the form was left without a save. */
  typed?: unknown;
  animals: readonly Animal[];
  /** By name. */
  clients: readonly Client[];
  onSaved: (animal: Animal) => unknown;
}

/** An animal that is being typed. It lives as long as the dialog: another animal begins with a fresh one. */
export function useAnimalForm({ animal, prefill, typed, animals, clients, onSaved }: AnimalFormInput) {
  const { permissions: userPermissions } = useCurrentUser();
  const [step, setStep] = useState<AnimalFormStep>('identity');
  const form = useRecordForm({
    name: 'animal',
    id: animal?.id,
    shared: textsIn(ANIMALS, animal?.id, animalToForm, ANIMAL_PARTS),
    createForm: () => ({ ...animalToForm(animal), ...prefill }),
    typed,
  });
  const photo = useAnimalPhoto(form.field('photo'), animal?.photo);

  async function handleSave() {
    const saved = await form.save(
      (changes) =>
        animalsUseCases.saveAnimal.execute({
          id: animal?.id,
          // A new one has what it was begun with, too: its owner.
          changes: animal ? changes : form.form,
          clients,
          userPermissions,
        }),
      (message) => `Erro ao salvar: ${message}`,
    );
    if (saved) await onSaved(saved.animal);
  }

  return {
    ...photo,
    ...useAnimalOptions(animals, form.form, form.update),
    ...form,
    clients,
    step,
    setStep,
    handleSave,
  };
}

export type AnimalFormState = ReturnType<typeof useAnimalForm>;
