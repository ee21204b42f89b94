/*
 * Runs the account and permission services on a test device and checks three things: the outcome
 * handed back, the user kept in the local store and, through a second device, what the server
 * holds. Tests about the server start from a registered clinic with Ana and Bia; those about who
 * may touch whom mostly add users straight to the device and switch the session between them.
 * Time, `fetch` and `navigator` are replaced only after the setup, which needs a working server
 * and a recent password. Outcomes are compared whole where the exact refusal matters, since
 * similar messages come from different checks.
 */
import { openIdentityDevice, PASSWORD } from '@tests/support/identity-device.ts';
import { expect, it, vi } from 'vitest';
import type { ManagedUserChange, ManagedUserCreation } from '../model/managed-user.ts';
import type { User } from '../model/user.ts';

const CLINIC = {
  tenantSlug: 'aurora',
  tenantName: 'Clínica Aurora',
  fullName: 'Ana Souza',
  login: 'ana@aurora.example',
  password: PASSWORD,
  crmvUf: '',
  crmvNumber: '',
  deviceId: 'device-1',
};
/**
 * Tests spread this to make further people. They have to replace the login, because Bia already
 * exists once the clinic is open and a second account with hers is refused.
 */
const BIA: ManagedUserCreation = {
  fullName: 'Bia Reis',
  login: 'bia@aurora.example',
  password: PASSWORD,
  legacyRole: 'user',
  roleCodes: ['leitura'],
};

/** Ana, the master, has just given her password again; Bia reads. */
async function openClinicOfTwo() {
  // The order counts: the registration signs Ana in, her password is then confirmed, and only then
  // is Bia created in her name.
  const device = await openIdentityDevice();
  const { serverSignIn, authService, userAccounts, stores } = device;
  await serverSignIn.registerRemoteTenantMaster(CLINIC);
  await authService.requireReauth(PASSWORD);
  // Checked here so that a broken setup fails at this line and not as a puzzling refusal later in
  // some test.
  expect(await userAccounts.createManagedUser(BIA)).toEqual({ ok: true });
  const findUser = async (login: string) => {
    const [user] = await stores.users.listByLoginNormalized(login);
    if (!user) throw new Error(`No user ${login}`);
    return user;
  };
  // Both are read back from the store after the setup, so a test can compare them with a later
  // read to prove that nothing moved.
  return { ...device, findUser, ana: await findUser(CLINIC.login), bia: await findUser(BIA.login) };
}

/**
 * Fills in the whole form with the values the user already has, as if it were saved untouched.
 * Tests override one field, so the answer depends on that field alone. Role codes and password are
 * left out, which means no change to either.
 */
function asItStands(user: User): ManagedUserChange {
  const { id, fullName, login, role, crmvUf, crmvNumber, isActive, mustChangePassword } = user;
  return { userId: id, fullName, login, legacyRole: role, crmvUf, crmvNumber, isActive, mustChangePassword };
}

it('creates nobody whom the server doesn’t take', async () => {
  const { userAccounts, otherDevice, stores } = await openClinicOfTwo();
  // Caio belongs to another clinic, so the local check finds no such login here and the refusal
  // below has to come from the server.
  await otherDevice().registerClinic('haras', 'caio@haras.example');
  const create = (login: string) => userAccounts.createManagedUser({ ...BIA, login });
  // The space and the capitals disappear when the login is normalised, which makes it Bia's. The
  // local check refuses it before anything is sent.
  expect(await create(' BIA@aurora.example')).toEqual({
    ok: false,
    message: 'Já existe usuário com este login.',
  });
  // The dot at the end of the pattern demands at least one character after the prefix, so the
  // server's reason must have been appended.
  expect(await create('caio@haras.example')).toMatchObject({
    message: expect.stringMatching(/^Não foi possível criar o usuário no servidor: ./),
  });
  vi.stubGlobal('navigator', { onLine: false });
  expect(await create('davi@aurora.example')).toMatchObject({
    message: 'Criar usuário exige conexão com o servidor. Reconecte e tente novamente.',
  });
  // Ana and Bia: none of the three refusals left a half-made account behind.
  expect(await stores.users.count()).toBe(2);
});

it('shows the registration of a new vet whose state was left out', async () => {
  const { userAccounts, findUser } = await openClinicOfTwo();
  // Only the number is given and no state, so the printed registration must be the bare 20222.
  const lia = { ...BIA, login: 'lia@aurora.example', crmvNumber: '20222' };
  await userAccounts.createManagedUser(lia);
  expect((await findUser(lia.login)).crmv).toBe('20222');
});

