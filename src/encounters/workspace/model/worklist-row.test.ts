/*
 * Checks that a visit whose client and animal were renamed is still found by the old names as well
 * as the new ones.
 */
import { aClient, anAnimal, anEncounter } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { foldSearchText } from '@/lib/search-text.ts';
import { filterEncounters, NO_ENCOUNTER_FILTERS } from './encounter-list-filters.ts';
import { withPresentNames } from './worklist-row.ts';

it('finds the visits of a renamed client and animal by their old names and by those of today', () => {
  const visit = { ...anEncounter(), searchText: foldSearchText('Ana Souza Estrela') };
  const client = aClient({ id: visit.clientId, name: 'Ana Prado' });
  // The new name reaches the row only if this id is among the `animalIds` of the visit.
  const animal = anAnimal({ id: 'animal_estrela', name: 'Trovoada' });
  const registries = {
    clients: new Map([[client.id, client]]),
    animals: new Map([[animal.id, animal]]),
  };
  const rows = [withPresentNames(visit, registries)];
  const count = (filters: object) => filterEncounters(rows, { ...NO_ENCOUNTER_FILTERS, ...filters }).length;
  // The words of the second search stand in another order than in the stored text.
  expect(['trovoada prado', 'estrela souza'].map((search) => count({ search }))).toEqual([1, 1]);
  expect([count({ animalName: 'trovoada' }), count({ clientName: 'prado' })]).toEqual([1, 1]);
});
