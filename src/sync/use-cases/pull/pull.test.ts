/*
 * Checks how RemotePull walks the server's feed, using a device's stores, timers moved by hand and
 * scripted answers. createPull gives each simulated window its own cursor cache and list of
 * answers, while the windows of one test share the stores of `device`. The cases follow a page
 * from request to storing to cursor, and what becomes of both when replies are lost, a write
 * fails, the server stands still or the cycle ends.
 */
import { createHandTimers, settle } from '@tests/support/hand-timers.ts';
import { aClient, anAnimal } from '@tests/support/records.ts';
import { openSyncingDevice, type SyncingDevice } from '@tests/support/syncing-device.ts';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { PersistedValues } from '@/store/persisted-values.ts';
import { transactionOver } from '@/store/transactions.ts';
import type { SyncPullRequest, SyncPullResponse } from '@/sync/model/server-replies.ts';
import { RemotePull } from './pull.ts';

const EARLIER = '2026-03-10T12:00:00.000Z';
const LATER = '2026-03-10T14:00:00.000Z';

let device: SyncingDevice;

beforeEach(async () => {
  device = await openSyncingDevice();
});

afterEach(() => {
  vi.unstubAllGlobals();
});

/** A window that pulls from a server that answers each request with the next of the given pages. */
function createPull(pages: readonly (() => Promise<Partial<SyncPullResponse>>)[]) {
  // One iterator serves all pulls of the window: a later pull goes on where the last one stopped,
  // and a request past the end gets the default, an empty page at the same cursor.
  const answers = pages.values();
  const timers = createHandTimers();
  const requests: SyncPullRequest[] = [];
  const values = new PersistedValues(device.stores);
  const ending = new AbortController();
  // Spreading copies own properties only, so the cursor functions must be instance fields of
  // PersistedValues, not prototype methods.
  const remotePull = new RemotePull({
    ...values,
    changes: device.changes,
    unsettled: device.unsettled,
    pullSyncEvents: async (request) => {
      requests.push(request);
      const answer = await answers.next().value?.();
      return { success: true, items: [], cursor: request.cursor, hasMore: false, ...answer };
    },
    retryUnreached: () => device.outbox.retryUnreached(),
    startTimer: timers.startTimer,
  });
  const onPage = vi.fn(async () => {});
  const pull = () => remotePull.pull({ signal: ending.signal, progressed: () => {} }, onPage);
  return { pull, onPage, requests, readSyncCursor: values.readSyncCursor, timers, ending };
}

it('has changes tried again when the server answers for the first time, and after it was away', async () => {
  const { pull, timers } = createPull([
    async () => ({}),
    async () => ({}),
    ...Array(3).fill(() => Promise.reject(new TypeError('fetch failed'))),
    async () => ({}),
  ]);
  const row = await device.queue('clients', { id: 'ana' });
  const pullWithUnreached = async (status: 'failed' | 'dead_letter') => {
    // So far ahead that the row can't come due by waiting, only through retryUnreached.
    const nextRetryAt = '2999-01-01T00:00:00.000Z';
    await device.stores.outbox.put({
      ...row,
      status,
      failureKind: 'unavailable',
      retryCount: 8,
      nextRetryAt,
    });
    const pulling = pull().catch(() => {});
    // Two rounds cover the waits of 600 and 1200 ms after the first and second failure; the third
    // failure ends the pull without a wait.
    for (let wait = 0; wait < 2; wait += 1) {
      await settle();
      await timers.advance(2_000);
    }
    await pulling;
    return (await device.outbox.listProcessable()).length;
  };

  // The window's first answer has the row tried again; the second follows an answer, so it
  // doesn't. The third pull uses up the three failures, and the fourth is answered after them,
  // which has the row tried again.
  expect(await pullWithUnreached('dead_letter')).toBe(1);
  expect(await pullWithUnreached('failed')).toBe(0);
  expect(await pullWithUnreached('failed')).toBe(0);
  expect(await pullWithUnreached('failed')).toBe(1);
});

function change(aggregateType: string, record: object, operation = 'upsert') {
  return { aggregateType, operation, record };
}

describe('what this device has yet to send', () => {
  it('outlasts a pulled change, also when it is saved during the pull', async () => {
    const ana = aClient({ id: 'ana', name: 'Ana' });
    await device.stores.clients.upsert(ana);
    const edited = { ...ana, name: 'Ana de Souza' };
    const { pull } = createPull([
      async () => ({ items: [change('clients', { ...ana, name: 'Ana Maria' })], cursor: '1', hasMore: true }),
      async () => {
        // The second page is on its way, while the first is being stored.
        await transactionOver('clients', 'outbox').run(async () => {
          await device.stores.clients.upsert(edited);
          await device.queue('clients', edited);
        });
        return { items: [change('clients', { ...ana, name: 'Ana M.' })], cursor: '2' };
      },
    ]);

    await pull();
    expect(await device.stores.clients.getById('ana')).toMatchObject({ name: 'Ana de Souza' });
  });

  // The deletion is dated 12:00. An edit of 14:00 keeps the record alive, one of the same 12:00
  // doesn't.
  it.each([
    ['outlasts an earlier deletion', LATER, null],
    ['gives way to a later deletion', EARLIER, EARLIER],
  ])('%s', async (_, updatedAt, deletedAt) => {
    const ana = aClient({ id: 'ana', deletedAt: null });
    const edited = { ...ana, name: 'Ana Maria', updatedAt };
    await device.stores.clients.upsert(edited);
    await device.queue('clients', edited);

    await device.changes.apply([change('clients', { ...ana, deletedAt: EARLIER }, 'DELETE')]);
    expect(await device.stores.clients.getById('ana')).toMatchObject({ deletedAt });
    // The waiting change must agree with the stored record, or sending it would tell the server
    // something else than this device holds.
    expect(await device.stores.outbox.listPending()).toMatchObject([{ payload: { record: { deletedAt } } }]);
  });
});

