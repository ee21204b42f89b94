/*
 * Declares each version of SCHEMA_HISTORY to Dexie with its tables and, where there is work to do,
 * an upgrade that runs when an older database is opened. The steps see the transaction only
 * through overDexie.
 */
import type { Transaction } from 'dexie';
import type { PlainObject } from '@/lib/values.ts';
import type { LocalDatabase } from '../database.ts';
import { overDexie } from './dexie-transaction.ts';
import { SCHEMA_HISTORY } from './history.ts';
import { textOr } from './stored-values.ts';
import type { DataRepairRoutine } from './transaction.ts';

/** Teaches the database how to bring itself up from any earlier version; `repairs` go by the version. */
export function declareUpgrades(
  database: LocalDatabase,
  repairs: Readonly<Record<number, DataRepairRoutine>>,
): void {
  for (const { version, tables = {}, moves = [], steps = [] } of SCHEMA_HISTORY) {
    const declared = database.version(version).stores(tables);
    if (moves.length + steps.length === 0) continue;
    declared.upgrade(async (transaction) => {
      // Rows are moved before the steps run, and each is awaited in turn, so a step finds the
      // moved rows in their new table.
      for (const [from, to] of moves) await moveRows(transaction, from, to);
      for (const step of steps) await step(overDexie(transaction));
    });
  }
  for (const [version, repair] of Object.entries(repairs)) {
    database.version(Number(version)).upgrade(async (transaction) => repair(overDexie(transaction)));
  }
  database.knowsEarlierVersions = true;
}

/** From a table of named values into one of records. */
async function moveRows(transaction: Transaction, from: string, to: string): Promise<void> {
  const rows: PlainObject[] = await transaction.table(from).toArray();
  // The old key becomes the id of the record, and the other fields come along unchanged.
  await transaction.table(to).bulkPut(rows.map((row) => ({ ...row, id: textOr(row['key']) })));
}
