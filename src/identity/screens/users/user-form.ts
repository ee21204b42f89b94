/*
 * Carries an account into the form and back. `userToForm` fills the fields, `validateUserForm`
 * judges them, and then `toUserCreation` builds a whole new account or `toUserChange` a partial
 * edit. Texts are trimmed or normalized on the way out, except the password, which is sent as
 * typed.
 */
import type { ManagedUserChange, ManagedUserCreation } from '@/identity/model/managed-user.ts';
import { MINIMUM_PASSWORD_LENGTH } from '@/identity/model/password-fields.ts';
import { type LegacyRole, roleCodesForLegacyRole } from '@/identity/model/permissions.ts';
import { findCrmvUfError, normalizeLogin, type User, type UserSignature } from '@/identity/model/user.ts';
import { isEmail } from '@/lib/email.ts';

/**
 * Texts are never null in the form: a missing CRMV or state is an empty string here and turns into
 * null again on the way out.
 */
export interface UserForm {
  /** Empty for a new account. */
  id: string;
  fullName: string;
  login: string;
  password: string;
  role: LegacyRole;
  crmv: string;
  crmvUf: string;
  signature: UserSignature | null;
  isActive: boolean;
  mustChangePassword: boolean;
}

/**
 * `userToForm` returns this very object for each new account, so it must not be changed in place.
 */
const EMPTY_USER_FORM: UserForm = {
  id: '',
  fullName: '',
  login: '',
  password: '',
  role: 'user',
  crmv: '',
  crmvUf: '',
  signature: null,
  isActive: true,
  mustChangePassword: true,
};

/**
 * The password starts empty even for an existing account, and validation accepts that as no new
 * password. The CRMV prefers `crmvNumber` and falls back to `crmv` when that is empty.
 */
export function userToForm(user?: User): UserForm {
  if (!user) return EMPTY_USER_FORM;
  const { id, fullName, login, role, signature, isActive, mustChangePassword } = user;
  return {
    id,
    fullName,
    login,
    password: '',
    role,
    crmv: user.crmvNumber || user.crmv,
    crmvUf: user.crmvUf ?? '',
    signature,
    isActive,
    mustChangePassword,
  };
}

/** The first problem only, by the field that has to change. An old account may bear a login or state that nobody has `typed`. */
export function validateUserForm(
  form: UserForm,
  typed: Partial<UserForm> = form,
): Partial<Record<'fullName' | 'login' | 'crmvUf' | 'password', string>> | null {
  // Trimmed for judging only. '1234567 ' has eight characters but counts as seven, so it is too
  // short.
  const password = form.password.trim();
  if (!form.fullName.trim()) return { fullName: 'Nome obrigatório.' };
  if (!form.login.trim()) return { login: 'Login obrigatório.' };
  // Only a login typed now is judged as an address, and only if it contains '@': 'recepcao' passes
  // as a plain word.
  const login = typed.login?.trim() ?? '';
  if (login.includes('@') && !isEmail(login)) return { login: 'E-mail inválido: confira o endereço.' };
  // A state that wasn't typed is judged as an empty one, which is no error.
  const crmvUf = findCrmvUfError(typed.crmvUf ?? '');
  if (crmvUf) return { crmvUf };
  if (!form.id && !password) return { password: 'Senha obrigatória para novo usuário.' };
  if (password && password.length < MINIMUM_PASSWORD_LENGTH) {
    return { password: 'Senha deve ter ao menos 8 caracteres.' };
  }
  return null;
}

/**
 * `isActive` isn't carried over: whoever creates an account that should be inactive has to close
 * it afterwards.
 */
export function toUserCreation(form: UserForm): ManagedUserCreation {
  const { password, signature, mustChangePassword } = form;
  return {
    fullName: form.fullName.trim(),
    login: normalizeLogin(form.login),
    password,
    legacyRole: form.role,
    roleCodes: roleCodesForLegacyRole(form.role),
    crmvUf: form.crmvUf.trim() || null,
    crmvNumber: form.crmv.trim() || null,
    signature,
    mustChangePassword,
  };
}

/** Only another profile changes the rights: those that the server gave stay through every other edit. */
export function toUserChange(userId: string, changes: Partial<UserForm>): ManagedUserChange {
  // Undefined and null differ here: a field that wasn't changed stays undefined, while an emptied
  // one becomes null. `{ crmv: ' ' }` gives a `crmvNumber` of null, `{}` one of undefined.
  const { login, role, crmv, crmvUf, fullName, password, signature, isActive, mustChangePassword } = changes;
  // Without a new role the spread adds nothing, so `legacyRole` and `roleCodes` are missing
  // altogether instead of being undefined.
  return {
    userId,
    fullName,
    login: login === undefined ? undefined : normalizeLogin(login),
    password,
    ...(role && { legacyRole: role, roleCodes: roleCodesForLegacyRole(role) }),
    crmvUf: crmvUf === undefined ? undefined : crmvUf.trim() || null,
    crmvNumber: crmv === undefined ? undefined : crmv.trim() || null,
    signature,
    isActive,
    mustChangePassword,
  };
}
