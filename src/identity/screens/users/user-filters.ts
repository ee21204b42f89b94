/*
 * Decides which accounts the list shows. An account must pass the role, the status and the text
 * search together, and 'all' switches off the first two.
 */
import type { LegacyRole } from '@/identity/model/permissions.ts';
import type { User } from '@/identity/model/user.ts';
import { searchedBy } from '@/lib/search-text.ts';

export interface UserFilters {
  search: string;
  role: LegacyRole | 'all';
  status: 'active' | 'inactive' | 'all';
}

export const NO_USER_FILTERS: UserFilters = { search: '', role: 'all', status: 'all' };

const findsUser = searchedBy(({ fullName, login, crmv, crmvUf }: User) => [fullName, login, crmv, crmvUf]);

/**
 * The input order is kept. With 'inactive', `status === 'active'` is false, so only accounts whose
 * `isActive` is false pass.
 */
export function filterUsers(users: readonly User[], { search, role, status }: UserFilters): User[] {
  const isFound = findsUser(search);
  return users.filter(
    (user) =>
      (role === 'all' || user.role === role) &&
      (status === 'all' || user.isActive === (status === 'active')) &&
      isFound(user),
  );
}
