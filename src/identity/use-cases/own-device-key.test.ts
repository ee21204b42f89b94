/*
 * Plays two people with the same password on one shared device and checks whose key for the server
 * it holds. A local sign-in returns before the key has been fetched, so the tests wait for
 * `isDeviceKeyOf` before they go on to anything that depends on it. Around that they cover
 * two-step verification turned on here or elsewhere, a server out of reach, an answer that comes
 * late and the key of a dismissed colleague.
 */
import { readAuthenticator } from '@tests/support/authenticator.ts';
import { type IdentityDevice, openIdentityDevice, PASSWORD } from '@tests/support/identity-device.ts';
import { expect, it, vi } from 'vitest';
import { hasLocalDeviceKey, isDeviceKeyOf } from '@/platform/device-values.ts';
import { CLEARED_TOTP_FIELDS } from '../model/user.ts';

/** A key is derived from a password first, which takes a busy machine seconds. */
const PATIENCE = { timeout: 10_000 };

const ANA = 'ana@aurora.example';
const BIA = 'bia@aurora.example';

/** Ana registered the clinic here; Bia has the same password, and signs in on the device too. */
async function openSharedDevice() {
  // Each test gets a device of its own, with Ana registered on the server first and Bia added by
  // her afterwards.
  const device = await openIdentityDevice();
  const { serverSignIn, authService, userAccounts, localSignIn, stores } = device;
  const clinic = {
    tenantSlug: 'aurora',
    tenantName: 'Aurora',
    crmvUf: '',
    crmvNumber: '',
    deviceId: 'device-1',
  };
  const ana = { ...clinic, fullName: 'Ana', login: ANA, password: PASSWORD };
  expect(await serverSignIn.registerRemoteTenantMaster(ana)).toMatchObject({ ok: true });
  await authService.requireReauth(PASSWORD);
  // The same password as Ana's is deliberate: the password alone can't tell the server's two
  // accounts apart, so a mix-up of keys or codes would show.
  const bia = { fullName: 'Bia', login: BIA, password: PASSWORD, roleCodes: ['leitura'] };
  expect(await userAccounts.createManagedUser({ ...bia, legacyRole: 'user' })).toEqual({ ok: true });
  const idOf = async (login: string) => (await stores.users.getByLoginNormalized(login))?.id ?? '';
  const signIn = async (login: string) =>
    expect(await localSignIn.login(login, PASSWORD)).toMatchObject({ ok: true });
  return { ...device, signIn, anaId: await idOf(ANA), biaId: await idOf(BIA) };
}

/**
 * The login goes into the setup alone. `confirmTotpSetup` gets a secret, a code and a password but
 * no login, so whoever is to turn codes on has to be signed in before this is called.
 */
function turnOnTwoSteps({ twoStepVerification }: IdentityDevice) {
  const { secret } = twoStepVerification.beginTotpSetup(BIA);
  return twoStepVerification.confirmTotpSetup(secret, readAuthenticator(secret), PASSWORD);
}

it('asks the person for codes who turned them on, not a colleague with the same password', async () => {
  const device = await openSharedDevice();
  await device.signIn(BIA);
  // Without this wait the change could run while the device still holds Ana's key, and be refused
  // as in the test with the failing network.
  await vi.waitFor(() => expect(isDeviceKeyOf(device.biaId)).toBe(true), PATIENCE);
  expect(await turnOnTwoSteps(device)).toMatchObject({ ok: true });
  expect(await device.otherDevice().signIn(ANA, PASSWORD)).toMatchObject({ success: true });
  expect(await device.otherDevice().signIn(BIA, PASSWORD)).toMatchObject({ requiresTotp: true });
});

