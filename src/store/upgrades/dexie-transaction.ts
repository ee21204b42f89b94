import type { Transaction } from 'dexie';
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
    primaryKeys: () => table.toCollection().primaryKeys(),
    uniqueKeys: async (index) => (await table.orderBy(index).uniqueKeys()).filter(isText),
    // Dexie's own `anyOf` walks row by row and takes twenty times as long.
    whereAnyOf: async (index, values) => {
      const queries = [...new Set(values)].map((value) => table.where(index).equals(value).toArray());
      return (await Promise.all(queries)).flat();
    },
    put: async (row) => {
      await table.put(row);
    },
    bulkPut: async (rows) => {
      await table.bulkPut(rows);
    },
    delete: (key) => table.delete(key),
    rewrite: async (change) => {
      await table.toCollection().modify((row, place) => {
        const changed = change(row);
        if (changed === undefined || isSame(row, changed)) return false;
        place.value = changed;
        return true;
      });
    },
  };
}

function isText(key: unknown): key is string {
  return typeof key === 'string';
}

function isSame(a: any, b: any) { const n = Object.keys(b); return n.length === Object.keys(a).length && n.every((k) => a[k] === b[k]); }
