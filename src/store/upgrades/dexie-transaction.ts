/*
 * Wraps a Dexie transaction in the small table interface that the upgrade steps use. Most calls
 * pass straight through; rewrite adds the check that spares unchanged rows a write.
 */
import type { Transaction } from 'dexie';
import { asPlainObject } from '@/lib/values.ts';
import { listRowsOfAny } from '../rows-of-any.ts';
import type { StoreName } from '../tables.ts';
import type { StoredRow, UpgradeTable, UpgradeTransaction } from './transaction.ts';

export function overDexie(transaction: Transaction): UpgradeTransaction {
  return { table: (name) => tableOf(transaction, name) };
}

function tableOf<Name extends StoreName>(transaction: Transaction, name: Name): UpgradeTable<Name> {
  const table = transaction.table<StoredRow<Name>, string>(name);
  return {
    get: (key) => table.get(key),
    toArray: () => table.toArray(),
    uniqueKeys: async (index) =>
      (await table.orderBy(index).uniqueKeys()).filter((key) => typeof key === 'string'),
    whereAnyOf: (index, values) => listRowsOfAny(table, index, values),
    put: async (row) => {
      await table.put(row);
    },
    bulkPut: async (rows) => {
      await table.bulkPut(rows);
    },
    delete: (key) => table.delete(key),
    rewrite: async (change) => {
      await table.toCollection().modify((row, place) => {
        // The change must return a new object: a row altered in place and returned would be
        // compared with itself and not saved. Returning undefined leaves the row alone.
        const changed = change(row);
        if (changed === undefined || isSame(row, changed)) return false;
        place.value = changed;
        return true;
      });
    },
  };
}

/** Writing is what takes long: a ten-year clinic's audit trail costs half a minute. */
function isSame(row: object, changed: object): boolean {
  const before = asPlainObject(row);
  const after = Object.entries(changed);
  // Values are compared by identity, so a rebuilt list or object counts as a change even with
  // equal contents. The length check notices fields that were dropped.
  return (
    after.length === Object.keys(before).length && after.every(([field, value]) => before[field] === value)
  );
}
