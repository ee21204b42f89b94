/*
 * Follows queued changes through the outbox service over a test repository: enqueueing, taking,
 * settling, retrying and reviving. Most cases put rows into the repository directly, call one
 * service method and then compare what is stored or what may be sent. Rows that are put there by
 * hand have no clock stamp, so their order comes from `createdAt`; those from `enqueue` are
 * stamped by the shared clock. The fixed times in the rows are chosen around `TEST_NOW`.
 */
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { openTestClinic, TEST_NOW } from '@tests/support/test-clinic.ts';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { defaultFieldClock } from '@/platform/clock.ts';
import { getStoredTenantId } from '@/platform/device-values.ts';
import { transactionOver } from '@/store/transactions.ts';
import type { OutboxRepository } from '@/store/types.ts';
import type { OutboxItem } from '@/sync/model/outbox.ts';
import { OutboxService, setOutboxHlcClock } from './outbox-service.ts';

const EARLIER = '2026-03-10T12:00:00.000Z';
let repository: OutboxRepository;
let outbox: OutboxService;

beforeEach(async () => {
  stubStringStorage();
  // Without a clock, `enqueue` leaves its rows unstamped and their order would rest on `createdAt`
  // alone.
  setOutboxHlcClock(defaultFieldClock);
  ({ outbox: repository } = await openTestClinic());
  // The audit writer is left out, so nothing is captured. The service needs a transaction of its
  // own here, because no caller's change surrounds these calls.
  outbox = new OutboxService(repository, undefined, transactionOver('outbox'));
});

afterEach(() => {
  // The clock lives in a module variable and would otherwise stay set after the test.
  setOutboxHlcClock(null);
  vi.unstubAllGlobals();
});

/**
 * `record` is spread last, so a test can replace `updatedAt`, on which the handling of repairs and
 * follow-ups depends.
 */
function clientChange(id: string, eventType = 'upsert', record: object = {}) {
  return {
    type: `sync.clients.${eventType}`,
    aggregateType: 'clients',
    aggregateId: id,
    eventType,
    payload: { record: { id, updatedAt: TEST_NOW, ...record } },
  };
}

/** A row as data repairs and earlier versions put it: without stamps and sequence. */
function plainRow(known: Partial<OutboxItem> & { id: string }): OutboxItem {
  // The keys default to the id, so two rows never count as the same change unless a test says so.
  // `known` comes last and wins over the defaults.
  return {
    ...clientChange('ana'),
    status: 'pending',
    createdAt: EARLIER,
    updatedAt: EARLIER,
    retryCount: 0,
    idempotencyKey: known.id,
    dedupeKey: known.id,
    correlationId: known.id,
    ...known,
  };
}

/**
 * Gives the row as stored when it was taken, which the settling methods later compare with what is
 * stored by then.
 */
async function take(item: OutboxItem): Promise<OutboxItem> {
  const taken = await outbox.markProcessing(item);
  if (!taken) throw new Error('The change does not wait.');
  return taken;
}

it('sends changes in the order of their last save, whatever their ids', async () => {
  const creation = await outbox.enqueue(clientChange('ana', 'create'));
  const deletion = await outbox.enqueue(clientChange('ana', 'delete'));
  await repository.put(plainRow({ id: 'repair-older', aggregateId: 'bia' }));
  // Reuses the row of the first creation, as both share a dedupe key. The row keeps its id but
  // gets a newer stamp, and so moves behind the deletion.
  await outbox.enqueue(clientChange('ana', 'create', { name: 'Ana restaurada' }));

  const ids = (await outbox.listProcessable()).map(({ id }) => id);
  expect(ids).toEqual(['repair-older', deletion.id, creation.id]);
});

