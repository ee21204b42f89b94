import { createId } from '@/lib/ids.ts';
import { presentFields, readFields } from '@/lib/stored-values.ts';
import { isNonBlankText, parseLocaleDecimal } from '@/lib/values.ts';
import {
  type Animal,
  type AnimalPhoto,
  type AnimalSex,
  type AnimalStatus,
  createEmptyAnimal,
} from './animal.ts';
import { birthDateToForm, birthDateToIso, validateBirthDate } from './birth-date.ts';
import type { Client } from './client.ts';
import { findOwnerSharesError, type OwnerShareRow, ownerSharesFromRows } from './owner-share-rows.ts';
import { animalSearchText } from './owner-shares.ts';

const IDENTIFYING_TEXTS = ['name', 'species', 'breed', 'coat', 'microchip', 'passport'] as const;
const PLAIN_TEXTS = [...IDENTIFYING_TEXTS, 'notes', 'clinicalStatus'] as const;
type FormText = (typeof PLAIN_TEXTS)[number] | 'id' | 'clientId' | 'birthDate' | 'weightKg';

/** An animal as the form edits it. The birth date is typed as dd/mm/yyyy, the weight with comma or point. */
export interface AnimalForm extends Record<FormText, string> {
  sex: AnimalSex;
  status: AnimalStatus;
  ownerShares: OwnerShareRow[];
}

export type AnimalFormErrors = Partial<Record<keyof AnimalForm, string>>;

export const EMPTY_ANIMAL_FORM: Readonly<AnimalForm> = {
  ...readFields({}, PLAIN_TEXTS, () => ''),
  id: '',
  clientId: '',
  species: 'Equino',
  sex: 'nao_informado',
  birthDate: '',
  status: 'ativo',
  weightKg: '',
  ownerShares: [],
};

export function animalToForm(animal: Animal): AnimalForm {
  return {
    ...readFields(animal, PLAIN_TEXTS, String),
    id: animal.id,
    clientId: animal.clientId,
    sex: animal.sex,
    birthDate: birthDateToForm(animal.birthDate),
    status: animal.status,
    weightKg: String(animal.weightKg ?? '').replace('.', ','),
    ownerShares: (animal.ownerShares ?? []).map(({ clientId, percent }) => ({
      clientId,
      percent: String(percent),
    })),
  };
}

export interface AnimalFormContext {
  /** The main owner's. */
  clientName: string;
  photo: AnimalPhoto | null;
  createdAt: string;
  updatedAt: string;
  /** For the names of those who share the bills. */
  clients: readonly Client[];
}

export function formToAnimal(
  form: AnimalForm,
  { clientName, photo, createdAt, updatedAt, clients }: AnimalFormContext,
): Animal {
  const texts = readFields(form, PLAIN_TEXTS, (text) => String(text).trim());
  return {
    ...createEmptyAnimal(),
    ...texts,
    id: form.id || createId('animal'),
    clientId: form.clientId,
    clientName,
    sex: form.sex,
    birthDate: birthDateToIso(form.birthDate),
    status: form.status,
    weightKg: parseLocaleDecimal(form.weightKg),
    ...ownerSharesFromRows(form.ownerShares, clients),
    photo,
    normalizedSearch: animalSearchText({ ...texts, clientName }),
    createdAt,
    updatedAt,
  };
}

/** Empty for a valid form. */
export function validateAnimalForm(form: AnimalForm): AnimalFormErrors {
  return presentFields({
    name: isNonBlankText(form.name) ? null : 'Nome obrigatório.',
    clientId: isNonBlankText(form.clientId) ? null : 'Proprietário obrigatório.',
    birthDate: validateBirthDate(form.birthDate),
    ownerShares: findOwnerSharesError(form.ownerShares),
  });
}
