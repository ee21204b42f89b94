import type { Animal } from './animal.ts';

/** What the animal is called now. The name on the record that asks serves where the animal is gone. */
export type NameAnimal = (animalId: string, nameOnRecord: string) => string;

export function nameFrom(animals: Iterable<Pick<Animal, 'id' | 'name'>>): NameAnimal {
  const names = new Map([...animals].map(({ id, name }) => [id, name]));
  return (animalId, nameOnRecord) => names.get(animalId) || nameOnRecord;
}

/** For records that name several animals, in two lists that run parallel. */
export function nameAnimals<Named extends { animalIds: readonly string[]; animalNames: readonly string[] }>(
  record: Named,
  nameAnimal: NameAnimal,
): Named & { animalNames: string[] } {
  const { animalIds, animalNames } = record;
  return { ...record, animalNames: animalNames.map((name, at) => nameAnimal(animalIds[at] ?? '', name)) };
}
