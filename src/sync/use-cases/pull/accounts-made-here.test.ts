/*
 * Plays through a clinic's move from one device to a server and checks what reconcileUserRoster
 * does with the accounts made before it. Three people cover the cases: a master who registers the
 * clinic, a colleague who gets a second account under his login, and a locum whose login goes to
 * somebody else. The order of the steps matters, since the old accounts and their visits must
 * exist here before the server lists new accounts for the same logins.
 */
import { openIdentityDevice, PASSWORD } from '@tests/support/identity-device.ts';
import { anEncounter } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import type { User } from '@/identity/model/user.ts';

const ANA = { fullName: 'Ana Prado', login: 'ana@haras.example', password: PASSWORD };
/**
 * The id differs from the one he gets on the server below, so the two accounts can meet only
 * through their login.
 */
const BRUNO = { id: 'user_bruno_here', fullName: 'Bruno Sá', login: 'bruno@haras.example' };
const LOCUM = {
  id: 'user_locum_here',
  fullName: 'Carlos Lima',
  login: 'plantao@haras.example',
  crmv: '5150',
};
const SIGNATURE = { mimeType: 'image/png', content: 'data:image/png;base64,QW5h' };
const CLINIC = { tenantSlug: 'haras', tenantName: 'Haras', deviceId: 'device-1', crmvUf: '', crmvNumber: '' };
const DONE = expect.objectContaining({ ok: true });

it('leaves people their visits, registration and signature when the clinic gets its server', async () => {
  const device = await openIdentityDevice();
  const { firstMaster, authService, userAccounts, serverSignIn, surroundings, stores } = device;
  await firstMaster.createBootstrapMaster({ ...ANA, crmvUf: 'MG', crmvNumber: '12345' });
  const masterId = authService.getCurrentUserSnapshot()?.id ?? '';
  const signature = { ...SIGNATURE, uploadedAt: '' };
  expect(await userAccounts.updateManagedUser({ userId: masterId, signature })).toEqual(DONE);
  await device.addUser({ ...BRUNO, crmv: 'CRMV-MG 777', crmvUf: 'MG', crmvNumber: '777' });
  await device.addUser(LOCUM);
  const visit = (id: string, responsibleUserId: string, encounterNumber: string) =>
    stores.encounters.upsert(anEncounter({ id, responsibleUserId, encounterNumber }));
  await visit('first', masterId, 'ATD-2026-00001');
  await visit('draft', masterId, '');
  await visit('his', BRUNO.id, 'ATD-2026-00002');
  await visit('locum', LOCUM.id, 'ATD-2026-00003');

  expect(await serverSignIn.registerRemoteTenantMaster({ ...CLINIC, ...ANA })).toEqual(DONE);
  // The owner gives her colleague his account on another device, which doesn't know the one that he had.
  const office = device.otherDevice();
  await office.signIn(ANA.login, PASSWORD);
  const bruno = { ...BRUNO, id: 'user_bruno', role: 'user', roleCodes: ['veterinario'], password: PASSWORD };
  await office.call('/auth/users', bruno);
  // The login of Carlos Lima under another name: neither name is found in the other, so the
  // accounts count as two people's.
  const nextLocum = { id: 'user_diana', fullName: 'Diana Reis', login: LOCUM.login };
  await office.call('/auth/users', { ...nextLocum, password: PASSWORD });
  await surroundings.reconcileUserRoster();

  const listed: User[] = (await office.call('/auth/users')).users;
  const ana = listed.find(({ login }) => login === ANA.login);
  expect(ana).toMatchObject({ crmv: 'CRMV-MG 12345', signature: SIGNATURE });
  expect(listed.find(({ id }) => id === bruno.id)).toMatchObject({ crmv: 'CRMV-MG 777' });
  expect(listed.find(({ id }) => id === nextLocum.id)).toMatchObject({ crmvNumber: null });
  const vetOf = async (id: string) => (await stores.encounters.getById(id))?.responsibleUserId;
  const vets = [await vetOf('first'), await vetOf('draft'), await vetOf('his'), await vetOf('locum')];
  expect(vets).toEqual([ana?.id, ana?.id, bruno.id, LOCUM.id]);
  const waiting = (await stores.outbox.listPending()).map(({ aggregateId }) => aggregateId);
  // The draft changed hands too, but without a queued change; the locum's visit wasn't touched at
  // all.
  expect(waiting.sort()).toEqual(['first', 'his']);

  // Ana, Bruno and Diana as the server lists them, and Carlos, whose account stays; the former
  // accounts of Ana and Bruno are gone.
  expect(await stores.users.count()).toBe(4);
  // Taken away later, the signature doesn't come back from the account that she had.
  await userAccounts.updateManagedUser({ userId: ana?.id ?? '', signature: null });
  await surroundings.reconcileUserRoster();
  // The former account was removed at the handover, so learnFrom has nothing left to fill the gap
  // with.
  expect(await device.storedUser(ana?.id ?? '')).toMatchObject({ signature: null, crmv: 'CRMV-MG 12345' });
});
