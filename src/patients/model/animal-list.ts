import { foldOnce, foldSearchText, putNamedFirst, searchedBy } from '@/lib/search-text.ts';
import type { Animal, AnimalStatus } from './animal.ts';
import { animalSearchText } from './owner-shares.ts';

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

/** They filter by the whole text: a "Mangalarga" is no "Mangalarga Marchador". */
const breedOf = foldOnce(({ breed }: Animal) => [breed]);
const speciesOf = foldOnce(({ species }: Animal) => [species]);

/** By its own words: the text that other programs stored for searching may be missing. */
const findsAnimal = searchedBy((animal: Animal) => [animalSearchText(animal)]);

/** Dead animals show only when somebody looks for them. */
export function filterAnimals(animals: readonly Animal[], filters: AnimalFilters): Animal[] {
  const isFound = findsAnimal(filters.search);
  const { clientId, status } = filters;
  const [breed, species] = [foldSearchText(filters.breed), foldSearchText(filters.species)];
  const showsDeceased = status === 'obito' || filters.search.trim() !== '';
  return animals.filter(
    (animal) =>
      (showsDeceased || animal.status !== 'obito') &&
      isFound(animal) &&
      (breed === '' || breedOf(animal) === breed) &&
      (species === '' || speciesOf(animal) === species) &&
      (clientId === '' || animal.clientId === clientId) &&
      (status === '' || animal.status === status),
  );
}

/** More would only be scrolled past. */
const OFFERED_ANIMALS = 8;

/** What a picker offers: those of that name come before those of an owner, or a breed, that is called so. */
export function offerAnimals(animals: readonly Animal[], search: string): Animal[] {
  return putNamedFirst(animals.filter(findsAnimal(search)), search).slice(0, OFFERED_ANIMALS);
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
