/*
 * Sends pulled changes through a syncing device and reads back what its stores and outbox then
 * hold. Typically a case stores the device's own version, may queue it as unsent, and then pulls a
 * rival version through receive. Two things decide the outcome: whether the outbox still holds an
 * unsent item for the record, and what the stored row knows that the pulled one lacks, such as a
 * local file or its address on the server. Where the server has lost such an address, the outbox
 * has to gain a new item.
 */
import { anAnimal, anEncounter, aProduct } from '@tests/support/records.ts';
import { openSyncingDevice, type SyncingDevice } from '@tests/support/syncing-device.ts';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { normalizeProduct } from '@/catalog/model/product.ts';
import type { EncounterAttachment } from '@/encounters/domain/model/attachment.ts';
import type { AnimalPhoto } from '@/patients/model/animal-photo.ts';

const EARLIER = '2026-03-10T12:00:00.000Z';
const LATER = '2026-03-10T14:00:00.000Z';

let device: SyncingDevice;

beforeEach(async () => {
  device = await openSyncingDevice();
});

// By default a stubbed global outlives its test in Vitest and would reach the next one.
afterEach(() => {
  vi.unstubAllGlobals();
});

/**
 * Each call is an apply of its own, so a second call for the same record meets the row that the
 * first one stored. In one batch groupByEntity would keep just the last change.
 */
async function receive(aggregateType: string, record: object, operation?: string) {
  await device.changes.apply([{ aggregateType, record, operation }]);
}

// The id is the name the record is pulled under, so kinds that share an entity do not overwrite
// each other. A live row comes first, as a deletion that is ignored shows only against a row that
// was there.
it('stores every kind of record, and its deletion as the kind demands', async () => {
  const endings: Record<string, string> = {};
  for (const entity of device.entities) {
    for (const name of entity.pulledAs) {
      // A stay is nobody's without its animal and owner.
      await receive(name, { id: name, animalId: 'a1', clientId: 'c1', updatedAt: EARLIER });
      expect(await entity.readUpdatedAt(name), name).toBe(EARLIER);
      await receive(name, { id: name, updatedAt: LATER, deletedAt: LATER });
      // The deletion carries LATER. If takeIn gives no record for it, the row still reads EARLIER
      // and the kind counts as 'stays'.
      endings[name] = (await entity.readUpdatedAt(name)) === EARLIER ? 'stays' : 'is marked as deleted';
    }
  }

  const staying = Object.keys(endings).filter((name) => endings[name] === 'stays');
  // A new kind whose deletions are not stored has to be added here. Sorting makes the list
  // independent of the order of device.entities.
  expect(staying.sort()).toEqual([
    'batchCloses',
    'clientCredits',
    'hospitalizations',
    'installments',
    'xmlImports',
  ]);
});

// The known change stands last: it is stored only if the five before it neither throw nor end the
// loop. 'Clients' finds no entity because names are looked up exactly as written.
it('passes over what it does not know and goes on', async () => {
  const client = { aggregateType: 'clients', record: { id: 'ana', name: 'Ana' } };
  const unknown = [
    null,
    'x',
    { record: {} },
    { ...client, record: { id: 7 } },
    { ...client, aggregateType: 'Clients' },
  ];
  await device.changes.apply([...unknown, client]);

  expect(await device.stores.clients.count()).toBe(1);
});

// There is no expect, since a change that throws rejects apply and so fails the test. A batch is
// written in one transaction, so one such record would undo the whole page.
it('stores records whose fields hold nonsense: their page would otherwise come again for ever', async () => {
  const nonsense = {
    name: 5,
    attachments: [null],
    photo: 'x',
    assets: {},
    fieldHlc: [],
    documentKey: { a: 1 },
  };
  // One name for each entity is enough, as all names in its pulledAs lead to the same storePulled.
  for (const [name] of device.entities.map(({ pulledAs }) => pulledAs)) {
    await receive(name ?? '', { id: 'odd', ...nonsense });
  }
});

it('keeps the newer version of a purchase document', async () => {
  await receive('xmlImports', { id: 'nfe', documentKey: 'key', invoiceNumber: '2', updatedAt: LATER });
  // With nothing unsent, PulledChanges compares no times, so the older version gets as far as
  // storePulled. The entity itself has to refuse it: invoice 1 from 12:00 must not replace invoice
  // 2 from 14:00.
  await receive('xmlImports', { id: 'nfe', documentKey: 'key', invoiceNumber: '1', updatedAt: EARLIER });

  expect(await device.stores.xmlImportsKV.get('key', null)).toMatchObject({ invoiceNumber: '2' });
});

