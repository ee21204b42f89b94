/*
 * Drives the identity routes through a whole server from two devices: the office, where the master
 * Ana registers, and the stable, where others sign in. openClinic builds that state afresh for
 * each test. The order of calls inside a test matters, since the key from a device's last sign-in
 * decides whose rights its next call has. Time stands still unless a test sets clock.now.
 */
import { pbkdf2Sync } from 'node:crypto';
import { expect, it } from 'vitest';
import { createCentralServer } from '../server.ts';
import { TEST_PASSWORD, TestDevice } from '../test-device.ts';

const refused = { success: false, error: expect.any(String) };
/**
 * Without a password: a new account saved like this has no hash, and nobody can sign in with it
 * until a later save brings one.
 */
const vet = { id: 'user_1', fullName: 'Bia', login: 'Bia', roleCodes: ['veterinario'], status: 'active' };

async function openClinic() {
  const clock = { now: new Date('2026-03-05T11:00:00.000Z') };
  const printed: string[] = [];
  const server = createCentralServer({ now: () => clock.now, print: (line) => printed.push(line) });
  const office = new TestDevice(server, 'office');
  const registration = await office.registerClinic('haras', 'Ana');
  return { clock, printed, office, stable: new TestDevice(server, 'stable'), registration };
}

it('registers a clinic and its master once', async () => {
  const { registration, stable } = await openClinic();
  expect(registration.session).toMatchObject({
    tenantSlug: 'haras',
    user: { login: 'Ana', role: 'master', roleCodes: ['system_master'], policyVersion: 2 },
  });
  expect(await stable.registerClinic('haras', 'outra')).toMatchObject(refused);
  // The slug is free here, so the refusal comes from the login: ' ana ' counts as Ana's, whatever
  // the case and outer blanks, and in another clinic too.
  expect(await stable.registerClinic('outra', ' ana ')).toMatchObject(refused);
});

it('leaves a device its earlier key after another sign-in', async () => {
  const { office } = await openClinic();
  const earlierKey = office.deviceKey;
  await office.signIn(' ANA ');
  expect(office.deviceKey).not.toBe(earlierKey);
  office.deviceKey = earlierKey;
  expect((await office.request('/sync/status')).status).toBe(200);
});

it('takes the users that devices create and edit', async () => {
  const { clock, office, stable } = await openClinic();
  const { user } = await office.call('/auth/users', { ...vet, password: TEST_PASSWORD });
  expect(user).toMatchObject({ ...vet, updatedAt: clock.now.toISOString() });
  await stable.signIn('bia');
  // Bia is no administrator, but login, roles, status and password stay as stored, so her key
  // suffices for a new name.
  const edit = await stable.call('/auth/users', { ...vet, fullName: 'Beatriz' });
  // The clock has not moved, so the save itself must push the stamp forward. GET /auth/users lists
  // only what is later than "since" and would pass over an edit with an equal stamp.
  expect(edit.user.updatedAt > user.updatedAt).toBe(true);
  expect(await stable.signIn('bia')).toMatchObject({ session: { user: { fullName: 'Beatriz' } } });

  await office.call('/auth/users', { ...vet, status: 'inactive' });
  expect((await stable.request('/auth/login', { login: 'bia', password: TEST_PASSWORD })).status).toBe(401);
  const { users } = await office.call('/auth/users');
  expect(users).toMatchObject([{ login: 'Ana' }, { login: 'Bia', status: 'inactive' }]);
  expect(JSON.stringify(users)).not.toContain('passwordHash');
});

