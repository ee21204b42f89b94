/*
 * Exercises `RemoteSyncTransport` against a function that plays the server, so no network is
 * involved. `change` builds a queued change and `connectTo` wires up the transport, keeping the
 * events of each request for inspection. The tests follow a change in both directions: how replies
 * and failed requests become outcomes, and which event is built from a change. The events are
 * judged by `validateSyncEventEnvelope`, which the transport itself doesn't call.
 */
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { PlainObject } from '@/lib/values.ts';
import type { SyncDispatchOutcome } from '@/sync/model/dispatch.ts';
import type { SyncEventEnvelope } from '@/sync/model/envelope.ts';
import { validateSyncEventEnvelope } from '@/sync/model/envelope-check.ts';
import { KindNames } from '@/sync/model/kind-names.ts';
import type { OutboxItem } from '@/sync/model/outbox.ts';
import { RemoteSyncTransport } from './push-transport.ts';

beforeEach(stubStringStorage);
afterEach(() => vi.unstubAllGlobals());

/**
 * The one id also serves as record id and idempotency key, so a fake reply can name a change
 * simply as 'ana'. `known` is spread last and replaces the defaults.
 */
function change(id: string, known: Partial<OutboxItem> = {}): OutboxItem {
  const now = '2026-03-10T13:00:00.000Z';
  return {
    id,
    type: 'sync.clients.upsert',
    payload: { record: { id, updatedAt: now } },
    status: 'processing',
    createdAt: now,
    updatedAt: now,
    retryCount: 0,
    aggregateType: 'clients',
    aggregateId: id,
    eventType: 'upsert',
    idempotencyKey: id,
    dedupeKey: id,
    correlationId: id,
    ...known,
  };
}

function connectTo(server: (ids: string[]) => PlainObject | Promise<PlainObject>) {
  const requests: SyncEventEnvelope[][] = [];
  const setRequiredClientUpdate = vi.fn();
  const transport = new RemoteSyncTransport({
    setRequiredClientUpdate,
    kindNames: new KindNames([]),
    async pushSyncEvents({ events }) {
      // Noted before the server answers, so requests that fail are kept as well.
      requests.push([...events]);
      // The server sees only the record ids. Because the method is async, an error thrown here
      // reaches the transport as a rejected request.
      return server(events.map(({ aggregate }) => aggregate.id));
    },
  });
  return { transport, requests, setRequiredClientUpdate };
}

/**
 * Built from the `aggregateType` and `aggregateId` of `change('ana')`; it has to change along with
 * those defaults.
 */
const unanswered = 'Resultado remoto ausente para clients:ana.';

// An acceptance outweighs a refusal of the same key, and a `conflict` of null is a plain refusal.
// A change that the reply doesn't mention is tried again, with the reply's own error if it has
// one.
it.each<[string, PlainObject, SyncDispatchOutcome]>([
  [
    'accepted, even if it is refused as well',
    { accepted: [{ idempotencyKey: 'ana', remoteRevision: '4' }], rejected: [{ idempotencyKey: 'ana' }] },
    { kind: 'success', remoteRevision: '4', canonicalEncounterNumber: null },
  ],
  [
    'refused',
    { rejected: [{ idempotencyKey: 'ana', conflict: null }] },
    { kind: 'permanent_failure', error: 'Evento rejeitado pelo servidor.' },
  ],
  [
    'in conflict',
    {
      rejected: [
        {
          idempotencyKey: 'ana',
          error: 'Antigo',
          conflict: { remoteRecord: { id: 'ana' }, remoteRevision: '9' },
        },
      ],
    },
    { kind: 'conflict', error: 'Antigo', remoteRecord: { id: 'ana' }, remoteRevision: '9' },
  ],
  ['left out', { accepted: [{ idempotencyKey: 'bia' }] }, { kind: 'retry', error: unanswered }],
  ['left out of a failed reply', { success: false, error: 'Ocupado' }, { kind: 'retry', error: 'Ocupado' }],
])('reads from the reply that a change was %s', async (_, reply, outcome) => {
  expect(await connectTo(() => reply).transport.send(change('ana'))).toEqual(outcome);
});

