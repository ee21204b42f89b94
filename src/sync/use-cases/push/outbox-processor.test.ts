/*
 * Runs the whole push against a test clinic's stores, with a scripted function in place of the
 * server, and checks what is left in the outbox, the sync records, the records themselves and the
 * held conflicts. A test usually stores a record, queues it with `save`, calls `push` with an
 * answer built by `accept` or `refuse`, and then reads the stores. Storing and queueing are
 * separate steps here, so a test may queue a record that its store doesn't hold. The answer runs
 * while the change is on its way, which is how some tests slip in an edit between sending and
 * settling.
 */
import type { ClinicContainer } from '@tests/support/clinic-container.ts';
import { aCharge, aClient, anEncounter, aProduct } from '@tests/support/records.ts';
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { openTestClinic, TEST_NOW } from '@tests/support/test-clinic.ts';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { AuditService } from '@/audit/use-cases/audit-service.ts';
import { normalizeProduct } from '@/catalog/model/product.ts';
import { readAttachment } from '@/encounters/domain/model/attachment.ts';
import { normalizeCharge } from '@/finance/model/charge.ts';
import type { PlainObject } from '@/lib/values.ts';
import { normalizeClient } from '@/patients/model/client.ts';
import { defaultFieldClock } from '@/platform/clock.ts';
import { transactionOver } from '@/store/transactions.ts';
import type { SyncDispatchOutcome } from '@/sync/model/dispatch.ts';
import type { OutboxItem } from '@/sync/model/outbox.ts';
import { SyncConflictStore } from '../outbox/conflict-store.ts';
import { OutboxService, setOutboxHlcClock } from '../outbox/outbox-service.ts';
import { createKinds } from '../records/kinds.ts';
import { markSyncedIn, recordsOf } from '../records/table-records.ts';
import { OutboxProcessor } from './outbox-processor.ts';

/**
 * These lie two minutes apart, around the time of the records under test: one for versions that
 * are older, one for versions that are newer.
 */
const BEFORE = '2026-03-10T12:59:00.000Z';
const AFTER = '2026-03-10T13:01:00.000Z';

let stores: ClinicContainer;
let outbox: OutboxService;
let conflicts: SyncConflictStore;

// Every test gets its own clinic, outbox and conflict store, so rows left by one can't be counted
// by the next.
beforeEach(async () => {
  vi.spyOn(console, 'info').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  stubStringStorage();
  setOutboxHlcClock(defaultFieldClock);
  stores = await openTestClinic();
  outbox = new OutboxService(stores.outbox, undefined, transactionOver('outbox'));
  conflicts = new SyncConflictStore({ values: stores.appStateKV, transaction: transactionOver('appState') });
});

// The clock is set for the module and not for one `OutboxService`, so it would outlast the test
// that set it.
afterEach(() => {
  setOutboxHlcClock(null);
  vi.unstubAllGlobals();
});

/**
 * Shared by clients, charges and products. Of two versions of such a record one stands as a whole,
 * while encounters come with their own way of receiving the server's version.
 */
const WHOLE = { label: '', versions: 'later-stands' } as const;

/**
 * The answer may be a promise, so a test can save something and wait for it before the server
 * replies.
 */
type Answer = (item: OutboxItem) => SyncDispatchOutcome | Promise<SyncDispatchOutcome>;

/** Sends what waits to a server that answers each change so; gives what it received. */
async function push(answer: Answer | null) {
  const received: OutboxItem[] = [];
  // Each call builds a new processor. What passes from one push to the next is only what the
  // stores and the outbox hold.
  const processor = new OutboxProcessor({
    outbox,
    stores,
    audit: new AuditService(stores.audit),
    transport: {
      // Without an answer the transport counts as not configured; the processor then postpones the
      // changes and `send` isn't reached.
      isConfigured: () => answer !== null,
      // There is no `sendBatch`, so the processor sends the changes of a batch one after the
      // other, and `received` keeps that order.
      async send(item) {
        received.push(item);
        return answer ? answer(item) : { kind: 'unavailable', reason: '' };
      },
    },
    conflictRecorder: conflicts,
    entities: [
      recordsOf({ ...WHOLE, table: 'clients', store: stores.clients, read: normalizeClient }),
      createKinds({ stores, outbox, transactionOver }).encounters.receive(),
      recordsOf({ ...WHOLE, table: 'charges', store: stores.charges, read: normalizeCharge }),
      {
        ...recordsOf({ ...WHOLE, table: 'products', store: stores.products, read: normalizeProduct }),
        markSynced: markSyncedIn(stores.products),
      },
    ],
    transactionOver,
  });
  const settled = await processor.process();
  return { settled, received };
}

