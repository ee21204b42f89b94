import { optionalString } from '@/lib/values.ts';
import { listOr, numberOr } from './stored-values.ts';
import type { UpgradeTransaction } from './transaction.ts';

/** Version 12: users carry several roles; the rights themselves lie in tables of their own. */
export async function addUserRoles(transaction: UpgradeTransaction): Promise<void> {
  await transaction.table('users').rewrite((user) => ({
    ...user,
    schemaVersion: Math.max(numberOr(user.schemaVersion, 2), 2),
    roleCodes: listOr(user.roleCodes),
    securityFlags: listOr(user.securityFlags),
    primaryRoleCode: optionalString(user.primaryRoleCode),
    deactivatedAt: optionalString(user.deactivatedAt),
    policyVersion: numberOr(user.policyVersion, 1),
  }));
}