describe('the photo of an animal', () => {
  // Unless known says otherwise, two photos differ in size alone: 4 is the stored picture, 9
  // stands for another one.
  const photo = (size: number, known: Partial<AnimalPhoto> = {}): AnimalPhoto => {
    return {
      fileName: 'a.jpg',
      mimeType: 'image/jpeg',
      size,
      updatedAt: EARLIER,
      uploadStatus: 'pending',
      ...known,
    };
  };
  const key = 'animals:estrela:photo';
  const readPhoto = async () => (await device.stores.animals.getById('estrela'))?.photo;

  beforeEach(async () => {
    await device.stores.animals.upsert(anAnimal({ id: 'estrela', photo: photo(4, { localBlobKey: key }) }));
  });

  it('keeps its picture when the record comes back without it', async () => {
    // The pulled photo has size 4 like the stored one, so it is the same picture, and the key of
    // the local file has to be carried over.
    await receive('animals', anAnimal({ id: 'estrela', name: 'Estrela II', photo: photo(4) }));

    expect(await readPhoto()).toMatchObject({ localBlobKey: key });
  });

  it('does not name the picture that another device replaced: it would be sent as the new one', async () => {
    await receive('animals', anAnimal({ id: 'estrela', photo: photo(9) }));

    expect(await readPhoto()).not.toHaveProperty('localBlobKey');
  });

  it('is not replaced before it has been sent', async () => {
    // The queued item is the sole difference from the case before: now the stored photo of size 4
    // outlasts the pulled one of size 9.
    await device.queue('animals', { id: 'estrela' });
    await receive('animals', anAnimal({ id: 'estrela', photo: photo(9) }));

    expect(await readPhoto()).toMatchObject({ size: 4, localBlobKey: key });
  });
});

it('tells the server again where it keeps a picture that somebody edited away', async () => {
  const photo = { fileName: 'a.jpg', mimeType: 'image/jpeg', size: 4, updatedAt: EARLIER };
  const animal = anAnimal({ id: 'estrela', updatedAt: EARLIER, photo });
  const address = { storageKey: 'key', publicUrl: '/files/key' };
  // The stored rows know the address; the versions pulled below are built from the same records
  // without it.
  await device.stores.animals.upsert({ ...animal, photo: { ...photo, ...address } });
  const picture = { id: 'picture', storageKey: 'local', localBlobId: 'local' };
  const product = { ...aProduct({ id: 'flunixin' }), updatedAt: EARLIER, assets: [picture] };
  const uploaded = { ...picture, storageKey: 'key', remoteUrl: '/files/key' };
  await device.stores.products.upsert(normalizeProduct({ ...product, assets: [uploaded] }));

  await receive('animals', { ...animal, name: 'Estrela II' });
  await receive('products', { ...product, name: 'Flunixin 5%' });

  // At the same time as before, the server would take it for a repetition.
  const updatedAt = '2026-03-10T12:00:00.001Z';
  const queued = await device.stores.outbox.listPending();
  // Sorted by kind, so that the order of queuing does not matter. Both items join the pulled name
  // with the stored address, and their updatedAt is EARLIER plus one millisecond. The lengths must
  // match too, so a third item would fail.
  expect(queued.toSorted((a, b) => (a.aggregateType < b.aggregateType ? -1 : 1))).toMatchObject([
    { payload: { record: { name: 'Estrela II', updatedAt, photo: address } } },
    { payload: { record: { name: 'Flunixin 5%', updatedAt, assets: [{ remoteUrl: '/files/key' }] } } },
  ]);
});

