import { useDeferredValue, useMemo, useState } from 'react';
import { attempt } from '@/app/outcomes.ts';
import { persistedValues } from '@/container/index.ts';
import { animalsUseCases } from '@/container/patients.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { defaultAnimalCatalogs } from '@/patients/model/animal-catalogs.ts';
import type { AnimalForm } from '@/patients/model/animal-form.ts';
import {
  type AnimalOptionKind,
  isSameOption,
  listAnimalOptions,
  listSpeciesOptions,
} from '@/patients/model/animal-options.ts';
import { showToast } from '@/ui/index.ts';

type OptionField = 'breed' | 'coat';

const KINDS: Record<OptionField, AnimalOptionKind> = { breed: 'breeds', coat: 'coats' };

const NONE: readonly Animal[] = [];

type FormFields = Pick<AnimalForm, OptionField>;

/** What the form suggests for breed, coat and species; the first two lists are the clinic's to edit. */
export function useAnimalOptions(
  animals: readonly Animal[],
  form: FormFields,
  updateForm: (fields: Partial<FormFields>) => void,
) {
  const [catalogs, setCatalogs] = useState(() =>
    persistedValues.readPersistedValue('oeq.animais.catalogs', defaultAnimalCatalogs()),
  );
  // The form opens without waiting for what thousands of animals carry.
  const carriers = useDeferredValue(animals, NONE);
  const options = useMemo(
    () => ({
      breed: listAnimalOptions('breeds', catalogs, carriers),
      coat: listAnimalOptions('coats', catalogs, carriers),
      species: listSpeciesOptions(carriers),
    }),
    [catalogs, carriers],
  );

  /** Tells whether the list was changed. */
  async function change(edit: () => ReturnType<typeof animalsUseCases.animalOptionLists.addCatalogOption>) {
    const outcome = await attempt(edit, 'Não foi possível alterar a lista.');
    if (!outcome) return false;
    setCatalogs(outcome.catalogs);
    showToast(outcome.feedback, 'success');
    return true;
  }

  /** The form follows a change of the option that it holds. */
  function follow(field: OptionField, from: string, to: string) {
    if (isSameOption(from)(form[field])) updateForm({ [field]: to });
  }

  return {
    options,
    /** The lists that can be edited: what is usual for a species, or written on an animal, can't be. */
    ownOptions: { breed: catalogs.breeds, coat: catalogs.coats },
    addCatalogOption: async (field: OptionField, value: string) =>
      value.trim() !== '' &&
      change(() => animalsUseCases.animalOptionLists.addCatalogOption(KINDS[field], value, animals)),
    async updateCatalogOption(field: OptionField, from: string, to: string) {
      const names = { from, to };
      const isChanged = await change(() =>
        animalsUseCases.animalOptionLists.updateCatalogOption(KINDS[field], names, animals),
      );
      if (isChanged) follow(field, from, to.trim());
      return isChanged;
    },
    async removeCatalogOption(field: OptionField, value: string) {
      const isChanged = await change(() =>
        animalsUseCases.animalOptionLists.removeCatalogOption(KINDS[field], value, animals),
      );
      if (isChanged) follow(field, value, '');
      return isChanged;
    },
  };
}
