/*
 * Counts the animals, encounters and charges tied to one client, from three reads made side by
 * side.
 */
import { isNonBlankText } from '@/lib/values.ts';
import type { Stores } from '@/store/types.ts';
import type { Animal } from '../model/animal.ts';
import type { ClientLinkCounts } from '../model/client-links.ts';
import { isOwnedBy } from '../model/owner-shares.ts';

export class CountClientLinksUseCase {
  private readonly stores: Pick<Stores, 'animals' | 'encounters' | 'charges'>;

  constructor(stores: Pick<Stores, 'animals' | 'encounters' | 'charges'>) {
    this.stores = stores;
  }

  /** Whoever asks about several clients reads their animals once. */
  async execute(clientId: string, animals?: readonly Animal[]): Promise<ClientLinkCounts> {
    const { stores } = this;
    // An empty list counts as given, since ?? turns to the store only when no list was passed.
    const [allAnimals, encounters, charges] = await Promise.all([
      animals ?? stores.animals.listOwnedBy(clientId),
      stores.encounters.listByClient(clientId),
      stores.charges.listByClient(clientId),
    ]);
    // A given list may hold animals of other clients, so ownership is tested here; encounters with
    // a blank number are left out.
    return {
      animals: allAnimals.filter((animal) => isOwnedBy(animal, clientId)).length,
      encounters: encounters.filter(({ encounterNumber }) => isNonBlankText(encounterNumber)).length,
      charges: charges.length,
    };
  }
}
