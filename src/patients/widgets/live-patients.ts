/*
 * Two descriptions by which live records read clients and animals: the table, how to fetch all in
 * pages or one by id, which are listed and in what order. Both leave the fetching to their
 * repositories.
 */
import type { RecordSource } from '@/app/live-records.ts';
import { animalsRepository, clientsRepository } from '@/container/index.ts';
import { compareAlphaNumeric } from '@/lib/sorting.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { type Client, compareClientsByName } from '@/patients/model/client.ts';

export const CLIENTS: RecordSource<Client> = {
  table: 'clients',
  listInPages: () => clientsRepository.pages(),
  getById: (id) => clientsRepository.getById(id),
  // Any value in `deletedAt` keeps a client off the list.
  isListed: ({ deletedAt }) => !deletedAt,
  compare: compareClientsByName,
};

/** Deleted ones too: their encounters and bills still name them. */
export const ANIMALS: RecordSource<Animal> = {
  table: 'animals',
  listInPages: () => animalsRepository.pages(),
  getById: (id) => animalsRepository.getById(id),
  isListed: () => true,
  compare: (a, b) => compareAlphaNumeric(a.name, b.name),
};
