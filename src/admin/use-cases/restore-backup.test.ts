import type { ClinicContainer } from '@tests/support/clinic-container.ts';
import { aClient, anAnimal, anEncounter, aProduct, aUserWho } from '@tests/support/records.ts';
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import { orRefuse } from '@/lib/refusal.ts';
import {
  getStoredTenantId,
  isLinkedToServer,
  readLocalDeviceKey,
  setDeviceKey,
  setStoredTenantId,
} from '@/platform/device-values.ts';
import {
  deleteBlob,
  getBlob,
  getStoredBlob,
  listBlobKeys,
  putBlob,
  putStoredBlob,
} from '@/store/blob-store.ts';
import { getDatabase } from '@/store/database.ts';
import type { BackupContents, LockedBackup } from '../model/backup-contents.ts';

vi.mock('@/store/blob-store.ts', async (importOriginal) => {
  const actual = await importOriginal<typeof import('@/store/blob-store.ts')>();
  return { ...actual, getStoredBlob: vi.fn(actual.getStoredBlob) };
});

const PASSPHRASE = 'cavalo bom de sela';
/** What browsers say of a file whose content they lost. */
const LOST = new DOMException('The requested file could not be read', 'NotReadableError');

/** The same page over an empty device. */
async function openDevice(): Promise<ClinicContainer> {
  stubStringStorage();
  const clinic = await openTestClinic();
  for (const key of await listBlobKeys()) await deleteBlob(key);
  const user = aUserWho('backup.record.export', 'backup.record.restore');
  vi.spyOn(clinic.authService, 'getCurrentUserSnapshot').mockReturnValue(user);
  return clinic;
}

let clinic: ClinicContainer;
beforeEach(async () => {
  clinic = await openDevice();
});

async function exportBackup(): Promise<Blob> {
  return orRefuse(await clinic.backupExport.execute({ passphrase: PASSPHRASE, companyName: '' })).file;
}

async function lock(file: Blob): Promise<LockedBackup> {
  const opened = await clinic.backupRestore.open(file);
  if (!('locked' in opened)) throw new Error('Not protected');
  return opened.locked;
}

async function restore(contents: BackupContents) {
  const prepared = orRefuse(await clinic.backupRestore.prepare(contents));
  return { ...prepared, ...orRefuse(await clinic.backupRestore.run(prepared)) };
}

it('brings a clinic with its files to another device, for whoever knows the password', async () => {
  const photo = Uint8Array.from({ length: 70_001 }, (_, index) => index % 256);
  await putBlob('photo', new Blob([photo], { type: 'image/png' }));
  await putBlob('report', new Blob(['laudo'], { type: 'application/pdf' }));
  await clinic.clients.upsert(
    aClient({ id: 'ana', notes: 'Égua "Estrela"\\\n— 100%', normalizedSearch: 'ana souza' }),
  );
  await clinic.animals.upsert(
    anAnimal({ id: 'estrela', clientId: 'ana', normalizedSearch: 'estrela ana souza equino' }),
  );
  const rows = {
    stay: { key: 'internacao:hospitalizations:v1:1', value: { id: '1' }, updatedAt: '2026-01-01' },
    cursor: { key: 'syncCursor', value: '77', updatedAt: '2026-01-01' },
  };
  await getDatabase().appState.bulkPut(Object.values(rows));
  const [clients, animals] = [await getDatabase().clients.toArray(), await getDatabase().animals.toArray()];
  const file = await exportBackup();

  clinic = await openDevice();
  await clinic.clients.upsert(aClient({ id: 'bia' }));
  const locked = await lock(file);
  await expect(locked.unlock('cavalo ruim de sela')).rejects.toThrow(
    'Não foi possível desbloquear o backup. Verifique a senha informada.',
  );
  await restore(await locked.unlock(` ${PASSPHRASE} `));

  expect(await getDatabase().clients.toArray()).toEqual(clients);
  expect(await getDatabase().animals.toArray()).toMatchObject(animals);
  expect(await getDatabase().appState.toArray()).toMatchObject([{ key: rows.stay.key, value: { id: '1' } }]);
  expect(new Uint8Array((await (await getBlob('photo'))?.arrayBuffer()) ?? [])).toEqual(photo);
  expect(await getBlob('report')).toMatchObject({ type: 'application/pdf', size: 5 });
});

it('opens no file in which somebody changed a byte', async () => {
  await clinic.clients.upsert(aClient({ id: 'ana' }));
  const text = await (await exportBackup()).text();
  const place = text.lastIndexOf('"') - 400;
  const changed = text.slice(0, place) + (text[place] === 'A' ? 'B' : 'A') + text.slice(place + 1);
  await expect((await lock(new Blob([changed]))).unlock(PASSPHRASE)).rejects.toThrow(
    'Não foi possível desbloquear o backup.',
  );
});

