/*
 * Translates accounts between the server and a clinic's devices. What a device sends is read into
 * a complete set of fields, where a missing or unusable value gets a default instead of a refusal.
 * In the other direction a stored account is reduced to what the devices may see.
 */
import { firstNonBlankText, isNonBlankText, storedFields } from '@/lib/values.ts';
import type { Account } from './accounts.ts';

interface Signature {
  mimeType: string;
  content: string;
}

/** What a clinic's devices know of an account and may change. */
export interface AccountFields {
  fullName: string;
  login: string;
  role: string;
  roleCodes: string[];
  primaryRoleCode: string | null;
  policyVersion: number;
  crmvUf: string | null;
  crmvNumber: string | null;
  signature: Signature | null;
  status: 'active' | 'inactive';
  mustChangePassword: boolean;
}

/**
 * Never refuses: a missing name or login comes out as empty text, so a caller that needs one must
 * check. Any status but `inactive` counts as active.
 */
export function readAccountFields(body: unknown): AccountFields {
  const sent = storedFields<AccountFields>(body);
  // Blank codes and other types drop out: `['', 'vet']` becomes `['vet']`, and `vet` is then the
  // primary code if none was sent.
  const roleCodes = Array.isArray(sent.roleCodes) ? sent.roleCodes.filter(isNonBlankText) : [];
  return {
    fullName: firstNonBlankText(sent.fullName),
    login: firstNonBlankText(sent.login),
    role: firstNonBlankText(sent.role, 'user'),
    roleCodes,
    primaryRoleCode: firstNonBlankText(sent.primaryRoleCode, roleCodes[0]) || null,
    policyVersion: typeof sent.policyVersion === 'number' ? sent.policyVersion : 2,
    crmvUf: firstNonBlankText(sent.crmvUf) || null,
    crmvNumber: firstNonBlankText(sent.crmvNumber) || null,
    signature: readSignature(sent.signature),
    status: sent.status === 'inactive' ? 'inactive' : 'active',
    mustChangePassword: sent.mustChangePassword === true,
  };
}

/**
 * A signature needs both its parts; with one missing there is none.
 */
function readSignature(value: unknown): Signature | null {
  const { mimeType, content } = storedFields<Signature>(value);
  return isNonBlankText(mimeType) && isNonBlankText(content) ? { mimeType, content } : null;
}

/** Field by field, so that no secret can slip in. */
export function toClinicUser(account: Account) {
  // "SP" and "12345" give "CRMV-SP 12345"; a number alone stays "12345", and with neither the text
  // is empty.
  const { crmvUf, crmvNumber } = account;
  return {
    id: account.id,
    fullName: account.fullName,
    login: account.login,
    role: account.role,
    roleCodes: account.roleCodes,
    primaryRoleCode: account.primaryRoleCode,
    policyVersion: account.policyVersion,
    crmv: [crmvUf && `CRMV-${crmvUf}`, crmvNumber].filter(Boolean).join(' '),
    crmvUf,
    crmvNumber,
    signature: account.signature,
    status: account.status,
    mustChangePassword: account.mustChangePassword,
    lastLoginAt: account.lastLoginAt,
    updatedAt: account.updatedAt,
  };
}
