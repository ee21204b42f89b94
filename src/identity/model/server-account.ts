import type { RemoteTotp, RemoteUser } from '@/sync/model/identity-api.ts';
import { toLocalUserFromRemote } from '@/sync/model/user-roster.ts';
import type { PasswordFields } from './password-fields.ts';
import { roleCodesForLegacyRole } from './permissions.ts';
import { NO_FAILED_ATTEMPTS } from './sign-in-lock.ts';
import type { TotpFields, User } from './user.ts';

/** The account as this device keeps it, so that its person can sign in here without a network. */
export function toOfflineUser(
  account: RemoteUser,
  earlier: User | undefined,
  secrets: PasswordFields & Partial<TotpFields>,
): User {
  const now = new Date().toISOString();
  const roleCodes = account.roleCodes.length > 0 ? account.roleCodes : roleCodesForLegacyRole(account.role);
  const listed = { ...account, roleCodes, status: 'active', lastLoginAt: null, updatedAt: '' } as const;
  return {
    ...toLocalUserFromRemote(listed, earlier, now),
    fullName: account.fullName.trim(),
    login: account.login.trim(),
    ...secrets,
    ...NO_FAILED_ATTEMPTS,
    lastLoginAt: now,
    // A sign-in is no edit: with today's time this copy would overrule the clinic's list of users.
    updatedAt: earlier?.updatedAt ?? '',
  };
}

/** The server may not know yet which codes were used here without a network: none of them works again. */
export function toTotpFields(totp: RemoteTotp, earlier: User | undefined): TotpFields {
  const isSameSecret = earlier?.totpSecret === totp.secret;
  const usedStep = Math.max(totp.lastUsedStep ?? 0, (isSameSecret && earlier.totpLastUsedStep) || 0);
  const knownHashes =
    earlier?.totpRecoverySalt === totp.recoverySalt ? earlier?.totpRecoveryHashes : undefined;
  return {
    totpSecret: totp.secret,
    totpEnabledAt: totp.enabledAt ?? new Date().toISOString(),
    totpLastUsedStep: usedStep || null,
    totpRecoveryHashes: totp.recoveryHashes.filter((hash) => knownHashes?.includes(hash) ?? true),
    totpRecoverySalt: totp.recoverySalt,
  };
}
