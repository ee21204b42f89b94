import type { LegacyRole } from './permissions.ts';
import type { UserSignature } from './user.ts';

/*
 * What the device and the clinic's server tell each other about accounts. Requests are written out field by
 * field: whatever a caller's record holds besides them stays on the device.
 */

export interface RemoteLoginRequest {
  tenantSlug?: string;
  login: string;
  password: string;
  deviceId: string;
  /** The authenticator's code or a recovery code, as typed. */
  totpCode?: string;
}

export interface RemoteMasterRegistration {
  tenantSlug: string;
  tenantName: string;
  fullName: string;
  login: string;
  password: string;
  crmvUf: string;
  crmvNumber: string;
  deviceId: string;
}

export interface RemotePasswordReset {
  token: string;
  newPassword: string;
  deviceId: string;
}

export type RemoteSignature = Omit<UserSignature, 'uploadedAt'>;

/** An account as this device sends it: never with its password hash or its two-step fields. */
export interface RemoteUserUpsert {
  id: string;
  fullName: string;
  login: string;
  email: string;
  role: LegacyRole;
  roleCodes: readonly string[];
  primaryRoleCode: string | null;
  policyVersion: number;
  crmvUf: string | null;
  crmvNumber: string | null;
  status: 'active' | 'inactive';
  mustChangePassword: boolean;
  /** Only when a password is set or changed. */
  password?: string;
  /** None removes it. */
  signature: RemoteSignature | null;
}

export interface RemoteTotpEnrollment {
  password: string;
  secret: string;
  code: string;
  recoverySalt: string;
  recoveryHashes: readonly string[];
}

export interface RemoteTotpDisabling {
  password: string;
  /** Another user's second factor, which an administrator resets with the own password. */
  targetUserId?: string;
}

export interface RemoteUser {
  id: string;
  fullName: string;
  login: string;
  role: LegacyRole;
  roleCodes: string[];
  primaryRoleCode: string | null;
  policyVersion: number | null;
  crmv: string;
  crmvUf: string;
  crmvNumber: string;
  /** Missing where the server doesn't tell. */
  signature?: RemoteSignature | null;
  mustChangePassword: boolean;
}

/** One entry of the clinic's list of users. */
export interface RemoteRosterUser extends RemoteUser {
  status: 'active' | 'inactive';
  lastLoginAt: string | null;
  /** Empty when the server sends none. */
  updatedAt: string;
}

export interface RemoteTenantSession {
  /** Empty when the server names no clinic: the device then keeps the one it has. */
  tenantId: string;
  tenantSlug: string;
  bootstrapExpiresAt: string | null;
  bootstrapToken: string;
  user: RemoteUser;
}

export interface RemoteDeviceAuth {
  deviceKey: string;
}

export interface RemoteTotp {
  secret: string;
  enabledAt: string | null;
  lastUsedStep: number | null;
  recoveryHashes: string[];
  recoverySalt: string | null;
}

export interface RemoteSignIn {
  session: RemoteTenantSession;
  deviceAuth: RemoteDeviceAuth;
  totp?: RemoteTotp;
}

/** The body of the replies to sign-in, registration and password reset. */
export interface RemoteIdentitySession extends RemoteSignIn {
  success: boolean;
  error: string;
  requiresTotp: boolean;
}
