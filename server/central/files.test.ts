import { createServer } from 'node:http';
import { expect, it, onTestFinished } from 'vitest';
import { createCentralServer } from './server.ts';
import { TestDevice } from './test-device.ts';

function attachment(content: string): FormData {
  const form = new FormData();
  form.set('file', new File([content], 'a.pdf'));
  form.set('encounterId', 'e1');
  form.set('attachmentId', 'a1');
  form.set('fileName', 'laudo da égua.pdf');
  form.set('mimeType', 'application/pdf');
  return form;
}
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
  expect((await stranger.request(`/files/${encodedKey}`)).status).toBe(404);
  expect((await office.request('/upload/encounter-attachment', attachment(''))).status).toBe(400);
});

it('stands behind a path of the client’s own address', async () => {
  const central = createCentralServer();
  const office = new TestDevice(central, 'office');
  await office.registerClinic('haras');
  const server = createServer((request, response) => central.handle(request, response, { behind: '/sync' }));
  await new Promise<void>((resolve) => server.listen(0, 'localhost', resolve));
  onTestFinished(() => void server.close());
  const address = server.address();
  const origin = `http://localhost:${typeof address === 'object' && address?.port}`;
  const headers = { 'X-Device-Key': office.deviceKey };

  const upload = { method: 'POST', headers, body: attachment('%PDF') };
  const reply = await fetch(`${origin}/sync/upload/encounter-attachment`, upload);
  const { publicUrl } = await reply.json();
  expect(publicUrl).toBe(`/sync/files/${encodedKey}`);
  expect(await (await fetch(origin + publicUrl, { headers })).text()).toBe('%PDF');
});
