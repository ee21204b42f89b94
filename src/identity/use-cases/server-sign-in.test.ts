/*
 * Runs the sign-in through the server against a test device and a second device that plays the
 * other clinics. The tests follow what the device holds before and after: clinic id, device key,
 * accounts and recorded events. They cover the first registration, the change to another clinic
 * with and without unsent work, the password reset with a second factor, and the merging of
 * second-factor fields. Most start from `openRegisteredDevice`, which leaves the device tied to
 * one clinic while the server knows two.
 */
import { readAuthenticator } from '@tests/support/authenticator.ts';
import { type IdentityDevice, openIdentityDevice, PASSWORD } from '@tests/support/identity-device.ts';
import { expect, it, vi } from 'vitest';
import { getStoredTenantId, readLocalDeviceKey } from '@/platform/device-values.ts';
import { isCriticalRestoreInProgress } from '@/platform/restore-marker.ts';
import { toTotpFields } from '../model/server-account.ts';
import { computeTotp, totpTimeStep } from './one-time-codes.ts';

/**
 * The blanks around the slug are there for the registration to trim. `crmvUf` and `crmvNumber`
 * come back joined as 'CRMV-SP 1234' in the first test.
 */
const CLINIC = {
  tenantSlug: ' aurora ',
  tenantName: 'Clínica Aurora',
  fullName: 'Ana Souza',
  login: 'ana@aurora.example',
  password: PASSWORD,
  crmvUf: 'SP',
  crmvNumber: '1234',
  deviceId: 'device-1',
};

/** Bia's clinic, made on another device with the same password. */
const BIA = { login: 'bia@haras.example', password: PASSWORD, deviceId: 'device-1' };

/**
 * Bia's clinic is registered from the other device, so this one stays tied to Ana's and has seen
 * nothing of Bia.
 */
async function openRegisteredDevice() {
  const device = await openIdentityDevice();
  expect(await device.serverSignIn.registerRemoteTenantMaster(CLINIC)).toMatchObject({ ok: true });
  await device.otherDevice().registerClinic('haras', BIA.login);
  return device;
}

/**
 * A function, because the binding changes during a test. Gives the clinic's id and the device key;
 * either is null when the device has none.
 */
const bindingOf = () => [getStoredTenantId(), readLocalDeviceKey()];
/**
 * The text is put together in `confirmRemotePasswordReset`. `requiresTotp` tells the screen to ask
 * for a code.
 */
const CODE_WANTED = {
  ok: false,
  message: 'Senha redefinida. Entre com a nova senha e o código do aplicativo autenticador.',
  requiresTotp: true,
};
/**
 * The 1 matters: a queued change and an undecided conflict each have to count as one piece of
 * waiting work.
 */
const BLOCKED = /^Este aparelho tem 1 alteração ainda não sincronizada da clínica anterior\./;

it('ties a new device to the clinic and lets its people in without a network afterwards', async () => {
  const { localSignIn, stores } = await openRegisteredDevice();
  // Cut off after the registration, so this login can rest only on what the registration kept on
  // the device.
  vi.stubGlobal('fetch', () => Promise.reject(new Error('offline')));
  expect(await localSignIn.login(CLINIC.login, PASSWORD)).toMatchObject({
    ok: true,
    context: { user: { role: 'master', roleCodes: ['system_master'], crmv: 'CRMV-SP 1234' } },
  });
  expect(await stores.users.count()).toBe(1);
});

// Each row writes one thing that a wipe would lose. Both have to block the switch with the same
// message.
it.each<[string, (device: IdentityDevice) => Promise<unknown>]>([
  ['changes', (device) => device.queueChange()],
  [
    'a text that waits for a choice',
    ({ syncConflictStore }) =>
      syncConflictStore.record({
        ...{ aggregateType: 'clients', aggregateId: 'client_1', remoteRecord: {} },
        localRecord: { notes: 'Portão verde', fieldHlc: { ':device-1': '1' } },
      }),
  ],
])('keeps clinic, key and records while another clinic would take %s with it', async (_, write) => {
  const device = await openRegisteredDevice();
  const { serverSignIn, stores, eventTypes, otherDevice } = device;
  await write(device);
  // Read after the write, so that the later comparison covers the sign-in and the registration
  // alone.
  const before = bindingOf();

  const signIn = await serverSignIn.loginExistingAccount(BIA);
  expect(signIn).toEqual({ ok: false, message: expect.stringMatching(BLOCKED) });
  const registration = { ...CLINIC, tenantSlug: 'nova', login: 'caio@nova.example' };
  // The same refusal as for the sign-in, though here it comes from the check that runs before the
  // server is asked.
  expect(await serverSignIn.registerRemoteTenantMaster(registration)).toEqual(signIn);

  expect(bindingOf()).toEqual(before);
  expect(await stores.users.count()).toBe(1);
  // A refused switch still leaves a trace on the device.
  expect(await eventTypes()).toContain('security.auth.tenant_switch_blocked');
  // The server was not even asked to create the clinic.
  expect(await otherDevice().signIn('caio@nova.example')).toMatchObject({ success: false });
});