/**
 * Gives the queued row, so that a test can change it and put it back. The event type matters when
 * one record is saved twice: another type gives a row of its own, as the test with 'delete' shows.
 */
function save(aggregateType: string, record: { id: string; updatedAt: string }, eventType = 'upsert') {
  const { id } = record;
  return outbox.enqueue({
    type: `sync.${aggregateType}.${eventType}`,
    aggregateType,
    aggregateId: id,
    eventType,
    payload: { record },
  });
}

const accept = (remoteRevision: string): SyncDispatchOutcome => {
  return { kind: 'success', remoteRevision, canonicalEncounterNumber: null };
};

/**
 * Leaves the revision out altogether when none is given, as a reply without one would. An empty
 * `remoteRecord` still counts as sent, but has no time to compare.
 */
function refuse(remoteRecord: object, remoteRevision?: string): SyncDispatchOutcome {
  return {
    kind: 'conflict',
    error: 'Versão desatualizada.',
    remoteRecord: { ...remoteRecord },
    ...(remoteRevision && { remoteRevision }),
  };
}

async function syncStateOf(aggregateType: string, id: string) {
  const record = await stores.syncRecords.getByEntity(aggregateType, id);
  return record && { status: record.syncStatus, remoteRevision: record.remoteRevision };
}

it('marks as synced what the server accepted', async () => {
  const product = aProduct({ syncStatus: 'pending_update' });
  await stores.products.upsert(product);
  await save('products', product);

  expect(await push(() => accept('5'))).toMatchObject({ settled: 1 });
  expect(await stores.outbox.listAll()).toEqual([]);
  // Only the sync status may differ: a new `updatedAt` would look like an edit made here.
  expect(await stores.products.getById(product.id)).toEqual({ ...product, syncStatus: 'synced' });
  expect(await syncStateOf('products', product.id)).toEqual({ status: 'synced', remoteRevision: '5' });
});

it("adopts the server's encounter number without making an edit of it", async () => {
  const encounter = anEncounter();
  await stores.encounters.upsert(encounter);
  await save('encounters', encounter);
  await push(() => ({ kind: 'success', canonicalEncounterNumber: 'ATD-2026-00007' }));
  const stored = await stores.encounters.getById(encounter.id);
  // Apart from the number everything stays as it was, `updatedAt` included, and the empty outbox
  // shows that taking it over queued nothing.
  expect(stored).toEqual({ ...encounter, encounterNumber: 'ATD-2026-00007' });
  expect(await stores.outbox.listAll()).toEqual([]);
});

it('sends a change whose reply was lost again under the same key', async () => {
  const client = aClient();
  await save('clients', client);
  const first = await push(() => ({ kind: 'unavailable', reason: 'Timeout ao acessar /sync/push' }));
  // Ends the wait that follows a failed attempt; the second push is to find the row at once.
  await outbox.resetBackoffForManualSync();
  const second = await push(() => accept('1'));
  // A server that did store the first attempt can recognise the second only by this key.
  expect(second.received[0]?.idempotencyKey).toBe(first.received[0]?.idempotencyKey);
  expect([first.settled, second.settled]).toEqual([0, 1]);
});

// `row` is the status in the outbox, `state` the one in the sync record. After seven attempts one
// more 'retry' ends as a dead letter, while 'unavailable' at the same count stays 'failed' and
// shows as 'pending'. A permanent failure needs no earlier attempts.
it.each([
  { outcome: { kind: 'retry', error: 'HTTP 500' }, retryCount: 0, row: 'failed', state: 'failed' },
  { outcome: { kind: 'retry', error: 'HTTP 500' }, retryCount: 7, row: 'dead_letter', state: 'dead_letter' },
  { outcome: { kind: 'unavailable', reason: 'Timeout' }, retryCount: 0, row: 'failed', state: 'pending' },
  {
    outcome: { kind: 'unavailable', reason: 'Timeout' },
    retryCount: 7,
    row: 'failed',
    state: 'pending',
  },
  {
    outcome: { kind: 'permanent_failure', error: 'Recusado' },
    retryCount: 0,
    row: 'dead_letter',
    state: 'dead_letter',
  },
] as const)(
  'shows a change that ends $outcome.kind after $retryCount attempts as $state',
  async (failure) => {
    const client = aClient();
    // Puts the row back with a higher count, which saves pushing it seven times first.
    await stores.outbox.put({ ...(await save('clients', client)), retryCount: failure.retryCount });
    await push(() => failure.outcome);
    expect(await stores.outbox.listAll()).toMatchObject([{ status: failure.row }]);
    expect(await syncStateOf('clients', client.id)).toMatchObject({ status: failure.state });
  },
);

