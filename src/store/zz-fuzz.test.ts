/*
 * Fills databases of older schema versions with random rows, then opens each one as the app's own
 * database and runs the opening repairs over it. A round passes when neither the upgrades nor two
 * passes of the repairs throw; a table that ends up with fewer rows is only printed. The field
 * names come from the store's source text, so that the random values land where upgrades and
 * repairs may look. All draws come from one seeded generator, and the SEED variable chooses
 * another run.
 */
import { readdirSync, readFileSync } from 'node:fs';
import Dexie from 'dexie';
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb';
import { expect, it } from 'vitest';
import { LocalDatabase } from './database.ts';
import { OPENING_REPAIRS, UPGRADE_REPAIRS } from './repair-schedule.ts';
import { declareUpgrades } from './upgrades/declare-upgrades.ts';
import { overDexie } from './upgrades/dexie-transaction.ts';
import { SCHEMA_HISTORY } from './upgrades/history.ts';

/**
 * Each word that follows a dot or a single quote in the sources counts as a field name, which
 * takes in method names and plain texts too. Files with "test" in their name are left out.
 */
const fields = new Set<string>();
for (const dir of ['src/store/upgrades', 'src/store/repairs', 'src/store'])
  for (const f of readdirSync(dir))
    if (f.endsWith('.ts') && !f.includes('test'))
      for (const m of readFileSync(`${dir}/${f}`, 'utf8').matchAll(/[.'](\w+)\b/g)) fields.add(m[1]!);
// Each row gets its own id and key further down, and a random toString would break turning a row
// into text.
for (const f of ['id', 'key', 'toString', 'installmentCount']) fields.delete(f);
/**
 * The cases share this state, so one case run alone draws other rows than it does in the full run.
 */
let seed = Number(process.env['SEED'] ?? 1);
const rnd = () => {
  seed = (seed * 1103515245 + 12345) & 0x7fffffff;
  return seed / 0x7fffffff;
};
const pick = <T>(l: readonly T[]) => l[Math.floor(rnd() * l.length)]!;
const ids = ['a', 'b', 'c', 'd', 'e'];
const odd = (): unknown =>
  pick([
    undefined,
    null,
    0,
    7,
    -1.5,
    '',
    ' ',
    'x',
    '12,50',
    '1.234,56',
    true,
    false,
    {},
    [],
    [null],
    { a: null },
    ['x'],
    new Date(0),
    '2024-01-01',
    '2024-01-01T10:00:00.000Z',
    'a',
    'b',
    'c',
    'd',
    'cancelled',
    'paid',
    'pending',
    'completed',
    'encounter_finalize',
    'reversal',
    [{ id: 'x' }, 3, null],
    { record: { id: 'a' } },
    Number.NaN,
    Number.POSITIVE_INFINITY,
    100,
    100,
    200,
  ]);
it.each([1, 2, 3, 6, 8, 12, 15, 19, 22, 25, 28, 31])(
  'fuzz %i',
  async (stored) => {
    for (let round = 0; round < 6; round++) {
      // A new factory for each round, so that no round finds the data of another. Both databases
      // of a round get the same one, or the second would open empty.
      const runtime = { indexedDB: new IDBFactory(), IDBKeyRange };
      const seeded = new Dexie('clinic', runtime);
      for (const { version, tables = {} } of SCHEMA_HISTORY)
        if (version <= stored) seeded.version(version).stores(tables);
      // Declares the number itself as well, so that the database opens at it even where the
      // history has no entry for it.
      seeded.version(stored);
      await seeded.open();
      const before: Record<string, number> = {};
      for (const table of seeded.tables) {
        // Eight rows for each table, among them one with a number as its id, one with spaces
        // around it and one with colons.
        const rows = [...ids, 1, ' a ', 'a:inst:1'].map((id) => {
          const row: Record<string, unknown> = {};
          for (const f of fields)
            if (rnd() < 0.5) {
              const v = odd();
              // An undefined draw leaves the field out, so a field is missing more often than the
              // coin toss alone would make it.
              if (v !== undefined) row[f] = v;
            }
          return { ...row, id, key: id };
        });
        await table.bulkPut(rows);
        before[table.name] = rows.length;
      }
      // An open connection at the old version would block the upgrade.
      seeded.close();
      const database = new LocalDatabase('clinic', runtime);
      declareUpgrades(database, UPGRADE_REPAIRS);
      try {
        await database.open();
      } catch (e: any) {
        console.log(
          'OPEN',
          stored,
          round,
          e.name,
          e.message,
          e.failures?.slice(0, 2),
          e.inner?.stack?.split('\n').slice(0, 6).join('\n'),
        );
        throw e;
      }
      // The second pass meets rows that the first has already repaired, and must cope with them
      // too.
      for (let i = 0; i < 2; i++)
        for (const { tables, repair } of OPENING_REPAIRS)
          await database.transaction('rw', [...tables], (tx) => repair(overDexie(tx)));
      // Tables that the current schema no longer has are passed over.
      for (const [n, c] of Object.entries(before))
        if (database.tables.some((t) => t.name === n)) {
          const now = await database.table(n).count();
          if (now < c) console.log(stored, n, 'lost', c - now);
        }
      database.close();
    }
  },
  120_000,
);
