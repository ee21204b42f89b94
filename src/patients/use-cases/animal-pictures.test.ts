/*
 * Runs the picture finder on a map of blobs and a queue of server answers, and checks when it
 * reads again and what it shows. createPictures builds both, and its read helper turns a found
 * address back into the blob's text, or gives the status when there is none.
 */
import { expect, it, vi } from 'vitest';
import type { AnimalPhoto } from '../model/animal-photo.ts';
import { AnimalPictures } from './animal-pictures.ts';

const local: AnimalPhoto = {
  fileName: 'a.jpg',
  mimeType: 'image/jpeg',
  size: 3,
  updatedAt: '1',
  localBlobKey: 'animals:a:photo',
};

function createPictures(answers: (Blob | null)[] = []) {
  const files = new Map<string, Blob>();
  const getBlob = vi.fn(async (key: string) => files.get(key) ?? null);
  const waits: number[] = [];
  const pictures = new AnimalPictures({
    files: {
      photoBlobKey: (entityType, id) => `${entityType}:${id}:photo`,
      getBlob,
      putBlob: async (key, blob) => void files.set(key, blob),
      deleteBlob: async (key) => void files.delete(key),
    },
    // Each request takes the next answer, and an empty queue means the server has nothing.
    fetchBlobWithDeviceHeaders: async () => answers.shift() ?? null,
    wait: async (delayMs) => void waits.push(delayMs),
  });
  const read = async (photo: AnimalPhoto) => {
    const { url, status } = await pictures.find(photo);
    return url ? (await fetch(url)).text() : status;
  };
  return { pictures, read, getBlob, waits };
}

it('reads a picture once for all avatars, and again when it was replaced', async () => {
  const { pictures, read, getBlob } = createPictures();
  const { undo } = await pictures.replace('a', new Blob(['old']));
  // Replacing reads the former blob for its undo, and that call must not count below.
  getBlob.mockClear();
  expect(await Promise.all([read(local), read(local)])).toEqual(['old', 'old']);
  expect(getBlob).toHaveBeenCalledTimes(1);
  expect(pictures.peek(local)).toMatch(/^blob:/);

  await pictures.replace('a', new Blob(['new']));
  expect(pictures.peek(local)).toBeNull();
  expect(await read(local)).toBe('new');
  // Another window replaced it: only the record tells.
  expect(pictures.peek({ ...local, updatedAt: '2' })).toBeNull();
  // This undo belongs to the first replacement, before which nothing was stored, so it deletes the
  // blob instead of bringing 'old' back.
  await undo();
  expect(await read(local)).toBe('missing');
});

it('asks the server for what this device lacks, three times', async () => {
  const remote = { ...local, publicUrl: 'https://server/a.jpg' };
  const late = createPictures([null, null, new Blob(['late'])]);
  expect(await late.read(remote)).toBe('late');
  // Three requests have two pauses between them.
  expect(late.waits).toEqual([1000, 2000]);

  const never = createPictures();
  expect(await never.read(remote)).toBe('missing');
  expect(await never.read({ ...remote, content: 'data:text/plain,inline' })).toBe('inline');
});