describe('the attachments of an encounter', () => {
  // The hash follows from the id, so attachments with the same id hold the same file unless a test
  // passes another contentHash.
  const attachment = (id: string, known: Partial<EncounterAttachment> = {}): EncounterAttachment => ({
    id,
    fileName: `${id}.pdf`,
    mimeType: 'application/pdf',
    size: 4,
    description: '',
    animalId: null,
    contentHash: `sha256:${id}`,
    createdAt: EARLIER,
    ...known,
  });
  const onServer = { storageKey: 'key', publicUrl: '/files/key', uploadStatus: 'uploaded' } as const;
  // The location tells which version of the encounter was kept: 'haras' is this device's, 'campo'
  // the pulled one.
  const store = (attachments: EncounterAttachment[]) =>
    device.stores.encounters.upsert(anEncounter({ id: 'visit', location: 'haras', attachments }));
  const pull = (attachments: EncounterAttachment[]) =>
    receive('encounters', anEncounter({ id: 'visit', location: 'campo', attachments }));
  const read = async () => (await device.stores.encounters.getById('visit'))?.attachments;

  it('get back to the server when it has lost where it keeps them', async () => {
    await store([attachment('x-ray', { ...onServer, localBlobKey: 'visit:x-ray' })]);
    await pull([attachment('x-ray')]);

    expect(await read()).toMatchObject([{ ...onServer, localBlobKey: 'visit:x-ray' }]);
    // The pulled version was taken over, hence 'campo', and queued again with the address that the
    // stored attachment still knew.
    expect(await device.stores.outbox.listPending()).toMatchObject([
      { aggregateId: 'visit', payload: { record: { location: 'campo', attachments: [onServer] } } },
    ]);
  });

  it('are not sent again while the user has to choose between two versions', async () => {
    await store([attachment('x-ray', onServer)]);
    await device.queue('encounters', { id: 'visit' }, { status: 'conflict' });
    await pull([attachment('x-ray')]);

    expect(await read()).toMatchObject([onServer]);
    // The queued item is in conflict and not pending, so an empty list means that the address was
    // kept without queuing anything.
    expect(await device.stores.outbox.listPending()).toEqual([]);
  });

  it('that only this device has stay as long as the encounter waits to be sent', async () => {
    const replaced = attachment('report', { contentHash: 'sha256:new', localBlobKey: 'visit:report' });
    await store([attachment('x-ray', onServer), attachment('blood'), replaced]);
    await device.queue('encounters', { id: 'visit' });
    await pull([attachment('report', onServer), attachment('theirs', onServer)]);

    // Pulled attachments come first, then those that the pulled list lacks. Even x-ray, which was
    // uploaded, stays: while the encounter is unsent, its absence is not taken as a removal.
    expect((await read())?.map(({ id }) => id)).toEqual(['report', 'theirs', 'x-ray', 'blood']);
    expect((await read())?.[0]).toMatchObject({ contentHash: 'sha256:new', localBlobKey: 'visit:report' });
    expect(await device.stores.encounters.getById('visit')).toMatchObject({ location: 'haras' });
  });

  it('are gone when another device has removed the last one, save those yet to be uploaded', async () => {
    await store([attachment('x-ray', onServer), attachment('blood', { localBlobKey: 'visit:blood' })]);
    await pull([]);
    // An empty list without a mark in fieldHlc removes nothing.
    expect(await read()).toHaveLength(2);

    // Anything still queued for the encounter would count as unsent and keep the attachments, as
    // in the case above.
    await device.stores.outbox.deleteMany((await device.stores.outbox.listAll()).map(({ id }) => id));
    await receive('encounters', { ...anEncounter({ id: 'visit' }), fieldHlc: { attachments: 'theirs' } });
    expect((await read())?.map(({ id }) => id)).toEqual(['blood']);
  });

  it('outlast the deletion of their encounter, which a later edit undoes', async () => {
    await store([attachment('blood', { localBlobKey: 'visit:blood' })]);
    // This deletion brings just the id and the times. If the row were replaced by that alone,
    // localBlobKey would be gone before the later version arrives.
    await receive('encounters', { id: 'visit', updatedAt: EARLIER, deletedAt: EARLIER }, 'delete');
    await pull([attachment('blood')]);

    expect(await read()).toMatchObject([{ localBlobKey: 'visit:blood' }]);
  });

  it('lose the file that another device replaced', async () => {
    await store([attachment('x-ray', { ...onServer, localBlobKey: 'visit:x-ray' })]);
    await pull([attachment('x-ray', { contentHash: 'sha256:new', size: 9 })]);

    // toMatchObject would let a leftover address or localBlobKey of the old file pass; toEqual
    // does not.
    expect(await read()).toEqual([attachment('x-ray', { contentHash: 'sha256:new', size: 9 })]);
  });
});