describe('a new change of a record that still waits', () => {
  const change = { ...clientChange('ana'), idempotencyKey: 'new', correlationId: 'new' };

  // Each case names what differs in the stored row, then what must hold after the new change was
  // merged into it.
  it.each<[string, Partial<OutboxItem>, Partial<OutboxItem>]>([
    ['keeps the keys of an untried row for the same state', {}, { correlationId: 'old', status: 'pending' }],
    ['takes new keys for another state', { idempotencyKey: 'old' }, { correlationId: 'new' }],
    ['takes new keys once the server may know the old', { lastAttemptAt: EARLIER }, { correlationId: 'new' }],
    ['stays parked behind an earlier change', { status: 'parked' }, { status: 'parked' }],
    [
      'gives a dead letter a fresh start',
      { status: 'dead_letter', retryCount: 8, errorMessage: 'HTTP 500', failureKind: 'transient' },
      { status: 'pending', retryCount: 0, correlationId: 'new' },
    ],
  ])('%s', async (_, stored, expected) => {
    // The dedupe key must equal the one that `enqueue` derives for the change, or the row would
    // not be found and a second one would appear. An idempotency key of 'new' stands for the same
    // state, 'old' for another.
    const row = plainRow({
      id: 'outbox_1',
      dedupeKey: 'clients:ana:upsert',
      idempotencyKey: 'new',
      correlationId: 'old',
      ...stored,
    });
    await repository.put(row);
    await outbox.enqueue({ ...change, payload: { record: { name: 'Ana Lima' } } });

    const [item, ...others] = await repository.listAll();
    expect(others).toEqual([]);
    expect(item).toMatchObject({
      id: 'outbox_1',
      createdAt: EARLIER,
      idempotencyKey: 'new',
      payload: { record: { name: 'Ana Lima' } },
      ...expected,
    });
    // An error of the earlier attempt must not cling to content that has not been sent yet.
    expect(item).not.toHaveProperty('errorMessage');
  });

  it('replaces what a data repair queued of an older state', async () => {
    // Of these four just the first goes: its record is no newer than the change, and an equal time
    // is enough. The second is newer, the third belongs to another record, and the last lacks the
    // 'repair-' prefix.
    await repository.putMany([
      plainRow({ id: 'repair-older' }),
      plainRow({ id: 'repair-newer', payload: { record: { updatedAt: '2026-03-10T13:00:00.001Z' } } }),
      plainRow({ id: 'repair-other', aggregateId: 'bia' }),
      plainRow({ id: 'outbox_older' }),
    ]);
    const { id } = await outbox.enqueue(change);
    const ids = (await repository.listAll()).map((item) => item.id);
    expect(ids.toSorted()).toEqual([id, 'outbox_older', 'repair-newer', 'repair-other'].toSorted());
  });
});

// The edit goes into the row that is being sent and gives it a new stamp. Settling then sees that
// the stored content is not what was sent, and neither deletes the row nor overwrites it.
it.each<[string, (sent: OutboxItem) => Promise<OutboxItem>]>([
  ['accepted', (sent) => outbox.markSucceeded(sent, '7')],
  ['refused', (sent) => outbox.markFailed(sent, 'HTTP 500', 'permanent')],
  ['held for the user', (sent) => outbox.markConflict(sent, 'Conflito', '7')],
])('keeps an edit saved while the earlier one is sent and %s', async (_, settle) => {
  const sent = await take(await outbox.enqueue(clientChange('ana', 'upsert', { name: 'Ana' })));
  const edit = await outbox.enqueue(clientChange('ana', 'upsert', { name: 'Ana Lima' }));
  await settle(sent);
  expect(await repository.listAll()).toEqual([edit]);
});

// `persist` looks the row up by id before it writes; when nothing is found, it hands back the
// outcome without storing it.
it('does not bring back a change that was discarded while it was sent', async () => {
  const sent = await take(await outbox.enqueue(clientChange('ana')));
  await repository.delete(sent.id);
  await outbox.markFailed(sent, 'HTTP 500');
  expect(await repository.listAll()).toEqual([]);
});