describe('the place in the feed', () => {
  const page = (count: number, cursor: string, hasMore = false) => {
    const items = Array.from({ length: count }, () => change('clients', aClient()));
    return async () => ({ items, cursor, hasMore });
  };

  it('moves with each page and is where the next pull starts', async () => {
    const applied = vi.fn();
    // The applied event goes out on the global window, so one is put in place here; afterEach
    // takes it away.
    vi.stubGlobal('window', Object.assign(new EventTarget(), { CustomEvent }));
    window.addEventListener('erp:sync:applied', ({ detail }) => applied(detail));
    const { pull, onPage, requests, readSyncCursor } = createPull([page(25, '25', true), page(3, '28')]);

    await pull();
    await pull();
    expect(requests).toEqual([
      { cursor: null, limit: 25, tenantId: 'clinic' },
      { cursor: '25', limit: 25, tenantId: 'clinic' },
      { cursor: '28', limit: 25, tenantId: 'clinic' },
    ]);
    expect(readSyncCursor()).toBe('28');
    // The counts start anew with each pull: 25, then 25 + 3 = 28. The second pull finds no
    // scripted answer left and gets an empty page, which is still reported here but sends no
    // applied event.
    expect(onPage.mock.calls).toEqual([
      [1, 25],
      [2, 28],
      [1, 0],
    ]);
    expect(applied.mock.calls).toEqual([[{ reason: 'remote-pull', itemCount: 28 }]]);
    expect(await device.stores.clients.count()).toBe(28);
  });

  // The second window has its own cache, so it can know the place '25' only by reading the shared
  // stores before its first request.
  it('is known to a window that takes over from another one', async () => {
    const [first, second] = [createPull([page(25, '25')]), createPull([page(3, '28')])];
    await first.pull();
    await second.pull();
    expect(second.requests).toMatchObject([{ cursor: '25' }]);
  });

  it('stays before a page that failed half-way, of which nothing is stored, and the page comes again', async () => {
    const estrela = anAnimal({ id: 'estrela' });
    const items = [
      change('animals', estrela),
      change('clients', aClient()),
      change('clients', aClient({ id: 'ana' })),
    ];
    const { pull, readSyncCursor } = createPull([
      async () => ({ items, cursor: '3' }),
      async () => ({ items, cursor: '3' }),
    ]);
    // Taken before the spy replaces the method, and bound to its store; otherwise the mock would
    // end up calling itself.
    const upsert = device.stores.clients.upsert.bind(device.stores.clients);
    const storing = vi.spyOn(device.stores.clients, 'upsert').mockImplementation(async (client) => {
      if (client.id === 'ana') throw new Error('Disco cheio.');
      await upsert(client);
    });

    await expect(pull()).rejects.toThrow('Disco cheio.');
    expect(readSyncCursor()).toBe('');
    // The animal and the first client come before the failing one in the page, so this shows that
    // a page is stored whole or not at all.
    expect(await device.stores.animals.count()).toBe(0);
    expect(await device.stores.clients.count()).toBe(0);

    storing.mockRestore();
    await pull();
    expect(readSyncCursor()).toBe('3');
    expect(await device.stores.clients.count()).toBe(2);
  });

  it('survives two lost replies, then gives up', async () => {
    const lose = async () => Promise.reject(new Error('Timeout ao acessar /sync/pull'));
    const { pull, timers, requests, readSyncCursor } = createPull([
      lose,
      lose,
      page(1, '1'),
      lose,
      lose,
      lose,
    ]);

    const first = pull();
    await settle();
    expect(timers.remaining()).toEqual([600]);
    await timers.advance(600);
    expect(timers.remaining()).toEqual([1200]);
    await timers.advance(1200);
    await first;
    expect(readSyncCursor()).toBe('1');

    // The expectation is attached before the timers move, so the rejection has a handler when it
    // comes; awaiting it here would hang, as nothing would advance the two waits of 600 + 1200 ms.
    const second = expect(pull()).rejects.toThrow('Timeout ao acessar /sync/pull');
    await settle();
    await timers.advance(1800);
    await second;
    expect(requests).toHaveLength(6);
  });

  it('ends the pull of a server that promises more and stands still', async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    const { pull, requests } = createPull([page(2, '2', true), page(2, '2', true)]);

    // The first page moves the cursor to '2' and the second stays there, so no third request
    // follows although hasMore is still true.
    await pull();
    expect(requests).toHaveLength(2);
  });

  it('applies nothing once the cycle has been ended', async () => {
    const { pull, ending, readSyncCursor } = createPull([
      async () => {
        // Ended while the request is under way: the check before the attempt has already passed,
        // and the one in acceptPage has to stop the page.
        ending.abort();
        return { items: [change('clients', aClient())], cursor: '1' };
      },
    ]);

    await expect(pull()).rejects.toThrow();
    expect(readSyncCursor()).toBe('');
    expect(await device.stores.clients.count()).toBe(0);
  });
});
