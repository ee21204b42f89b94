import type { RemoteRosterUser, RemoteUserUpsert } from './identity-api.ts';
import { PASSWORD_HASH_ALGORITHM, PASSWORD_HASH_ITERATIONS, type PasswordFields } from './password-fields.ts';
import { NO_FAILED_ATTEMPTS } from './sign-in-lock.ts';
import { normalizeLogin, USER_SCHEMA_VERSION, type User } from './user.ts';

/** Somebody whom this device knows from the clinic's list alone signs in against the server first. */
const NO_PASSWORD: PasswordFields = {
  passwordHash: '',
  passwordSalt: '',
  passwordIterations: PASSWORD_HASH_ITERATIONS,
  passwordHashAlgorithm: PASSWORD_HASH_ALGORITHM,
};

export interface RosterReconcileResult {
  pulled: number;
  pushed: number;
  /** Whom the server knows; an account from before the clinic had one is on no list. */
  listedIds: ReadonlySet<string>;
}

export function shouldPullRosterUser(remote: RemoteRosterUser, local: User | undefined): boolean {
  return local === undefined || remote.updatedAt > (local.updatedAt || '');
}

export function shouldPushRosterUser(local: User, remote: RemoteRosterUser): boolean {
  return (local.updatedAt || '') > remote.updatedAt;
}

/**
 * How somebody gets in and what they may do is for the server to say, whichever copy is newer: or any later edit,
 * of a name on a device that has not heard yet, would undo a dismissal.
 */
export function followAccess(remote: RemoteRosterUser, local: User | undefined, now: string) {
  const isActive = remote.status === 'active';
  return {
    login: remote.login,
    loginNormalized: normalizeLogin(remote.login),
    role: remote.role,
    roleCodes: remote.roleCodes,
    primaryRoleCode: remote.primaryRoleCode ?? remote.roleCodes[0] ?? null,
    isActive,
    deactivatedAt: isActive ? null : (local?.deactivatedAt ?? now),
  };
}

/** Passwords, lock and second factor never travel: the device keeps its own. */
export function toLocalUserFromRemote(remote: RemoteRosterUser, local: User | undefined, now: string): User {
  const { status: _status, signature, ...account } = remote;
  return {
    ...NO_PASSWORD,
    ...NO_FAILED_ATTEMPTS,
    securityFlags: [],
    createdAt: now,
    ...local,
    ...account,
    schemaVersion: USER_SCHEMA_VERSION,
    ...followAccess(remote, local, now),
    policyVersion: remote.policyVersion ?? local?.policyVersion ?? 2,
    signature: signature
      ? { ...signature, uploadedAt: local?.signature?.uploadedAt ?? now }
      : (local?.signature ?? null),
    lastLoginAt: local?.lastLoginAt ?? remote.lastLoginAt,
    updatedAt: remote.updatedAt || now,
  };
}

export function toRemoteUserPayload(local: User): RemoteUserUpsert {
  const { id, fullName, login, role, primaryRoleCode, crmvUf, crmvNumber, mustChangePassword, signature } =
    local;
  return {
    id,
    fullName,
    login,
    email: login,
    role,
    roleCodes: local.roleCodes ?? [],
    primaryRoleCode: primaryRoleCode ?? null,
    policyVersion: local.policyVersion ?? 2,
    crmvUf: crmvUf ?? null,
    crmvNumber: crmvNumber ?? null,
    status: local.isActive ? 'active' : 'inactive',
    mustChangePassword,
    ...(signature && { signature: { mimeType: signature.mimeType, content: signature.content } }),
  };
}

/** Which of the two times the user's own record bears after the server accepted what was sent. */
export function timeAfterPush(sent: User, current: User, acceptedAt: string): string {
  if (current.updatedAt === sent.updatedAt) return acceptedAt;
  // Edited while it was sent: left behind the server's time, the edit would be overwritten by the next pull.
  return current.updatedAt > acceptedAt
    ? current.updatedAt
    : new Date(Date.parse(acceptedAt) + 1).toISOString();
}