it('keeps trying what only a person could settle, and says so', async () => {
  await save('company', { id: 'company_profile', updatedAt: TEST_NOW });
  // The processor above knows no entity for 'company', and the empty record has no time, so
  // neither version can be picked. The row stays for another attempt while the sync record shows
  // the conflict.
  await push(() => refuse({}, '3'));
  expect(await stores.outbox.listAll()).toMatchObject([{ status: 'failed', failureKind: 'conflict' }]);
  expect(await stores.syncRecords.getByEntity('company', 'company_profile')).toMatchObject({
    syncStatus: 'conflict',
    errorMessage: 'Versão desatualizada. Política: manual-review.',
  });
});

it('sends an edit again that is newer than what the server has, whatever the kind of record', async () => {
  await save('company', { id: 'company_profile', updatedAt: TEST_NOW });
  // The local time is later than 2020, which is enough to send the change again on revision 3;
  // that path needs no entity.
  await push(() => refuse({ id: 'company_profile', updatedAt: '2020-01-01T00:00:00.000Z' }, '3'));
  // Looks only at what is still open, so a finished row that remains listed doesn't matter.
  const open = (await stores.outbox.listAll()).filter(({ status }) => status !== 'synced');
  expect(open).toMatchObject([{ status: 'pending', baseRevision: '3' }]);
});

it('leaves everything waiting where no server is configured, or none answers', async () => {
  for (let count = 0; count < 8; count += 1) await save('clients', aClient());
  const { received } = await push(() => ({ kind: 'unavailable', reason: 'fetch failed' }));
  // The changes go out in batches of two. Three batches without an answer end the pass, so 6 of
  // the 8 are sent.
  expect(received).toHaveLength(6);
  // With no server configured nothing is sent, but the two changes that the first push left alone
  // are now marked as postponed too, which makes all eight rows alike.
  expect(await push(null)).toEqual({ settled: 0, received: [] });
  const rows = await stores.outbox.listAll();
  expect(rows.map(({ status, failureKind }) => `${status} ${failureKind}`)).toEqual(
    Array(8).fill('failed unavailable'),
  );
});

