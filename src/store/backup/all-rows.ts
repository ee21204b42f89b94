/*
 * Reads or counts the tables of `BACKUP_STORE_NAMES`, each function within one read transaction,
 * so that no write can fall between two tables and part a record from those it names.
 */
import type { PlainObject } from '@/lib/values.ts';
import { getDatabase } from '../database.ts';
import { BACKUP_STORE_NAMES, mapStores, type StoreName } from '../tables.ts';

/** The rows of every table, whatever version wrote them. */
export type BackupRows = Record<StoreName, PlainObject[]>;

/** All tables as they stand at one moment. */
export async function readAllRows(): Promise<{ databaseVersion: number; rows: BackupRows }> {
  const database = getDatabase();
  const rows: BackupRows = mapStores(() => []);
  await database.transaction('r', [...BACKUP_STORE_NAMES], async () => {
    const readings = BACKUP_STORE_NAMES.map(async (name) => {
      rows[name] = await database.table<PlainObject>(name).toArray();
    });
    // The transaction's function has to wait for the readings, or `rows` could be returned with
    // lists still empty.
    await Promise.all(readings);
  });
  return { databaseVersion: database.verno, rows };
}

export async function countAllRows(): Promise<Readonly<Record<StoreName, number>>> {
  const database = getDatabase();
  return database.transaction('r', [...BACKUP_STORE_NAMES], async () => {
    const counts = await Promise.all(BACKUP_STORE_NAMES.map((name) => database.table(name).count()));
    // `Promise.all` keeps the order of the names, so the same place in both lists belongs to the
    // same table.
    const countOf = new Map(BACKUP_STORE_NAMES.map((name, place) => [name, counts[place]]));
    return mapStores((name) => countOf.get(name) ?? 0);
  });
}
