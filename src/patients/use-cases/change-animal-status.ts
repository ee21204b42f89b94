/*
 * Writes a new status to an animal through the general save of animals, and answers with the saved
 * animal and the status it had before. Calling execute again with that former status takes the
 * change back.
 */
import { answer, refuse } from '@/lib/refusal.ts';
import type { AnimalStatus } from '../model/animal.ts';
import type { UserPermissions } from '../model/edit-permissions.ts';
import type { PersistAnimalUseCase } from './persist-animal.ts';

export interface ChangeAnimalStatusInput {
  animalId: string;
  status: AnimalStatus;
  userPermissions: UserPermissions;
}

/** Marks an animal as deceased, and takes that back with the status that it gave. */
export class ChangeAnimalStatusUseCase {
  private readonly persistAnimal: PersistAnimalUseCase;

  constructor(persistAnimal: PersistAnimalUseCase) {
    this.persistAnimal = persistAnimal;
  }

  execute({ animalId, status, userPermissions }: ChangeAnimalStatusInput) {
    return answer(async () => {
      let previousStatus = status;
      const animal = await this.persistAnimal.execute({
        animalId,
        userPermissions,
        change: (stored = refuse('Animal não encontrado.')) => {
          // Taken from the record that is being replaced, not from a screen's older copy.
          previousStatus = stored.status;
          return { ...stored, status };
        },
      });
      return { animal, previousStatus };
    });
  }
}
