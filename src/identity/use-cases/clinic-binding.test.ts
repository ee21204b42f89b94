/*
 * Tests how a device gets tied to a clinic, through the sign-in and first-master calls and not
 * through `ClinicBinding` itself. In three of the tests a second device first registers a clinic
 * that employs Tati, and the device under test then makes its own local master before it meets
 * that clinic. What counts is who can sign in afterwards, and whether tenant id and device key are
 * stored.
 */
import { type IdentityDevice, openIdentityDevice, PASSWORD } from '@tests/support/identity-device.ts';
import { aClient } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { getStoredTenantId, readLocalDeviceKey } from '@/platform/device-values.ts';

const TATI = 'tati@aurora.example';
const MASTER = { fullName: 'Quem chegou', crmvUf: '', crmvNumber: '', password: PASSWORD };

/** Tati works at the reception of a clinic; its other device is the office's. */
async function employTati(device: IdentityDevice): Promise<void> {
  const office = device.otherDevice();
  await office.registerClinic('aurora', 'ana@aurora.example');
  const tati = { id: 'user_tati', fullName: 'Tati', login: TATI, role: 'user', roleCodes: ['recepcao'] };
  expect(await office.call('/auth/users', { ...tati, password: PASSWORD })).toMatchObject({ success: true });
}

const signInOf = (login: string) => ({ login, password: PASSWORD, deviceId: 'device-1' });
const AS_RECEPTIONIST = { ok: true, context: { user: { id: 'user_tati', roleCodes: ['recepcao'] } } };
/**
 * Needs both values: with only one of them stored the device still counts as unbound.
 */
const isBound = () => getStoredTenantId() !== null && readLocalDeviceKey() !== null;

it('lets no master of an own making into the clinic that comes to the device later', async () => {
  const device = await openIdentityDevice();
  const { firstMaster, serverSignIn, localSignIn } = device;
  await employTati(device);
  expect(await firstMaster.createBootstrapMaster({ ...MASTER, login: 'eu' })).toMatchObject({ ok: true });
  expect(await serverSignIn.loginExistingAccount(signInOf(TATI))).toMatchObject(AS_RECEPTIONIST);
  expect(await localSignIn.login('eu', PASSWORD)).toMatchObject({ ok: false });
  expect(await localSignIn.login(TATI, PASSWORD)).toMatchObject(AS_RECEPTIONIST);
});

it('gives whoever made an account here the rights that the clinic gives under the same login', async () => {
  const device = await openIdentityDevice();
  const { firstMaster, localSignIn } = device;
  await employTati(device);
  // Same login as Tati's, but an account with an id of its own. The next sign-in finds no device
  // key, asks the server and gets `user_tati` back; as the ids differ, the clinic's account is
  // stored and signed in.
  await firstMaster.createBootstrapMaster({ ...MASTER, login: TATI });
  expect(await localSignIn.login(TATI, PASSWORD)).toMatchObject(AS_RECEPTIONIST);
  expect(isBound()).toBe(true);
  // Now the key is there, so provisioning returns early and the rights come from what this device
  // stored.
  expect(await localSignIn.login(TATI, PASSWORD)).toMatchObject(AS_RECEPTIONIST);
});

it('gives a new master no key that an earlier clinic left', async () => {
  const device = await openIdentityDevice();
  // No business records are here, so creating the master must release both values.
  device.texts.set('erp:sync:device-key', 'left').set('erp:sync:tenant-id', 'left');
  await device.firstMaster.createBootstrapMaster({ ...MASTER, login: 'eu' });
  expect([getStoredTenantId(), readLocalDeviceKey()]).toEqual([null, null]);
});

it('lets only its own master take a device’s records to a clinic', async () => {
  const device = await openIdentityDevice();
  const { firstMaster, serverSignIn, stores, otherDevice } = device;
  await employTati(device);
  await firstMaster.createBootstrapMaster({ ...MASTER, login: 'dona@haras.example' });
  // This one record is what the refusals below protect.
  await stores.clients.upsert(aClient());

  const refused = { ok: false, message: expect.stringMatching(/^Este aparelho guarda dados/) };
  expect(await serverSignIn.loginExistingAccount(signInOf(TATI))).toEqual(refused);
  const clinic = { tenantSlug: 'haras', tenantName: 'Haras', ...MASTER, deviceId: 'device-1' };
  const register = (login: string, password = PASSWORD) =>
    serverSignIn.registerRemoteTenantMaster({ ...clinic, login, password });
  expect(await register('intruso@haras.example')).toEqual(refused);
  // The right login alone is not enough: the password must be the local master's, too.
  expect(await register('dona@haras.example', 'um palpite')).toEqual(refused);
  expect(isBound()).toBe(false);
  // The refusal came before the server created anything, so this login is unknown there.
  expect(await otherDevice().signIn('intruso@haras.example')).toMatchObject({ success: false });

  expect(await register('dona@haras.example')).toMatchObject({ ok: true });
  expect(isBound()).toBe(true);
  // Binding to a first clinic wipes nothing.
  expect(await stores.clients.count()).toBe(1);
});
