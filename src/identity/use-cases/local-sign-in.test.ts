/*
 * Tests sign-in against accounts stored on the device: locking, old backups, parallel guesses,
 * second factors and accounts that must stay out. The tests call `login` and then mostly read the
 * stored user back, because the failure count and the lock live in that row and carry over from
 * one attempt to the next.
 */
import { openIdentityDevice, PASSWORD } from '@tests/support/identity-device.ts';
import { expect, it, vi } from 'vitest';
import { LOCKED_MESSAGE } from '../model/sign-in-lock.ts';
import type { User } from '../model/user.ts';
import { computeTotp, generateTotpSecret, totpTimeStep } from './one-time-codes.ts';
import { generateRecoveryCodes, hashRecoveryCodes } from './recovery-codes.ts';

const WRONG = { ok: false, message: 'Login ou senha inválidos.' };

/**
 * Moves the clock that the code reads, so that a lock can run out without real waiting.
 */
function wait(seconds: number) {
  vi.setSystemTime(Date.now() + seconds * 1000);
}

it('locks after five wrong passwords, and again at the first one after the lock', async () => {
  const { localSignIn, addUser, storedUser } = await openIdentityDevice();
  const { id, updatedAt } = await addUser();
  // Capitals and spaces around the login must lead to the same account, and so to the same
  // counter.
  const guess = () => localSignIn.login(' ANA@clinica.example ', 'errada');
  // Puts the sign-ins at a later time than the account's creation; otherwise a changed `updatedAt`
  // could go unnoticed at the end.
  wait(60);

  // The fifth failure sets the lock but is still answered as a wrong password. Only the next
  // attempt hears of the lock, even with the right password.
  for (let attempt = 0; attempt < 5; attempt += 1) expect(await guess()).toEqual(WRONG);
  const whileLocked = await localSignIn.login('ana@clinica.example', PASSWORD);
  expect(whileLocked).toEqual({ ok: false, message: LOCKED_MESSAGE });
  wait(301);
  // The lock is over but the count is not reset, so this single failure locks the account again.
  // Only a successful sign-in brings the count back to 0.
  expect(await guess()).toEqual(WRONG);
  expect(await guess()).toEqual({ ok: false, message: LOCKED_MESSAGE });
  wait(301);

  expect(await localSignIn.login('ana@clinica.example', PASSWORD)).toMatchObject({ ok: true });
  // A later time would let this device's copy overrule the clinic's list of users.
  expect(await storedUser(id)).toMatchObject({
    failedLoginCount: 0,
    lockedUntil: null,
    passwordIterations: 600_000,
    updatedAt,
  });
});

it('lets in, and locks, an account restored from a backup that is older than roles and locks', async () => {
  const { localSignIn, addUser, stores, storedUser } = await openIdentityDevice();
  // Takes the fields out of the row altogether, since an old backup lacks them and does not hold
  // them as null or 0.
  const { roleCodes: _roles, failedLoginCount: _count, fullName: _name, ...old } = await addUser();
  await stores.users.upsert(old as User);
  const signIn = (password: string) => localSignIn.login('ana@clinica.example', password);

  expect(await localSignIn.listLoginUsers()).toMatchObject([{ fullName: 'ana@clinica.example' }]);
  expect(await signIn(PASSWORD)).toMatchObject({ ok: true });
  // The sign-in above has written to the row, so the old form is put back: a failure must count
  // from a missing number to 1.
  await stores.users.upsert(old as User);
  await signIn('errada');
  expect(await storedUser(old.id)).toMatchObject({ failedLoginCount: 1 });
});

it('counts guesses made at once in several tabs, and refuses the right one among them', async () => {
  const { localSignIn, addUser, storedUser } = await openIdentityDevice();
  // Three earlier failures and the three guesses below make 6, which shows that no parallel guess
  // is lost.
  const { id } = await addUser({ failedLoginCount: 3 });
  const guess = (password: string) => localSignIn.login('ana@clinica.example', password);
  // Bound before the spy is installed, so that the delayed derivation below reaches the real
  // function.
  const derive = crypto.subtle.deriveBits.bind(crypto.subtle);
  // Only the first derivation, that of the right password, is held up. The three guesses started
  // inside it use the real function and finish first.
  vi.spyOn(crypto.subtle, 'deriveBits').mockImplementationOnce(async (...derivation) => {
    // While the right password is still being checked, the others lock the account.
    await Promise.all(['a', 'b', 'c'].map(guess));
    return derive(...derivation);
  });
  expect(await guess(PASSWORD)).toMatchObject({ ok: false });
  expect(await storedUser(id)).toMatchObject({ failedLoginCount: 6, lockedUntil: expect.any(String) });
});

it('asks for the second factor, and takes each code once', async () => {
  const { localSignIn, addUser, storedUser } = await openIdentityDevice();
  const secret = generateTotpSecret();
  const [recoveryCode = ''] = generateRecoveryCodes();
  const { recoverySalt, recoveryHashes } = await hashRecoveryCodes([recoveryCode]);
  const { id } = await addUser({
    totpSecret: secret,
    totpEnabledAt: '2026-01-01T00:00:00.000Z',
    totpRecoverySalt: recoverySalt,
    totpRecoveryHashes: recoveryHashes,
  });
  const login = (code?: string) => localSignIn.login('ana@clinica.example', PASSWORD, code);
  const code = await computeTotp(secret, totpTimeStep(Date.now()));

  expect(await login(' ')).toEqual({
    ok: false,
    message: 'Informe o código do aplicativo autenticador.',
    requiresTotp: true,
  });
  // Leaving the code out is no failed attempt.
  expect((await storedUser(id)).failedLoginCount).toBe(0);

  expect(await login(code)).toMatchObject({ ok: true });
  // The code is still within its time, but it has been spent. Using it again counts as a failure.
  expect(await login(code)).toEqual({
    ok: false,
    message: 'Código inválido ou já utilizado.',
    requiresTotp: true,
  });
  expect((await storedUser(id)).failedLoginCount).toBe(1);

  // People copy recovery codes by hand, so lower case and a space for the hyphen must be accepted.
  const typed = recoveryCode.toLowerCase().replace('-', ' ');
  expect(await login(typed)).toMatchObject({ ok: true });
  expect(await login(typed)).toMatchObject({ ok: false });
});

it('lets in nobody without a password on this device, and nobody inactive', async () => {
  const { localSignIn, addUser, eventTypes } = await openIdentityDevice();
  // An empty stored hash means that no password is known here; an empty input must not match it.
  await addUser({ id: 'user_a', passwordHash: '', passwordSalt: '' });
  expect(await localSignIn.login('ana@clinica.example', '')).toEqual(WRONG);

  await addUser({ id: 'user_b', isActive: false });
  expect(await localSignIn.login('ana@clinica.example', PASSWORD)).toEqual(WRONG);

  // The same login twice: the one who can sign in here does.
  await addUser({ id: 'user_c' });
  // All three rows share the login. The ones without a password or inactive must not hide
  // `user_c`.
  const signedIn = await localSignIn.login('ana@clinica.example', PASSWORD);
  expect(signedIn).toMatchObject({ ok: true, context: { user: { id: 'user_c' } } });
  expect(await eventTypes()).toContain('security.auth.login_succeeded');
});
