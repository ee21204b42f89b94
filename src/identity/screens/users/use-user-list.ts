/*
 * Gives the accounts as a live list sorted by full name, read in pages from the repository.
 * Without records the hook reports loading until a failure is known, and gives an empty list
 * meanwhile.
 */
import { type RecordSource, useLiveRecords } from '@/app/live-records.ts';
import { usersRepository } from '@/container/index.ts';
import type { User } from '@/identity/model/user.ts';
import { compareAlphaNumeric } from '@/lib/sorting.ts';

const ACCOUNTS: RecordSource<User> = {
  table: 'users',
  listInPages: () => usersRepository.pages(),
  getById: (id) => usersRepository.getById(id),
  // Closed accounts belong in the list too; hiding them is left to the filters.
  isListed: () => true,
  compare: (a, b) => compareAlphaNumeric(a.fullName, b.fullName),
};

/**
 * One shared array, so that `users` stays the same object from render to render while there are no
 * records.
 */
const NOBODY_YET: readonly User[] = [];

/** All accounts of the clinic, as they change here and on other devices. */
export function useUserList() {
  const { records, hasFailed, reload } = useLiveRecords(ACCOUNTS);
  return { users: records ?? NOBODY_YET, isLoading: !records && !hasFailed, hasFailed, reload };
}
