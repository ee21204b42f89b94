/*
 * Compares a whole local sign-in with a single PBKDF2 derivation from the same password. The
 * database is opened beforehand, so that its start counts for neither.
 */
import { SAMPLE_PASSWORD } from '@tests/support/clinic/staff.ts';
import { initializeLocalDatabase, localSignIn } from '@/container/index.ts';
import { PASSWORD_HASH_ITERATIONS } from '@/identity/model/password-fields.ts';
import { pbkdf2Sha256, randomBytes } from '@/platform/web-crypto.ts';
import { compare, type Timings } from './compare.ts';

export async function timeSignIn(): Promise<Timings> {
  await initializeLocalDatabase();
  return compare({
    ours: () => localSignIn.login('marina', SAMPLE_PASSWORD),
    raw: () => pbkdf2Sha256(SAMPLE_PASSWORD, randomBytes(16), PASSWORD_HASH_ITERATIONS),
  });
}
