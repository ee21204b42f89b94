/*
 * Checks how an animal is presented: the status of a photo that isn't on screen, the identities
 * and descriptors built from ids and copied names, the initials, and the list filter. The cases
 * call the functions directly on records from anAnimal, and the status rows share one blank photo
 * that each overrides.
 */
import { anAnimal } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { buildAnimalIdentities, formatAnimalDescriptor, toAnimalIdentity } from './animal-identity.ts';
import { DEFAULT_ANIMAL_FILTERS, filterAnimals } from './animal-list.ts';
import type { AnimalPhoto } from './animal-photo.ts';
import { animalInitials, type PhotoLoadStatus, resolveAnimalPhotoStatus } from './animal-photo-status.ts';

const photo: AnimalPhoto = { fileName: '', mimeType: '', size: 0, updatedAt: '' };

// The middle column is the load status passed in, the last one the status expected. A permanently
// failed upload outranks a picture still loading, but a load error outranks an upload that is
// pending.
it.each<[Partial<AnimalPhoto> | null, PhotoLoadStatus, string]>([
  [null, 'idle', 'missing'],
  [{}, 'idle', 'missing'],
  [{ uploadStatus: 'failed_permanent', localBlobKey: 'k' }, 'loading', 'failed'],
  [{ uploadStatus: 'pending', localBlobKey: 'k' }, 'error', 'unavailable'],
  [{ uploadStatus: 'pending', localBlobKey: 'k' }, 'loading', 'pending-sync'],
  [{ localBlobKey: 'k' }, 'missing', 'unavailable'],
])('a photo %j that is not shown, loading: %s, is %s', (known, loadStatus, status) => {
  expect(resolveAnimalPhotoStatus(known && { ...photo, ...known }, false, loadStatus)).toBe(status);
});

it('shows animals that are known by copied names alone', () => {
  const animals = [anAnimal({ id: 'a', name: 'Estrela', sex: 'macho', breed: 'Crioulo', coat: ' ' })];
  // Ids and names pair up by position. The blank second id and the absent third both fall back on
  // the copied name, under an id numbered by that position, while the record's own "Estrela" beats
  // the copied "Outra".
  const named = { animalIds: ['a', ' '], animalNames: ['Outra', 'Trovão', 'Lua'], animals };
  const identities = buildAnimalIdentities(named);
  expect(identities.map(({ animalId, nome }) => [animalId, nome])).toEqual([
    ['a', 'Estrela'],
    ['animal-snapshot-1', 'Trovão'],
    ['animal-snapshot-2', 'Lua'],
  ]);
  expect(identities.map(formatAnimalDescriptor)).toEqual(['Crioulo · Equino · Garanhão', '', '']);
  expect(toAnimalIdentity(null)).toMatchObject({ animalId: 'Animal não identificado' });
  // Initials come from the first two words, so the "do" of "estrela do sul" counts and gives "ED".
  expect([' estrela do sul', ''].map(animalInitials)).toEqual(['ED', 'AN']);
});

it('hides dead animals until somebody looks for them', () => {
  const animals = [anAnimal({ id: 'alive' }), anAnimal({ id: 'dead', status: 'obito', breed: 'Égua Baia' })];
  // Filters are laid over the defaults: a search alone, without a status, is enough to bring the
  // dead animal back.
  const find = (filters: object) =>
    filterAnimals(animals, { ...DEFAULT_ANIMAL_FILTERS, ...filters }).map(({ id }) => id);
  expect([find({}), find({ search: ' ÉGUA' }), find({ status: 'obito' })]).toEqual([
    ['alive'],
    ['dead'],
    ['dead'],
  ]);
});
