import { useState } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { useFormDraft } from '@/app/form-draft.ts';
import { useKeptForm } from '@/app/kept-form.ts';
import { attempt } from '@/app/outcomes.ts';
import { animalsUseCases } from '@/container/index.ts';
import type { Animal } from '@/patients/model/animal.ts';
import {
  type AnimalForm,
  animalToForm,
  EMPTY_ANIMAL_FORM,
  validateAnimalForm,
} from '@/patients/model/animal-form.ts';
import type { Client } from '@/patients/model/client.ts';
import { requestSync } from '@/platform/window-events.ts';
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
  const [saving, setSaving] = useState(false);
  const draft = useFormDraft<AnimalForm>(
    () => (animal ? animalToForm(animal) : { ...EMPTY_ANIMAL_FORM, ...prefill }),
    typed,
  );
  const photo = useAnimalPhoto(animal?.photo ?? null);
  const hasChanges = draft.hasChanges || photo.photoChange !== 'kept';
  const hadPhoto = photo.photoChange instanceof File;
  const typedSoFar = { id: animal?.id, changes: { ...prefill, ...draft.changes }, hadPhoto };
  const forgetTyped = useKeptForm('animal', hasChanges ? typedSoFar : null);

  async function handleSave() {
    // Laid over the animal as it now stands: another device may have changed other fields meanwhile.
    const stored = animal && animals.find(({ id }) => id === animal.id);
    const form = stored ? { ...animalToForm(stored), ...draft.changes } : draft.form;
    const errors = validateAnimalForm(form);
    draft.setErrors(errors);
    // All that can be wrong is typed in the first step.
    if (Object.keys(errors).length > 0) return setStep('identity');
    const userPermissions = user?.permissionSnapshot ?? [];
    setSaving(true);
    const saved = await attempt(
      () => animalsUseCases.saveAnimal.execute({ form, photo: photo.photoChange, clients, userPermissions }),
      (message) => `Erro ao salvar: ${message}`,
    );
    if (saved) {
      forgetTyped();
      requestSync({ reason: 'animal-save' });
      await onSaved(saved);
    }
    setSaving(false);
  }

  return {
    ...photo,
    ...useAnimalOptions(animals, draft.form, draft.update),
    form: draft.form,
    errors: draft.errors,
    hasChanges,
    forgetTyped,
    clients,
    step,
    /** Not away from the mistakes that are shown; the second of two quick clicks on "save" would do that. */
    setStep: (next: AnimalFormStep) => Object.values(draft.errors).some(Boolean) || setStep(next),
    saving,
    handleSave,
    updateField<Field extends keyof AnimalForm>(field: Field, value: AnimalForm[Field]) {
      draft.update({ [field]: value });
    },
  };
}

export type AnimalFormState = ReturnType<typeof useAnimalForm>;
