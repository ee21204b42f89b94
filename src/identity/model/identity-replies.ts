/*
 * Turns the server's replies about accounts into typed records, taking no field's type for
 * granted. A field that doesn't fit falls back by itself to an empty text, null, an empty list or
 * a default, while an account without an id is refused whole. Sign-in and the clinic's roster both
 * go through `readRemoteUser`, so an account reads the same from either.
 */
import { keyOr, readRecords, textOr } from '@/lib/stored-values.ts';
import { firstNonBlankText, isNonBlankText, isPlainObject, type Stored, storedFields } from '@/lib/values.ts';
import type {
  RemoteDeviceAuth,
  RemoteIdentitySession,
  RemoteRosterUser,
  RemoteSignature,
  RemoteSignIn,
  RemoteTenantSession,
  RemoteTotp,
  RemoteUser,
} from './identity-api.ts';
import { LEGACY_ROLE_LABELS } from './permissions.ts';

/** Nothing when the reply names no account: there is nobody to sign in. */
export function readRemoteSignIn(reply: Stored<RemoteIdentitySession>): RemoteSignIn | null {
  const session = storedFields<RemoteTenantSession>(reply.session);
  const user = readRemoteUser(session.user);
  if (user === null) return null;
  // Without usable two-step data the reply gets no `totp` field at all, since spreading null adds
  // nothing.
  const totp = readRemoteTotp(reply.totp);
  return {
    session: {
      tenantId: firstNonBlankText(session.tenantId),
      tenantSlug: firstNonBlankText(session.tenantSlug),
      bootstrapExpiresAt: textOrNull(session.bootstrapExpiresAt),
      bootstrapToken: firstNonBlankText(session.bootstrapToken),
      user,
    },
    deviceAuth: { deviceKey: firstNonBlankText(storedFields<RemoteDeviceAuth>(reply.deviceAuth).deviceKey) },
    ...(totp && { totp }),
  };
}

/** The key by which the server will know this device; empty when the reply has none. */
export function readDeviceCredential({ deviceAuth, session }: RemoteSignIn): string {
  // A missing key was read as an empty text, not null, so `||` is needed to fall through to the
  // token.
  return deviceAuth.deviceKey || session.bootstrapToken;
}

export function readRosterUser(value: unknown): RemoteRosterUser | null {
  const user = readRemoteUser(value);
  if (user === null) return null;
  // Any status but exactly 'inactive' reads as active, a missing one included.
  const { status, lastLoginAt, updatedAt } = storedFields<RemoteRosterUser>(value);
  return {
    ...user,
    status: status === 'inactive' ? 'inactive' : 'active',
    lastLoginAt: textOrNull(lastLoginAt),
    updatedAt: firstNonBlankText(updatedAt),
  };
}

export function readRoster(value: unknown): RemoteRosterUser[] {
  // An entry without an id drops out alone; the rest of the roster stays.
  return readRecords(value, readRosterUser).filter((user) => user !== null);
}

function readRemoteUser(value: unknown): RemoteUser | null {
  const user = storedFields<RemoteUser>(value);
  if (!isNonBlankText(user.id)) return null;
  // An unknown role becomes 'user', the lowest, and only a real `true` demands a new password. The
  // signature keeps three states: no field when the server sent none, null for no usable one, or
  // the signature itself.
  return {
    id: user.id,
    fullName: textOr(user.fullName),
    login: textOr(user.login),
    role: keyOr(LEGACY_ROLE_LABELS, user.role, 'user'),
    roleCodes: nonBlankTexts(user.roleCodes),
    primaryRoleCode: textOrNull(user.primaryRoleCode),
    policyVersion: numberOrNull(user.policyVersion),
    crmv: textOr(user.crmv),
    crmvUf: textOr(user.crmvUf),
    crmvNumber: textOr(user.crmvNumber),
    ...(user.signature !== undefined && { signature: readSignature(user.signature) }),
    mustChangePassword: user.mustChangePassword === true,
  };
}

/**
 * Half a signature counts as none: type and content are needed together.
 */
function readSignature(value: unknown): RemoteSignature | null {
  const { mimeType, content } = storedFields<RemoteSignature>(value);
  return isNonBlankText(mimeType) && isNonBlankText(content) ? { mimeType, content } : null;
}

function readRemoteTotp(value: unknown): RemoteTotp | null {
  if (!isPlainObject(value)) return null;
  const { secret, enabledAt, lastUsedStep, recoveryHashes, recoverySalt } = storedFields<RemoteTotp>(value);
  // The other fields are of no use without the secret, so the whole is dropped.
  if (!isNonBlankText(secret)) return null;
  return {
    secret,
    enabledAt: textOrNull(enabledAt),
    lastUsedStep: numberOrNull(lastUsedStep),
    recoveryHashes: nonBlankTexts(recoveryHashes),
    recoverySalt: textOrNull(recoverySalt),
  };
}

/**
 * A text that passes is kept as it came, with any spaces around it.
 */
function textOrNull(value: unknown): string | null {
  return isNonBlankText(value) ? value : null;
}

/**
 * Zero stays zero, but a number sent as text, such as "5", becomes null.
 */
function numberOrNull(value: unknown): number | null {
  return typeof value === 'number' ? value : null;
}

/**
 * Unfit entries are left out one by one: ['admin', '', 5] gives ['admin'].
 */
function nonBlankTexts(value: unknown): string[] {
  return Array.isArray(value) ? value.filter(isNonBlankText) : [];
}
