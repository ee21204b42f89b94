/*
 * Checks `subscribeLocalQuery` with a query that a write overtakes in each run but the last, and
 * with one that fails once and then succeeds.
 */
import { openTestDatabase } from '@tests/support/local-database.ts';
import Dexie from 'dexie';
import { IDBFactory } from 'fake-indexeddb';
import { beforeAll, expect, it, vi } from 'vitest';
import { subscribeLocalQuery } from './live-query.ts';

beforeAll(() => {
  // Dexie runs live queries only where it finds a browser's databases.
  Dexie.dependencies.indexedDB = new IDBFactory();
});

it('tells what a run has found although others wrote meanwhile, and then what they wrote', async () => {
  const table = (await openTestDatabase()).table('clients');
  const told: number[] = [];
  let runs = 0;
  const countSlowly = async () => {
    runs += 1;
    const count = await table.count();
    // Three rows end the chain: this run writes nothing, so no fifth one follows.
    if (count === 3) return count;
    setTimeout(() => table.put({ id: `client-${count}` }));
    // Holds the run until its own write shows, so that its answer is old when given: the first
    // returns 0 while `client-0` is already stored.
    while ((await table.count()) === count);
    return count;
  };
  const subscription = subscribeLocalQuery(countSlowly, { next: (count) => told.push(count) });
  await vi.waitFor(() => expect(told).toEqual([0, 1, 2, 3]));

  subscription.unsubscribe();
  await table.put({ id: 'late' });
  // Checked at once, `runs` would be 4 even if the late write still set off a run.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(runs).toBe(4);
});

it('tells of a failure, and asks again when it should', async () => {
  await openTestDatabase();
  const query = vi.fn(async () => 'read');
  query.mockRejectedValueOnce(new Error('closed'));
  const told: unknown[] = [];
  const tell = (what: unknown) => told.push(what);
  const { refresh } = subscribeLocalQuery(query, { next: tell, error: tell });
  await vi.waitFor(() => expect(told).toEqual([new Error('closed')]));
  // The query reads no table, so no write would make it run again.
  refresh();
  await vi.waitFor(() => expect(told.at(-1)).toBe('read'));
});
