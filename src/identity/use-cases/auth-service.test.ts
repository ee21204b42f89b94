/*
 * Follows the session of one installation from the first master through renewal, expiry, sign-out
 * and repeated password checks. Each test opens a device of its own, then moves the clock, writes
 * rows directly or makes a store fail, and looks at what the services answer. Clock steps add up:
 * each starts from the time the previous one set.
 */
import { openIdentityDevice, PASSWORD } from '@tests/support/identity-device.ts';
import { aClient } from '@tests/support/records.ts';
import { expect, it, vi } from 'vitest';
import { SESSION_TTL_MS } from '../model/session.ts';
import { LOCKED_MESSAGE } from '../model/sign-in-lock.ts';

const MASTER = { fullName: 'Ana', login: 'ana', password: PASSWORD, crmvUf: 'SP', crmvNumber: '1234' };

it('starts with the first master, then with the session for as long as it is used', async () => {
  const { authService, firstMaster, stores } = await openIdentityDevice();
  expect(await authService.bootstrap()).toEqual({
    status: 'bootstrap_required',
    reason: 'empty_installation',
  });
  // Seven characters are too few. The refusal must leave no account behind, or the next call would
  // already get "Bootstrap já concluído."
  expect(await firstMaster.createBootstrapMaster({ ...MASTER, password: '1234567' })).toMatchObject({
    ok: false,
  });
  expect(await firstMaster.createBootstrapMaster(MASTER)).toMatchObject({
    ok: true,
    context: { user: { roleCodes: ['system_master'], crmv: 'CRMV-SP 1234' } },
  });
  expect(await firstMaster.createBootstrapMaster(MASTER)).toMatchObject({
    message: 'Bootstrap já concluído.',
  });

  // One millisecond before the end the session holds, and this start renews it. The next step adds
  // a full SESSION_TTL_MS to that moment, 2 × SESSION_TTL_MS − 1 after the sign-in, and finds it
  // expired.
  vi.setSystemTime(Date.now() + SESSION_TTL_MS - 1);
  expect(await authService.bootstrap()).toMatchObject({ status: 'authenticated' });
  vi.setSystemTime(Date.now() + SESSION_TTL_MS);
  expect(await authService.bootstrap()).toEqual({ status: 'unauthenticated' });
  // An expired session is removed from the store, not merely ignored.
  expect(await stores.authSessions.readCurrentSession()).toBeNull();
});

it('takes no first master without a number for a veterinarian', async () => {
  const { firstMaster } = await openIdentityDevice();
  // A number of blanks counts as none, and the state 'SP' is dropped with it; the account is
  // created all the same.
  expect(await firstMaster.createBootstrapMaster({ ...MASTER, crmvNumber: ' ' })).toMatchObject({
    context: { user: { crmv: '', crmvUf: null } },
  });
});

it('keeps people signed in on a device without free space, and lets them leave', async () => {
  const { authService, addUser, stores } = await openIdentityDevice();
  await authService.rotateSession(await addUser());
  const full = new DOMException('', 'QuotaExceededError');
  // Only writing fails, so `bootstrap` falls back to entering the stored session without renewing
  // it.
  vi.spyOn(stores.authSessions, 'writeCurrentSession').mockRejectedValue(full);
  // Logout clears the session before it records the event, so a trail that can't be written
  // doesn't keep anybody signed in.
  vi.spyOn(stores.audit, 'append').mockRejectedValue(full);
  expect(await authService.bootstrap()).toMatchObject({ status: 'authenticated' });
  await authService.logout();
  expect(await authService.bootstrap()).toEqual({ status: 'unauthenticated' });

  // Of a disk filled to the last byte nothing can be read either.
  vi.spyOn(stores.roles, 'bulkUpsert').mockRejectedValue(full);
  // Now the fallback fails as well, with an error that doesn't mention space. The caller must
  // still learn of the full disk, the first failure.
  vi.spyOn(stores.users, 'count').mockRejectedValue(new Error('The transaction was aborted.'));
  await expect(authService.bootstrap()).rejects.toThrow('O aparelho está sem espaço.');
});

it('says when records outlived their users', async () => {
  const { authService, addUser, stores } = await openIdentityDevice();
  // Zero users but one client: that is what separates an orphaned database from an empty
  // installation.
  await stores.clients.upsert(aClient());
  expect(await authService.bootstrap()).toMatchObject({ reason: 'orphaned_local_database' });
  // An inactive account counts as a user too, so no first master is asked for.
  await addUser({ isActive: false });
  expect(await authService.bootstrap()).toEqual({ status: 'unauthenticated' });
});

