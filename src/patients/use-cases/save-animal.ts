import { createId } from '@/lib/ids.ts';
import { answer } from '@/lib/refusal.ts';
import { logger } from '@/platform/log.ts';
import type { Animal } from '../model/animal.ts';
import { type AnimalForm, applyAnimalForm } from '../model/animal-form.ts';
import type { AnimalPhoto } from '../model/animal-photo.ts';
import type { Client } from '../model/client.ts';
import { assertMayEditAnimals, type UserPermissions } from '../model/edit-permissions.ts';
import type { AnimalPictures } from './animal-pictures.ts';
import type { PersistAnimalUseCase } from './persist-animal.ts';

const log = logger.module('animals-state');

export interface SaveAnimalInput {
  /** None for a new animal. */
  id?: string | undefined;
  /** What was typed. */
  changes: Partial<AnimalForm>;
  /** Whose names the animal copies. */
  clients: readonly Client[];
  userPermissions: UserPermissions;
}

export class SaveAnimalUseCase {
  private readonly persistAnimal: PersistAnimalUseCase;
  private readonly pictures: AnimalPictures;

  constructor(persistAnimal: PersistAnimalUseCase, pictures: AnimalPictures) {
    this.persistAnimal = persistAnimal;
    this.pictures = pictures;
  }

  execute({ id: animalId = createId('animal'), changes, clients, userPermissions }: SaveAnimalInput) {
    const { photo = 'kept' } = changes;
    return answer(async () => {
      // Before anything is written: a new picture takes the place of the stored one.
      assertMayEditAnimals(userPermissions);
      const save = (choosePhoto: (stored: AnimalPhoto | null) => AnimalPhoto | null) =>
        this.persistAnimal.execute({
          animalId,
          userPermissions,
          change: (stored) => {
            const animal = { ...applyAnimalForm(stored, changes, clients), id: animalId };
            return { ...animal, photo: choosePhoto(animal.photo) };
          },
        });
      // As it now stands: while the form was open, it may have been uploaded, or replaced on another device.
      if (photo === 'kept') return { animal: await save((stored) => stored) };
      if (photo === 'removed') return { animal: await save(() => null) };
      return { animal: await this.saveWithPicture(animalId, photo, save) };
    });
  }

  /** The picture lies in a database of its own, so that it has to be taken back when the animal can't be saved. */
  private async saveWithPicture(
    animalId: string,
    picture: File,
    save: (choosePhoto: () => AnimalPhoto) => Promise<Animal>,
  ): Promise<Animal> {
    const { key, undo } = await this.pictures.replace(animalId, picture);
    try {
      return await save(() => describePicture(picture, key));
    } catch (error) {
      await undo().catch((failure: unknown) => {
        log.error('Falha ao devolver a foto anterior do animal.', { key, error: String(failure) });
      });
      throw error;
    }
  }
}

function describePicture({ name, type, size }: File, localBlobKey: string): AnimalPhoto {
  const mimeType = type || 'application/octet-stream';
  const updatedAt = new Date().toISOString();
  return { fileName: name, mimeType, size, updatedAt, localBlobKey, uploadStatus: 'pending' };
}
