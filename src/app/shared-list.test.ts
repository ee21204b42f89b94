/*
 * Runs the shared list of `shared-list.ts` against a real test database, with horses that are
 * named by single letters. Subscribing starts a reading, writes to the table mark records as
 * waiting, and the joined names then show both content and order. The cases cover a save in the
 * middle of the first reading, catching up after nobody was looking, a failed reading, and the
 * emptying of lists.
 */
import { openTestDatabase } from '@tests/support/local-database.ts';
import type { Table } from 'dexie';
import { beforeEach, expect, it, vi } from 'vitest';
import { forgetLists, type RecordSource, sharedListOf } from './shared-list.ts';

interface Horse {
  id: string;
  name: string;
}

/**
 * Twenty records: a list reads changes one by one up to a tenth of its length, so here up to two.
 */
const NAMES = [...'tsrqponmlkjihgfedcba'];
let table: Table<Horse, string>;

beforeEach(async () => {
  table = (await openTestDatabase()).table('animals');
  await table.bulkPut(NAMES.map((name) => ({ id: `horse-${name}`, name })));
});

/**
 * Lists are kept by the identity of their source, so the new object made here gives each call a
 * list of its own. `reading` replaces single parts of that source.
 */
function openList(reading: Partial<RecordSource<Horse>> = {}) {
  const listInPages = vi.fn(async function* () {
    yield await table.toArray();
  });
  const getById = vi.fn((id: string) => table.get(id));
  const source: RecordSource<Horse> = {
    table: 'animals',
    listInPages,
    getById,
    // Renaming a horse to "sold" takes it off the list while its row stays stored.
    isListed: ({ name }) => name !== 'sold',
    compare: (a, b) => a.name.localeCompare(b.name),
    ...reading,
  };
  const list = sharedListOf<Horse>(source);
  // Undefined, not an empty text, until the first records are read: the optional chain skips
  // `join` too.
  const readNames = () =>
    list
      .read()
      .records?.map(({ name }) => name)
      .join('');
  const untilComplete = () => vi.waitFor(() => expect(list.read().isComplete).toBe(true));
  return { source, listInPages, getById, list, readNames, untilComplete };
}

it('shows the first records, and what is saved meanwhile, before the whole table is read', async () => {
  const { list, readNames, untilComplete } = openList({
    listFirst: async () => [{ id: 'horse-b', name: 'b' }],
    async *listInPages() {
      yield await table.limit(10).toArray();
      // Noted while the first page, "a" to "j", has already been read with the old name.
      await table.put({ id: 'horse-a', name: '!' });
      await vi.waitFor(() => expect(readNames()).toBe('b'));
      // Even an empty page makes the list read what is waiting before it asks for the next one;
      // "!" sorts before the letters.
      yield [];
      expect(readNames()).toBe('!b');
      yield await table.offset(10).toArray();
    },
  });
  list.subscribe(() => {});
  await untilComplete();
  expect(readNames()).toBe('!bcdefghijklmnopqrst');
});

it('reads only what has changed since it was last shown', async () => {
  const { listInPages, getById, list, readNames, untilComplete } = openList();
  const close = list.subscribe(() => {});
  await untilComplete();
  close();
  // Nobody is subscribed now, so these two writes are only noted. Two is not more than 20 × 0.1,
  // so the next subscriber has them read by id; a third changed horse would bring a second call of
  // `listInPages`.
  await table.put({ id: 'horse-a', name: 'z' });
  await table.put({ id: 'horse-b', name: 'sold' });
  list.subscribe(() => {});
  await vi.waitFor(() => expect(readNames()).toBe('cdefghijklmnopqrstz'));
  expect(listInPages).toHaveBeenCalledTimes(1);
  expect(new Set(getById.mock.calls.flat())).toEqual(new Set(['horse-a', 'horse-b']));
});

it('says that a reading failed, keeps what it knew, and reads all again when asked', async () => {
  const { getById, list, readNames, untilComplete } = openList();
  list.subscribe(() => {});
  await untilComplete();
  // Has to stand before the write, which itself sets off the reading that fails.
  getById.mockRejectedValueOnce(new Error('closed'));
  await table.put({ id: 'horse-a', name: 'z' });
  await vi.waitFor(() => expect(list.read().hasFailed).toBe(true));
  expect(readNames()).toMatch(/^abc/);
  // The failed reading had already emptied its set of waiting ids, so only a reading of the whole
  // table finds "z" again.
  await list.reload();
  expect(list.read().hasFailed).toBe(false);
  expect(readNames()).toMatch(/^bcd.*z$/);
});

it('shows nothing of the last clinic to whoever signs in next', async () => {
  const { source, list, untilComplete } = openList();
  let shown = list.read();
  list.subscribe(() => {
    // Taken inside the listener, so the check below also proves that closing a list tells those
    // who still show it.
    shown = list.read();
  });
  await untilComplete();
  forgetLists();
  expect(shown.records).toBeUndefined();
  expect(sharedListOf<Horse>(source).read().records).toBeUndefined();
});