it('gives a changed profile its rights, whatever was assigned before', async () => {
  const { userAccounts, permissionService, bia, findUser } = await openClinicOfTwo();
  const change: ManagedUserChange = {
    ...asItStands(bia),
    legacyRole: 'admin',
    roleCodes: ['administrador'],
  };
  expect(await userAccounts.updateManagedUser(change)).toEqual({ ok: true });
  const changed = await findUser(BIA.login);
  // Asks for the resolved rights instead of reading the user's own field, because Bia was also
  // assigned `leitura` when she was created. The exact list shows that this assignment no longer
  // counts.
  expect((await permissionService.resolveAuthorizationForUser(changed)).roleCodes).toEqual(['administrador']);
});

it('saves a new password only once the server has it', async () => {
  const { userAccounts, localSignIn, bia, otherDevice } = await openClinicOfTwo();
  const changeTo = (password: string) => userAccounts.updateManagedUser({ ...asItStands(bia), password });
  // The spaces around the password belong to it. Trimming only decides whether one was typed, and
  // the sign-in below works with the spaces included.
  expect(await changeTo(' nova senha ')).toEqual({ ok: true });
  expect(await otherDevice().signIn(BIA.login, ' nova senha ')).toMatchObject({ success: true });

  // From here on each request is answered with a refusal under HTTP status 200, so it must be
  // recognised by `success` and not by the status.
  vi.stubGlobal('fetch', async () => Response.json({ success: false, error: 'Senha já usada.' }));
  expect(await changeTo('outra senha')).toEqual({ ok: false, message: 'Senha já usada.' });
  // The earlier password still opens the account on this device, so the refused one was not saved.
  expect(await localSignIn.login(BIA.login, ' nova senha ')).toMatchObject({ ok: true });
});

it('keeps the server’s time of a change, so that the two don’t go on overruling each other', async () => {
  const { userAccounts, otherDevice, bia, findUser } = await openClinicOfTwo();
  // Moves the clock on by a minute, so that the time of the change can't be mistaken for that of
  // Bia's creation.
  vi.setSystemTime(Date.now() + 60_000);
  expect(await userAccounts.setUserActive(bia.id, false)).toEqual({ ok: true });
  const clinic = otherDevice();
  await clinic.signIn(CLINIC.login);
  const { users } = await clinic.call('/auth/users');
  const listed = users.find(({ id }: User) => id === bia.id);
  expect(listed.status).toBe('inactive');
  // The server says `status` where the device says `isActive`, but `updatedAt` must be identical
  // on both sides.
  expect(await findUser(BIA.login)).toMatchObject({ isActive: false, updatedAt: listed.updatedAt });
});

it.each([
  [
    'no answer',
    async () => Promise.reject(new TypeError('Failed to fetch')),
    /^Mudar o acesso .* exige internet/,
  ],
  [
    'a withdrawn key',
    async () => Response.json({ success: false }, { status: 401 }),
    /^Saia e entre de novo/,
  ],
])(
  'leaves the access of all as it is after %s, and saves what else was changed',
  async (_, fetch, message) => {
    // The clinic has to be opened before `fetch` is replaced, since registering it and creating
    // Bia both need the server.
    const { userAccounts, bia, findUser } = await openClinicOfTwo();
    vi.stubGlobal('fetch', fetch);
    const userId = bia.id;
    const refused = { ok: false, message: expect.stringMatching(message) };
    expect(await userAccounts.setUserActive(userId, false)).toEqual(refused);
    // A login counts as access just as being active does, so changing it alone is refused in the
    // same way.
    expect(await userAccounts.updateManagedUser({ userId, login: 'beatriz' })).toEqual(refused);
    // Compares the whole record, so a save that moved nothing but `updatedAt` would fail too.
    expect(await findUser(BIA.login)).toEqual(bia);
    // Passes under the same failing `fetch`: a name gives no access, so it is saved here first and
    // the outcome doesn't wait on the server's consent.
    expect(await userAccounts.updateManagedUser({ userId, fullName: 'Beatriz Reis' })).toEqual({ ok: true });
    expect(await findUser(BIA.login)).toMatchObject({ fullName: 'Beatriz Reis', isActive: true });
  },
);

it('changes accounts from before the clinic had a server here alone, until they get a password', async () => {
  const { userAccounts, addUser, otherDevice, storedUser } = await openClinicOfTwo();
  // Added to this device only, so the server's list doesn't have this user.
  const { id: userId } = await addUser({ id: 'user_old', login: 'rita', roleCodes: ['leitura'] });
  const clinic = otherDevice();
  await clinic.signIn(CLINIC.login);
  const isListed = async () => {
    const { users } = await clinic.call('/auth/users');
    return users.some(({ id }: User) => id === userId);
  };
  expect(await userAccounts.setUserActive(userId, false)).toEqual({ ok: true });
  // Deactivated here and still unknown to the server: the change was saved without creating an
  // account there.
  expect([await isListed(), (await storedUser(userId)).isActive]).toEqual([false, false]);
  // With a password the account can be opened from elsewhere, so this time it is sent and appears
  // in the list.
  const change = { userId, isActive: true, password: PASSWORD };
  expect(await userAccounts.updateManagedUser(change)).toEqual({ ok: true });
  expect(await isListed()).toBe(true);
});

