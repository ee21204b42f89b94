/*
 * Turns passwords into salted scrypt hashes and checks typed ones by deriving again with the
 * stored salt.
 */
import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto';
import { Refusal } from '../http.ts';

/**
 * One derivation takes 128 * N * r = 2^25 bytes, within maxmem. The stored text doesn't carry
 * these values: changing N, r, p or HASH_BYTES would lock out every password hashed before.
 */
const COST: ScryptOptions = { N: 2 ** 15, r: 8, p: 1, maxmem: 2 ** 26 };
const HASH_BYTES = 32;
const MIN_LENGTH = 8;

/** "salt:hash", both base64. */
export async function hashNewPassword(password: string): Promise<string> {
  if (password.length < MIN_LENGTH) throw new Refusal('Senha deve ter pelo menos 8 caracteres.');
  const salt = randomBytes(16);
  return `${salt.toString('base64')}:${(await derive(password, salt)).toString('base64')}`;
}

/** Nobody signs in with an account that has no password yet. */
export async function isPasswordOf(stored: string | null, password: string): Promise<boolean> {
  const [salt, hash] = (stored ?? '').split(':');
  if (!salt || !hash) return false;
  return timingSafeEqual(await derive(password, Buffer.from(salt, 'base64')), Buffer.from(hash, 'base64'));
}

function derive(password: string, salt: Buffer): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    scrypt(password, salt, HASH_BYTES, COST, (failure, key) => (failure ? reject(failure) : resolve(key)));
  });
}
