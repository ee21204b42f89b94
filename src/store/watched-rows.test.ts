/*
 * Checks that `watchRows` keeps its list current without reading the whole table again: calls of
 * the filter are counted, and the listed ids compared after changes, during a reading, after a
 * failure and after the database is swapped. A test makes its own watcher, whose state carries
 * over from one `listIds` to the next.
 */
import { openTestDatabase } from '@tests/support/local-database.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import type { LocalDatabase } from '@/store/database.ts';
import { watchRows } from './watched-rows.ts';

let database: LocalDatabase;

beforeEach(async () => {
  database = await openTestDatabase();
});

/**
 * Looked up at each call, as `database` is assigned anew before each test and once more within the
 * last.
 */
const table = () => database.table('animals');

function watchMares() {
  const isWanted = vi.fn((row: object) => 'sex' in row && row.sex === 'femea');
  const rows = watchRows('animals', isWanted);
  return { isWanted, listIds: async () => (await rows.list()).map(({ id }) => id).sort() };
}

it('reads a large table once, and from then on only what has changed', async () => {
  const animals = Array.from({ length: 1_200 }, (_, index) => ({ id: `animal-${index}`, sex: 'macho' }));
  await table().bulkPut([...animals, { id: 'estrela', sex: 'femea' }]);
  const { isWanted, listIds } = watchMares();
  expect(await listIds()).toEqual(['estrela']);
  expect(isWanted).toHaveBeenCalledTimes(1_201);

  isWanted.mockClear();
  await table().put({ id: 'animal-7', sex: 'femea' });
  await database.table('clients').put({ id: 'ana', sex: 'femea' });
  expect(await listIds()).toEqual(['animal-7', 'estrela']);
  // Far fewer than the 1,201 rows in the table: a second full reading would show here.
  expect(isWanted).toHaveBeenCalledTimes(2);
});

it('follows every kind of change', async () => {
  await table().bulkPut([
    { id: 'a', sex: 'femea' },
    { id: 'b', sex: 'femea' },
  ]);
  const { listIds } = watchMares();
  expect(await listIds()).toEqual(['a', 'b']);

  await table().update('a', { sex: 'macho' });
  await table().delete('b');
  expect(await listIds()).toEqual([]);

  const many = Array.from({ length: 60 }, (_, index) => ({ id: `m${index}`, sex: 'femea' }));
  await table().bulkPut(many);
  expect(await listIds()).toHaveLength(60);

  await table().clear();
  expect(await listIds()).toEqual([]);
});

it('misses nothing that changes while it reads, nor between two readings at once', async () => {
  const { isWanted, listIds } = watchMares();
  await table().put({ id: 'b', sex: 'femea' });
  // The first row judged sets off a write while the reading is under way. It isn't awaited, so
  // that it falls in between; returning true keeps `b` in the list.
  isWanted.mockImplementationOnce(() => {
    void table().put({ id: 'a', sex: 'femea' });
    return true;
  });
  await Promise.all([listIds(), listIds()]);
  expect(await listIds()).toEqual(['a', 'b']);
});

it('starts anew when the database was replaced or could not be read', async () => {
  const { listIds } = watchMares();
  await table().put({ id: 'old', sex: 'femea' });
  expect(await listIds()).toEqual(['old']);
  await table().put({ id: 'new', sex: 'femea' });
  // Fails once only, so the next `listIds` must recover and still bring `new`, whose change came
  // before the failure.
  vi.spyOn(database, 'table').mockImplementationOnce(() => {
    throw new Error('closed');
  });
  await expect(listIds()).rejects.toThrow('closed');
  expect(await listIds()).toEqual(['new', 'old']);

  database = await openTestDatabase();
  expect(await listIds()).toEqual([]);
});
