import { openSyncingDevice, type SyncingDevice } from '@tests/support/syncing-device.ts';
import { TEST_NOW } from '@tests/support/test-clinic.ts';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { RemoteRosterUser, RemoteUserUpsert } from '@/identity/model/identity-api.ts';
import { changeUser, type ManagedUserChange } from '@/identity/model/managed-user.ts';
import type { User } from '@/identity/model/user.ts';
import { toLocalUserFromRemote } from '@/identity/model/user-roster.ts';
import { UserRoster } from './user-roster.ts';

const EARLIER = '2026-03-10T12:00:00.000Z';
const LATER = '2026-03-10T14:00:00.000Z';

/**
 * The login has a capital letter, so that the normalized form in the stored account differs from
 * it.
 */
const ana: RemoteRosterUser = {
  id: 'ana',
  fullName: 'Ana Souza',
  login: 'Ana',
  role: 'user',
  roleCodes: ['veterinario'],
  primaryRoleCode: null,
  policyVersion: null,
  crmv: '',
  crmvUf: '',
  crmvNumber: '',
  signature: null,
  mustChangePassword: false,
  status: 'active',
  lastLoginAt: null,
  updatedAt: EARLIER,
};

/**
 * None of these fields is part of the account the server lists, so a takeover has to carry them
 * over from the local row.
 */
const SECRETS = {
  passwordHash: 'hash',
  totpSecret: 'secret',
  totpEnabledAt: EARLIER,
  failedLoginCount: 2,
  createdAt: '2025-01-01T00:00:00.000Z',
};

let device: SyncingDevice;
let sent: RemoteUserUpsert[];

beforeEach(async () => {
  device = await openSyncingDevice();
  sent = [];
});

afterEach(() => {
  vi.unstubAllGlobals();
});

/**
 * Gives [pulled, pushed], or false if the list could not be fetched. whileSending runs after the
 * account was joined and its payload built, but before the push is answered, which is where an
 * edit can slip in between the two transactions.
 */
async function reconcile(remote: RemoteRosterUser, whileSending = async () => {}) {
  const roster = new UserRoster({
    ...device,
    records: device.stores.foundation.createRecordWriters(),
    remoteIdentity: {
      listUsers: async () => ({ ok: true, users: [remote] }),
      async pushUser(user) {
        sent.push(user);
        await whileSending();
        return { ok: true, user: { ...remote, updatedAt: LATER } };
      },
    },
  });
  const answer = await roster.reconcileUserRoster();
  return answer.ok && [answer.pulled, answer.pushed];
}

/**
 * The fields in known come last and so win over both the server's account and SECRETS.
 */
const store = (known: Partial<User>) =>
  device.stores.users.upsert({ ...toLocalUserFromRemote(ana, undefined, EARLIER), ...SECRETS, ...known });
const read = () => device.stores.users.getById('ana');

it('takes over a new account without any secret', async () => {
  expect(await reconcile(ana)).toEqual([1, 0]);
  expect(await read()).toMatchObject({
    loginNormalized: 'ana',
    passwordHash: '',
    createdAt: TEST_NOW,
    isActive: true,
  });
  // The first run stored the server's updatedAt, so the same list now brings nothing to pull or
  // push.
  expect(await reconcile(ana)).toEqual([0, 0]);
});

it('follows a deactivation and keeps what belongs to the device', async () => {
  await store({ updatedAt: EARLIER });
  // The two times have different sources: deactivatedAt is taken from this device's clock,
  // updatedAt from the server.
  await reconcile({ ...ana, status: 'inactive', updatedAt: LATER });

  expect(await read()).toMatchObject({
    ...SECRETS,
    isActive: false,
    deactivatedAt: TEST_NOW,
    updatedAt: LATER,
  });
});

it('ends the assignments that would outweigh changed roles', async () => {
  await store({ updatedAt: EARLIER });
  const assignment = {
    userId: 'ana',
    validFrom: EARLIER,
    assignedBy: '',
    reason: '',
    createdAt: '',
    updatedAt: '',
  };
  await device.stores.userRoleAssignments.bulkUpsert([
    { ...assignment, id: 'open', roleCode: 'administrador', validUntil: null },
    { ...assignment, id: 'ended', roleCode: 'administrador', validUntil: EARLIER },
  ]);
  const readEnds = async () =>
    (await device.stores.userRoleAssignments.list()).map(({ id, validUntil }) => [id, validUntil]);

  // Only the name differs here, so hasSameRoles holds and the open assignment must stay open.
  await reconcile({ ...ana, fullName: 'Ana Lima', updatedAt: TEST_NOW });
  expect(await readEnds()).toEqual([
    ['ended', EARLIER],
    ['open', null],
  ]);

  // Now the roles change from 'veterinario' to 'leitura'. The open assignment ends at TEST_NOW,
  // while the one that had already ended keeps its own date.
  await reconcile({ ...ana, roleCodes: ['leitura'], updatedAt: LATER });
  expect(await readEnds()).toEqual([
    ['ended', EARLIER],
    ['open', TEST_NOW],
  ]);
});

