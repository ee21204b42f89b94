import { useCallback } from 'react';
import { useLiveQuery } from '@/app/live-query.ts';
import { permissionService, usersRepository } from '@/container/index.ts';
import type { UserPermissionException, UserRoleAssignment } from '@/identity/model/permission-rows.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';

/** What somebody may do from the next sign-in on, and how that came about. */
export interface AuthorizationDetail {
  userId: string;
  permissionCodes: ReadonlySet<string>;
  /** The latest first, like the exceptions: what ended or was overruled stays listed. */
  roleAssignments: readonly UserRoleAssignment[];
  exceptions: readonly UserPermissionException[];
}

/** Undefined while it is being read. */
export function useAuthorizationDetail(userId: string | undefined): AuthorizationDetail | undefined {
  return useLiveQuery(useCallback(() => loadAuthorizationDetail(userId), [userId])).result;
}

async function loadAuthorizationDetail(userId = ''): Promise<AuthorizationDetail> {
  const user = await usersRepository.getById(userId);
  if (!user) return { userId, permissionCodes: new Set(), roleAssignments: [], exceptions: [] };
  const [authorization, roleAssignments, exceptions] = await Promise.all([
    permissionService.resolveAuthorizationForUser(user),
    permissionService.listRoleAssignments(userId),
    permissionService.listUserExceptions(userId),
  ]);
  return {
    userId,
    permissionCodes: new Set(authorization.permissionCodes),
    roleAssignments: roleAssignments.sort(byLatest),
    exceptions: exceptions.sort(byLatest),
  };
}

function byLatest(a: { createdAt: string }, b: { createdAt: string }): number {
  return compareCodeUnits(b.createdAt, a.createdAt);
}
