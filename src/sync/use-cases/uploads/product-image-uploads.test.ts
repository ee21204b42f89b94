/*
 * Checks the upload of product images through a simulated device and server: which images are
 * sent, how the product is queued, and what becomes of an answer when the product changed during
 * the request. As with the photos, the server's answer is where a test makes that change.
 */
import { aProduct } from '@tests/support/records.ts';
import { openUploadingDevice, SERVER_COPY, type UploadingDevice } from '@tests/support/uploading-device.ts';
import { beforeEach, expect, it } from 'vitest';
import type { ProductAsset } from '@/catalog/model/product-record.ts';

const KEY = 'products:flunixin:asset:box:original';

let device: UploadingDevice;

beforeEach(async () => {
  device = await openUploadingDevice();
  device.files.set(KEY, new Blob(['box'], { type: 'image/png' }));
});

/**
 * Every image points to the one stored blob unless the test names another; called without images,
 * it empties the list.
 */
async function saveProduct(...assets: (Partial<ProductAsset> & { id: string })[]) {
  // Read as a product, each gets the fields that it lacks.
  const named = assets.map((asset) => ({ localBlobId: KEY, ...asset })) as ProductAsset[];
  await device.stores.products.upsert(aProduct({ id: 'flunixin', minimumStock: 1, assets: named }));
}

const readProduct = () => device.stores.products.getById('flunixin');

it('sends the images taken here and queues the product once for them all', async () => {
  // The third image names a blob that this device lacks, so it is neither sent nor changed.
  await saveProduct({ id: 'box' }, { id: 'label' }, { id: 'elsewhere', localBlobId: 'not here' });

  expect(await device.uploadImages()).toBe(2);

  const [stored] = await device.stores.products.list();
  const onServer = { remoteUrl: SERVER_COPY.publicUrl, syncStatus: 'synced' };
  expect(stored).toMatchObject({ syncStatus: 'pending_update', assets: [onServer, onServer, {}] });
  expect(stored?.assets[2]).not.toHaveProperty('remoteUrl');
  const queued = await device.stores.outbox.listAll();
  // Two uploads leave a single queued item, and it holds the product with both addresses.
  expect(queued.map((item) => item.payload.record)).toEqual([stored]);
  expect(await device.uploadImages()).toBe(0);
});

it('changes nothing but the image when the product was edited meanwhile', async () => {
  await saveProduct({ id: 'box' });
  device.server.answer = async () => {
    const product = await readProduct();
    // Spreading the product keeps its image, so the answer still finds it by id.
    if (product) await device.stores.products.upsert({ ...product, minimumStock: 5 });
    return Response.json(SERVER_COPY);
  };

  await device.uploadImages();

  expect(await readProduct()).toMatchObject({ minimumStock: 5, assets: [{ syncStatus: 'synced' }] });
});

it('does not bring back an image that was removed meanwhile', async () => {
  await saveProduct({ id: 'box' });
  device.server.answer = async () => {
    await saveProduct();
    return Response.json(SERVER_COPY);
  };

  // The upload went through, but with no image left to take the address it is not counted.
  expect(await device.uploadImages()).toBe(0);
  expect(await readProduct()).toMatchObject({ assets: [] });
});

it('tries an image again that the server refused', async () => {
  await saveProduct({ id: 'box' });
  device.server.answer = () => new Response('', { status: 413 });
  expect(await device.uploadImages()).toBe(0);
  expect(await readProduct()).toMatchObject({ assets: [{ syncStatus: 'failed' }] });
  // The failed status is stored here without queuing the product.
  expect(await device.stores.outbox.listAll()).toEqual([]);

  device.server.answer = () => Response.json(SERVER_COPY);
  expect(await device.uploadImages()).toBe(1);
});
