import { createId } from '@/lib/ids.ts';
import { refuseErrors } from '@/lib/refusal.ts';
import { presentFields, readFields } from '@/lib/stored-values.ts';
import { isNonBlankText } from '@/lib/values.ts';
import { type Animal, type AnimalSex, type AnimalStatus, createEmptyAnimal } from './animal.ts';
import { birthDateToForm, birthDateToIso, validateBirthDate } from './birth-date.ts';
import type { Client } from './client.ts';
import { heaviestWeightOf } from './heaviest-weight.ts';
import { findOwnerSharesError, type OwnerShareRow, ownerSharesFromRows } from './owner-share-rows.ts';
import { animalSearchText } from './owner-shares.ts';
import { parseWeight } from './parse-weight.ts';

const IDENTIFYING_TEXTS = ['name', 'species', 'breed', 'coat', 'microchip', 'passport'] as const;
const PLAIN_TEXTS = [...IDENTIFYING_TEXTS, 'notes', 'clinicalStatus'] as const;
type FormText = (typeof PLAIN_TEXTS)[number] | 'id' | 'clientId' | 'birthDate' | 'weightKg';

/** An animal as the form edits it. The birth date is typed as dd/mm/yyyy, the weight with comma or point. */
export interface AnimalForm extends Record<FormText, string> {
  sex: AnimalSex;
  status: AnimalStatus;
  ownerShares: OwnerShareRow[];
  /** What became of the photo while the form was open; a file is a new picture. */
  photo: 'kept' | 'removed' | File;
}

export type AnimalFormErrors = Partial<Record<keyof AnimalForm, string>>;

export const EMPTY_ANIMAL_FORM: AnimalForm = {
  ...readFields({}, PLAIN_TEXTS, () => ''),
  id: '',
  clientId: '',
  species: 'Equino',
  sex: 'nao_informado',
  birthDate: '',
  status: 'ativo',
  weightKg: '',
  ownerShares: [],
  photo: 'kept',
};

export function animalToForm(animal?: Animal): AnimalForm {
  if (!animal) return EMPTY_ANIMAL_FORM;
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
      percent: String(percent).replace('.', ','),
    })),
    photo: 'kept',
  };
}

/** The animal with what was typed laid over it, but its photo. `clients` are those whose names it copies. */
export function applyAnimalForm(
  stored: Animal | undefined,
  changes: Partial<AnimalForm>,
  clients: readonly Client[],
): Animal {
  const form = { ...animalToForm(stored), ...changes };
  refuseErrors(validateAnimalForm(form));
  const texts = readFields(form, PLAIN_TEXTS, (text) => String(text).trim());
  // An owner who is deleted by now is known by the animal's copy of the name alone.
  const copy = stored?.clientId === form.clientId ? stored.clientName : '';
  const clientName = clients.find(({ id }) => id === form.clientId)?.name ?? copy;
  const { ownerShares: _shares, ...animal } = stored ?? { ...createEmptyAnimal(), id: createId('animal') };
  return {
    ...animal,
    // Deleted while somebody was typing: what they typed would vanish with the record.
    ...(stored?.deletedAt && { deletedAt: null }),
    ...texts,
    clientId: form.clientId,
    clientName,
    sex: form.sex,
    birthDate: birthDateToIso(form.birthDate),
    status: form.status,
    weightKg: /\d/.test(form.weightKg) ? parseWeight(form.weightKg) : null,
    ...ownerSharesFromRows(form.ownerShares, clients),
    normalizedSearch: animalSearchText({ ...texts, clientName }),
  };
}

/** Empty for a valid form. */
export function validateAnimalForm(form: AnimalForm): AnimalFormErrors {
  const heaviest = heaviestWeightOf(form.species);
  return presentFields({
    name: isNonBlankText(form.name) ? null : 'Nome obrigatório.',
    clientId: isNonBlankText(form.clientId) ? null : 'Proprietário obrigatório.',
    birthDate: validateBirthDate(form.birthDate),
    weightKg: parseWeight(form.weightKg) > heaviest ? `Informe um peso de até ${heaviest} kg.` : null,
    ownerShares: findOwnerSharesError(form.ownerShares, form.clientId),
  });
}
