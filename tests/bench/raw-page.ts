import { PASSWORD_HASH_ITERATIONS } from '@/identity/model/password-fields.ts';
import { pbkdf2Sha256, randomBytes } from '@/platform/web-crypto.ts';
import { timeOf } from './compare.ts';
import { RawDatabase } from './raw-database.ts';

/** What the application's own speed is compared with, measured in its page. */
export async function timeReadingAllClients(): Promise<number> {
  const database = await RawDatabase.open();
  const time = await timeOf(() => database.readAll('clients'));
  database.close();
  return time;
}

export function timePasswordDerivation(): Promise<number> {
  return timeOf(() => pbkdf2Sha256('uma-senha-qualquer', randomBytes(16), PASSWORD_HASH_ITERATIONS));
}
