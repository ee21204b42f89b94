/*
 * Runs the animal photo queue against a simulated device and server, and checks what was sent,
 * what the record says afterwards and what was queued for sync. Many cases put their own code into
 * `device.server.answer`, which runs while the upload is under way, and so stage an edit, a
 * replacement or an abort at exactly that moment. Each test starts with a fresh device whose blob
 * store holds one picture under `KEY`.
 */
import { anAnimal } from '@tests/support/records.ts';
import { TEST_NOW } from '@tests/support/test-clinic.ts';
import { openUploadingDevice, SERVER_COPY, type UploadingDevice } from '@tests/support/uploading-device.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import type { AnimalPhoto } from '@/patients/model/animal-photo.ts';

const KEY = 'animals:estrela:photo';

let device: UploadingDevice;

beforeEach(async () => {
  device = await openUploadingDevice();
  // The text "picture" is 7 bytes long, the same as the default `size` in `saveAnimal`; the lookup
  // of a file that the record does not name depends on that match.
  device.files.set(KEY, new Blob(['picture'], { type: 'image/jpeg' }));
});

/**
 * Saving again replaces the whole photo: fields such as `uploadAttempts` or `storageKey` are gone
 * unless the caller passes them.
 */
async function saveAnimal(photo: Partial<AnimalPhoto>, name = 'Estrela') {
  const known = { fileName: 'a.jpg', mimeType: 'image/jpeg', size: 7, updatedAt: TEST_NOW };
  await device.stores.animals.upsert(anAnimal({ id: 'estrela', name, photo: { ...known, ...photo } }));
}

const readAnimal = () => device.stores.animals.getById('estrela');
const readPhoto = async () => (await readAnimal())?.photo;

it('stores where the server keeps the photo, and queues the animal', async () => {
  await saveAnimal({ uploadStatus: 'pending', localBlobKey: KEY });
  vi.setSystemTime('2026-03-10T13:05:00.000Z');

  expect(await device.uploadImages()).toBe(1);

  const [request] = device.server.requests;
  expect(request?.fields).toEqual({ file: 'picture', entityType: 'animals', entityId: 'estrela' });
  expect(request?.headers.get('X-Device-Key')).toBe('device-key');
  expect(await readPhoto()).toMatchObject({ ...SERVER_COPY, uploadStatus: 'uploaded', localBlobKey: KEY });
  const [item] = await device.stores.outbox.listAll();
  // The queued record must already carry the server's address and the new edit time, for this is
  // what other devices will get.
  expect(item?.payload.record).toMatchObject({
    updatedAt: '2026-03-10T13:05:00.000Z',
    photo: { ...SERVER_COPY, uploadStatus: 'uploaded' },
  });
  // A photo marked as uploaded is not sent a second time.
  expect(await device.uploadImages()).toBe(0);
});

it('tries a photo again at every sync, whatever the server said before', async () => {
  // Each call saves the photo anew, so the count of attempts starts from zero for the second
  // status.
  const statusesAfter = async (status: number) => {
    const seen: (string | undefined)[] = [];
    await saveAnimal({ uploadStatus: 'pending', localBlobKey: KEY });
    device.server.answer = () => new Response('não', { status });
    for (let sync = 0; sync < 4; sync += 1) {
      await device.uploadImages();
      seen.push((await readPhoto())?.uploadStatus);
    }
    return seen;
  };

  // The first two failures stay below the limit of 3 and leave the photo pending; the third
  // reaches it. The fourth request is still made, since "failed" does not end the attempts.
  expect(await statusesAfter(503)).toEqual(['pending', 'pending', 'failed', 'failed']);
  expect(await statusesAfter(413)).toEqual(Array(4).fill('failed_permanent'));
  // Four syncs for each of the two statuses make 8 requests: not even a permanent failure is
  // passed over.
  expect(device.server.requests).toHaveLength(8);
  expect(await readPhoto()).toMatchObject({
    uploadAttempts: 4,
    uploadError: 'Upload falhou com status 413: não',
  });
  // Failures are this device's own business and queue nothing for the server.
  expect(await device.stores.outbox.listAll()).toEqual([]);
});

it('keeps what was saved while the photo was on its way', async () => {
  await saveAnimal({ uploadStatus: 'pending', localBlobKey: KEY });
  device.server.answer = async () => {
    const animal = await readAnimal();
    // The edit keeps the photo with its attempt time, so the answer still belongs to it and is
    // stored beside the new name.
    await device.stores.animals.upsert(anAnimal({ ...animal, name: 'Estrela II' }));
    return Response.json(SERVER_COPY);
  };

  await device.uploadImages();

  expect(await readAnimal()).toMatchObject({ name: 'Estrela II', photo: { uploadStatus: 'uploaded' } });
});