it('takes a right of its own, and a fresh password, to change what somebody may do', async () => {
  const { userAccounts, authService, permissionService, ana, bia } = await openClinicOfTwo();
  const promote = () => userAccounts.updateManagedUser({ ...asItStands(bia), legacyRole: 'admin' });
  // Ana denies herself two rights but keeps the one to update users, which separates the right to
  // edit from the right to change access.
  const exception = { userId: ana.id, effect: 'deny', reason: 'Teste' } as const;
  await permissionService.setUserException({ ...exception, permissionCode: 'usuarios.user.assign-role' });
  await permissionService.setUserException({ ...exception, permissionCode: 'usuarios.user.activate' });
  // Five minutes on, her confirmed password no longer counts.
  vi.setSystemTime(Date.now() + 300_000);
  expect(await promote()).toMatchObject({ message: expect.stringMatching(/^Confirme sua senha/) });

  // Until now the session still held the rights from before the denials, so the lapsed password
  // was what stopped the first attempt. Reading it again brings the denials in, and the same call
  // fails for want of the right.
  await authService.validateSession();
  const refused = { ok: false, message: 'Permissão insuficiente.' };
  expect(await promote()).toEqual(refused);
  expect(await userAccounts.updateManagedUser({ ...asItStands(bia), isActive: false })).toEqual(refused);
  // The form carries the role and the active flag as well, but unchanged. Only what differs asks
  // for further rights, so the rename goes through.
  const renamed = { ...asItStands(bia), fullName: 'Beatriz Reis' };
  expect(await userAccounts.updateManagedUser(renamed)).toEqual({ ok: true });
});

it('takes that right too to get into the account of somebody who may do more', async () => {
  const { userAccounts, authService, permissionService, addUser } = await openIdentityDevice();
  const clerk = await addUser({ id: 'user_clerk', login: 'clerk', roleCodes: ['recepcao'] });
  const master = await addUser({ id: 'user_master', login: 'dona', role: 'master', roleCodes: [] });
  const reader = await addUser({ id: 'user_reader', login: 'leitor', roleCodes: ['leitura'] });
  await authService.rotateSession(master);
  await authService.requireReauth(PASSWORD);
  // The master gives the clerk the right to update users and nothing more. The session then passes
  // to the clerk, whose own limits are what the rest of the test measures.
  const exception = { userId: clerk.id, permissionCode: 'usuarios.user.update', effect: 'allow' } as const;
  await permissionService.setUserException({ ...exception, reason: 'Cadastra a equipe' });
  await authService.rotateSession(clerk);

  const change = (user: User, changes: Partial<ManagedUserChange>) =>
    userAccounts.updateManagedUser({ ...asItStands(user), ...changes });
  const refused = { ok: false, message: 'Permissão insuficiente.' };
  // A new password or login would let the clerk sign in as the master. The name below does not,
  // and the reader and the clerk's own account offer nothing the clerk lacks.
  expect(await change(master, { password: 'a da recepção' })).toEqual(refused);
  expect(await change(master, { login: 'clerk@haras.example' })).toEqual(refused);
  expect(await change(master, { fullName: 'Dona Lúcia' })).toEqual({ ok: true });
  expect(await change(reader, { password: 'senha nova' })).toEqual({ ok: true });
  expect(await change(clerk, { password: 'senha nova' })).toEqual({ ok: true });
});

// The second row has the role `master` without any role code, so the protection can't rest on the
// codes alone.
it.each([
  ['a master', ['system_master']],
  ['a master from before there were roles', []],
])('keeps administrators out of the account of %s', async (_, roleCodes) => {
  const { userAccounts, authService, permissionService, addUser, storedUser } = await openIdentityDevice();
  const owner = await addUser({ id: 'user_owner', login: 'dona', role: 'master', roleCodes });
  const admin = await addUser({ id: 'user_admin', role: 'admin', roleCodes: ['administrador'] });
  await authService.rotateSession(admin);
  await authService.requireReauth(PASSWORD);
  // The longer message tells this refusal from a missing right: the administrator holds the rights
  // but ranks below the account, or below the profile that would be given.
  const refused = { ok: false, message: 'Permissão insuficiente: este perfil vai além do seu.' };
  const master = { legacyRole: 'master' as const, roleCodes: ['system_master'] };
  for (const change of [{ password: 'senha nova' }, { login: 'adm' }, { legacyRole: 'user' }] as const) {
    expect(await userAccounts.updateManagedUser({ userId: owner.id, ...change })).toEqual(refused);
  }
  expect(await userAccounts.setUserActive(owner.id, false)).toEqual(refused);
  // The same limit applies upwards: administrators can make neither themselves nor a new user a
  // master.
  expect(await userAccounts.updateManagedUser({ userId: admin.id, ...master })).toEqual(refused);
  expect(await userAccounts.createManagedUser({ ...BIA, ...master })).toEqual(refused);
  const denial = { permissionCode: 'usuarios.user.activate', effect: 'deny', reason: 'Teste' } as const;
  expect(await permissionService.setUserException({ ...denial, userId: owner.id })).toEqual(refused);
  // None of the refused attempts left a trace in the stored account.
  expect(await storedUser(owner.id)).toMatchObject(owner);
});

