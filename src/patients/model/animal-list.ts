import { findsWords } from '@/lib/search-text.ts';
import type { Animal, AnimalStatus } from './animal.ts';

/** Empty texts filter nothing. */
export interface AnimalFilters {
  search: string;
  breed: string;
  species: string;
  clientId: string;
  status: AnimalStatus | '';
}

export const DEFAULT_ANIMAL_FILTERS: Readonly<AnimalFilters> = {
  search: '',
  breed: '',
  species: '',
  clientId: '',
  status: '',
};

const EXACT_FILTERS = ['breed', 'species', 'clientId', 'status'] as const;

/** Dead animals show only when somebody looks for them. */
export function filterAnimals(animals: readonly Animal[], filters: AnimalFilters): Animal[] {
  const isFound = findsWords(filters.search);
  const showsDeceased = filters.status === 'obito' || filters.search.trim() !== '';
  return animals.filter(
    (animal) =>
      (showsDeceased || animal.status !== 'obito') &&
      isFound(animal.normalizedSearch) &&
      EXACT_FILTERS.every((field) => filters[field] === '' || filters[field] === animal[field]),
  );
}

export interface AnimalMetrics {
  total: number;
  active: number;
  inactive: number;
}

export function countAnimals(animals: readonly Animal[]): AnimalMetrics {
  const active = animals.filter(({ status }) => status === 'ativo').length;
  return { total: animals.length, active, inactive: animals.length - active };
}