it('gives somebody dismissed nothing more, takes what they made before, and lets them let nobody in', async () => {
  const { office, stable } = await openClinic();
  await office.call('/auth/users', { ...vet, password: TEST_PASSWORD });
  await stable.signIn('bia');
  const updatedAt = '2026-03-05T10:00:00.000Z';
  expect(await office.push('clients', { id: 'c1', updatedAt })).toMatchObject({ remoteRevision: '1' });
  const photo = new FormData();
  photo.set('file', new File(['photo'], 'a.png'));
  photo.set('entityType', 'animals');
  photo.set('entityId', 'a1');
  const { publicUrl } = await office.call('/upload/photo', photo);
  const dismissed = { ...vet, status: 'inactive' };
  await office.call('/auth/users', dismissed);

  // The clinic does hold c1, so the empty feed comes from the dismissal and not from a lack of
  // records.
  expect(await stable.pullAll()).toEqual([]);
  expect(await stable.call('/sync/status')).toHaveProperty('canonicalCounts', {});
  // Ana is missing although she belongs to the clinic: a dismissed person's list holds inactive
  // accounts only.
  expect(await stable.call('/auth/users')).toMatchObject({ users: [{ id: 'user_1', status: 'inactive' }] });
  expect((await stable.request(new URL(publicUrl).pathname)).status).toBe(403);
  expect(await stable.push('clients', { id: 'c2', updatedAt })).toMatchObject({ remoteRevision: '1' });
  expect(await stable.call('/auth/users', { ...dismissed, fullName: 'Beatriz' })).toMatchObject({
    user: { fullName: 'Beatriz' },
  });
  // Becoming active again, a new password and a new account each need an active administrator.
  // Bia's key still identifies her, but her own account is inactive.
  for (const way of [
    vet,
    { ...dismissed, password: TEST_PASSWORD },
    { ...vet, id: 'user_2', login: 'caio' },
  ]) {
    expect(await stable.call('/auth/users', way)).toMatchObject(refused);
  }
});

it('lets nobody decide who gets in but administrators, and on masters none but a master', async () => {
  const { office, stable, registration } = await openClinic();
  const master = registration.session.user;
  const administrator = { ...vet, id: 'user_2', login: 'caio', roleCodes: ['administrador'] };
  for (const account of [vet, administrator]) {
    await office.call('/auth/users', { ...account, password: TEST_PASSWORD });
  }
  const takenOver = { ...master, password: 'senha-da-bia' };

  await stable.signIn('bia');
  // Bia has rank 0, so whatever touches access is refused, even on her own account.
  for (const way of [
    { ...vet, roleCodes: ['system_master'] },
    takenOver,
    { ...vet, id: 'user_3', login: 'x' },
  ]) {
    expect(await stable.call('/auth/users', way)).toMatchObject(refused);
  }
  // Corrected by somebody else who worked on her phone.
  expect(await stable.call('/auth/users', { ...master, fullName: 'Ana Prado' })).toMatchObject({
    success: true,
  });

  await stable.signIn('caio');
  // Caio has rank 1 and the master rank 2, so 2 <= 1 fails. The vet dismissed below has rank 0,
  // which he may decide on.
  expect(await stable.call('/auth/users', takenOver)).toMatchObject(refused);
  const dismissal = { ...vet, status: 'inactive' };
  expect(await stable.call('/auth/users', dismissal)).toMatchObject({ user: { status: 'inactive' } });
});

it('keeps a signature that an edit leaves out, and removes it when it is sent as none', async () => {
  const { office } = await openClinic();
  const signature = { mimeType: 'image/png', content: 'aGk=' };
  const save = async (edit: object) => (await office.call('/auth/users', { ...vet, ...edit })).user;
  await save({ signature });
  // The stored signature is laid under the body's fields: a missing one is filled in, while null
  // is present and replaces it.
  expect(await save({ fullName: 'Beatriz' })).toMatchObject({ fullName: 'Beatriz', signature });
  expect(await save({ signature: null })).toHaveProperty('signature', null);
});

it('keeps clinics apart', async () => {
  const { office, stable } = await openClinic();
  await office.call('/auth/users', vet);
  await stable.registerClinic('outra', 'caio');
  // The login is free, but user_1 belongs to the other clinic.
  expect(await stable.call('/auth/users', { ...vet, login: 'nova' })).toMatchObject(refused);
  // Here the identifier is free and the login is taken: logins are unique across clinics, not
  // within one.
  expect(await stable.call('/auth/users', { ...vet, id: 'user_2' })).toMatchObject(refused);
  expect((await stable.call('/auth/users')).users).toHaveLength(1);
});

