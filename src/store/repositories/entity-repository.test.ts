/*
 * Checks what the repositories promise on a real table: paging, reading beside a save, rollback,
 * the message for a full disk, and stored nulls. The two repositories are shared by the tests,
 * while the database is opened before each one. This works because a repository asks for the open
 * database at every call and keeps no rows itself.
 */
import { openTestDatabase } from '@tests/support/local-database.ts';
import Dexie from 'dexie';
import { beforeEach, expect, it } from 'vitest';
import type { Client } from '@/patients/model/client.ts';
import { isDiskFull } from '@/platform/full-disk.ts';
import { clientMapper } from '../mappers.ts';
import { transactionOver } from '../transactions.ts';
import { EntityRepository } from './entity-repository.ts';
import { KeyValueRepository } from './key-value-repository.ts';

/**
 * Hides deleted rows from `list` and `page`, so that the tests can tell these from `getById` and
 * `count`.
 */
class LiveClients extends EntityRepository<'clients', Client> {
  constructor() {
    super('clients', clientMapper);
  }

  protected override isListed(row: Client): boolean {
    return !row.deletedAt;
  }
}

const clients = new LiveClients();
const appState = new KeyValueRepository('appState');

function aClient(id: string, known: Partial<Client> = {}): Client {
  return clientMapper.toEntity({ id, name: id, ...known });
}

beforeEach(async () => {
  await openTestDatabase();
});

it('pages through the records that the list shows', async () => {
  await clients.saveMany([
    aClient('1', { name: 'Dora' }),
    aClient('2', { name: 'Caio' }),
    aClient('3', { name: 'Beto', deletedAt: '2026-01-01' }),
    aClient('4', { name: 'Ana' }),
  ]);

  const names = async (offset: number, descending: boolean) =>
    (await clients.page({ index: 'name', offset, limit: 2, descending })).map(({ name }) => name);
  // By name the rows are Ana, Beto, Caio, Dora. Beto is deleted and takes up no place, so the
  // first two are Ana and Caio.
  expect(await names(0, false)).toEqual(['Ana', 'Caio']);
  // Backwards the listed ones are Dora, Caio, Ana; the offset of 1 skips Dora.
  expect(await names(1, true)).toEqual(['Caio', 'Ana']);
  expect(await clients.list()).toHaveLength(3);
  // Reading by id doesn't ask `isListed`.
  expect(await clients.getById('3')).toMatchObject({ name: 'Beto' });
});

it('goes on reading a long table only once a save has landed, unless the save itself reads it', async () => {
  await clients.saveMany([aClient('1'), aClient('2')]);
  const told: string[] = [];
  const read = async (reader: string) => {
    for await (const page of clients.pages()) told.push(`${reader}: ${page.length}`);
  };
  // `clients` is among the tables because the save reads it while it is still writing.
  const saving = transactionOver('appState', 'clients').run(async () => {
    await read('save');
    for (const value of ['1', '2', '3']) await appState.put('last', value);
    told.push('saved');
  });
  // Both start together, so the order in `told` shows that the outside reader got its page after
  // the save had ended.
  await Promise.all([saving, read('list')]);
  expect(told).toEqual(['save: 2', 'saved', 'list: 2']);
});

it('leaves no trace of a transaction that fails at its last write', async () => {
  const saving = transactionOver('clients').run(async () => {
    // This write succeeds by itself; the count of 0 below shows that the later failure took it
    // back.
    await clients.upsert(aClient('1'));
    // Not one of the transaction's tables.
    await appState.put('last', '1');
  });

  await expect(saving).rejects.toThrow();
  expect(await clients.count()).toBe(0);
});

it('says what to do when a save finds no room, and keeps the cause', async () => {
  const full = new DOMException('The quota has been exceeded.', 'QuotaExceededError');
  const saving = transactionOver('clients').run(async () => {
    await clients.upsert(aClient('1'));
    // The write itself fails without a reason.
    Object.defineProperty(Dexie.currentTransaction.idbtrans, 'error', { value: full });
    // The error thrown doesn't name the full disk; that cause is found on the transaction alone,
    // where the line above put it.
    throw new DOMException('The transaction was aborted.', 'AbortError');
  });

  const failure = await saving.catch((error: unknown) => error);
  expect(failure).toMatchObject({ message: 'O aparelho está sem espaço. Libere espaço e salve de novo.' });
  expect(isDiskFull(failure)).toBe(true);
});

it('tells a stored null from a key without a value', async () => {
  await appState.put('empty', null);

  // With `??` in place of the check for a missing row, this would give the fallback.
  expect(await appState.get('empty', 'fallback')).toBeNull();
  expect(await appState.get('absent', 'fallback')).toBe('fallback');
});
