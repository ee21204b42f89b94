import { isNonBlankText } from '@/lib/values.ts';
import { resolveAuthorization } from './permission-checks.ts';
import type { SystemRoleCode } from './permissions.ts';
import { type UserSnapshot, userDisplayName } from './user.ts';

export type Colleague = Pick<UserSnapshot, 'id' | 'fullName' | 'login' | 'crmv' | 'role' | 'roleCodes'>;

/** Not every veterinarian enters a CRMV. Of administrators it is asked: whoever registers clients at a desk is one. */
const CLINICAL_ROLES: readonly string[] = ['system_master', 'veterinario'] satisfies SystemRoleCode[];

/** As whom a paper may name somebody where nobody typed a veterinarian; empty for those who can't be one. */
export function veterinarianName(colleague: Colleague | null): string {
  if (!colleague) return '';
  const { roleCodes } = resolveAuthorization(colleague, [], []);
  const isVeterinarian =
    isNonBlankText(colleague.crmv) || roleCodes.some((code) => CLINICAL_ROLES.includes(code));
  return isVeterinarian ? userDisplayName(colleague) : '';
}
