import Dexie from 'dexie';
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb';
import { describe, expect, it } from 'vitest';
import { DATABASE_VERSION, LocalDatabase } from '../database.ts';
import { BACKUP_STORE_NAMES } from '../tables.ts';
import { declareUpgrades } from './declare-upgrades.ts';
import { SCHEMA_HISTORY } from './history.ts';

const DROPPED_TABLES = ['productLots', 'productDictionaries', 'serviceDictionaries', 'services'];

describe('a database of any earlier version', () => {
  it.each(Array.from({ length: 31 }, (_, index) => index + 1))('opens from version %i', async (version) => {
    const runtime = { indexedDB: new IDBFactory(), IDBKeyRange };
    const seeded = new Dexie('clinic', runtime);
    for (const { version: earlier, tables = {} } of SCHEMA_HISTORY) {
      if (earlier <= version) seeded.version(earlier).stores(tables);
    }
    seeded.version(version);
    await seeded.open();
    const names = seeded.tables.map((table) => table.name);
    for (const name of names) {
      await seeded.table(name).put({ id: 'a', key: 'items', value: [{ id: 'a', name: 'Dipirona' }] });
    }
    seeded.close();

    const database = new LocalDatabase('clinic', runtime);
    declareUpgrades(database, {});
    await database.open();

    expect(database.backendDB().version).toBe(DATABASE_VERSION * 10);
    const counts = await Promise.all(
      database.tables.map(async (table) => [table.name, await table.count()] as const),
    );
    const kept = names.filter((name) => !DROPPED_TABLES.includes(name));
    const created = [
      ...(version < 16 && kept.includes('charges') ? ['installments'] : []),
      ...(version < 31 ? ['stockLocations'] : []),
    ];
    const expected = BACKUP_STORE_NAMES.map((name) => [name, [...kept, ...created].includes(name) ? 1 : 0]);
    expect(Object.fromEntries(counts)).toEqual(Object.fromEntries(expected));
  });
});
