import type { StoreName } from '@/store/tables.ts';
import { timeOf } from './compare.ts';
import { RawDatabase } from './raw-database.ts';

/** What a screen is compared with, measured in its own page. */
export async function timeReadingAll(store: StoreName): Promise<number> {
  const database = await RawDatabase.open();
  const time = await timeOf(() => database.readAll(store));
  database.close();
  return time;
}