it('resets a password with the code from the console, once and within the hour', async () => {
  const { clock, printed, office, stable } = await openClinic();
  const request = async (login: string) => {
    expect(await office.call('/auth/password-reset/request', { login })).toMatchObject({ success: true });
    // The code is what follows the last ': ' of the newest line. With nothing printed yet the
    // result is undefined, which is how the unknown login below shows that it got a success reply
    // but no code.
    return printed.at(-1)?.split(': ').at(-1);
  };
  const confirm = (token: string | undefined) =>
    stable.call('/auth/password-reset/confirm', { token, newPassword: 'outra-senha', deviceId: 'stable' });

  expect(await request('ninguém')).toBeUndefined();
  const expired = await request('ana');
  // Issued at 11:00:00, the code runs out at 12:00:00, one second before this.
  clock.now = new Date('2026-03-05T12:00:01.000Z');
  expect(await confirm(expired)).toMatchObject(refused);
  const token = await request('ana');
  expect(await confirm(token)).toMatchObject({ session: { user: { login: 'Ana' } } });
  expect(await confirm(token)).toMatchObject(refused);
  expect(await stable.signIn('ana')).toMatchObject(refused);
  expect(await stable.signIn('ana', 'outra-senha')).toMatchObject({ success: true });
});

it('asks for the second step, accepts each code once, and lets an administrator turn it off', async () => {
  const { clock, printed, office, stable, registration } = await openClinic();
  const salt = Buffer.from('0123456789abcdef');
  // Made the way the server hashes a typed recovery code: capitals and digits without separators,
  // 100,000 rounds, 32 bytes. With any other value the sign-in with abcd-ef23 would fail.
  const recoveryHash = pbkdf2Sync('ABCDEF23', salt, 100_000, 32, 'sha256').toString('base64');
  // Secret, times and codes are those of RFC 6238.
  clock.now = new Date(59_000);
  const enrollment = {
    password: TEST_PASSWORD,
    secret: 'GEZDGNBVGY3TQOJQGEZDGNBVGY3TQOJQ',
    code: '287 082',
    recoverySalt: salt.toString('base64'),
    recoveryHashes: [recoveryHash],
  };
  expect(await office.call('/auth/totp/enroll', { ...enrollment, code: '287083' })).toMatchObject(refused);
  expect(await office.call('/auth/totp/enroll', enrollment)).toEqual({ success: true });

  const signIn = (code?: string) => stable.signIn('ana', TEST_PASSWORD, code);
  const codeWanted = { success: false, requiresTotp: true };
  expect(await signIn()).toMatchObject(codeWanted);
  // Enrolling used up step 1 (59 s / 30 s, rounded down), so the same code no longer counts.
  expect(await signIn('287082')).toMatchObject(codeWanted);
  // 1,111,111,109 s / 30 s, rounded down, is step 37,037,036, the one that the next sign-in must
  // record as used.
  clock.now = new Date(1_111_111_109_000);
  expect(await signIn('081804')).toMatchObject({ totp: { lastUsedStep: 37_037_036 } });
  expect(await signIn('081804')).toMatchObject(codeWanted);
  // Small letters and the dash are normalized to ABCDEF23, and the matching hash leaves the list
  // with this use.
  expect(await signIn('abcd-ef23')).toMatchObject({ totp: { recoveryHashes: [] } });
  expect(await signIn('abcd-ef23')).toMatchObject(codeWanted);

  // Whoever reads her mail gets neither a key nor her secret.
  await stable.call('/auth/password-reset/request', { login: 'ana' });
  const reset = { token: printed.at(-1)?.split(': ').at(-1), newPassword: TEST_PASSWORD };
  const answer = await stable.call('/auth/password-reset/confirm', reset);
  // An exact comparison: a session, a device key or a totp field in the answer would fail the
  // test.
  expect(answer).toEqual({ ...codeWanted, error: expect.stringMatching(/^Senha redefinida\./) });

  const disable = (device: TestDevice, password: string) =>
    device.call('/auth/totp/disable', { password, targetUserId: registration.session.user.id });
  await office.call('/auth/users', { ...vet, password: 'senha-da-bia' });
  await stable.signIn('bia', 'senha-da-bia');
  expect(await disable(stable, 'senha-da-bia')).toMatchObject(refused);
  // The password is Ana's and the key Bia's; the check goes by the key's owner, so knowing the
  // master's password does not help here.
  expect(await disable(stable, TEST_PASSWORD)).toMatchObject(refused);
  expect(await disable(office, TEST_PASSWORD)).toEqual({ success: true });
  expect(await signIn()).toMatchObject({ success: true });
});
