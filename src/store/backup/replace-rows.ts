/*
 * Writes prepared rows over the local tables, one table after the other within a single
 * transaction, and returns how many rows each then holds. Any error has to leave the transaction's
 * callback, since that is what undoes the tables already cleared. Large tables go in by slices,
 * and a refused slice is traced back to the record at fault.
 */
import Dexie from 'dexie';
import { failureText } from '@/lib/failures.ts';
import type { PlainObject } from '@/lib/values.ts';
import { getDatabase } from '../database.ts';
import { BACKUP_STORE_KEY_FIELD, BACKUP_STORE_NAMES, mapStores, type StoreName } from '../tables.ts';
import { transactionOver } from '../transactions.ts';
import { textOr } from '../upgrades/stored-values.ts';
import type { BackupRows } from './all-rows.ts';

const ROWS_AT_ONCE = 1_000;

/**
 * Puts these rows in the place of all that the tables hold, or changes nothing. Of the audit trail no entry ever
 * goes: it takes in those that it lacks.
 */
export async function replaceAllRows(
  rows: BackupRows,
  untouched: readonly StoreName[],
): Promise<Readonly<Record<StoreName, number>>> {
  const counts = new Map<StoreName, number>();
  await transactionOver(...BACKUP_STORE_NAMES).run(async () => {
    for (const name of BACKUP_STORE_NAMES) {
      const table = getDatabase().table<PlainObject, string>(name);
      if (name === 'auditEvents') {
        // Entries already on this device keep their local content: `bulkPut` would overwrite those
        // with the same key.
        const known = new Set(await table.toCollection().primaryKeys());
        await writeRows(
          name,
          rows[name].filter(({ id }) => !known.has(textOr(id))),
        );
      } else if (!untouched.includes(name)) {
        await table.clear();
        await writeRows(name, rows[name]);
      }
      const count = await table.count();
      const isOpen = name === 'auditEvents' || untouched.includes(name);
      // A table just cleared can end up smaller than its list when two rows share a key, as the
      // second put replaces the first.
      if (!isOpen && count !== rows[name].length) {
        throw new Error(
          `Validação final falhou na store "${name}": esperado ${rows[name].length}, obtido ${count}.`,
        );
      }
      counts.set(name, count);
    }
  });
  return mapStores((name) => counts.get(name) ?? 0);
}

async function writeRows(name: StoreName, rows: readonly PlainObject[]): Promise<void> {
  const table = getDatabase().table<PlainObject, string>(name);
  for (let start = 0; start < rows.length; start += ROWS_AT_ONCE) {
    try {
      await table.bulkPut(rows.slice(start, start + ROWS_AT_ONCE));
    } catch (error) {
      // Dexie would keep the slice's successful rows if this error were swallowed.
      throw explain(error, name, rows, start);
    }
  }
}

/** Which record the database refused, where it tells. */
function explain(error: unknown, name: StoreName, rows: readonly PlainObject[], start: number): Error {
  const [failed] = error instanceof Dexie.BulkError ? Object.entries(error.failuresByPos) : [];
  const reason: unknown = failed?.[1] ?? error;
  const message = failureText(reason);
  if (!failed) return new Error(`Restore falhou em ${name}: ${message}`, { cause: error });
  // Dexie counts positions within the slice: position 5 of the slice that starts at 2000 is row
  // 2005.
  const place = start + Number(failed[0]);
  const field = BACKUP_STORE_KEY_FIELD[name];
  const key = textOr(rows[place]?.[field]) || 'N/D';
  return new Error(`Restore falhou em ${name}[${place}] (${field}=${key}): ${message}`, { cause: error });
}