describe('when the server holds another version', () => {
  it('takes equal times for the same version', async () => {
    const client = aClient();
    await save('clients', client);
    // The reply is a conflict, but both versions carry the same time. The change is done and the
    // server's revision is taken over as if it had been accepted.
    await push(() => refuse(client, '4'));
    expect(await stores.outbox.listAll()).toEqual([]);
    expect(await syncStateOf('clients', client.id)).toEqual({ status: 'synced', remoteRevision: '4' });
  });

  it("sends a newer local version again on the server's revision", async () => {
    const client = aClient();
    await save('clients', client);
    await push(() => refuse({ ...client, updatedAt: BEFORE }, '17'));
    // The new row builds on revision 17, and its causal sequence has to come after that: 18.
    expect(await stores.outbox.listAll()).toMatchObject([
      { status: 'pending', baseRevision: '17', causalSequence: 18, payload: { record: { id: client.id } } },
    ]);
    expect(await syncStateOf('clients', client.id)).toEqual({ status: 'pending', remoteRevision: '17' });
  });

  it("sends an encounter again whose server copy doesn't know its uploaded files", async () => {
    const file = readAttachment({ id: 'file', contentHash: 'sha256:1', fileName: 'exame.pdf' });
    const queued = anEncounter({ attachments: [file] });
    await save('encounters', queued);
    // The upload gave it no new time.
    const uploaded = { ...file, storageKey: 'key', publicUrl: '/files/key' };
    await stores.encounters.upsert({ ...queued, attachments: [uploaded] });
    // Both versions have the same time, so comparing times would call them equal and the server
    // would never learn the file's `storageKey`. Joining them starts from the stored encounter
    // instead and queues it on revision 2.
    await push(() => refuse(queued, '2'));
    expect(await stores.outbox.listAll()).toMatchObject([
      { status: 'pending', baseRevision: '2', payload: { record: { attachments: [uploaded] } } },
    ]);
  });

  it('keeps what was changed here when an earlier program wrote the server’s copy', async () => {
    const closed = anEncounter({ status: 'batch_finalized', updatedAt: AFTER });
    await stores.encounters.upsert(closed);
    await save('encounters', closed);
    // The server's copy is two minutes older and differs in the status. The local status has to
    // survive in the store and in the row that goes out next.
    await push(() => refuse({ ...closed, status: 'batch_pending', updatedAt: BEFORE }, '2'));
    expect(await stores.encounters.getById(closed.id)).toMatchObject({ status: 'batch_finalized' });
    expect(await stores.outbox.listAll()).toMatchObject([
      { status: 'pending', baseRevision: '2', payload: { record: { status: 'batch_finalized' } } },
    ]);
  });

  it('asks the user about a text that somebody else wrote as well, and holds back nothing but that', async () => {
    const visit = anEncounter({ locationNote: 'Baia 3', kmRidden: 7 });
    await stores.encounters.upsert(visit);
    await save('encounters', visit);
    // Two fields differ, but only the note becomes a question for the user; the distance of 7 is
    // simply kept.
    await push(() => refuse({ ...visit, locationNote: 'Baia 4', kmRidden: 0, updatedAt: BEFORE }, '9'));
    expect(await conflicts.list()).toMatchObject([
      { localRecord: { locationNote: 'Baia 3' }, remoteRecord: { locationNote: 'Baia 4' } },
    ]);
    const { received } = await push(() => accept('10'));
    // While the question is open the server gets its own note back, 'Baia 4', together with the
    // local distance. Sending 'Baia 3' would decide for the user.
    expect(received).toMatchObject([
      { baseRevision: '9', payload: { record: { locationNote: 'Baia 4', kmRidden: 7 } } },
    ]);
    // This device goes on showing its own note, and the server's acceptance of the rest doesn't
    // close the conflict.
    expect(await stores.encounters.getById(visit.id)).toMatchObject({ locationNote: 'Baia 3', kmRidden: 7 });
    expect(await conflicts.count()).toBe(1);
  });

  // In the first case the server's time is later. In the second it is earlier, but without a
  // revision the local charge couldn't be sent again on top of it, so the server's version is
  // taken as well.
  it.each([
    ['later', AFTER, '9'],
    ['without a revision to build on', BEFORE, undefined],
  ])("stores the server's charge when it comes %s", async (_, updatedAt, revision) => {
    const charge = aCharge();
    await stores.charges.upsert(charge);
    await save('charges', charge);
    await push(() => refuse({ ...charge, notes: 'do servidor', updatedAt }, revision));
    expect(await stores.charges.getById(charge.id)).toMatchObject({ notes: 'do servidor', updatedAt });
    expect(await stores.outbox.listAll()).toEqual([]);
  });

  it("keeps the change when the server's version can't be stored", async () => {
    const charge = aCharge();
    await save('charges', charge);
    // The server's version is stored before the row is marked as succeeded, so this error stops
    // the settlement while the change is still in the outbox.
    vi.spyOn(stores.charges, 'upsert').mockRejectedValue(new Error('QuotaExceededError'));
    expect(await push(() => refuse({ ...charge, updatedAt: AFTER }, '9'))).toMatchObject({ settled: 0 });
    expect(await stores.outbox.listAll()).toMatchObject([
      { status: 'failed', errorMessage: 'QuotaExceededError' },
    ]);
    expect(await syncStateOf('charges', charge.id)).toMatchObject({ status: 'failed' });
  });
});

