/*
 * Sets up one installation for a test, with its stores, identity use cases and a central server
 * that answers `fetch` within the process. Storage and stores are opened first, then the server
 * takes over `fetch`, and the use cases are built on top of both. The returned object offers all
 * of these together with helpers to add accounts, queue changes and read back users and audit
 * events. It has to be opened inside a running test, because its cleanup is tied to that test's
 * end.
 */
import { onTestFinished, vi } from 'vitest';
import { buildIdentityUseCases } from '@/identity/container.ts';
import { createUser, type NewUser } from '@/identity/model/new-user.ts';
import { PASSWORD_HASH_ALGORITHM } from '@/identity/model/password-fields.ts';
import type { User } from '@/identity/model/user.ts';
import { hashPassword } from '@/identity/use-cases/passwords.ts';
import { transactionOver } from '@/store/transactions.ts';
import { UserRoster } from '@/sync/use-cases/pull/user-roster.ts';
import { RemoteIdentityService } from '@/sync/use-cases/server-api/remote-identity.ts';
import { createCentralServer } from '../../server/central/server.ts';
import { TestDevice } from '../../server/central/test-device.ts';
import { stubStringStorage } from './string-storage.ts';
import { openTestClinic } from './test-clinic.ts';

/**
 * The password of every account that `addUser` makes, unless the test passes hash fields of its
 * own.
 */
export const PASSWORD = 'senha-da-ana';

const ANA: NewUser = { fullName: 'Ana Souza', login: 'ana@clinica.example', role: 'user', roleCodes: [] };

/** An installation in front of the central server, both in memory. */
export async function openIdentityDevice() {
  // Registered before anything is stubbed, so the globals are restored even if a later step of the
  // setup fails.
  onTestFinished(() => {
    vi.unstubAllGlobals();
  });
  const texts = stubStringStorage();
  const stores = await openTestClinic();
  const resetTokens: string[] = [];
  // The server prints its reset tokens, and the part after the last ': ' is kept: 'Token: abc'
  // adds 'abc'. A test finds them in `resetTokens` in the order printed.
  const server = createCentralServer({
    print: (line) => resetTokens.push(line.split(': ').at(-1) ?? ''),
  });
  // `fetch` is global, so opening a second installation in the same test sends the first one's
  // requests to the new server too.
  vi.stubGlobal('fetch', (url: string, init?: RequestInit) => server.fetch(new Request(url, init)));
  const remoteIdentity = new RemoteIdentityService();
  const { foundation } = stores;
  const records = foundation.createRecordWriters();
  const userRoster = new UserRoster({ remoteIdentity, stores, records, transactionOver });
  // The roster, the conflict count and the waiting items work on the real stores. The others are
  // mocks, so a test can change their answers or check that they were called.
  const surroundings = {
    remoteIdentity,
    reconcileUserRoster: () => userRoster.reconcileUserRoster(),
    countFilesToUpload: vi.fn(async () => 0),
    countUndecidedTexts: () => stores.syncConflictStore.countTexts(),
    countWaitingItems: async () => (await stores.outbox.listPending()).length,
    stopRunningCycles: vi.fn(async () => {}),
    forgetCachedValues: vi.fn(),
  };
  const identity = buildIdentityUseCases(foundation, surroundings);
  return {
    ...stores,
    ...identity,
    stores,
    surroundings,
    resetTokens,
    /** What the browser keeps for the installation: its clinic and its key for the server. */
    texts,
    /** Another device, which talks to the server by itself. */
    otherDevice: (id = 'device-2') => new TestDevice(server, id),
    /** Saves something that the server doesn't have yet. */
    async queueChange(): Promise<void> {
      // Names a client that isn't saved here; only the queue entry matters.
      const change = { type: 'sync.clients.upsert', aggregateType: 'clients', aggregateId: 'client_1' };
      await foundation.createOutboxService().enqueue(change);
    },
    /** An account on this device alone, with a password that is quickly checked. */
    async addUser(known: Partial<User> = {}): Promise<User> {
      const account: NewUser = { ...ANA, ...known };
      // `known` is applied twice: before `createUser`, so that derived fields follow from it, and
      // after, for fields that `NewUser` lacks or `createUser` sets itself.
      const user = { ...createUser(account, await quicklyChecked(PASSWORD)), ...known };
      await stores.users.upsert(user);
      return user;
    },
    async storedUser(id: string): Promise<User> {
      // Reads the account afresh, since a `User` returned earlier doesn't show later changes.
      const user = await stores.users.getById(id);
      if (!user) throw new Error(`No user ${id}`);
      return user;
    },
    async eventTypes(): Promise<string[]> {
      const events = await stores.audit.list();
      return events.map(({ eventType }) => eventType);
    },
  };
}

export type IdentityDevice = Awaited<ReturnType<typeof openIdentityDevice>>;

/**
 * A single iteration keeps tests fast. The count is stored beside the hash and has to match the
 * one used to derive it, or the password would no longer verify.
 */
async function quicklyChecked(password: string) {
  const passwordSalt = 'c2FsdA==';
  return {
    passwordHash: await hashPassword(password, passwordSalt, 1),
    passwordSalt,
    passwordIterations: 1,
    passwordHashAlgorithm: PASSWORD_HASH_ALGORITHM,
  };
}
