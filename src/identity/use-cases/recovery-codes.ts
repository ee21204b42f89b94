import { randomBytes } from '@/platform/web-crypto.ts';
import { base32Encode } from '../model/base32.ts';
import type { TotpFields } from '../model/user.ts';
import { generateSalt, hashPassword } from './passwords.ts';

export const RECOVERY_CODE_COUNT = 8;
/** Five random bytes are harder to guess than a password, and eight codes are hashed at once. */
const RECOVERY_CODE_HASH_ITERATIONS = 100_000;
const RECOVERY_CODE_BYTES = 5;

/** "ABCD-EF23": each stands in once for a lost phone. */
export function generateRecoveryCodes(count = RECOVERY_CODE_COUNT): string[] {
  return Array.from({ length: count }, () =>
    base32Encode(randomBytes(RECOVERY_CODE_BYTES)).replace(/^.{4}/, '$&-'),
  );
}

/** What is stored of the codes; they themselves are shown once and kept nowhere. */
export async function hashRecoveryCodes(
  codes: readonly string[],
): Promise<{ recoverySalt: string; recoveryHashes: string[] }> {
  const recoverySalt = generateSalt();
  const recoveryHashes = await Promise.all(codes.map((code) => hashRecoveryCode(code, recoverySalt)));
  return { recoverySalt, recoveryHashes };
}

/** The hashes that stay once the code was used; null when it is none of the user's codes. */
export async function spendRecoveryCode(
  user: Partial<TotpFields>,
  typed: string,
): Promise<readonly string[] | null> {
  const { totpRecoveryHashes: hashes = [], totpRecoverySalt: salt } = user;
  if (hashes.length === 0 || !salt) return null;
  const spent = await hashRecoveryCode(typed, salt);
  return hashes.includes(spent) ? hashes.filter((hash) => hash !== spent) : null;
}

function hashRecoveryCode(code: string, salt: string): Promise<string> {
  return hashPassword(normalizeRecoveryCode(code), salt, RECOVERY_CODE_HASH_ITERATIONS);
}

function normalizeRecoveryCode(typed: string): string {
  return typed.toUpperCase().replace(/[^A-Z0-9]/g, '');
}
