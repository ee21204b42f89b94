/*
 * Tests how uploaded files are stored, addressed and given back. The first tests call the server
 * through test devices; the later ones open a real port, because the size limit and the path
 * prefix concern what arrives over HTTP. Uploads share one form, so one encoded key serves them
 * all.
 */
import { createServer } from 'node:http';
import { expect, it, onTestFinished } from 'vitest';
import { type CentralServer, createCentralServer } from './server.ts';
import { TestDevice } from './test-device.ts';

/**
 * The identifiers and the file name make up the storage key. The space and the accent in the name
 * are there to test its encoding.
 */
function attachment(content: string): FormData {
  const form = new FormData();
  form.set('file', new File([content], 'a.pdf'));
  form.set('encounterId', 'e1');
  form.set('attachmentId', 'a1');
  form.set('fileName', 'laudo da égua.pdf');
  form.set('mimeType', 'application/pdf');
  return form;
}
/**
 * The whole key is one encoded part of the address: a slash becomes %2F, a space %20, and "é" its
 * two UTF-8 bytes, %C3%A9.
 */
const encodedKey = 'encounters%2Fe1%2Fattachments%2Fa1%2Flaudo%20da%20%C3%A9gua.pdf';

it('gives an uploaded file back to its clinic only', async () => {
  const server = createCentralServer();
  const office = new TestDevice(server, 'office');
  const stranger = new TestDevice(server, 'stranger');
  await office.registerClinic('haras');
  await stranger.registerClinic('outra');

  expect(await office.call('/upload/encounter-attachment', attachment('%PDF'))).toEqual({
    storageKey: decodeURIComponent(encodedKey),
    publicUrl: `http://server/files/${encodedKey}`,
  });
  const file = await office.request(`/files/${encodedKey}`);
  expect(file.headers.get('Content-Type')).toBe('application/pdf');
  expect(await file.text()).toBe('%PDF');
  // Files are kept in a table for each clinic, so the same key finds nothing for another one: 404,
  // as if the file didn't exist.
  expect((await stranger.request(`/files/${encodedKey}`)).status).toBe(404);
  expect((await office.request('/upload/encounter-attachment', attachment(''))).status).toBe(400);
});

it('gives a file back whose type makes no sense', async () => {
  const office = new TestDevice(createCentralServer(), 'office');
  await office.registerClinic('haras');
  const form = attachment('%PDF');
  // A blob accepts only printable ASCII as its type and turns this one into an empty text, so the
  // server falls back to the upload's own type.
  form.set('mimeType', '文書');
  await office.call('/upload/encounter-attachment', form);
  expect(await (await office.request(`/files/${encodedKey}`)).text()).toBe('%PDF');
});

/** Gives its address. */
async function listen(central: CentralServer): Promise<string> {
  const server = createServer((request, response) => central.handle(request, response, { behind: '/sync' }));
  // Port 0 lets the system pick a free one, so tests that run at once don't collide.
  await new Promise<void>((resolve) => server.listen(0, 'localhost', resolve));
  onTestFinished(() => void server.close());
  const address = server.address();
  return `http://localhost:${typeof address === 'object' && address?.port}`;
}

it('refuses a request that would fill the memory', async () => {
  const origin = await listen(createCentralServer());
  // The body has 33,554,433 bytes, one more than 32 MiB. The refusal must still be JSON that a
  // device can read.
  const reply = await fetch(`${origin}/sync/auth/login`, {
    method: 'POST',
    body: new Uint8Array(2 ** 25 + 1),
  });
  expect(reply.status).toBe(413);
  expect(await reply.json()).toMatchObject({ success: false });
});

it('stands behind a path of the client’s own address', async () => {
  const central = createCentralServer();
  const office = new TestDevice(central, 'office');
  await office.registerClinic('haras');
  const origin = await listen(central);
  const headers = { 'X-Device-Key': office.deviceKey };

  // No Content-Type here: `fetch` adds it with the boundary that separates the form's fields.
  const upload = { method: 'POST', headers, body: attachment('%PDF') };
  const reply = await fetch(`${origin}/sync/upload/encounter-attachment`, upload);
  const { publicUrl } = await reply.json();
  // Behind a prefix the address has no origin, so the next request puts the current one in front.
  expect(publicUrl).toBe(`/sync/files/${encodedKey}`);
  expect(await (await fetch(origin + publicUrl, { headers })).text()).toBe('%PDF');
});