// The bounds lie 15 % to either side of the expected wait: 4.25 to 5.75 around 5 seconds, 765 to
// 1035 around 900. The eighth transient failure ends the retries, a permanent one does so at once.
it.each([
  { retryCount: 0, kind: 'transient', status: 'failed', seconds: [4.25, 5.75] },
  { retryCount: 6, kind: 'unavailable', status: 'failed', seconds: [765, 1035] },
  { retryCount: 7, kind: 'transient', status: 'dead_letter' },
  { retryCount: 0, kind: 'permanent', status: 'dead_letter' },
] as const)('after $retryCount failures a $kind one leaves the change $status', async (failure) => {
  const row = plainRow({ id: 'outbox_1', retryCount: failure.retryCount });
  await repository.put(row);
  await outbox.markFailed(row, 'HTTP 500', failure.kind);
  const [item] = await repository.listAll();
  expect(item).toMatchObject({ status: failure.status, retryCount: failure.retryCount + 1 });
  // Cases without `seconds` end as dead letters, which must carry no time for another try.
  if (!('seconds' in failure)) return expect(item).not.toHaveProperty('nextRetryAt');
  const delay = (Date.parse(item?.nextRetryAt ?? '') - Date.parse(TEST_NOW)) / 1000;
  expect(delay).toBeGreaterThanOrEqual(failure.seconds[0]);
  expect(delay).toBeLessThanOrEqual(failure.seconds[1]);
});

it('counts the attempts anew when the server answers after it was away', async () => {
  // Forty tries against an absent server must not use up the attempts: the first real failure
  // afterwards counts as 1, not 41. Were the row not taken, it would still say 40 and the test
  // would fail.
  const row = plainRow({ id: 'outbox_1', status: 'failed', failureKind: 'unavailable', retryCount: 40 });
  await repository.put(row);
  const taken = await outbox.markProcessing(row);
  if (taken) await outbox.markFailed(taken, 'HTTP 500');
  expect(await repository.listAll()).toMatchObject([{ status: 'failed', retryCount: 1 }]);
});

it('lets one change of a causal chain out at a time', async () => {
  // Enqueued in reverse on purpose: the base revision decides who goes first, so 41 precedes 42
  // although it was saved later.
  const second = await outbox.enqueue({ ...clientChange('ana', 'delete'), baseRevision: '42' });
  const first = await outbox.enqueue({ ...clientChange('ana'), baseRevision: '41' });
  const free = await outbox.enqueue({ ...clientChange('bia'), baseRevision: TEST_NOW });
  const listIds = async () => (await outbox.listProcessable()).map(({ id }) => id);

  // One row changes, the later one of the chain, which has to wait. The other record's row is
  // untouched.
  expect(await outbox.realignCausalOrder()).toBe(1);
  expect(await listIds()).toEqual([first.id, free.id]);
  await outbox.markSucceeded(first);
  // Deleting the first row does not release the second; that takes another alignment. The released
  // row then leads, since its stamp is older than that of the free one.
  await outbox.realignCausalOrder();
  expect(await listIds()).toEqual([second.id, free.id]);
});

it('retries at once, when asked, whatever the server did not refuse', async () => {
  const later = '2026-03-10T13:10:00.000Z';
  // The first two may go out again, and the dead letter also gets its attempts back. The refused
  // one stays, and the held one is not even read, as its status is not asked for.
  await repository.putMany([
    plainRow({ id: 'waiting', status: 'failed', nextRetryAt: later, retryCount: 3 }),
    plainRow({ id: 'given-up', status: 'dead_letter', failureKind: 'unavailable', retryCount: 8 }),
    plainRow({ id: 'refused', status: 'dead_letter', failureKind: 'permanent' }),
    plainRow({ id: 'held', status: 'conflict', failureKind: 'conflict' }),
  ]);
  await outbox.resetBackoffForManualSync();
  const due = await outbox.listProcessable();
  // Both rows have the same `createdAt` and no stamp, so the sort leaves them in the order in
  // which the repository gave them.
  expect(due.map(({ id, retryCount }) => [id, retryCount])).toEqual([
    ['given-up', 0],
    ['waiting', 3],
  ]);
});

