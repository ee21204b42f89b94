import { pickFields } from '@/lib/values.ts';
import type { RemoteTotp, RemoteUser } from './identity-api.ts';
import type { PasswordFields } from './password-fields.ts';
import { roleCodesForLegacyRole } from './permissions.ts';
import { NO_FAILED_ATTEMPTS } from './sign-in-lock.ts';
import type { TotpFields, User } from './user.ts';
import { toLocalUserFromRemote } from './user-roster.ts';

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
    ...(earlier && pickFields(earlier, earlier.unsentFields ?? [])),
    ...secrets,
    ...NO_FAILED_ATTEMPTS,
    lastLoginAt: now,
    // A sign-in is no edit: with today's time this copy would overrule the clinic's list of users.
    updatedAt: earlier?.updatedAt ?? '',
  };
}

/** The server may not know yet which codes were used here without a network: none of them works again. */
export function toTotpFields(totp: RemoteTotp, earlier: User | undefined): TotpFields {
  const withSecret = earlier?.totpSecret === totp.secret ? earlier : undefined;
  const withCodes = earlier?.totpRecoverySalt === totp.recoverySalt ? earlier : undefined;
  const unused = (hash: string) => withCodes?.totpRecoveryHashes?.includes(hash) ?? true;
  return {
    totpSecret: totp.secret,
    totpEnabledAt: totp.enabledAt ?? new Date().toISOString(),
    totpLastUsedStep: Math.max(totp.lastUsedStep ?? 0, withSecret?.totpLastUsedStep ?? 0),
    totpRecoveryHashes: totp.recoveryHashes.filter(unused),
    totpRecoverySalt: totp.recoverySalt,
  };
}
