import { isKeyOf, textFields } from '@/lib/stored-values.ts';
import {
  asPlainObject,
  finiteNumberOr,
  isPlainObject,
  optionalString,
  parseLocaleDecimal,
  storedFields,
} from '@/lib/values.ts';
import { type AnimalPhoto, toAnimalPhotoEntity } from './animal-photo.ts';

export const ANIMAL_SCHEMA_VERSION = 2;

export const ANIMAL_STATUS_LABELS = { ativo: 'Ativo', inativo: 'Inativo', obito: 'Óbito' } as const;
export type AnimalStatus = keyof typeof ANIMAL_STATUS_LABELS;

/** In the order in which a form offers them. Some kinds of practice have words of their own. */
export const ANIMAL_SEX_LABELS = {
  nao_informado: 'Não informado',
  macho: 'Macho',
  femea: 'Fêmea',
  castrado: 'Castrado',
  femea_prenha: 'Fêmea prenha',
} as const;
export type AnimalSex = keyof typeof ANIMAL_SEX_LABELS;

/** The clinic's patient. */
export interface Animal {
  id: string;
  schemaVersion: number;
  /** The main owner. */
  clientId: string;
  clientName: string;
  /** Who shares the animal's bills; only with two or more owners. */
  ownerShares?: OwnerShare[];
  name: string;
  species: string;
  sex: AnimalSex;
  /** Calendar date, or empty. */
  birthDate: string;
  breed: string;
  coat: string;
  microchip: string;
  passport: string;
  status: AnimalStatus;
  notes: string;
  photo: AnimalPhoto | null;
  weightKg: number | null;
  /** Only in imported records. */
  lastAppointmentAt: string;
  clinicalStatus: string;
  normalizedSearch: string;
  /** For each field, the hybrid logical clock of its last local change. */
  fieldHlc?: Record<string, string>;
  createdAt: string;
  updatedAt: string;
  deletedAt?: string | null;
}

export interface OwnerShare {
  clientId: string;
  clientName: string;
  percent: number;
}

export function createEmptyAnimal(): Animal {
  const now = new Date().toISOString();
  return { ...normalizeAnimal({}), createdAt: now, updatedAt: now };
}

/**
 * The server sends the deletion of an animal as little more than its id, and lists show deleted animals
 * too: what is missing reads as empty. Fields that only a newer version knows are carried along.
 */
export function normalizeAnimal(value: unknown): Animal {
  const stored = storedFields<Animal>(value);
  const { ownerShares, ...fields } = asPlainObject(value);
  return {
    ...fields,
    ...textFields(stored, ['clientId', 'clientName', 'name', 'species', 'birthDate', 'breed', 'coat']),
    ...textFields(stored, ['microchip', 'passport', 'notes', 'lastAppointmentAt', 'clinicalStatus']),
    ...textFields(stored, ['normalizedSearch', 'createdAt', 'updatedAt']),
    // Some senders write null for an animal of one owner.
    ...(Array.isArray(ownerShares) && { ownerShares: ownerShares.map(readOwnerShare) }),
    id: optionalString(stored.id) ?? '',
    schemaVersion: finiteNumberOr(stored.schemaVersion, ANIMAL_SCHEMA_VERSION),
    sex: normalizeSex(stored.sex),
    status: normalizeAnimalStatus(stored.status),
    photo: isPlainObject(stored.photo) ? toAnimalPhotoEntity(stored.photo) : null,
    weightKg: parseLocaleDecimal(stored.weightKg),
  };
}

export function normalizeSex(value: unknown): AnimalSex {
  return isKeyOf(ANIMAL_SEX_LABELS, value) ? value : 'nao_informado';
}

export function normalizeAnimalStatus(value: unknown): AnimalStatus {
  return value === 'inativo' || value === 'obito' ? value : 'ativo';
}

function readOwnerShare(value: unknown): OwnerShare {
  const stored = storedFields<OwnerShare>(value);
  return {
    ...textFields(stored, ['clientId', 'clientName']),
    percent: parseLocaleDecimal(stored.percent) ?? 0,
  };
}
