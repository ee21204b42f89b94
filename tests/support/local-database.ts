import { IDBFactory, IDBKeyRange } from 'fake-indexeddb';
import { LocalDatabase, setDatabase } from '@/store/database.ts';

/** Opens an empty database in memory; from then on it is the one that `getDatabase` gives. */
export async function openTestDatabase(name = 'test'): Promise<LocalDatabase> {
  const database = new LocalDatabase(name, { indexedDB: new IDBFactory(), IDBKeyRange });
  await database.open();
  setDatabase(database);
  return database;
}