it.each([
  ['waits', { uploadStatus: 'pending' }],
  [
    'is being sent from another window',
    { uploadStatus: 'uploading', lastUploadAttemptAt: '2026-03-10T12:58:00Z' },
  ],
] as const)(
  'sends a photo that replaced another one on its way and %s, under its own address',
  async (_, state) => {
    await saveAnimal({ uploadStatus: 'pending', localBlobKey: KEY });
    device.server.answer = async () => {
      device.files.set(KEY, new Blob(['new picture'], { type: 'image/jpeg' }));
      // The replacement either is not "uploading" or bears another attempt time than the one being
      // sent. Both must make the late answer void.
      await saveAnimal({ ...state, localBlobKey: KEY, size: 11 });
      return Response.json(SERVER_COPY);
    };

    // The server did accept the first picture, but no record took its address, so it does not
    // count as a success.
    expect(await device.uploadImages()).toBe(0);
    expect(await readPhoto()).not.toHaveProperty('storageKey');
    device.server.answer = () => Response.json({ ...SERVER_COPY, storageKey: 'new' });
    await device.uploadImages();

    expect(device.server.requests[1]?.fields['file']).toBe('new picture');
    expect(await readPhoto()).toMatchObject({ storageKey: 'new', uploadStatus: 'uploaded' });
  },
);

it('sends the photo that an animal has when its turn comes', async () => {
  const photo = { fileName: '', mimeType: '', size: 0, updatedAt: TEST_NOW, content: btoa('old') };
  // The picture of "baio" goes first; while it is on its way, the photo of "estrela" is exchanged,
  // after the list of animals was made.
  await device.stores.animals.upsert(anAnimal({ id: 'baio', photo }));
  await saveAnimal({ uploadStatus: 'pending', content: btoa('old') });
  device.server.answer = async () => {
    device.files.set(KEY, new Blob(['new picture'], { type: 'image/jpeg' }));
    await saveAnimal({ uploadStatus: 'pending', localBlobKey: KEY });
    // The answer replaces itself, so that the second request does not save the animal once more.
    device.server.answer = () => Response.json(SERVER_COPY);
    return Response.json(SERVER_COPY);
  };

  await device.uploadImages();

  expect(device.server.requests.map(({ fields }) => fields['file'])).toEqual(['old', 'new picture']);
});

it('does not send a photo twice when it outlasts its sync', async () => {
  await saveAnimal({ uploadStatus: 'pending', localBlobKey: KEY });
  device.server.answer = async () => {
    // At 121 seconds the attempt is older than the 61 at which an interrupted upload is taken up
    // below, yet the sync started inside the answer must send nothing.
    vi.setSystemTime(Date.parse(TEST_NOW) + 121_000);
    expect(await device.uploadImages()).toBe(0);
    return Response.json(SERVER_COPY);
  };

  expect(await device.uploadImages()).toBe(1);
  expect(device.server.requests).toHaveLength(1);
});

it('takes up a photo whose upload was interrupted, although the record no longer names its file', async () => {
  await saveAnimal({ uploadStatus: 'uploading', lastUploadAttemptAt: TEST_NOW });
  // One second short of a minute the upload may still be running; one second past it, it counts as
  // interrupted.
  vi.setSystemTime(Date.parse(TEST_NOW) + 59_000);
  expect(await device.uploadImages()).toBe(0);
  vi.setSystemTime(Date.parse(TEST_NOW) + 61_000);
  expect(await device.uploadImages()).toBe(1);
});

it('counts no attempt when the sync itself was told to end', async () => {
  await saveAnimal({ uploadStatus: 'pending', localBlobKey: KEY });
  device.server.answer = () => {
    // The signal is aborted before the request fails, which is how the queue tells an ended sync
    // from a bad connection.
    device.endSync();
    throw new DOMException('aborted', 'AbortError');
  };

  await device.uploadImages();

  expect(await readPhoto()).toMatchObject({ uploadStatus: 'pending' });
  expect(await readPhoto()).not.toHaveProperty('uploadAttempts');
});

it('leaves a new photo to the device that took it, and finds its own that came back', async () => {
  // The record says 9 bytes but the blob under the animal's key has 7, so it is another picture
  // and must not be sent in its place.
  await saveAnimal({ uploadStatus: 'pending', size: 9 });
  await device.uploadImages();
  expect(device.server.requests).toEqual([]);
  expect(await readPhoto()).toMatchObject({ uploadStatus: 'pending' });

  await saveAnimal({ uploadStatus: 'pending', size: 7 });
  expect(await device.uploadImages()).toBe(1);
});

it('moves the picture of an older record into the blob store before it sends it', async () => {
  device.files.clear();
  // The status says "uploaded", but a picture still held in the record makes the photo due again.
  await saveAnimal({ uploadStatus: 'uploaded', content: btoa('old picture') });

  expect(await device.uploadImages()).toBe(1);

  expect(device.server.requests[0]?.fields['file']).toBe('old picture');
  expect(await readPhoto()).toMatchObject({ localBlobKey: KEY, uploadStatus: 'uploaded' });
  expect(await readPhoto()).not.toHaveProperty('content');
});
