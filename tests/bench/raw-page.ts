import { timeOf } from './compare.ts';
import { RawDatabase } from './raw-database.ts';

/** What the clients screen is compared with, measured in its own page. */
export async function timeReadingAllClients(): Promise<number> {
  const database = await RawDatabase.open();
  const time = await timeOf(() => database.readAll('clients'));
  database.close();
  return time;
}
