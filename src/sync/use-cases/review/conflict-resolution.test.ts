/*
 * Checks what a person's choice about a crossed edit, or about a change that was given up, leaves
 * behind in the stores. Before each test a device is opened with the local client saved in it. The
 * hold helper then adds the rest of a conflict: the held change, its sync record and the conflict
 * record with both versions. Tests act through the resolution service or the quarantine and read
 * the outbox, the stored record and the open conflicts afterwards.
 */
import { aClient, anAnimal } from '@tests/support/records.ts';
import { openSyncingDevice, type SyncingDevice } from '@tests/support/syncing-device.ts';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { Client } from '@/patients/model/client.ts';
import type { SyncConflictRecord } from '@/sync/model/conflict.ts';
import { LocalSyncFigures } from '../cycle/local-sync-figures.ts';
import { ConflictResolutionService } from './conflict-resolution.ts';
import { Quarantine } from './quarantine.ts';

/**
 * Two hours before THEIRS. Both are ISO texts in UTC, so sorting them as strings, as withLaterTime
 * does, also sorts them by time.
 */
const MINE = '2026-03-10T12:00:00.000Z';
const THEIRS = '2026-03-10T14:00:00.000Z';

let device: SyncingDevice;
let resolution: ConflictResolutionService;
let mine: Client;
let theirs: Client;

beforeEach(async () => {
  device = await openSyncingDevice();
  resolution = new ConflictResolutionService(device);
  mine = aClient({ id: 'ana', name: 'Ana Maria', updatedAt: MINE });
  theirs = { ...mine, name: 'Ana M.', updatedAt: THEIRS };
  await device.stores.clients.upsert(mine);
});

afterEach(() => {
  vi.unstubAllGlobals();
});

/** As the push leaves an edit that crossed a newer one. */
async function hold(
  aggregateType = 'clients',
  known: Partial<SyncConflictRecord> = {},
): Promise<SyncConflictRecord> {
  // The conflict status marks this as the held change: releaseChanges deletes it and what came
  // before it, and gives back what followed.
  await device.queue(aggregateType, mine, { status: 'conflict', eventType: 'update', dedupeKey: 'other' });
  await device.stores.syncRecords.save({
    id: `${aggregateType}:ana`,
    entityName: aggregateType,
    entityId: 'ana',
    syncStatus: 'conflict',
    updatedAt: MINE,
    errorMessage: 'Edição concorrente',
  });
  // The overrides are spread last, so a test can replace either version while the key stays
  // clients and ana.
  return device.conflicts.record({
    aggregateType,
    aggregateId: 'ana',
    localRecord: { ...mine },
    remoteRecord: { ...theirs },
    remoteRevision: '7',
    ...known,
  });
}

const listWaiting = () => device.stores.outbox.listAll();

describe('keeping the own version', () => {
  it('sends what was refused over the newer one of the server', async () => {
    await resolution.keepLocal(await hold());

    // Later than the server's: a device whose answer to that version was lost would keep it for ever.
    const record = { name: 'Ana Maria', updatedAt: '2026-03-10T14:00:00.001Z' };
    // Of 12:00 and 14:00 withLaterTime picks 14:00, and the queued record is one millisecond past
    // that. The array has to match in length too, so this also shows that the held change is gone.
    expect(await listWaiting()).toMatchObject([{ status: 'pending', payload: { record } }]);
    expect(await device.conflicts.count()).toBe(0);
    expect(await device.conflicts.telemetry()).toMatchObject({ detected: 1, resolvedKeepLocal: 1 });
  });

  it('empties nothing with a deletion that names little more than the record', async () => {
    // The held version has no name, so the name expected below has to come from the client that
    // was stored before the test.
    await resolution.keepLocal(await hold('clients', { localRecord: { id: 'ana', deletedAt: MINE } }));
    expect(await listWaiting()).toMatchObject([
      { payload: { record: { name: 'Ana Maria', deletedAt: MINE } } },
    ]);
  });

  it('leaves the sending to an edit that followed', async () => {
    const conflict = await hold();
    await device.queue('clients', { ...mine, name: 'Ana Lima' }, { status: 'dead_letter' });

    await resolution.keepLocal(conflict);
    // The later edit was given up, so sendAgain makes it failed with no retries counted, which
    // lets it go out again. As a later edit exists, sendChosen is skipped and Ana Maria is never
    // queued.
    expect(await listWaiting()).toMatchObject([
      { status: 'failed', retryCount: 0, payload: { record: { name: 'Ana Lima' } } },
    ]);
  });

  it('is not given up for an earlier change that still waits', async () => {
    const created = { ...mine, name: 'Ana' };
    // Queued ahead of the held change, so releaseChanges deletes it along with that one. Counted
    // as a later edit, it would keep the chosen version from being sent.
    await device.queue('clients', created, { dedupeKey: 'create', status: 'failed', createdAt: MINE });

    await resolution.keepLocal(await hold());
    expect(await listWaiting()).toMatchObject([{ payload: { record: { name: 'Ana Maria' } } }]);
  });
});