describe('an edit saved during the push', () => {
  const charge = aCharge({ id: 'charge', updatedAt: TEST_NOW });
  const edited = { ...charge, notes: 'editada', updatedAt: AFTER };

  // The sent charge is from `TEST_NOW`, the edit from 13:01. A server version from 12:59 loses to
  // both; one from 13:00:30 beats the sent charge but not the edit. In each case the edit is the
  // newest and is moved to revision 9.
  it.each<[string, PlainObject, string, string | undefined]>([
    ['the same row, sent again otherwise', { updatedAt: BEFORE }, 'upsert', '9'],
    [
      "the same row, replaced by the server's otherwise",
      { updatedAt: '2026-03-10T13:00:30.000Z' },
      'upsert',
      '9',
    ],
    ['another row', { updatedAt: BEFORE }, 'delete', '9'],
  ])('survives in %s', async (_, remote, eventType, baseRevision) => {
    await save('charges', charge);
    // The edit is saved after the row was taken and before the reply is settled, the moment at
    // which settling could overwrite it.
    await push(async () => {
      await stores.charges.upsert(edited);
      await save('charges', edited, eventType);
      return refuse({ ...charge, ...remote }, '9');
    });
    expect(await stores.charges.getById('charge')).toEqual(edited);
    expect(await stores.outbox.listAll()).toMatchObject([
      { status: 'pending', eventType, baseRevision, payload: { record: { notes: 'editada' } } },
    ]);
    expect(await syncStateOf('charges', 'charge')).toEqual({ status: 'pending', remoteRevision: '9' });
  });

  it('waits on the revision that the server gave to the earlier one', async () => {
    const product = aProduct({ syncStatus: 'pending_update' });
    await stores.products.upsert(product);
    await save('products', product);
    await push(async () => {
      const edit = await save('products', { ...product, updatedAt: AFTER }, 'update');
      // Gives the edit the revision that was current before this push. Once the server has moved
      // on to 5, an edit that still named 4 would be refused.
      await stores.outbox.put({ ...edit, baseRevision: '4' });
      return accept('5');
    });
    expect(await stores.outbox.listAll()).toMatchObject([{ status: 'pending', baseRevision: '5' }]);
    // The product isn't marked as synced, because a later edit of it is still waiting.
    expect(await stores.products.getById(product.id)).toEqual(product);
  });

  it("is judged by itself when the server's version is newer than both", async () => {
    const record = { id: 'record', updatedAt: TEST_NOW };
    await save('charges', record);
    await push(async () => {
      await save('charges', { ...record, updatedAt: AFTER });
      // 13:02 is later than the edit's 13:01, so the edit isn't given revision 9: with it the
      // server would accept the older version. Without a base revision it is refused in its turn
      // and then compared.
      return refuse({ ...record, updatedAt: '2026-03-10T13:02:00.000Z' }, '9');
    });
    const [row] = await stores.outbox.listAll();
    expect(row).toMatchObject({ status: 'pending' });
    expect(row).not.toHaveProperty('baseRevision');
  });
});

it.each([
  ['accepted', [accept('1')]],
  ['accepted when sent again', [{ kind: 'retry', error: 'HTTP 502' }, accept('1')]],
] as const)(
  'takes over the newer version that another cycle pulled while its own change was on its way and %s',
  async (_, answers) => {
    const client = aClient();
    await stores.clients.upsert(client);
    const record = { ...client, name: 'Ana Lima', updatedAt: AFTER };
    // Stands for what a pull leaves on the row when it meets a newer version of a record whose
    // change is still being sent.
    const passedOver = { aggregateType: 'clients', operation: 'upsert', record } as const;
    await save('clients', client);
    for (const [attempt, answer] of answers.entries()) {
      await outbox.resetBackoffForManualSync();
      await push(async (item) => {
        // Only the first attempt adds it. In the case with two answers it must therefore survive
        // the 'retry' on the row until the second push is accepted.
        if (attempt === 0) await stores.outbox.put({ ...item, passedOver });
        return answer;
      });
    }
    expect(await stores.clients.getById(client.id)).toMatchObject({ name: 'Ana Lima' });
  },
);

it('forgets a held conflict once a later edit has reached the server', async () => {
  const visit = anEncounter({ locationNote: 'Baia 3' });
  await stores.encounters.upsert(visit);
  await save('encounters', visit, 'create');
  // Without a revision nothing can be joined.
  await push(() => refuse({ ...visit, locationNote: 'Baia 4', updatedAt: AFTER }));
  // The encounter is held as a whole here, as one conflict.
  expect(await conflicts.count()).toBe(1);
  const edited = { ...visit, locationNote: 'Baias 3 e 4' };
  // Another event type than the held 'create'. Its acceptance has to clear the conflict and the
  // held row too, or the outbox wouldn't be empty below.
  await save('encounters', edited, 'update');
  await push(() => accept('10'));
  expect(await conflicts.count()).toBe(0);
  expect(await stores.outbox.listAll()).toEqual([]);
});
