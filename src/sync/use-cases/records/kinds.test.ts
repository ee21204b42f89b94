/*
 * Drives the writers from `createKinds` on a test device and checks what they leave in its tables
 * and outbox. Changes enter through `change` or `carryOver`; the results are read back from
 * `device.stores`. The device and its writers are replaced before each test, so a test has to put
 * in place whatever records or waiting changes it starts from.
 */
import { aClient, anEncounter, aPayment } from '@tests/support/records.ts';
import { openSyncingDevice, type SyncingDevice } from '@tests/support/syncing-device.ts';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createEmptyReproductionFicha } from '@/clinical/model/reproduction.ts';
import { createEmptyPurchaseDocument } from '@/purchasing/model/document.ts';
import type { RecordWriters } from '@/store/types.ts';
import { createKinds } from './kinds.ts';

let device: SyncingDevice;
let records: RecordWriters;

beforeEach(async () => {
  device = await openSyncingDevice();
  records = createKinds(device);
});

afterEach(() => {
  vi.unstubAllGlobals();
});

/**
 * Looks up `device` when called: at loading time `beforeEach` has yet to assign it.
 */
const listQueued = () => device.stores.outbox.listAll();

it('has every kind that people change taken in on the other devices as well', async () => {
  const received = device.entities.flatMap(({ pulledAs, tables }) => [...pulledAs, ...tables]);
  // Two writers bear names that differ from the ones used in syncing, so they are translated
  // first; the others are compared by their own key.
  const names = Object.keys(records).map(
    (kind) => ({ reproductionFichas: 'reproducao', purchaseDocuments: 'xmlImports' })[kind] ?? kind,
  );
  expect(names.filter((name) => !received.includes(name))).toEqual([]);
});

it('dates an edit after the version that was edited, and queues it behind what still waits', async () => {
  // The edits below leave this date as it is, so the writer passes no time of its own for them and
  // `timeOfEdit` has to find one later than the stored version's, though the date lies far ahead.
  const ahead = '2999-01-01T00:00:00.000Z';
  await records.clients.change('ana', () => aClient({ id: 'ana', updatedAt: ahead }));
  const edited = await records.clients.change('ana', (stored = aClient()) => ({
    ...stored,
    name: 'Ana Lima',
  }));
  const deletedAt = '2026-03-10T13:00:00.000Z';
  await records.clients.change('ana', (stored = aClient()) => ({ ...stored, deletedAt }));

  expect(edited.updatedAt > ahead).toBe(true);
  const queued = (await listQueued()).toSorted((a, b) => Number(a.causalSequence) - Number(b.causalSequence));
  // No revision is known, so the creation takes place 0 + 1 = 1. Each later change goes one beyond
  // the highest place still waiting: 2, then 3.
  expect(queued.map(({ eventType, causalSequence }) => [eventType, causalSequence])).toEqual([
    ['create', 1],
    ['upsert', 2],
    ['delete', 3],
  ]);
});

it('stores nothing when the change is refused', async () => {
  // The error comes after the stored record is read but before anything is written or queued, and
  // reaches the caller unchanged.
  const refusal = records.clients.change('ana', () => {
    throw new Error('Cliente não encontrado.');
  });
  await expect(refusal).rejects.toThrow('Cliente não encontrado.');
  expect([await device.stores.clients.count(), await listQueued()]).toEqual([0, []]);
});

it('names a revision for what can be merged, also where it knows none: the server has to refuse it then', async () => {
  await records.encounters.change('visit', () => anEncounter({ id: 'visit' }));
  await records.payments.change('paid', () => aPayment({ id: 'paid' }));
  const bases = (await listQueued()).map(({ aggregateId, baseRevision }) => [aggregateId, baseRevision]);
  // Encounters have merge rules, so an unknown revision is sent as '0'. Payments stand whole and
  // name none.
  expect(Object.fromEntries(bases)).toEqual({ visit: '0', paid: undefined });
});

it('does not send what only follows from another record while somebody has to choose between two versions', async () => {
  // Stored directly, not through the writer, so that the conflict is the only change in the queue.
  await device.stores.encounters.upsert(anEncounter({ id: 'visit' }));
  await device.queue('encounters', { id: 'visit' }, { status: 'conflict' });
  await records.encounters.carryOver('visit', (visit) => ({ ...visit, clientName: 'Ana Lima' }));

  expect(await device.stores.encounters.getById('visit')).toMatchObject({ clientName: 'Ana Lima' });
  // Arrays have to match in length too, so a second queued change would fail here.
  expect(await listQueued()).toMatchObject([{ status: 'conflict' }]);
});

it('sends purchase documents and seasons of mares as the server knows them', async () => {
  // Revision 3 is sent as based on 2 and takes place 3. The document key, not the document's own
  // id, becomes the id that is sent.
  const document = { ...createEmptyPurchaseDocument(), documentKey: 'nfe-1', revisionNumber: 3 };
  await records.purchaseDocuments.change('nfe-1', () => document);
  await records.reproductionFichas.change('season', () => ({
    ...createEmptyReproductionFicha(),
    id: 'season',
  }));

  expect(await device.stores.xmlImportsKV.get('nfe-1', null)).toMatchObject({ revisionNumber: 3 });
  expect((await listQueued()).toSorted((a, b) => (a.aggregateId < b.aggregateId ? -1 : 1))).toMatchObject([
    {
      type: 'sync.purchaseDocuments.upsert',
      aggregateType: 'xmlImports',
      aggregateId: 'nfe-1',
      baseRevision: '2',
      causalSequence: 3,
      payload: { record: { id: 'nfe-1' } },
    },
    { type: 'sync.reproducao.upsert', aggregateType: 'reproducao', aggregateId: 'season' },
  ]);
});