it.each(['keepLocal', 'acceptRemote'] as const)(
  'sends the text that %s chose, though an earlier program held the whole change back',
  async (choice) => {
    const stamped = { fieldHlc: { ':office': '001773144000000:00000:office' } };
    await device.stores.clients.upsert({ ...mine, ...stamped, notes: 'Só à tarde' });
    const localRecord = { ...mine, ...stamped, notes: 'Só à tarde' };
    const remoteRecord = { ...localRecord, notes: 'Só de manhã' };
    // The held change covers the whole record and is deleted by either choice. The one pending
    // item expected below must therefore come from settling the choice, even when the server's
    // text wins.
    await resolution[choice](await hold('clients', { localRecord, remoteRecord }));

    const notes = choice === 'keepLocal' ? 'Só à tarde' : 'Só de manhã';
    expect(await listWaiting()).toMatchObject([{ status: 'pending', payload: { record: { notes } } }]);
  },
);

describe("accepting the server's version", () => {
  it('replaces the own one', async () => {
    await resolution.acceptRemote(await hold());

    expect(await device.stores.clients.getById('ana')).toMatchObject({ name: 'Ana M.' });
    expect(await device.conflicts.count()).toBe(0);
  });

  it('undoes nothing that others wrote since', async () => {
    await resolution.acceptRemote(await hold());
    // Plays the arrival of another device's edit from 15:00. The accepted version is dated from
    // the 14:00 one and not by the clock; stamped with the current time, it would beat this newer
    // edit.
    const clients = device.entities.find(({ pulledAs }) => pulledAs.includes('clients'));
    await clients?.join?.({ ...theirs, name: 'Ana Reis', updatedAt: '2026-03-10T15:00:00.000Z' });

    expect(await device.stores.clients.getById('ana')).toMatchObject({ name: 'Ana Reis' });
  });

  it('does not undo an edit that followed', async () => {
    const conflict = await hold();
    const later = { ...mine, name: 'Ana Lima' };
    await device.stores.clients.upsert(later);
    // This edit is still pending, so it is neither given up nor sent again. Its presence alone
    // stops the server's version from being written over it.
    await device.queue('clients', later);

    await resolution.acceptRemote(conflict);
    expect(await device.stores.clients.getById('ana')).toMatchObject({ name: 'Ana Lima' });
    expect(await listWaiting()).toMatchObject([{ status: 'pending', payload: { record: later } }]);
  });

  it('keeps the picture that only this device has', async () => {
    const photo = { fileName: 'a.jpg', mimeType: 'image/jpeg', size: 4, updatedAt: MINE };
    // Only the local photo has a localBlobKey. The server's version carries the same photo without
    // it, so storing that version as it came would lose the link to the picture.
    const estrela = anAnimal({ id: 'ana', photo: { ...photo, localBlobKey: 'animals:ana:photo' } });
    await device.stores.animals.upsert(estrela);

    await resolution.acceptRemote(
      await hold('animals', { remoteRecord: { ...estrela, name: 'Lua', photo } }),
    );
    expect(await device.stores.animals.getById('ana')).toMatchObject({ name: 'Lua', photo: estrela.photo });
  });

  it('leaves the choice open when it cannot be carried out', async () => {
    // No entity can send a chosen payments record, so the call fails before the transaction opens,
    // and both the conflict and the held change stay.
    await expect(resolution.acceptRemote(await hold('payments'))).rejects.toThrow(
      'Tipo não suportado para aceitar versão remota: payments',
    );
    expect(await device.conflicts.count()).toBe(1);
    expect(await listWaiting()).toHaveLength(1);
  });
});