it('opens critical actions for five minutes once the password was given again', async () => {
  const { authService, addUser } = await openIdentityDevice();
  await authService.rotateSession(await addUser());
  // Not every code needs a confirmed password: the first passes straight after the sign-in, the
  // second doesn't.
  expect(authService.hasFreshReauth('clientes.record.edit')).toBe(true);
  expect(authService.hasFreshReauth('perfis.role.update')).toBe(false);
  expect(await authService.requireReauth('errada')).toBe(false);
  expect(await authService.requireReauth(PASSWORD)).toBe(true);
  // 299 seconds after the confirmation it still holds; one more second makes 300, and at exactly
  // that point it is over.
  vi.setSystemTime(Date.now() + 299_000);
  expect(authService.hasFreshReauth('perfis.role.update')).toBe(true);
  vi.setSystemTime(Date.now() + 1_000);
  expect(authService.isReauthElevated()).toBe(false);
});

it('gives nobody at an unattended device more guesses than the sign-in does', async () => {
  const device = await openIdentityDevice();
  const { authService, localSignIn, twoStepVerification, addUser, storedUser } = device;
  const user = await addUser({ role: 'master', roleCodes: ['system_master'] });
  await authService.rotateSession(user);
  // Five wrong passwords, each through a different method, must add up in one count. With separate
  // counts none would reach the lock.
  await localSignIn.login(user.login, 'errada');
  await authService.requireReauth('errada');
  await twoStepVerification.disableTotp('errada');
  await twoStepVerification.resetUserTotp('user_2', 'errada');
  await twoStepVerification.confirmTotpSetup('', '', 'errada');

  // While locked, even the right password is refused, with the lock message.
  expect(await authService.confirmIdentity(PASSWORD)).toEqual({ ok: false, message: LOCKED_MESSAGE });
  expect(await twoStepVerification.disableTotp(PASSWORD)).toEqual({ ok: false, message: LOCKED_MESSAGE });

  // After 301 seconds the lock has ended, and a right password sets the stored count back to 0.
  vi.setSystemTime(Date.now() + 301_000);
  expect(await authService.requireReauth(PASSWORD)).toBe(true);
  expect((await storedUser(user.id)).failedLoginCount).toBe(0);
});

it('confirms nothing for somebody who was deactivated or whose session is over', async () => {
  const { authService, addUser, stores } = await openIdentityDevice();
  const user = await addUser();
  await authService.rotateSession(user);
  // Changes the stored row alone; the session in memory knows nothing of it, yet the right
  // password must be refused.
  await stores.users.upsert({ ...user, isActive: false });
  expect(await authService.requireReauth(PASSWORD)).toBe(false);
  expect(await authService.readSharedContext()).toBeNull();
  await stores.users.upsert(user);

  // Another tab signs somebody else in.
  const context = authService.getCurrentContext();
  // `rotateSession` replaces the one stored session and enters it here as well. Following the old
  // `context` afterwards puts this tab back to the first user, while the store holds Bia's
  // session.
  const other = await addUser({ id: 'user_bia', login: 'bia' });
  await authService.rotateSession(other);
  authService.followSession(context);
  expect(await authService.requireReauth(PASSWORD)).toBe(false);
  expect(authService.getCurrentUserSnapshot()).toBeNull();
  const shared = await authService.readSharedContext();
  expect(shared).toMatchObject({ user: { id: 'user_bia' }, session: { elevatedUntil: null } });
  // The first call moves from no session to Bia's and gives true; the second meets the same
  // session id and gives false.
  expect([authService.followSession(shared), authService.followSession(shared)]).toEqual([true, false]);
  expect(authService.getCurrentUserSnapshot()?.id).toBe('user_bia');
});

it('learns at once what was corrected of the signed-in person, with the rights of the sign-in', async () => {
  const { authService, addUser, stores } = await openIdentityDevice();
  const user = await addUser({ roleCodes: ['gestor'] });
  await authService.rotateSession(user);
  // Read before the password is confirmed, so its session isn't elevated yet.
  const outdated = await authService.readSharedContext();
  await authService.requireReauth(PASSWORD);
  await stores.users.upsert({ ...user, fullName: 'Ana Lima', roleCodes: ['leitura'] });

  // Same session id, hence false. The new name arrives, but the role stays 'gestor': reading the
  // shared context doesn't resolve rights again, which is left to `validateSession`.
  expect(authService.followSession(await authService.readSharedContext())).toBe(false);
  expect(authService.getCurrentUserSnapshot()).toMatchObject({ fullName: 'Ana Lima', roleCodes: ['gestor'] });
  // A late, older reading of the same session updates only the person's data. Taking its session
  // too would undo the confirmation.
  authService.followSession(outdated);
  expect(authService.isReauthElevated()).toBe(true);
});
