import { pickFields } from '@/lib/values.ts';
import { justAfter } from '@/sync/model/edit-time.ts';
import type { RemoteRosterUser, RemoteUserUpsert } from './identity-api.ts';
import { PASSWORD_HASH_ALGORITHM, PASSWORD_HASH_ITERATIONS, type PasswordFields } from './password-fields.ts';
import { NO_FAILED_ATTEMPTS } from './sign-in-lock.ts';
import { normalizeLogin, PERSONAL_FIELDS, USER_SCHEMA_VERSION, type User } from './user.ts';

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
function followAccess(remote: RemoteRosterUser, local: User | undefined, now: string) {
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
    signature:
      // Earlier servers leave it out, be it that there is none or that they don't tell.
      signature === undefined
        ? (local?.signature ?? null)
        : signature && { ...signature, uploadedAt: local?.signature?.uploadedAt ?? now },
    lastLoginAt: local?.lastLoginAt ?? remote.lastLoginAt,
    updatedAt: remote.updatedAt || now,
  };
}

/** The clinic's account with what was changed here and hasn't been sent: whoever edited elsewhere didn't know of it. */
export function joinRosterUser(remote: RemoteRosterUser, local: User, now: string): User {
  const isLater = shouldPushRosterUser(local, remote);
  // Earlier versions didn't note what they changed.
  const unsentFields = local.unsentFields ?? (isLater ? PERSONAL_FIELDS : []);
  const isSame = local.updatedAt === remote.updatedAt && unsentFields.length === 0;
  if (isSame) return { ...local, ...followAccess(remote, local, now) };
  const joined = { ...toLocalUserFromRemote(remote, local, now), ...pickFields(local, unsentFields) };
  if (unsentFields.length === 0) return joined;
  return { ...joined, unsentFields, updatedAt: isLater ? local.updatedAt : justAfter(joined) };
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
    // Null removes it everywhere; a missing one says nothing.
    signature: signature && { mimeType: signature.mimeType, content: signature.content },
  };
}

/** The user's own record after the server accepted what was sent. */
export function afterPush(sent: User, current: User, acceptedAt: string): User {
  if (current.updatedAt === sent.updatedAt) return { ...current, unsentFields: [], updatedAt: acceptedAt };
  // Edited while it was sent: left behind the server's time, the edit would be overwritten by the next pull.
  const updatedAt = current.updatedAt > acceptedAt ? current.updatedAt : justAfter({ updatedAt: acceptedAt });
  return { ...current, updatedAt };
}
