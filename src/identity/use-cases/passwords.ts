import { base64ToBytes, bytesToBase64, pbkdf2Sha256, randomBytes, utf8Bytes } from '@/platform/web-crypto.ts';
import {
  PASSWORD_HASH_ALGORITHM,
  PASSWORD_HASH_ITERATIONS,
  type PasswordFields,
} from '../model/password-fields.ts';

const SALT_BYTES = 16;

export function generateSalt(): string {
  return bytesToBase64(randomBytes(SALT_BYTES));
}

export async function hashPassword(
  password: string,
  salt: string,
  iterations = PASSWORD_HASH_ITERATIONS,
): Promise<string> {
  return bytesToBase64(await pbkdf2Sha256(password, base64ToBytes(salt), iterations));
}

/** Everything that a user record holds of a password that was just chosen or proved. */
export async function newPasswordFields(password: string): Promise<PasswordFields> {
  const passwordSalt = generateSalt();
  return {
    passwordHash: await hashPassword(password, passwordSalt),
    passwordSalt,
    passwordIterations: PASSWORD_HASH_ITERATIONS,
    passwordHashAlgorithm: PASSWORD_HASH_ALGORITHM,
  };
}

/** Somebody whom this device knows from the clinic's list alone has no hash, and no password opens that. */
export async function verifyPassword(password: string, user: PasswordFields): Promise<boolean> {
  if (!user.passwordHash) return false;
  const hash = await hashPassword(password, user.passwordSalt, user.passwordIterations);
  return constantTimeEqualUtf8(hash, user.passwordHash);
}

/** Takes as long for a text that differs at once as for one that is almost right. */
export function constantTimeEqualUtf8(a: string, b: string): boolean {
  const left = utf8Bytes(a);
  const right = utf8Bytes(b);
  let difference = left.length ^ right.length;
  for (let place = 0; place < Math.max(left.length, right.length); place += 1) {
    difference |= (left[place] ?? 0) ^ (right[place] ?? 0);
  }
  return difference === 0;
}
