import { openUploadingDevice } from '@tests/support/uploading-device.ts';
import { expect, it } from 'vitest';
import { clearDeviceKey, getOrCreateDeviceId } from '@/platform/device-values.ts';
import { DEFAULT_SYNC_SERVER_ORIGIN } from '../server-api/base-address.ts';
import { fetchBlobWithDeviceHeaders } from './file-requests.ts';

const OWN_FILE = `${DEFAULT_SYNC_SERVER_ORIGIN}/files/a`;

it.each([
  [OWN_FILE, 'device-key'],
  [`${DEFAULT_SYNC_SERVER_ORIGIN}.example.com/files/a`, null],
  ['https://example.com/files/a', null],
  ['http://sync.ostrel-vidoda.invalid/files/a', null],
])('shows the device key only to the clinic’s own server: %s', async (address, deviceKey) => {
  const { server } = await openUploadingDevice();
  server.answer = () => new Response('file');

  expect(await (await fetchBlobWithDeviceHeaders(address))?.text()).toBe('file');

  expect(server.requests[0]?.headers.get('X-Device-Key')).toBe(deviceKey);
});

it('tells nobody the device’s id without its key', async () => {
  const { server } = await openUploadingDevice();
  getOrCreateDeviceId();
  clearDeviceKey();
  await fetchBlobWithDeviceHeaders(OWN_FILE);
  expect([...(server.requests[0]?.headers.keys() ?? [])]).toEqual([]);
});

it.each(['', 'ftp://example.com/a', 'https://ana:senha@example.com/a', 'javascript:alert(1)', 'https://'])(
  'asks nobody for "%s"',
  async (address) => {
    const { server } = await openUploadingDevice();
    expect(await fetchBlobWithDeviceHeaders(address)).toBeNull();
    expect(server.requests).toEqual([]);
  },
);

it.each([
  ['a refusal', () => new Response('não', { status: 403 })],
  ['an empty file', () => new Response('')],
  ['no connection', () => Promise.reject(new TypeError('Failed to fetch'))],
])('gives no file for %s', async (_what, answer) => {
  const { server } = await openUploadingDevice();
  server.answer = answer;
  expect(await fetchBlobWithDeviceHeaders(OWN_FILE)).toBeNull();
});
