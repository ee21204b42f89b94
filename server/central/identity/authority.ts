import type { AccountFields } from './account-fields.ts';

type Roles = Pick<AccountFields, 'role' | 'roleCodes'>;

/** Roles outweigh the profile, as on the devices. */
function rankOf({ role, roleCodes }: Roles): 0 | 1 | 2 {
  const codes = roleCodes.length > 0 ? roleCodes : [role];
  if (codes.some((code) => code === 'master' || code === 'system_master')) return 2;
  return codes.some((code) => code === 'admin' || code === 'administrador') ? 1 : 0;
}

export function isAdministrator(account: Roles): boolean {
  return rankOf(account) > 0;
}

/** Whether somebody decides who gets in with such accounts: with a master's password one is a master. */
export function mayDecideOn(actor: Roles, accounts: readonly Roles[]): boolean {
  return isAdministrator(actor) && accounts.every((account) => rankOf(account) <= rankOf(actor));
}
