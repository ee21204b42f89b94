import type { RecordWriters } from '@/store/types.ts';
import type { Animal } from '../model/animal.ts';
import { assertMayEditAnimals, type UserPermissions } from '../model/edit-permissions.ts';

export interface PersistAnimalInput {
  animalId: string;
  /** Makes the new record from the one that is stored now, if any. */
  change: (stored: Animal | undefined) => Animal;
  userPermissions: UserPermissions;
}

export class PersistAnimalUseCase {
  private readonly records: Pick<RecordWriters, 'animals'>;

  constructor(records: Pick<RecordWriters, 'animals'>) {
    this.records = records;
  }

  /** Throws when it is refused or fails; then nothing has been written. */
  async execute({ animalId, change, userPermissions }: PersistAnimalInput): Promise<Animal> {
    assertMayEditAnimals(userPermissions);
    return this.records.animals.change(animalId, change);
  }
}