// The status alone doesn't decide. Both HTTP 500 cases differ only in their text: a busy database
// is worth another try, while a missing `aggregate.id` would fail again.
it.each([
  ['unavailable', new Error('Timeout ao acessar /sync/push')],
  ['unavailable', new TypeError('The network connection was lost.')],
  ['unavailable', new Error('HTTP 401 em /sync/push: Chave inválida')],
  ['unavailable', new Error('HTTP 503 em /sync/push')],
  ['retry', new Error('HTTP 500 em /sync/push: banco ocupado')],
  ['permanent_failure', new Error('HTTP 500 em /sync/push: aggregate.id ausente')],
])('takes the outcome to be %s when the request fails with %s', async (kind, failure) => {
  const { transport } = connectTo(() => Promise.reject(failure));
  expect(await transport.send(change('ana'))).toMatchObject({ kind });
});

it('sends the changes of a failed batch one after another', async () => {
  const answered: string[] = [];
  const { transport } = connectTo(async (ids) => {
    // Any request with more than one event fails, which forces the transport to send them singly.
    if (ids.length > 1) throw new Error('Envelope de sincronização inválido: events[1]: operationId ausente');
    // The delay makes the order visible: sent side by side, 'bia' would be answered first and
    // `answered` would read ['bia', 'ana'].
    if (ids[0] === 'ana') await new Promise((resolve) => setTimeout(resolve, 5));
    answered.push(...ids);
    // Each single request gets this same reply, and each change must pick out its own entry:
    // success for 'ana', permanent failure for 'bia'.
    return { accepted: [{ idempotencyKey: 'ana' }], rejected: [{ idempotencyKey: 'bia' }] };
  });
  const outcomes = await transport.sendBatch([change('ana'), change('bia')]);
  expect(outcomes.map(({ kind }) => kind)).toEqual(['success', 'permanent_failure']);
  expect(answered).toEqual(['ana', 'bia']);
});

it('passes on that the server needs a newer version of the application, and that it no longer does', async () => {
  const notice = { required: true, minVersion: '27.0.0' };
  const replies = [{ clientUpdate: notice }, { clientUpdate: { required: false } }];
  const { transport, setRequiredClientUpdate } = connectTo(() => replies.shift() ?? {});
  await transport.send(change('ana'));
  await transport.send(change('ana'));
  // The exact list of calls shows that each reply reports once, and that `required: false` is
  // passed on as null, not as a notice.
  expect(setRequiredClientUpdate.mock.calls).toEqual([[notice], [null]]);
});

// The expected parts show what is normalised: the 1 is dropped from `changedFields`, the spaces
// around ' clinic-a ' go, and 'clients.DELETE' becomes 'delete'. A `retryCount` of 2 gives attempt
// 3, since the transport adds one.
it.each<[string, Partial<OutboxItem>, object]>([
  ['a whole record', {}, { operation: 'upsert', payload: { deletedAt: null, changedFields: [] } }],
  [
    'a payload without a record',
    { payload: { name: 'Ana', metadata: { changedFields: ['name', 1], tenantId: ' clinic-a ' } } },
    { tenantId: 'clinic-a', payload: { record: { id: 'ana', name: 'Ana' }, changedFields: ['name'] } },
  ],
  [
    'a deletion that names no time',
    { eventType: 'clients.DELETE', retryCount: 2 },
    { operation: 'delete', payload: { deletedAt: expect.any(String) }, sync: { attempt: 3 } },
  ],
])('makes a valid event of %s', async (_, known, expected) => {
  // The empty reply leads to a retry outcome, which doesn't matter here: only the event that was
  // sent is examined.
  const { transport, requests } = connectTo(() => ({}));
  await transport.send(change('ana', known));
  const [event] = requests[0] ?? [];
  expect(event).toMatchObject(expected);
  expect(validateSyncEventEnvelope(event)).toBeNull();
});

it.each([
  [
    'another record',
    { payload: { record: { id: 'bia' } } },
    'payload.record.id deve coincidir com aggregate.id',
  ],
  ['no kind of record', { aggregateType: '' }, 'aggregate.type ausente'],
  [
    'no time',
    { payload: { record: { updatedAt: 'ontem' } } },
    'payload.record.updatedAt deve ser uma data válida',
  ],
])('finds out that a change names %s', async (_, known, problem) => {
  // The transport sends even a faulty change without complaint. The fake server takes it, and the
  // validator then names the problem.
  const { transport, requests } = connectTo(() => ({}));
  await transport.send(change('ana', known));
  expect(validateSyncEventEnvelope(requests[0]?.[0])).toBe(problem);
});
