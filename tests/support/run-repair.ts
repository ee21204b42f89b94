/*
 * Puts rows of the test's choosing into a new database in memory and runs a data repair over them,
 * as an upgrade would. The database is handed back so that the test can read the outcome or call
 * `repairAgain` to see what a second pass does.
 */
import type { LocalDatabase } from '@/store/database.ts';
import type { StoreName } from '@/store/tables.ts';
import { overDexie } from '@/store/upgrades/dexie-transaction.ts';
import type { DataRepairRoutine } from '@/store/upgrades/transaction.ts';
import { openTestDatabase } from './local-database.ts';

/**
 * Rows are plain objects, so they may have a shape that the present types no longer allow.
 */
export type StoredRows = { readonly [Name in StoreName]?: readonly object[] };

/** A database with these rows, whatever their contents. */
export async function openDatabaseWith(rows: StoredRows): Promise<LocalDatabase> {
  const database = await openTestDatabase();
  for (const [name, stored] of Object.entries(rows)) await database.table(name).bulkPut(stored);
  return database;
}

/** The same after an upgrade's repair has gone over them. */
export async function runRepair(repair: DataRepairRoutine, rows: StoredRows): Promise<LocalDatabase> {
  const database = await openDatabaseWith(rows);
  await repairAgain(database, repair);
  return database;
}

export async function repairAgain(database: LocalDatabase, repair: DataRepairRoutine): Promise<void> {
  // Spans all tables, so the repair can reach each of them, and a failure rolls back everything it
  // wrote.
  await database.transaction('rw', database.tables, (transaction) => repair(overDexie(transaction)));
}
