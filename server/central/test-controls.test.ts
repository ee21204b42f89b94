/*
 * Checks the test controls from outside: planned faults hit only the named device, and the control
 * routes show stored records, received requests and reset tokens. The office meets a lost reply
 * and an error before its push succeeds, while the stable is left alone.
 */
import { expect, it } from 'vitest';
import { createCentralServer } from './server.ts';
import { TestDevice } from './test-device.ts';

it('disturbs one device’s calls and lets tests look into the server', async () => {
  const server = createCentralServer({ testControls: true, print: () => {} });
  const office = new TestDevice(server, 'office');
  const stable = new TestDevice(server, 'stable');
  await office.registerClinic('haras');
  await stable.signIn('ana@haras');
  const fault = { path: '/sync/push', deviceId: 'office' };
  // Neither fault gives a number of times, so each lasts for one call. They are used up in the
  // order added: first the drop, then the 500.
  await office.call('/test/faults', { ...fault, effect: 'drop' });
  await office.call('/test/faults', { ...fault, effect: 'fail', status: 500 });
  await office.call('/test/client-update', { deviceId: 'office', required: true });

  const client = { id: 'c1', updatedAt: '2026-03-05T11:00:00.000Z' };
  const events = [office.event('clients', client)];
  expect(await stable.push('animals', { ...client, id: 'a1' })).toMatchObject({ remoteRevision: '1' });
  await expect(office.request('/sync/push', { events })).rejects.toThrow();
  expect((await office.request('/sync/push', { events })).status).toBe(500);
  // The dropped call had already stored the event, and this third attempt still gets revision 1,
  // not 2, because the accepted event is answered from its receipt.
  expect(await office.call('/sync/push', { events })).toMatchObject({
    accepted: [{ remoteRevision: '1' }],
    clientUpdate: { required: true },
  });

  const { records } = await office.call(`/test/records?tenantId=${office.tenantId}`);
  // The animal comes first because the stable's push was handled before the office's.
  expect(records).toMatchObject([{ record: { id: 'a1' } }, { record: client }]);
  const { requests } = await office.call('/test/requests?deviceId=stable');
  expect(requests).toMatchObject([{ path: '/auth/login' }, { path: '/sync/push' }]);
  await office.call('/auth/password-reset/request', { login: 'ana@haras' });
  expect((await office.call('/test/reset-token?login=ana@haras')).token).toEqual(expect.any(String));
});
