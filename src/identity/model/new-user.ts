/*
 * Builds the full record of a new user from the few fields a caller knows plus password fields
 * worked out beforehand. createUser trims the name and the login, derives the normalized login,
 * and fills the rest with starting values: active, no failed attempts, never signed in. It stores
 * nothing itself; the caller gets the finished record back.
 */
import { createId } from '@/lib/ids.ts';
import type { PasswordFields } from './password-fields.ts';
import { NO_FAILED_ATTEMPTS } from './sign-in-lock.ts';
import { enteredCrmv, normalizeLogin, USER_SCHEMA_VERSION, type User } from './user.ts';

export interface NewUser extends Pick<User, 'fullName' | 'login' | 'role' | 'roleCodes'> {
  crmvUf?: string | null | undefined;
  crmvNumber?: string | null | undefined;
  /**
   * Left out, it is stored as null.
   */
  signature?: User['signature'] | undefined;
  /**
   * Left out, it counts as false.
   */
  mustChangePassword?: boolean | undefined;
}

/**
 * Carries the password as typed, while createUser takes PasswordFields, so hashing has to come in
 * between. Role and role codes are absent too and must be added before a NewUser exists.
 */
export interface FirstMasterForm extends Pick<NewUser, 'fullName' | 'login' | 'crmvUf' | 'crmvNumber'> {
  password: string;
}

/** An account made on this device. */
export function createUser(known: NewUser, password: PasswordFields): User {
  const now = new Date().toISOString();
  return {
    id: createId('user'),
    schemaVersion: USER_SCHEMA_VERSION,
    fullName: known.fullName.trim(),
    login: known.login.trim(),
    loginNormalized: normalizeLogin(known.login),
    ...password,
    role: known.role,
    roleCodes: known.roleCodes,
    primaryRoleCode: known.roleCodes[0] ?? null,
    policyVersion: 2,
    securityFlags: [],
    // Without a state the number alone: a vet who shows none isn't offered for visits.
    ...enteredCrmv(known.crmvUf, known.crmvNumber, known.crmvNumber),
    signature: known.signature ?? null,
    isActive: true,
    mustChangePassword: known.mustChangePassword ?? false,
    ...NO_FAILED_ATTEMPTS,
    lastLoginAt: null,
    deactivatedAt: null,
    createdAt: now,
    updatedAt: now,
  };
}
