import { useState } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { useRecordForm } from '@/app/record-form.ts';
import { animalsUseCases } from '@/container/index.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { type AnimalForm, animalToForm } from '@/patients/model/animal-form.ts';
import type { Client } from '@/patients/model/client.ts';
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
  const { user } = useCurrentUser();
  const [step, setStep] = useState<AnimalFormStep>('identity');
  const form = useRecordForm({
    name: 'animal',
    id: animal?.id,
    createForm: () => animalToForm(animal),
    typed: typed ?? prefill,
  });
  const photo = useAnimalPhoto(form.field('photo'), animal?.photo);

  async function handleSave() {
    const userPermissions = user?.permissionSnapshot ?? [];
    const saved = await form.save(
      (changes) =>
        animalsUseCases.saveAnimal.execute({
          id: animal?.id,
          changes,
          clients,
          userPermissions,
        }),
      (message) => `Erro ao salvar: ${message}`,
    );
    // All that can be wrong is typed in the first step.
    if (saved) await onSaved(saved.animal);
    else setStep('identity');
  }

  return {
    ...photo,
    ...useAnimalOptions(animals, form.form, form.update),
    ...form,
    clients,
    step,
    /** Not away from the mistakes that are shown; the second of two quick clicks on "save" would do that. */
    setStep: (next: AnimalFormStep) => Object.values(form.errors).some(Boolean) || setStep(next),
    handleSave,
  };
}

export type AnimalFormState = ReturnType<typeof useAnimalForm>;
