import type { Animal } from '@/patients/model/animal.ts';
import { isOwnedBy } from '@/patients/model/owner-shares.ts';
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

  /** The animals of these clients, and those whose bills they share: no index knows the latter. */
  async listOwnedBy(...clientIds: readonly string[]): Promise<Animal[]> {
    const owned: Animal[] = [];
    for await (const page of this.pages()) {
      owned.push(...page.filter((animal) => clientIds.some((id) => isOwnedBy(animal, id))));
    }
    return owned;
  }
}