it("sends an edited account once and takes over the server's time", async () => {
  await store({ fullName: 'Ana Lima', updatedAt: TEST_NOW });

  expect(await reconcile(ana)).toEqual([0, 1]);
  expect(sent).toMatchObject([{ id: 'ana', fullName: 'Ana Lima', status: 'active' }]);
  // The pattern catches the field names passwordHash and totpSecret as well as their values 'hash'
  // and 'secret'.
  expect(JSON.stringify(sent)).not.toMatch(/hash|secret/i);
  expect(await read()).toMatchObject({ ...SECRETS, updatedAt: LATER });
  // The server now lists the name and time that the push left here, so the account is not sent
  // again.
  expect(await reconcile({ ...ana, fullName: 'Ana Lima', updatedAt: LATER })).toEqual([0, 0]);
});

it('does not lose an edit that is saved while the account is sent', async () => {
  await store({ fullName: 'Ana Lima', updatedAt: TEST_NOW });
  // The push carries 'Ana Lima' and is answered with LATER, 14:00. The edit of 13:00:00.500 is
  // older than that answer, yet it was not in the payload and must still count as unsent in the
  // next run.
  await reconcile(ana, () => store({ fullName: 'Ana Reis', updatedAt: '2026-03-10T13:00:00.500Z' }));

  expect(await reconcile({ ...ana, fullName: 'Ana Lima', updatedAt: LATER })).toEqual([0, 1]);
  expect(sent.at(-1)).toMatchObject({ fullName: 'Ana Reis' });
  expect(await read()).toMatchObject({ fullName: 'Ana Reis' });
});

it('takes the access from the server, however much later the account was edited here', async () => {
  await store({ fullName: 'Ana Lima', role: 'master', isActive: true, updatedAt: TEST_NOW });
  // takeOver joins the access before the push, so the payload already holds the server's role and
  // status beside the name edited here. Sending the local row as it was would hand 'master' back
  // to the server.
  expect(await reconcile({ ...ana, status: 'inactive', roleCodes: ['leitura'] })).toEqual([0, 1]);
  const access = { fullName: 'Ana Lima', role: 'user', roleCodes: ['leitura'] };
  expect(sent).toMatchObject([{ ...access, status: 'inactive' }]);
  expect(await read()).toMatchObject({ ...access, isActive: false });
});

const SIGNATURE = { mimeType: 'image/png', content: 'Ana' };

// A row holds its title, what changed on the server, what changed here, and the signature that
// both sides must end up with. The two changes touch different fields, so neither may undo the
// other.
it.each<[string, Partial<RemoteRosterUser>, Omit<ManagedUserChange, 'userId'>, Partial<RemoteRosterUser>]>([
  [
    'removed there, the name corrected here',
    { signature: null },
    { fullName: 'Ana Lima' },
    { signature: null },
  ],
  [
    'removed here, the name corrected there',
    { fullName: 'Ana Lima' },
    { signature: null },
    { signature: null },
  ],
  [
    'drawn there, the name corrected here',
    { signature: { ...SIGNATURE, content: 'Lima' } },
    { fullName: 'Ana Lima' },
    { signature: { ...SIGNATURE, content: 'Lima' } },
  ],
])('leaves a signature as it was last changed: %s', async (_title, theirs, ours, expected) => {
  // The outcome must not depend on whose edit is newer, so the server's edit is tried at two
  // times. The upsert puts the account back to its start for the second round, while sent keeps
  // growing, hence at(-1).
  for (const editedThereAt of [TEST_NOW, LATER]) {
    const before = { ...ana, signature: SIGNATURE };
    const known = toLocalUserFromRemote(before, undefined, EARLIER);
    await device.stores.users.upsert(changeUser({ ...known, unsentFields: [] }, { userId: 'ana', ...ours }));
    await reconcile({ ...before, ...theirs, updatedAt: editedThereAt });
    expect({ ...sent.at(-1) }, editedThereAt).toMatchObject({ fullName: 'Ana Lima', ...expected });
    // An empty unsentFields shows that the accepted push left nothing waiting.
    expect(await read()).toMatchObject({ fullName: 'Ana Lima', unsentFields: [], ...expected });
  }
});