it('backs up all but the files that can’t be read, and names them as people do', async () => {
  await clinic.animals.upsert({
    ...anAnimal({ id: 'estrela' }),
    photo: { fileName: 'estrela.png', localBlobKey: 'animal', mimeType: 'image/png', size: 4, updatedAt: '' },
  });
  await getDatabase()
    .table('products')
    .put({ id: 'soro', assets: [{ id: 'asset', localBlobId: 'bottle', fileNameOriginal: 'soro.jpg' }] });
  for (const key of ['animal', 'bottle', 'report']) await putBlob(key, new Blob([key]));
  vi.mocked(getStoredBlob).mockRejectedValueOnce(LOST).mockRejectedValueOnce(LOST);
  const exported = orRefuse(await clinic.backupExport.execute({ passphrase: PASSPHRASE, companyName: '' }));
  expect(exported.unreadable).toEqual(['estrela.png', 'soro.jpg']);
  const { meta, files } = await (await lock(exported.file)).unlock(PASSPHRASE);
  expect(files.map(({ key }) => key)).toEqual(['report']);
  expect(meta.totalRecords).toBe(3);

  clinic = await openDevice();
  const contents = await (await lock(exported.file)).unlock(PASSPHRASE);
  const { losses } = orRefuse(await clinic.backupRestore.prepare(contents));
  expect(losses).toEqual([{ label: 'Arquivos de anexo', count: 2 }]);
});

it('brings back a file whose content the browser has lost since', async () => {
  await putBlob('photo', new Blob(['foto']));
  const stored = await getStoredBlob('photo');
  const file = await exportBackup();
  const contents = await (await lock(file)).unlock(PASSPHRASE);
  if (stored) await putStoredBlob({ ...stored, blob: new Blob(['????']) });
  vi.mocked(getStoredBlob).mockRejectedValueOnce(LOST);
  await restore(contents);
  expect(await (await getBlob('photo'))?.text()).toBe('foto');
});

it('leaves the clinic and its files as they were when the write fails', async () => {
  await putBlob('photo', new Blob(['nova']));
  const file = await exportBackup();
  clinic = await openDevice();
  setStoredTenantId('clinic');
  setDeviceKey('key');
  await clinic.clients.upsert(aClient({ id: 'bia' }));
  const contents = await (await lock(file)).unlock(PASSPHRASE);
  const prepared = orRefuse(await clinic.backupRestore.prepare(contents));
  // No key for the database.
  prepared.rows.stockLocations.push({ id: { broken: true } });

  await expect(clinic.backupRestore.run(prepared)).rejects.toThrow('Restore falhou em stockLocations');
  expect(await getDatabase().clients.toCollection().primaryKeys()).toEqual(['bia']);
  expect(await listBlobKeys()).toEqual([]);
  expect(getStoredTenantId()).toBe('clinic');
});

it('ties the device to its clinic again when the page was closed in the middle', async () => {
  const file = await exportBackup();
  const contents = await (await lock(file)).unlock(PASSPHRASE);
  setStoredTenantId('clinic');
  setDeviceKey('key');
  await clinic.deviceRelease.begin();
  expect(isLinkedToServer()).toBe(false);
  await clinic.deviceRelease.undo();
  expect([getStoredTenantId(), readLocalDeviceKey()]).toEqual(['clinic', 'key']);

  expect((await restore({ ...contents, tenantId: 'other' })).isOtherClinic).toBe(true);
  await clinic.deviceRelease.undo();
  expect(isLinkedToServer()).toBe(false);
});

it('sends what the lost device had not sent, and counts no sale twice', async () => {
  const records = clinic;
  setStoredTenantId('clinic');
  const product = aProduct({ id: 'soro', syncStatus: 'synced' });
  await records.products.putVersion(product);
  await records.products.upsert({ ...product, salePrice: 12 });
  await records.encounters.upsert(anEncounter({ id: 'visit' }));
  const database = getDatabase();
  const change = (aggregateType: string, aggregateId: string, status: string, baseRevision: string) => ({
    ...{
      id: aggregateId,
      type: `sync.${aggregateType}.upsert`,
      eventType: 'upsert',
      payload: { record: {} },
    },
    ...{ aggregateType, aggregateId, status, baseRevision, dedupeKey: aggregateId, retryCount: 9 },
    ...{ createdAt: '2026-01-01', updatedAt: '2026-01-01' },
  });
  await database
    .table('outbox')
    .bulkPut([
      change('products', 'soro', 'pending', '4'),
      change('encounters', 'visit', 'dead_letter', '4'),
      change('charges', 'bill', 'dead_letter', '4'),
      change('clients', 'ana', 'synced', '4'),
    ]);
  const file = await exportBackup();

  clinic = await openDevice();
  await restore(await (await lock(file)).unlock(PASSPHRASE));
  const waiting = await clinic.outbox.listAll();
  expect(waiting).toHaveLength(3);
  for (const joined of ['visit', 'bill']) {
    expect(waiting.find(({ aggregateId }) => aggregateId === joined)).toMatchObject({
      status: 'pending',
      baseRevision: '0',
      retryCount: 0,
    });
  }
  expect(waiting.find(({ aggregateId }) => aggregateId === 'soro')).not.toHaveProperty('baseRevision');
  expect(await clinic.products.readAtServer('soro')).toMatchObject({
    version: { salePrice: product.salePrice },
    sent: {},
  });
});
