import type { Animal } from '../model/animal.ts';
import { assertMayEditAnimals, type UserPermissions } from '../model/edit-permissions.ts';
import type { StampedRecords } from './stamped-records.ts';

export interface PersistAnimalInput {
  animalId: string;
  /** Makes the new record from the one that is stored now, if any. */
  change: (stored: Animal | undefined) => Animal;
  userPermissions: UserPermissions;
}

/** Every change to an animal goes through here. */
export class PersistAnimalUseCase {
  private readonly animals: StampedRecords<Animal>;

  constructor(animals: StampedRecords<Animal>) {
    this.animals = animals;
  }

  /** Throws when it is refused or fails; then nothing has been written. */
  async execute({ animalId, change, userPermissions }: PersistAnimalInput): Promise<Animal> {
    assertMayEditAnimals(userPermissions);
    return this.animals.change(animalId, change);
  }
}
