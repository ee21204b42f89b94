/*
 * Plays five short conflicts over user accounts between two devices of one clinic, which talk to
 * the same server inside the test. openClinic builds the starting point, then a case changes
 * accounts through Workplace in a chosen order, and at the end both devices sync and must describe
 * one person alike. Workplace wraps a Device so that a case can cut its connection or act just
 * before an answer arrives.
 */
import { expect, it } from 'vitest';
import { createCentralServer } from '../../server/central/server.ts';
import { Device } from './installation/device.ts';

/*
 * What becomes of rights that were taken away, when other devices hear of it late. Carlos is an administrator, and
 * signed in at the stable; Ana, the master, is at the office.
 */

const PASSWORD = 'cavalo-no-pasto';
const OK = { ok: true };
type Name = 'ana' | 'bia' | 'carlos';
/**
 * Derived from the callback that Device.run takes, so it follows the program's container without
 * naming its type.
 */
type Container = Parameters<Parameters<Device['run']>[0]>[0]['container'];
type AccountChange = Omit<Parameters<Container['userAccounts']['updateManagedUser']>[0], 'userId'>;

class Workplace {
  isOffline = false;
  /** Called before an answer arrives. */
  beforeAnswer = async (_path: string) => {};
  readonly #device: Device;

  constructor(name: string, server: ReturnType<typeof createCentralServer>, clock: { now: number }) {
    this.#device = new Device(name, {
      clock,
      seed: name.length,
      tenantId: '',
      deviceKey: '',
      fetch: async (_device, request) => {
        // The kind of error that fetch itself throws without a connection. The flag is read at
        // each request, so a case can flip it between two steps.
        if (this.isOffline) throw new TypeError('Failed to fetch');
        const answer = await server.fetch(request);
        // The server has made its answer by now, so whatever beforeAnswer changes there is missing
        // from it. That is how a device comes to receive an outdated list.
        await this.beforeAnswer(new URL(request.url).pathname);
        return answer;
      },
    });
  }

  async run<Result>(work: (container: Container) => Promise<Result>): Promise<Result> {
    const result = await this.#device.run(({ container }) => work(container));
    // Turned into an error, so that callers get a plain Result and a killed device can't pass for
    // an answer.
    if (result === null) throw new Error('The device was killed.');
    return result;
  }

  /** With a fresh password, as the dialog asks for it. */
  change(name: Name, change: AccountChange) {
    return this.run(async ({ authService, userAccounts, users }) => {
      await authService.requireReauth(PASSWORD);
      const user = await users.getByLoginNormalized(loginOf(name));
      return userAccounts.updateManagedUser({ userId: user?.id ?? '', ...change });
    });
  }

  synchronize() {
    return this.run(({ syncEngine }) => syncEngine.runRemoteSyncCycle(() => {}, 'manual'));
  }

  /**
   * Puts name and rights into one text, such as "Carlos Lima: leitura". For an inactive user the
   * roles are left out, so "dismissed" says nothing about which ones remain. Somebody missing from
   * the list gives undefined, which matches no expected text.
   */
  describe(name: Name) {
    return this.run(async ({ users }) => {
      const user = (await users.list()).find(({ login }) => login === loginOf(name));
      return user && `${user.fullName}: ${user.isActive ? user.roleCodes.join() : 'dismissed'}`;
    });
  }
}

function loginOf(name: Name): string {
  return `${name}@haras`;
}

