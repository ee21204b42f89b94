import { compareCodeUnits } from '@/lib/sorting.ts';
import { PERMISSION_CATALOG, type PermissionCode } from './permission-catalog.ts';
import type { UserPermissionException, UserRoleAssignment } from './permission-rows.ts';
import {
  isKnownRoleCode,
  ROLE_PERMISSION_SETS,
  ROUTE_PERMISSION_MAP,
  roleCodesForLegacyRole,
} from './permissions.ts';

/** A signed-in user or a session, with the rights frozen at sign-in, or anything else that lists permissions. */
export interface PermissionSubject {
  readonly permissionSnapshot?: readonly string[];
  readonly permissions?: readonly string[];
}

const CODES_THAT_NEED_REAUTH: ReadonlySet<PermissionCode> = new Set(
  PERMISSION_CATALOG.filter((permission) => permission.requiresReauth).map((permission) => permission.code),
);

/** Whether the subject may do what the code names; nobody signed in may do nothing. */
export function can(subject: PermissionSubject | null | undefined, code: PermissionCode): boolean {
  return permissionSetOf(subject).has(code);
}

export function canRoute(subject: PermissionSubject | null | undefined, routeKey: string): boolean {
  const code = ROUTE_PERMISSION_MAP[routeKey];
  return code !== undefined && can(subject, code);
}

/** Holding such a permission is not enough: the person must also have proved recently who they are. */
export function requiresReauth(code: PermissionCode): boolean {
  return CODES_THAT_NEED_REAUTH.has(code);
}

export function permissionSetOf(subject: PermissionSubject | null | undefined): ReadonlySet<string> {
  return new Set(subject?.permissionSnapshot ?? subject?.permissions);
}

export function getRolePermissions(roleCode: string): PermissionCode[] {
  return isKnownRoleCode(roleCode) ? [...ROLE_PERMISSION_SETS[roleCode]] : [];
}

/** The fields of a user that say which roles apply while no assignment is in force. */
export interface RoleCarrier {
  readonly session?: { readonly roleCodes?: readonly string[] };
  readonly roleCodes?: readonly string[];
  readonly primaryRoleCode?: string | null;
  readonly role?: string;
}

export interface AuthorizationResolution {
  readonly roleCodes: readonly string[];
  readonly permissionCodes: readonly string[];
  readonly scopes: readonly string[];
  readonly policyVersion: number;
}

const POLICY_VERSION = 2;

/**
 * The effective rights: one assignment in force outweighs every role on the user record; the built-in sets of
 * the roles are then adjusted by the user's exceptions. Without a user record (only an id is known) and
 * without assignments, the rights are those of a reader.
 */
export function resolveAuthorization(
  user: RoleCarrier | null,
  assignments: readonly UserRoleAssignment[],
  exceptions: readonly UserPermissionException[],
  now = Date.now(),
): AuthorizationResolution {
  const assigned = assignments.filter((row) => isInForce(row, now)).map((row) => row.roleCode);
  const sources = [assigned, roleCodesOf(user), roleCodesForLegacyRole(user?.role)];
  const roleCodes = [...new Set(sources.find((codes) => codes.length > 0))];
  const permissionCodes = new Set<string>(roleCodes.flatMap(getRolePermissions));
  for (const exception of [...exceptions].sort(byRegistration)) {
    if (!isInForce(exception, now)) continue;
    if (exception.effect === 'allow') permissionCodes.add(exception.permissionCode);
    else permissionCodes.delete(exception.permissionCode);
  }
  return { roleCodes, permissionCodes: [...permissionCodes], scopes: [], policyVersion: POLICY_VERSION };
}

export function roleCodesOf(user: RoleCarrier | null): readonly string[] {
  if (user?.session?.roleCodes) return user.session.roleCodes;
  if (user?.roleCodes && user.roleCodes.length > 0) return user.roleCodes;
  return user?.primaryRoleCode ? [user.primaryRoleCode] : [];
}

function isInForce(row: { readonly validUntil: string | null }, now: number): boolean {
  return !row.validUntil || Date.parse(row.validUntil) > now;
}

/** The order of registration: identifiers are random, and a refusal must not lose to an older permission. */
function byRegistration(a: UserPermissionException, b: UserPermissionException): number {
  return compareCodeUnits(a.createdAt, b.createdAt) || compareCodeUnits(a.id, b.id);
}
