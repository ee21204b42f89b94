import type { Animal } from '@/patients/model/animal.ts';
import { animalMapper } from '../mappers.ts';
import { EntityRepository } from './entity-repository.ts';

/** Lists deleted animals too: their encounters and bills still name them. */
export class AnimalsRepository extends EntityRepository<'animals', Animal> {
  constructor() {
    super('animals', animalMapper);
  }

  /** The animals of which the client is the main owner. */
  async listByClient(clientId: string): Promise<Animal[]> {
    return this.listWhere('clientId', clientId);
  }
}
