import { BRAZILIAN_STATE_CODES } from '@/lib/brazilian-states.ts';
import { numberOr, textFields } from '@/lib/stored-values.ts';
import type { LegacyRole } from './permissions.ts';

export const USER_SCHEMA_VERSION = 2;
export const SESSION_SCHEMA_VERSION = 2;

/** The veterinarian's signature as printed under documents. */
export interface UserSignature {
  mimeType: string;
  content: string;
  uploadedAt: string;
}

export interface TotpFields {
  totpSecret: string | null;
  totpEnabledAt: string | null;
  /** Time step of the last accepted code: a code works once. */
  totpLastUsedStep: number | null;
  totpRecoveryHashes: readonly string[];
  totpRecoverySalt: string | null;
}

export const CLEARED_TOTP_FIELDS: Readonly<TotpFields> = {
  totpSecret: null,
  totpEnabledAt: null,
  totpLastUsedStep: null,
  totpRecoveryHashes: [],
  totpRecoverySalt: null,
};

/** What anybody with the right may change without a network, of which each stands as it was last changed. */
export const PERSONAL_FIELDS = [
  'fullName',
  'crmv',
  'crmvUf',
  'crmvNumber',
  'signature',
  'mustChangePassword',
] as const;
export type PersonalField = (typeof PERSONAL_FIELDS)[number];

export function isTwoStepOn(user: Partial<TotpFields>): boolean {
  return Boolean(user.totpEnabledAt && user.totpSecret);
}

/** Turned on on another device: until the person signs in through the server, only it can check their codes. */
export function isTwoStepKnownToServerOnly(user: Partial<TotpFields>): boolean {
  return Boolean(user.totpEnabledAt && !user.totpSecret);
}

/** One account of the clinic's staff. */
export interface User extends Partial<TotpFields> {
  id: string;
  schemaVersion: number;
  fullName: string;
  login: string;
  /** `normalizeLogin` of the login: what every look-up goes by. */
  loginNormalized: string;
  /** Empty for somebody known from the server's list who never signed in on this device. */
  passwordHash: string;
  passwordSalt: string;
  passwordIterations: number;
  passwordHashAlgorithm: string;
  role: LegacyRole;
  roleCodes: string[];
  primaryRoleCode: string | null;
  policyVersion: number;
  securityFlags: string[];
  /** "CRMV-SP 12345", or a text that names no state. */
  crmv: string;
  crmvUf: string | null;
  crmvNumber: string | null;
  signature: UserSignature | null;
  isActive: boolean;
  mustChangePassword: boolean;
  failedLoginCount: number;
  lastFailedLoginAt: string | null;
  lockedUntil: string | null;
  lastLoginAt: string | null;
  deactivatedAt: string | null;
  createdAt: string;
  updatedAt: string;
  /** What was changed here and the server has yet to hear. */
  unsentFields?: readonly PersonalField[];
}

/** The one sign-in of this installation, with the rights as they were resolved for it. */
export interface AuthSession {
  id: string;
  schemaVersion: number;
  userId: string;
  roleSnapshot: LegacyRole;
  roleCodes: readonly string[];
  permissionSnapshot: readonly string[];
  scopeSnapshot: readonly string[];
  policyVersion: number;
  issuedAt: string;
  lastActivityAt: string;
  expiresAt: string;
  /** Until then the person has proved again who they are. */
  elevatedUntil: string | null;
  /** A session that carries a time here has ended. */
  invalidatedAt: string | null;
}

/** The signed-in user as screens, use cases and permission checks see them: no secrets. */
export interface UserSnapshot {
  readonly id: string;
  /** `userDisplayName`: never blank as long as there is a login. */
  readonly fullName: string;
  readonly login: string;
  readonly role: LegacyRole;
  readonly roleCodes: readonly string[];
  readonly permissionSnapshot: readonly string[];
  readonly scopeSnapshot: readonly string[];
  readonly policyVersion: number;
  readonly crmv: string;
  readonly crmvUf: string | null;
  readonly crmvNumber: string | null;
  readonly signature: Readonly<Omit<UserSignature, 'uploadedAt'>> | null;
  readonly sessionId?: string;
}

/** Who acts, with the rights of the session; nobody signed in may do nothing. */
export type ActingUser = Pick<UserSnapshot, 'id' | 'login' | 'role' | 'permissionSnapshot'> | null;

export interface AuthContext {
  readonly session: AuthSession;
  readonly user: UserSnapshot;
}

export function normalizeLogin(login: string | null | undefined): string {
  return (login ?? '').trim().toLocaleLowerCase('pt-BR');
}

export function userDisplayName(user: Pick<User, 'fullName' | 'login'>): string {
  return user.fullName.trim() || user.login.trim();
}

