import Dexie, { type Table, type Transaction } from 'dexie';
import { asPlainObject } from '@/lib/values.ts';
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
    uniqueKeysBeside: async (index, known) => (await listKeysBeside(table, index, known)).filter(isText),
    whereAnyOf: (index, values) => table.where(index).anyOf(values).toArray(),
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

/** So many questions at once keep the database busy without holding up the page. */
const GAPS_AT_ONCE = 500;

/** Asks only what lies between the known keys: to walk through the index, the browser visits every row. */
async function listKeysBeside(
  table: Table<unknown, string>,
  index: string,
  known: readonly string[],
): Promise<unknown[]> {
  const bounds = [Dexie.minKey, ...known, Dexie.maxKey];
  const gaps = bounds.slice(1).map((upper, place) => {
    return () => table.where(index).between(bounds[place], upper, false, false);
  });
  const found: unknown[] = [];
  for (let first = 0; first < gaps.length; first += GAPS_AT_ONCE) {
    const some = gaps.slice(first, first + GAPS_AT_ONCE);
    const firstOnes = await Promise.all(some.map((gap) => gap().limit(1).primaryKeys()));
    const filledGaps = some.filter((_, place) => firstOnes[place]?.length);
    found.push(...(await Promise.all(filledGaps.map((gap) => gap().uniqueKeys()))).flat());
  }
  return found;
}

function isText(key: unknown): key is string {
  return typeof key === 'string';
}

/** Writing is what takes long: a ten-year clinic's audit trail costs half a minute. */
function isSame(row: object, changed: object): boolean {
  const before = asPlainObject(row);
  const after = Object.entries(changed);
  return (
    after.length === Object.keys(before).length && after.every(([field, value]) => before[field] === value)
  );
}