it('makes room for another clinic once everything was sent', async () => {
  const device = await openRegisteredDevice();
  const { serverSignIn, surroundings, stores, eventTypes } = device;
  const [tenantId, deviceKey] = bindingOf();
  const heldStill: boolean[] = [];
  // Notes whether the restore marker is up at the moment the running cycles are stopped.
  surroundings.stopRunningCycles.mockImplementation(async () => {
    heldStill.push(isCriticalRestoreInProgress());
  });

  expect(await serverSignIn.loginExistingAccount(BIA)).toMatchObject({ ok: true });

  // The new id must be a text that doesn't contain the old one, so null would fail too.
  expect(bindingOf()).toEqual([expect.not.stringMatching(`${tenantId}`), expect.any(String)]);
  expect(readLocalDeviceKey()).not.toBe(deviceKey);
  // Ana's account is gone with her clinic's data, and Bia's was written after the wipe.
  expect((await stores.users.list()).map(({ login }) => login)).toEqual([BIA.login]);
  expect(await stores.roles.list()).toHaveLength(7);
  expect(await eventTypes()).toContain('security.auth.tenant_switch_wiped_local_data');
  // `[true]` means that the cycles were stopped once, with the marker already up. The false says
  // that it was taken down again at the end.
  expect([heldStill, isCriticalRestoreInProgress()]).toEqual([[true], false]);
  expect(surroundings.forgetCachedValues).toHaveBeenCalled();
});

it('counts again right before it wipes', async () => {
  const device = await openRegisteredDevice();
  const before = bindingOf();
  // Nothing waits when the sign-in starts; the change arrives while the cycles are being stopped.
  // A count taken only before that moment would miss it and the wipe would lose it.
  device.surroundings.stopRunningCycles.mockImplementation(() => device.queueChange());
  expect(await device.serverSignIn.loginExistingAccount(BIA)).toMatchObject({ ok: false });
  expect(bindingOf()).toEqual(before);
  expect(await device.stores.users.count()).toBe(1);
});

it('follows no other clinic at a local sign-in', async () => {
  const { localSignIn, addUser, texts } = await openRegisteredDevice();
  await addUser({ login: BIA.login });
  // Takes the key away so that a key fetched by one of the sign-ins below can be seen.
  texts.delete('erp:sync:device-key');
  const [tenantId] = bindingOf();
  expect(await localSignIn.login(BIA.login, PASSWORD)).toMatchObject({ ok: true });
  // Bia gets in with her local account, but the server knows her under another clinic. The device
  // keeps its clinic and takes no key from hers.
  expect(bindingOf()).toEqual([tenantId, null]);
  expect(await localSignIn.login(CLINIC.login, PASSWORD)).toMatchObject({ ok: true });
  // Ana belongs to the clinic of this device, so her sign-in does bring a key back.
  expect(bindingOf()).toEqual([tenantId, expect.any(String)]);
});

it('resets a password without lifting the second factor or another clinic’s protection', async () => {
  const device = await openRegisteredDevice();
  const { serverSignIn, authService, twoStepVerification, resetTokens } = device;
  const { secret } = twoStepVerification.beginTotpSetup(CLINIC.login);
  // Computed at each call, because the clock is moved on further down.
  const codeOfNow = () => computeTotp(secret, totpTimeStep(Date.now()));
  const setup = await twoStepVerification.confirmTotpSetup(secret, await codeOfNow(), PASSWORD);
  expect(setup).toMatchObject({ ok: true });
  await authService.logout();

  const reset = async (login: string) => {
    await serverSignIn.requestRemotePasswordReset({ login });
    // The latest token, with blanks around it as after a careless paste; the reset has to trim
    // them.
    const token = ` ${resetTokens.at(-1)} `;
    return serverSignIn.confirmRemotePasswordReset({
      token,
      newPassword: 'nova-senha',
      deviceId: 'device-1',
    });
  };
  expect(await reset(CLINIC.login)).toMatchObject(CODE_WANTED);
  expect(authService.getCurrentContext()).toBeNull();
  // The setup has used up the code of the current time step. Thirty seconds later a new step
  // begins, whose code hasn't been used.
  vi.setSystemTime(Date.now() + 30_000);
  const signIn = { login: CLINIC.login, password: 'nova-senha', deviceId: 'device-1' };
  expect(await serverSignIn.loginExistingAccount(signIn)).toMatchObject({ requiresTotp: true });
  const withCode = { ...signIn, totpCode: await codeOfNow() };
  expect(await serverSignIn.loginExistingAccount(withCode)).toMatchObject({ ok: true });

  await device.queueChange();
  const before = bindingOf();
  // The password has changed at the server by now, so the message says that first and then why the
  // device can't enter Bia's clinic.
  expect(await reset(BIA.login)).toEqual({
    ok: false,
    message: expect.stringMatching(/^Senha redefinida\. Este aparelho tem 1 /),
  });
  expect(bindingOf()).toEqual(before);
});