async function openClinic() {
  const clock = { now: Date.parse('2026-03-10T12:00:00Z') };
  // Each look at the time moves the clock on by a millisecond, so the server doesn't date two
  // things alike. Both devices hold the same clock object and move along with it.
  const server = createCentralServer({ now: () => new Date(++clock.now), print: () => {} });
  const office = new Workplace('office', server, clock);
  const stable = new Workplace('stable', server, clock);
  const registration = {
    tenantSlug: 'haras',
    tenantName: 'Haras',
    crmvUf: '',
    crmvNumber: '',
    deviceId: 'office',
  };
  await office.run(async ({ serverSignIn, authService, userAccounts }) => {
    const ana = { ...registration, fullName: 'Ana', login: loginOf('ana'), password: PASSWORD };
    expect(await serverSignIn.registerRemoteTenantMaster(ana)).toMatchObject(OK);
    await authService.requireReauth(PASSWORD);
    const create = (fullName: string, name: Name, legacyRole: 'user' | 'admin', roleCode: string) =>
      userAccounts.createManagedUser({
        fullName,
        login: loginOf(name),
        password: PASSWORD,
        legacyRole,
        roleCodes: [roleCode],
      });
    expect(await create('Carlos', 'carlos', 'admin', 'administrador')).toEqual(OK);
    expect(await create('Bia', 'bia', 'user', 'leitura')).toEqual(OK);
  });
  const carlos = { login: loginOf('carlos'), password: PASSWORD, deviceId: 'stable' };
  // Nothing syncs the office before this, so the server must know Carlos as soon as
  // createManagedUser has answered.
  expect(await stable.run(({ serverSignIn }) => serverSignIn.loginExistingAccount(carlos))).toMatchObject(OK);
  await stable.synchronize();
  return { office, stable };
}

type Clinic = Awaited<ReturnType<typeof openClinic>>;

const DEMOTION: AccountChange = { legacyRole: 'user', roleCodes: ['leitura'] };
const PROMOTION: AccountChange = { legacyRole: 'master', roleCodes: ['system_master'] };

// The columns are the title, the person compared at the end, what both devices must then say of
// them, and what happens before.
it.each<[string, Name, string, (clinic: Clinic) => Promise<void>]>([
  [
    'somebody demoted changes their own name before they hear of it',
    'carlos',
    'Carlos Lima: leitura',
    async ({ office, stable }) => {
      expect(await office.change('carlos', DEMOTION)).toEqual(OK);
      // The stable hasn't synced since the demotion and accepts the change. The new name has to
      // survive, and the old role must not come back with it.
      expect(await stable.change('carlos', { fullName: 'Carlos Lima' })).toEqual(OK);
    },
  ],
  [
    'somebody dismissed edits accounts offline and returns',
    'carlos',
    'Carlos Lima: dismissed',
    async ({ office, stable }) => {
      stable.isOffline = true;
      expect(await office.change('carlos', { isActive: false })).toEqual(OK);
      expect(await stable.change('carlos', { fullName: 'Carlos Lima' })).toEqual(OK);
      // No request gets out at this point, so the refusal has to come from the device itself.
      expect(await stable.change('bia', PROMOTION)).toMatchObject({ ok: false });
    },
  ],
  [
    'somebody dismissed gives a colleague more rights before they hear of it',
    'bia',
    'Bia: leitura',
    async ({ office, stable }) => {
      expect(await office.change('carlos', { isActive: false })).toEqual(OK);
      expect(await stable.change('bia', PROMOTION)).toMatchObject({ ok: false });
    },
  ],
  [
    'an administrator corrects the name of a dismissed colleague offline',
    'bia',
    'Beatriz: dismissed',
    async ({ office, stable }) => {
      stable.isOffline = true;
      expect(await office.change('bia', { isActive: false })).toEqual(OK);
      expect(await stable.change('bia', { fullName: 'Beatriz' })).toEqual(OK);
    },
  ],
  [
    'a list of accounts arrives that was made before the dismissal',
    'bia',
    'Bia: dismissed',
    async ({ office }) => {
      office.beforeAnswer = async (path) => {
        if (path !== '/auth/users') return;
        // Taken away before the change below, whose requests pass through the same hook: one for
        // this path would otherwise start it again.
        office.beforeAnswer = async () => {};
        expect(await office.change('bia', { isActive: false })).toEqual(OK);
      };
      await office.synchronize();
    },
  ],
])('nobody gets back what was taken away: %s', async (_, name, expected, happen) => {
  const clinic = await openClinic();
  await happen(clinic);
  const { office, stable } = clinic;
  stable.isOffline = false;
  // The stable brings what it did, the office fetches that and brings its own, and the second turn
  // lets the stable hear of the office.
  for (const workplace of [stable, office, stable]) await workplace.synchronize();
  expect([await stable.describe(name), await office.describe(name)]).toEqual([expected, expected]);
});
