import { createId } from '@/lib/ids.ts';
import { logger } from '@/platform/log.ts';
import type { Animal, AnimalPhoto } from '../model/animal.ts';
import { type AnimalForm, formToAnimal } from '../model/animal-form.ts';
import type { Client } from '../model/client.ts';
import { assertMayEditAnimals, type UserPermissions } from '../model/edit-permissions.ts';
import type { AnimalPictures } from './animal-pictures.ts';
import type { PersistAnimalUseCase } from './persist-animal.ts';

const log = logger.module('animals-state');

export interface SaveAnimalInput {
  /** Already validated. */
  form: AnimalForm;
  /** What became of the photo while the form was open; a file is a new picture. */
  photo: 'kept' | 'removed' | File;
  /** Whose names the animal copies. */
  clients: readonly Client[];
  userPermissions: UserPermissions;
}

type PhotoChoice = (stored: AnimalPhoto | null) => AnimalPhoto | null;

export class SaveAnimalUseCase {
  private readonly persistAnimal: PersistAnimalUseCase;
  private readonly pictures: AnimalPictures;

  constructor(persistAnimal: PersistAnimalUseCase, pictures: AnimalPictures) {
    this.persistAnimal = persistAnimal;
    this.pictures = pictures;
  }

  async execute({ form, photo, ...input }: SaveAnimalInput): Promise<Animal> {
    // Before anything is written: a new picture takes the place of the stored one.
    assertMayEditAnimals(input.userPermissions);
    const animal = { ...input, form: { ...form, id: form.id || createId('animal') } };
    if (photo === 'removed') return this.save(animal, () => null);
    // As it now stands: while the form was open, it may have been uploaded, or replaced on another device.
    if (photo === 'kept') return this.save(animal, (stored) => stored);
    return this.saveWithPicture(animal, photo);
  }

  /** The picture lies in a database of its own, so that it has to be taken back when the animal can't be saved. */
  private async saveWithPicture(input: Omit<SaveAnimalInput, 'photo'>, picture: File): Promise<Animal> {
    const { key, undo } = await this.pictures.replace(input.form.id, picture);
    try {
      return await this.save(input, () => describePicture(picture, key));
    } catch (error) {
      await undo().catch((failure: unknown) => {
        log.error('Falha ao devolver a foto anterior do animal.', { key, error: String(failure) });
      });
      throw error;
    }
  }

  private save(
    { form, clients, userPermissions }: Omit<SaveAnimalInput, 'photo'>,
    choosePhoto: PhotoChoice,
  ): Promise<Animal> {
    const now = new Date().toISOString();
    return this.persistAnimal.execute({
      animalId: form.id,
      userPermissions,
      change: (stored) => {
        const photo = choosePhoto(stored?.photo ?? null);
        return formToAnimal(form, {
          clientName: ownerNameOf(form, clients, stored),
          photo: photo && { ...photo, updatedAt: now },
          createdAt: stored?.createdAt || now,
          updatedAt: now,
          clients,
        });
      },
    });
  }
}

/** An owner who is deleted by now is known by the animal's copy of the name alone. */
function ownerNameOf({ clientId }: AnimalForm, clients: readonly Client[], stored?: Animal): string {
  const copy = stored?.clientId === clientId ? stored.clientName : '';
  return clients.find(({ id }) => id === clientId)?.name ?? copy;
}

function describePicture({ name, type, size }: File, localBlobKey: string): AnimalPhoto {
  const mimeType = type || 'application/octet-stream';
  return { fileName: name, mimeType, size, updatedAt: '', localBlobKey, uploadStatus: 'pending' };
}
