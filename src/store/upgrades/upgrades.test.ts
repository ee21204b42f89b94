/*
 * Checks the history as a whole: that its declarations add up to the current schema, and that a
 * database left at any earlier whole version opens in the current one with its rows. The second
 * test builds the old database with plain Dexie from the entries up to that version, closes it,
 * and lets `LocalDatabase` open it under the same name in the same `IDBFactory`.
 */
import Dexie from 'dexie';
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb';
import { expect, it } from 'vitest';
import { LocalDatabase } from '../database.ts';
import { DATABASE_SCHEMA, DATABASE_VERSION } from '../tables.ts';
import { UPGRADE_REPAIRS } from '../upgrade-repairs.ts';
import { declareUpgrades } from './declare-upgrades.ts';
import { SCHEMA_HISTORY } from './history.ts';

/**
 * Version 3 drops these for good. It is otherwise with `products` and `exams`: they are dropped in
 * 2.2 but come back, so their rows must still be there.
 */
const DROPPED_TABLES = ['productLots', 'productDictionaries', 'serviceDictionaries', 'services'];
const EARLIER_VERSIONS = Array.from({ length: DATABASE_VERSION - 1 }, (_, index) => index + 1);

// A table that is only declared exists on new devices alone, and its absence from a backup passes unnoticed.
it('tells of every table and index when it came', () => {
  const tables = Object.assign({}, ...SCHEMA_HISTORY.map((entry) => entry.tables));
  const present = Object.entries(tables).filter(([, declaration]) => declaration !== null);
  expect(Object.fromEntries(present)).toEqual(DATABASE_SCHEMA);
});

it.each(EARLIER_VERSIONS)('keeps every row of a database of version %i', async (stored) => {
  const runtime = { indexedDB: new IDBFactory(), IDBKeyRange };
  const seeded = new Dexie('clinic', runtime);
  for (const { version, tables = {} } of SCHEMA_HISTORY) {
    if (version <= stored) seeded.version(version).stores(tables);
  }
  // Some versions, such as 19, have no entry; this makes the database stand at that very number
  // all the same.
  seeded.version(stored);
  await seeded.open();
  const tableNames = seeded.tables.map((table) => table.name);
  for (const name of tableNames) {
    // Fits every table: a record without any field, a named list or a named record.
    await seeded.table(name).put({ id: 'record', key: 'items', value: [{ id: 'record' }] });
    await seeded.table(name).put({ id: 'other', key: 'other', value: { id: 'other' } });
  }
  seeded.close();

  const database = new LocalDatabase('clinic', runtime);
  declareUpgrades(database, UPGRADE_REPAIRS);
  await database.open();

  expect(database.backendDB().version).toBe(DATABASE_VERSION * 10);
  for (const name of tableNames.filter((table) => !DROPPED_TABLES.includes(table))) {
    const isRecord = database.table(name).schema.primKey.keyPath === 'id';
    const keys = await database.table(name).toCollection().primaryKeys();
    expect(keys, name).toEqual(expect.arrayContaining([isRecord ? 'record' : 'items', 'other']));
  }
});