it('leaves codes that were turned on elsewhere to the server, until the person has their own key again', async () => {
  const device = await openSharedDevice();
  const { biaId, localSignIn, serverSignIn, stores } = device;
  await device.signIn(BIA);
  await vi.waitFor(() => expect(isDeviceKeyOf(biaId)).toBe(true), PATIENCE);
  const { secret } = device.twoStepVerification.beginTotpSetup(BIA);
  await device.twoStepVerification.confirmTotpSetup(secret, readAuthenticator(secret), PASSWORD);
  // Clearing the fields here, but not on the server, leaves the device as if Bia had turned codes
  // on somewhere else.
  await stores.users.upsert({ ...(await device.storedUser(biaId)), ...CLEARED_TOTP_FIELDS });
  const isServerAskedFirst = async () =>
    (await localSignIn.listLoginUsers()).find(({ id }) => id === biaId)?.isServerAskedFirst;

  // Ana's sign-in takes the device key over. Otherwise Bia's key would still be there, and the
  // check after her server sign-in would prove nothing.
  await device.signIn(ANA);
  await vi.waitFor(() => expect(isDeviceKeyOf(device.anaId)).toBe(true), PATIENCE);
  await device.signIn(BIA);
  // Bia's sign-in sent no code, so the server's demand for one makes `noteTwoStepElsewhere` set
  // `totpEnabledAt` on an account without a secret. That happens behind the sign-in, hence the
  // wait.
  await vi.waitFor(async () => expect(await isServerAskedFirst()).toBe(true), PATIENCE);
  // In a stable without a network the password goes on letting her in.
  await device.signIn(BIA);

  const typed = { login: BIA, password: PASSWORD, totpCode: readAuthenticator(secret, 1) };
  expect(await serverSignIn.loginExistingAccount({ ...typed, deviceId: 'device-1' })).toMatchObject({
    ok: true,
  });
  // No wait is needed here: unlike the local sign-in, this one has the key in place by the time it
  // returns.
  expect(isDeviceKeyOf(biaId)).toBe(true);
  expect(await isServerAskedFirst()).toBe(false);
  // The device can now ask for the code itself, so the password alone no longer lets her in.
  expect(await localSignIn.login(BIA, PASSWORD)).toMatchObject({ requiresTotp: true });
});

it('refuses two-step changes with the key of somebody else', async () => {
  const device = await openSharedDevice();
  // The stub has to stand before Bia signs in: her request for a key then fails, which is merely
  // logged, and the device keeps the key from Ana's registration.
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')));
  await device.signIn(BIA);
  const refused = { ok: false, message: 'Saia e entre de novo com internet para continuar.' };
  expect(await turnOnTwoSteps(device)).toEqual(refused);
  expect(await device.twoStepVerification.disableTotp(PASSWORD)).toEqual(refused);
});

it('leads whoever works without a clinic on the server to one before two-step verification', async () => {
  const device = await openIdentityDevice();
  // A session opened directly for an added user, with no registration before it, leaves the device
  // without a clinic on the server.
  await device.authService.rotateSession(await device.addUser());
  expect(await turnOnTwoSteps(device)).toMatchObject({
    message: expect.stringContaining('Criar nova conta'),
  });
});

it('leaves the next person their key when the answer to the last one comes late', async () => {
  const device = await openSharedDevice();
  // Keeps the `fetch` of the moment. Inside the stub the name means this constant; a call to the
  // global one would end up in the stub again.
  const { fetch } = globalThis;
  let answerLate = () => {};
  const isLate = new Promise<void>((resolve) => {
    answerLate = resolve;
  });
  vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
    const answer = await fetch(...request);
    // The server has answered by now, but the answer is held back until `answerLate` is called.
    await isLate;
    return answer;
  });
  await device.signIn(BIA);
  // Ana's own request must not be held up, so the stub goes before she signs in.
  vi.stubGlobal('fetch', fetch);
  await device.signIn(ANA);
  answerLate();
  // `waitFor` stops at its first success, and Ana's key may be there already. The pause gives
  // Bia's late answer time to do its harm before anyone looks.
  await new Promise((resolve) => setTimeout(resolve, 100));
  await vi.waitFor(() => expect(isDeviceKeyOf(device.anaId)).toBe(true), PATIENCE);
});

it('forgets the key of a dismissed colleague once nothing of theirs waits and nobody is at work', async () => {
  const device = await openSharedDevice();
  const { stores, biaId, surroundings, dismissedDevice } = device;
  await device.signIn(BIA);
  await vi.waitFor(() => expect(isDeviceKeyOf(biaId)).toBe(true), PATIENCE);
  // One round of the clean-up, giving whether a key is still on the device afterwards.
  const endCycle = async () => {
    await dismissedDevice.forgetKey();
    return hasLocalDeviceKey();
  };
  // Bia is still active, so her key stays.
  expect(await endCycle()).toBe(true);
  await stores.users.upsert({ ...(await device.storedUser(biaId)), isActive: false });
  // Holds for one count only: a single file waiting keeps the key although Bia is dismissed, and
  // later rounds find no such file from here.
  surroundings.countFilesToUpload.mockResolvedValueOnce(1);
  expect(await endCycle()).toBe(true);
  await device.authService.rotateSession(await device.storedUser(device.anaId));
  // With Ana at work the round fails and asks her to sign in again, instead of taking the key from
  // under her.
  await expect(endCycle()).rejects.toThrow('saia e entre de novo com internet');
  expect(hasLocalDeviceKey()).toBe(true);
  // Her own session lies there until the next start.
  await device.authService.rotateSession(await device.storedUser(biaId));
  expect(await endCycle()).toBe(false);
});