it.each(['keepLocal', 'acceptRemote', 'dismiss'] as const)(
  'refuses %s once the choice was made elsewhere',
  async (choice) => {
    const seen = await hold();
    // The first choice closes the conflict, but seen still describes it as open. Each method reads
    // the conflict again inside its transaction, finds none and throws before it changes the
    // outbox.
    await resolution.keepLocal(seen);
    const chosen = await listWaiting();

    await expect(resolution[choice](seen)).rejects.toThrow('Este conflito já foi resolvido.');
    expect(await listWaiting()).toEqual(chosen);
    expect(await device.stores.clients.getById('ana')).toMatchObject({ name: 'Ana Maria' });
  },
);

it('puts a dismissed choice aside and changes nothing else', async () => {
  await resolution.dismiss(await hold());

  expect(await device.conflicts.count()).toBe(0);
  // The held change keeps its conflict status: dismissing closes only the question and neither
  // deletes nor sends the change.
  expect(await listWaiting()).toMatchObject([{ status: 'conflict' }]);
  expect(await device.stores.clients.getById('ana')).toMatchObject({ name: 'Ana Maria' });
});

describe('the quarantine', () => {
  const requestManualSync = vi.fn(async () => {});
  const entity = { id: 'clients:ana', entityName: 'clients', entityId: 'ana' };
  let quarantine: Quarantine;

  beforeEach(async () => {
    quarantine = new Quarantine({
      ...device,
      figures: new LocalSyncFigures(device.stores, device.conflicts),
      requestManualSync,
    });
    await hold();
    // Bears the same id as the client but is of another kind. The outbox is searched by id alone,
    // so this item shows that the filter by kind spares it.
    await device.queue('charges', { id: 'ana' }, { status: 'dead_letter' });
  });

  it('sends a held edit again as it is', async () => {
    await quarantine.requeueQuarantinedRecord(entity);

    expect((await listWaiting()).map(({ aggregateType, status }) => [aggregateType, status])).toEqual([
      ['clients', 'failed'],
      ['charges', 'dead_letter'],
    ]);
    expect(await device.stores.syncRecords.getByEntity('clients', 'ana')).toMatchObject({
      status: 'pending',
    });
    expect(requestManualSync).toHaveBeenCalledWith('incremental', 'manual-requeue-clients');
  });

  it('discards a change whose record is gone, also under the name that older versions gave it', async () => {
    // The sync record is named product while its change is queued under products. The record is
    // found by its id and the change by its kind, so both must be cleared although the names
    // differ.
    const gone = { id: 'product:flunixin', entityName: 'product', entityId: 'flunixin' };
    await device.stores.syncRecords.save({ ...gone, syncStatus: 'dead_letter', updatedAt: MINE });
    await device.queue('products', { id: 'flunixin' }, { status: 'dead_letter' });

    await quarantine.dismissQuarantinedRecord({ ...gone, entityName: 'products' });
    expect(await device.stores.outbox.listByAggregateId('flunixin')).toEqual([]);
    expect(await device.stores.syncRecords.listByStatus('dead_letter')).toEqual([]);
  });

  it('never calls synced what was discarded', async () => {
    await quarantine.dismissQuarantinedRecord(entity);

    expect(await listWaiting()).toMatchObject([{ aggregateType: 'charges' }]);
    // Synced is kept for a change whose earlier record could be put back. Here putBack gives
    // false, so the status is discarded.
    expect(await device.stores.syncRecords.getByEntity('clients', 'ana')).toMatchObject({
      status: 'discarded',
    });
  });
});