it('sends again what a closed page left half-way five minutes ago', async () => {
  // The limit is inclusive: at exactly five minutes the row is given up as stale, one millisecond
  // short of that it still counts as being sent.
  await repository.putMany([
    plainRow({ id: 'stale', status: 'processing', updatedAt: '2026-03-10T12:55:00.000Z' }),
    plainRow({ id: 'in-flight', status: 'processing', updatedAt: '2026-03-10T12:55:00.001Z' }),
  ]);
  await outbox.requeueStaleProcessing();
  expect((await outbox.listProcessable()).map(({ id }) => id)).toEqual(['stale']);
});

it('does not wait for a day that only a wrong clock had reached', async () => {
  const nextYear = '2027-03-10T12:55:00.000Z';
  // Measured against the present, the first row would not turn stale for a year, nor would the
  // second fall due. The third waits a believable ten minutes and must keep its time.
  await repository.putMany([
    plainRow({ id: 'half-way', status: 'processing', updatedAt: nextYear }),
    plainRow({ id: 'postponed', status: 'failed', nextRetryAt: nextYear }),
    plainRow({ id: 'soon', status: 'failed', nextRetryAt: '2026-03-10T13:10:00.000Z' }),
  ]);
  await outbox.requeueStaleProcessing();
  expect((await outbox.listProcessable()).map(({ id }) => id)).toEqual(['half-way', 'postponed']);
});

it('keeps the clinic that the device knows', async () => {
  const ofClinic = (tenantId: string) => ({ ...clientChange('ana'), payload: { metadata: { tenantId } } });
  // The array is filled in order, so the first clinic is stored, without its blanks, before the
  // second arrives. A known clinic is not replaced.
  const [first] = [await outbox.enqueue(ofClinic(' clinic-a ')), await outbox.enqueue(ofClinic('clinic-b'))];
  expect(first.payload.metadata).toMatchObject({ tenantId: 'clinic-a' });
  expect(getStoredTenantId()).toBe('clinic-a');
});

it('leaves the content of files out', async () => {
  // `content` and `localBlobKey` must go both from a single file and from files in a list; an
  // entry that is plain text stays as it is.
  const file = { id: 'file', content: 'data:…', localBlobKey: 'blob' };
  const item = await outbox.enqueue(clientChange('ana', 'upsert', { photo: file, attachments: [file, 'x'] }));
  expect(item.payload.record).toMatchObject({ photo: { id: 'file' }, attachments: [{ id: 'file' }, 'x'] });
  expect(JSON.stringify(item)).not.toMatch(/localBlobKey|data:/);
});

it('queues no follow-up while the user has to choose between two versions', async () => {
  const held = plainRow({ id: 'outbox_1', status: 'conflict' });
  await repository.put(held);
  // The null tells the caller that nothing was queued, and the held row stays exactly as it was. A
  // conflict blocks its own record alone, as the last line shows with another id.
  expect(await outbox.enqueueFollowUp(clientChange('ana'))).toBeNull();
  expect(await repository.listAll()).toEqual([held]);
  expect(await outbox.enqueueFollowUp(clientChange('bia'))).toMatchObject({ status: 'pending' });
});

it('queues no follow-up of a deletion that lies over a newer edit: the edit would go with it', async () => {
  // The waiting edit is one minute newer than the record of the follow-up, 13:01 against 13:00,
  // and that alone blocks it.
  const edit = await outbox.enqueue(clientChange('ana', 'upsert', { updatedAt: '2026-03-10T13:01:00.000Z' }));
  const deleted = clientChange('ana', 'upsert', { updatedAt: '2026-03-10T13:00:00.000Z' });
  expect(await outbox.enqueueFollowUp(deleted)).toBeNull();
  expect(await repository.listAll()).toEqual([edit]);
});

it('reads from the type and the payload which record an event means', async () => {
  // The singular name in the type becomes the plural aggregate type, and the id is taken from the
  // payload. Both keys are built from these parts; the causal key omits the event type, so
  // different events of one record share a chain.
  expect(await outbox.enqueue('sync.client.update', { id: 'ana' })).toMatchObject({
    aggregateType: 'clients',
    aggregateId: 'ana',
    eventType: 'update',
    dedupeKey: 'clients:ana:update',
    causalKey: 'clients:ana',
  });
});
