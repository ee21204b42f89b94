import { anAnimal, anEncounter, aProduct } from '@tests/support/records.ts';
import { openUploadingDevice, type UploadingDevice } from '@tests/support/uploading-device.ts';
import { beforeEach, expect, it } from 'vitest';
import type { ProductAsset } from '@/catalog/model/product-record.ts';
import type { EncounterAttachment } from '@/encounters/domain/model/attachment.ts';

let device: UploadingDevice;

beforeEach(async () => {
  device = await openUploadingDevice();
});

async function saveVisit(updatedAt: string, ...attachments: Partial<EncounterAttachment>[]) {
  // Reading the encounter bears with attachments that lack fields, as older ones do.
  const stored = attachments as EncounterAttachment[];
  await device.stores.encounters.upsert(anEncounter({ id: updatedAt, updatedAt, attachments: stored }));
}

async function saveProduct(name: string, ...assets: Partial<ProductAsset>[]) {
  await device.stores.products.upsert(aProduct({ id: name, name, assets: assets as ProductAsset[] }));
}

it('counts the files that would be lost with the data of this device', async () => {
  device.files.set('here', new Blob(['file']));
  const photo = { fileName: '', mimeType: '', size: 4, updatedAt: '' };
  for (const known of [
    { uploadStatus: 'pending', localBlobKey: 'here' },
    { uploadStatus: 'uploading', localBlobKey: 'here', lastUploadAttemptAt: new Date().toISOString() },
    { uploadStatus: 'uploaded', localBlobKey: 'here', storageKey: 'a' },
    { uploadStatus: 'pending' },
  ] as const) {
    await device.stores.animals.upsert(anAnimal({ photo: { ...photo, ...known } }));
  }
  await saveProduct('Flunixin', { id: 'a', localBlobId: 'here' }, { id: 'b', localBlobId: 'elsewhere' });
  await saveVisit(
    '2026-03-01',
    { id: 'new', localBlobKey: 'here' },
    { id: 'inline', content: 'AAAA' },
    { id: 'lost', localBlobKey: 'gone', uploadStatus: 'failed' },
    { id: 'refused', localBlobKey: 'here', uploadStatus: 'failed_permanent' },
  );
  const { profile } = device.company;
  const logo = { fileName: '', mimeType: 'image/png', size: 4, content: 'data:,', updatedAt: '' };
  device.company.profile = { ...profile, logoA: logo, logoB: { ...logo, remoteUrl: 'https://a' } };

  expect(await device.missingFiles.countUnsentFiles()).toBe(2 + 1 + 2 + 1);
});

it('lists the latest attachments that failed, and says whether they must be chosen again', async () => {
  for (let day = 10; day < 23; day += 1) {
    await saveVisit(`2026-03-${day}`, { id: 'a', uploadStatus: 'failed', localBlobKey: 'a' });
  }
  await saveVisit(
    '2026-03-30',
    { id: 'sent', uploadStatus: 'uploaded' },
    { id: 'lost', uploadStatus: 'failed_permanent' },
    { id: 'refused', uploadStatus: 'failed_permanent', localBlobKey: 'a', uploadError: 'Arquivo vazio.' },
  );

  const issues = await device.missingFiles.listFailedEncounterAttachments();

  expect(issues.map(({ updatedAt }) => updatedAt.slice(-2)).join(' ')).toBe(
    '30 30 22 21 20 19 18 17 16 15 14 13',
  );
  expect(issues.slice(0, 3)).toMatchObject([
    { attachmentId: 'lost', needsReattach: true, uploadError: '' },
    { attachmentId: 'refused', needsReattach: false, uploadError: 'Arquivo vazio.' },
    { attachmentId: 'a', needsReattach: false },
  ]);
});

it('lists first the product images that this device can’t send', async () => {
  device.files.set('here', new Blob(['file']));
  await saveProduct('Ácido', { id: 'a', localBlobId: 'here' }, { id: 'b', remoteUrl: 'https://a' });
  await saveProduct(
    'Vacina',
    { id: 'c', storageKey: 'c' },
    { id: 'd', localBlobId: 'x', mimeType: 'application/pdf' },
  );
  await saveProduct('Dipirona', { id: 'e', localBlobId: 'elsewhere' });

  const issues = await device.missingFiles.listProductImagesPendingUpload();

  expect(issues.map(({ assetId, podeSubirDaqui }) => [assetId, podeSubirDaqui])).toEqual([
    ['e', false],
    ['c', false],
    ['a', true],
  ]);
  expect(await device.missingFiles.countProductPhotosPendingUpload()).toEqual({
    semCopia: 2,
    podemSubirDaqui: 1,
  });
});
