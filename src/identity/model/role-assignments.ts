import type { UserRoleAssignment } from './permission-rows.ts';
import type { User } from './user.ts';

export function hasSameRoles(a: Pick<User, 'roleCodes'>, b: Pick<User, 'roleCodes'>): boolean {
  return [...a.roleCodes].sort().join() === [...b.roleCodes].sort().join();
}

/**
 * The open assignments, ended now. They outweigh the roles on the user's record: left open, a change of those
 * would have no effect.
 */
export function endOpenAssignments(assignments: readonly UserRoleAssignment[]): UserRoleAssignment[] {
  const now = new Date().toISOString();
  return assignments
    .filter(({ validUntil }) => !validUntil || validUntil > now)
    .map((assignment) => ({ ...assignment, validUntil: now, updatedAt: now }));
}
