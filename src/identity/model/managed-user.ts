import { refuse } from '@/lib/refusal.ts';
import { timeOfEdit } from '@/sync/model/edit-time.ts';
import type { PermissionCode } from './permission-catalog.ts';
import { getRolePermissions, type RoleCarrier, resolveAuthorization } from './permission-checks.ts';
import type { LegacyRole } from './permissions.ts';
import { hasSameRoles } from './role-assignments.ts';
import {
  type CrmvFields,
  enteredCrmv,
  normalizeCrmvUf,
  normalizeLogin,
  PERSONAL_FIELDS,
  type User,
} from './user.ts';

type Named<Fields> = { [Name in keyof Fields]?: Fields[Name] | undefined };

interface AccountFields {
  fullName: string;
  login: string;
  legacyRole: LegacyRole;
  crmvUf?: string | null | undefined;
  crmvNumber?: string | null | undefined;
  /** Null removes it. */
  signature?: User['signature'] | undefined;
}

export interface ManagedUserCreation extends AccountFields {
  password: string;
  roleCodes: string[];
  mustChangePassword?: boolean | undefined;
}

/** Names only what is to change: whatever else a form shows may be outdated, the rights above all. */
export interface ManagedUserChange extends Named<AccountFields> {
  userId: string;
  /** Blank: the password stays. */
  password?: string | undefined;
  /** Empty: the roles stay. */
  roleCodes?: string[] | undefined;
  isActive?: boolean | undefined;
  mustChangePassword?: boolean | undefined;
}

/** Everything but the password. */
export function changeUser(user: User, change: ManagedUserChange): User {
  const { fullName = user.fullName, login = user.login, signature = user.signature } = change;
  const roleCodes = change.roleCodes?.length ? change.roleCodes : user.roleCodes;
  const changed: User = {
    ...user,
    fullName: fullName.trim(),
    login: login.trim(),
    loginNormalized: login === user.login ? user.loginNormalized : normalizeLogin(login),
    role: change.legacyRole ?? user.role,
    roleCodes,
    primaryRoleCode: roleCodes[0] ?? user.primaryRoleCode,
    ...changeRegistration(user, change),
    signature,
    ...changeActivity(user, change.isActive ?? user.isActive),
    mustChangePassword: change.mustChangePassword ?? user.mustChangePassword,
    updatedAt: timeOfEdit(user),
  };
  const edited = PERSONAL_FIELDS.filter((field) => !isEqual(user[field], changed[field]));
  return { ...changed, unsentFields: [...new Set([...(user.unsentFields ?? []), ...edited])] };
}

function isEqual(value: unknown, other: unknown): boolean {
  return JSON.stringify(value) === JSON.stringify(other);
}

function changeRegistration(user: User, change: ManagedUserChange): CrmvFields {
  const { crmvUf = user.crmvUf, crmvNumber = user.crmvNumber } = change;
  // A registration that never had a state is its number alone; clearing the state clears it from prints.
  return enteredCrmv(crmvUf, crmvNumber, normalizeCrmvUf(user.crmvUf) === null ? crmvNumber : '');
}

/** How somebody gets in and what they may do: of this the clinic's server decides, for all devices. */
export type Access = Pick<User, 'loginNormalized' | 'isActive' | 'role' | 'roleCodes'>;

export function hasSameAccess(a: Access, b: Access): boolean {
  return (
    a.loginNormalized === b.loginNormalized &&
    a.isActive === b.isActive &&
    a.role === b.role &&
    hasSameRoles(a, b)
  );
}

function changeActivity(user: User, isActive: boolean): Pick<User, 'isActive' | 'deactivatedAt'> {
  return { isActive, deactivatedAt: isActive ? null : (user.deactivatedAt ?? new Date().toISOString()) };
}

/** The right to create accounts gives readers; every other role has to be assigned. */
export function rightsForCreation({ legacyRole, roleCodes }: ManagedUserCreation): PermissionCode[] {
  const isReader = isReaderAccount({ role: legacyRole, roleCodes });
  return isReader ? ['usuarios.user.create'] : ['usuarios.user.create', 'usuarios.user.assign-role'];
}

/** What a change takes beyond the right to edit accounts. */
export function rightsForChange(before: User, change: ManagedUserChange, actorId: string): PermissionCode[] {
  const after = changeUser(before, change);
  const rights: PermissionCode[] = [];
  const changesRoles = before.role !== after.role || !hasSameRoles(before, after);
  // With a person's password, or the address that a new one is sent to, one has that person's roles.
  const opensAccount = Boolean(change.password?.trim()) || before.loginNormalized !== after.loginNormalized;
  const takesRoles = opensAccount && before.id !== actorId && !isReaderAccount(before);
  if (changesRoles || takesRoles) rights.push('usuarios.user.assign-role');
  if (before.isActive !== after.isActive) rights.push('usuarios.user.activate');
  return rights;
}

/**
 * Nobody gives, takes or takes over more than their own roles give: an administrator could dismiss the clinic's owner.
 * Exceptions don't count, since other devices don't know them. A reader's rights are anybody's to give.
 */
export function refuseBeyondOwnRoles(
  self: RoleCarrier | undefined,
  ...accounts: readonly (RoleCarrier | undefined)[]
): void {
  const own = new Set([...getRolePermissions('leitura'), ...rightsOnRecord(self)]);
  if (accounts.flatMap(rightsOnRecord).every((code) => own.has(code))) return;
  refuse('Permissão insuficiente: este perfil vai além do seu.');
}

function rightsOnRecord(user: RoleCarrier | undefined): readonly string[] {
  return resolveAuthorization(user ?? null, [], []).permissionCodes;
}

function isReaderAccount({ role, roleCodes }: Pick<User, 'role' | 'roleCodes'>): boolean {
  return role === 'user' && roleCodes.every((code) => code === 'leitura');
}

const PROFILE_RANK: Readonly<Record<LegacyRole, number>> = { user: 0, admin: 1, master: 2 };

/** Nobody locks themselves out: the clinic could be left without anyone who can undo it. */
export function ownAccountProblem(
  before: Pick<User, 'isActive' | 'role'>,
  after: Pick<User, 'isActive' | 'role'>,
): string | null {
  if (before.isActive && !after.isActive) return 'Não é possível inativar o próprio usuário.';
  const isLowered = PROFILE_RANK[after.role] < PROFILE_RANK[before.role];
  return isLowered ? 'Não é possível reduzir o próprio perfil.' : null;
}