/** Null for what is no state: two letters out of "Minas" or "Paraná" are another state's. */
export function normalizeCrmvUf(value: unknown): string | null {
  const code = textOf(value).toUpperCase();
  return BRAZILIAN_STATE_CODES.includes(code) ? code : null;
}

export function normalizeCrmvNumber(value: unknown): string | null {
  const number = textOf(value)
    // Typed beside their state, "CRMV 1234" and "MG 1234" were printed as "CRMV-MG CRMV 1234" and "CRMV-MG MG 1234".
    .replace(/^CRMV ?[-/]? ?(?:[A-Z]{2}(?![A-Z]) ?[-/]?)? */i, '')
    .replace(/^[A-Z]{2}[-/ ]+(?=\d)/i, '');
  return number.trim() || null;
}

/** Why a state can't be stored as it was typed. */
export function findCrmvUfError(uf: string): string | undefined {
  return uf.trim() && !normalizeCrmvUf(uf) ? 'UF do CRMV inválida: use a sigla, como MG.' : undefined;
}

/** "CRMV-SP 1234", "CRMV-SP", or the fallback when the state is unknown. */
export function formatCrmv(uf: unknown, number: unknown, fallback?: unknown): string {
  const stateCode = normalizeCrmvUf(uf);
  if (stateCode === null) return String(fallback ?? '').trim();
  return [`CRMV-${stateCode}`, normalizeCrmvNumber(number)].filter(Boolean).join(' ');
}

export interface CrmvFields {
  crmvUf: string | null;
  crmvNumber: string | null;
  crmv: string;
}

/** The registration as records hold it; the fallback is what shows when the state is unknown. */
export function crmvFields(uf: unknown, number: unknown, fallback?: unknown): CrmvFields {
  // A stored number names no state. Typed there, "CRMV-MG 1234" reached the other devices as 1234, or as the number of
  // the state that stood beside it.
  const stateCode = parseCrmv(number).crmvUf ?? normalizeCrmvUf(uf);
  return {
    crmvUf: stateCode,
    crmvNumber: normalizeCrmvNumber(number),
    crmv: formatCrmv(stateCode, number, fallback),
  };
}

/**
 * The registration as somebody enters it. A state alone, offered by a form or left beside an emptied number, would make a
 * veterinarian of anybody, who may then prescribe and sign.
 */
export function enteredCrmv(uf: unknown, number: unknown, fallback?: unknown): CrmvFields {
  if (normalizeCrmvNumber(number) === null) return { crmvUf: null, crmvNumber: null, crmv: '' };
  return crmvFields(uf, number, fallback);
}

/** Reads "crmv sp 1234", "SP/1234" and the like; a text without a state stays as it is. */
export function parseCrmv(value: unknown): CrmvFields {
  const text = textOf(value);
  const [, uf, number] =
    /^CRMV ?[-/]? ?([A-Z]{2})(?!\p{L}) ?[-/]? ?(.*)$/iu.exec(text) ??
    /^([A-Z]{2})[-/ ]+(.*)$/i.exec(text) ??
    [];
  if (!normalizeCrmvUf(uf)) return { crmvUf: null, crmvNumber: text || null, crmv: text };
  return crmvFields(uf, number);
}

/** As lists and papers show it: "CRMV-SP 1234", or what is known of it, as "CRMV 1234". */
export function showCrmv(registration: string | null | undefined): string {
  const { crmv } = parseCrmv(registration);
  return !crmv || /^CRMV/i.test(crmv) ? crmv : `CRMV ${crmv}`;
}

/** A row of the `users` table; an index can't hold a boolean. */
export interface StoredUser extends User {
  isActiveKey: 0 | 1;
}

export function toStoredUser(user: User): StoredUser {
  const registration = crmvFields(user.crmvUf, user.crmvNumber, user.crmv);
  return { ...user, ...registration, isActiveKey: user.isActive ? 1 : 0 };
}

/**
 * Accounts out of old backups lack what came later: unread, that would shut everybody out of the restored clinic. The
 * parts of the registration may stand in `crmv` alone.
 */
export function normalizeUser(row: User): User {
  const parsed = parseCrmv(row.crmv);
  const crmvUf = normalizeCrmvUf(row.crmvUf) ?? parsed.crmvUf;
  const crmvNumber = normalizeCrmvNumber(row.crmvNumber) ?? parsed.crmvNumber;
  return {
    ...row,
    ...textFields(row, ['fullName', 'login']),
    ...crmvFields(crmvUf, crmvNumber, parsed.crmv),
    roleCodes: row.roleCodes ?? [],
    failedLoginCount: numberOr(row.failedLoginCount, 0),
  };
}

function textOf(value: unknown): string {
  return String(value ?? '')
    .trim()
    .replace(/\s+/g, ' ');
}