it('lets nobody who was demoted give or take rights in a window that is still open', async () => {
  const { authService, permissionService, stores, addUser } = await openIdentityDevice();
  const admin = await addUser({ id: 'user_admin', role: 'admin', roleCodes: ['administrador'] });
  const reader = await addUser({ id: 'user_reader', login: 'leitor', roleCodes: ['leitura'] });
  await authService.rotateSession(admin);
  await authService.requireReauth(PASSWORD);
  const except = (effect: 'allow' | 'deny') =>
    permissionService.setUserException({
      userId: reader.id,
      permissionCode: 'financeiro.baixa.force',
      effect,
      reason: 'Teste',
    });
  // Succeeds first, to show that the session and its confirmed password are good and that only the
  // demotion explains the refusals below.
  expect(await except('allow')).toEqual({ ok: true });
  // Written straight to the store, with no new sign-in and no call that refreshes the session. The
  // refusals must therefore come from the account as it is stored now.
  await stores.users.upsert({ ...admin, role: 'user', roleCodes: ['leitura'] });
  const refused = { ok: false, message: 'Permissão insuficiente.' };
  expect([await except('allow'), await except('deny')]).toEqual([refused, refused]);
});

it('lets people allow themselves only what they denied themselves', async () => {
  const { authService, permissionService, ana } = await openClinicOfTwo();
  const except = (effect: 'allow' | 'deny') =>
    permissionService.setUserException({
      userId: ana.id,
      permissionCode: 'financeiro.baixa.force',
      effect,
      reason: 'Teste',
    });
  // Gives undefined when there is no session, which fails `toBe(false)`, so a lost session can't
  // pass for a denied right.
  const mayForce = async () =>
    (await authService.validateSession())?.user.permissionSnapshot.includes('financeiro.baixa.force');
  const refused = { ok: false, message: 'Ninguém pode ampliar as próprias permissões.' };
  expect(await except('allow')).toEqual(refused);
  await except('deny');
  expect(await mayForce()).toBe(false);
  expect(await except('allow')).toEqual({ ok: true });
  expect(await mayForce()).toBe(true);
  // The denial is gone by now, so the same call that just succeeded would add a right and is
  // refused again.
  expect(await except('allow')).toEqual(refused);
});

it('lets nobody lock themselves out', async () => {
  const { userAccounts, ana } = await openClinicOfTwo();
  const inactive = { ok: false, message: 'Não é possível inativar o próprio usuário.' };
  // Both ways of deactivating are tried, because they start from different rights and must still
  // meet the same check.
  expect(await userAccounts.setUserActive(ana.id, false)).toEqual(inactive);
  expect(await userAccounts.updateManagedUser({ ...asItStands(ana), isActive: false })).toEqual(inactive);
  expect(await userAccounts.updateManagedUser({ ...asItStands(ana), legacyRole: 'admin' })).toEqual({
    ok: false,
    message: 'Não é possível reduzir o próprio perfil.',
  });
});

// Each row gives the state on record, the fields that change and the registration to be printed.
// With no state ever set, 1234 prints alone; once SP or the number is cleared, nothing prints.
it.each([
  ['a number that never had a state', null, { crmvNumber: '1234' }, '1234'],
  ['a state that was cleared', 'SP', { crmvUf: null, crmvNumber: '1234' }, ''],
  ['a state whose number was cleared', 'SP', { crmvNumber: null }, ''],
])('prints %s as it should', async (_, crmvUf, registration, printed) => {
  const { userAccounts, authService, addUser, storedUser } = await openIdentityDevice();
  // Starts with 1234 already printed, so an empty result proves that the old text was removed.
  const vet = await addUser({ crmvUf, crmvNumber: '1234', crmv: '1234', role: 'master', roleCodes: [] });
  await authService.rotateSession(vet);
  await userAccounts.updateManagedUser({ ...asItStands(vet), ...registration });
  expect((await storedUser(vet.id)).crmv).toBe(printed);
});