it('keeps nothing of the clinic before the second step, though the server answers a reset with all of it', async () => {
  const { serverSignIn, stores, otherDevice } = await openIdentityDevice();
  const owner = otherDevice();
  const wholeSession = await owner.registerClinic('haras', BIA.login);
  const secret = 'GEZDGNBVGY3TQOJQGEZDGNBVGY3TQOJQ';
  const enrollment = { password: PASSWORD, secret, code: readAuthenticator(secret) };
  expect(await owner.call('/auth/totp/enroll', enrollment)).toEqual({ success: true });
  // Kept before the stub replaces it; a stub that called the global `fetch` would call itself.
  const { fetch } = globalThis;
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) =>
    url.endsWith('/password-reset/confirm') ? Response.json(wholeSession) : fetch(url, init),
  );
  // The stub answers the reset, so the server never changes the password. `newPassword` therefore
  // equals the real one, or the sign-in that follows would fail before it reached the second step.
  const reset = { token: 'from-the-mail', newPassword: PASSWORD, deviceId: 'device-1' };
  expect(await serverSignIn.confirmRemotePasswordReset(reset)).toEqual(CODE_WANTED);
  expect([bindingOf(), await stores.users.count()]).toEqual([[null, null], 0]);
});

it('gives an account without roles a reader’s rights, and its login to nobody else', async () => {
  const { serverSignIn, otherDevice, addUser, storedUser, localSignIn } = await openIdentityDevice();
  const clinic = otherDevice();
  await clinic.registerClinic('haras', BIA.login);
  const caio = { id: 'user_caio', fullName: 'Caio', login: 'caio@haras.example', role: 'user' };
  await clinic.call('/auth/users', { ...caio, roleCodes: [], status: 'active', password: PASSWORD });
  // An older account on the device with Caio's login but another id.
  const namesake = await addUser({ id: 'user_old', login: caio.login });

  const request = { login: caio.login, password: PASSWORD, deviceId: 'device-1' };
  expect(await serverSignIn.loginExistingAccount(request)).toMatchObject({
    ok: true,
    context: { user: { id: 'user_caio', roleCodes: ['leitura'] } },
  });

  // The namesake is switched off and not deleted, and `updatedAt` stays as it was.
  expect(await storedUser('user_old')).toMatchObject({
    isActive: false,
    deactivatedAt: expect.any(String),
    updatedAt: namesake.updatedAt,
  });
  expect((await localSignIn.listLoginUsers()).map(({ id }) => id)).toEqual(['user_caio']);
});

it('revives no code that was used here without a network', async () => {
  const { addUser } = await openIdentityDevice();
  const known = await addUser({
    totpSecret: 'SECRET',
    totpLastUsedStep: 200,
    totpRecoverySalt: 'salt',
    totpRecoveryHashes: ['b', 'c'],
  });
  const reply = {
    secret: 'SECRET',
    enabledAt: '2026-01-01T00:00:00.000Z',
    lastUsedStep: 100,
    recoverySalt: 'salt',
    recoveryHashes: ['a', 'b'],
  };
  // The later step wins, 200 over 100. Of the recovery hashes those known to both sides stay: 'a'
  // is missing here and 'c' is missing in the reply, so 'b' is left.
  expect(toTotpFields(reply, known)).toMatchObject({ totpLastUsedStep: 200, totpRecoveryHashes: ['b'] });
  const renewed = { ...reply, secret: 'OTHER', recoverySalt: 'other' };
  // With another secret and another salt the local history says nothing about the new codes, so
  // the reply is taken as it is.
  expect(toTotpFields(renewed, known)).toMatchObject({
    totpLastUsedStep: 100,
    totpRecoveryHashes: ['a', 'b'],
  });
});
