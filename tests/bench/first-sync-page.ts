/*
 * Measures in the browser how fast plain writes of synced records can be. The application's own
 * database class first opens a database under a separate name and closes it again, and the raw
 * database then opens it by that name. Preparing the records is not timed; sorting each portion by
 * table is.
 */
import { LocalDatabase } from '@/store/database.ts';
import { loadIndexedDb } from '@/store/indexed-db.ts';
import type { StoreName } from '@/store/tables.ts';
import { timeOf } from './compare.ts';
import { RawDatabase } from './raw-database.ts';
import { listSyncedRecords } from './synced-records.ts';

const NAME = 'raw-comparison';
const PAGE_SIZE = 25;
const WRITTEN = 5000;

/** Milliseconds per record for writing what a first sync brings, in the same portions. */
export async function timeRawWrite(): Promise<number> {
  const database = new LocalDatabase(NAME, await loadIndexedDb());
  await database.open();
  database.close();
  const raw = await RawDatabase.open(NAME);
  const records = listSyncedRecords().slice(0, WRITTEN);
  const time = await timeOf(async () => {
    // 5,000 records in portions of 25 make 200 writes, one after another.
    for (let first = 0; first < WRITTEN; first += PAGE_SIZE) {
      const page: Partial<Record<StoreName, unknown[]>> = {};
      for (const { store, record } of records.slice(first, first + PAGE_SIZE)) {
        // Records of one table are gathered in one list, so a portion takes a single write even
        // when it mixes tables.
        page[store] = [...(page[store] ?? []), record];
      }
      await raw.write(page);
    }
  });
  return time / WRITTEN;
}
