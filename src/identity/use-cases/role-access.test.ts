/*
 * Checks two tables of rights against the code that enforces them, for one system role at a time.
 * The route table is compared with `canRoute` and needs no device. The operation table is run for
 * real on an opened device with a signed-in user of the role, and `verdictOf` reduces each answer
 * to a word that can be compared with the table. Operations run in the written order on one
 * device, so what an earlier one stored is there for the later ones.
 */
import { type IdentityDevice, openIdentityDevice, PASSWORD } from '@tests/support/identity-device.ts';
import { aClient, anAnimal } from '@tests/support/records.ts';
import { describe, expect, it, vi } from 'vitest';
import { MODULE_KEYS } from '@/app/modules.ts';
import { setDeviceKey } from '@/platform/device-values.ts';
import type { ManagedUserChange, ManagedUserCreation } from '../model/managed-user.ts';
import { canRoute, getRolePermissions } from '../model/permission-checks.ts';
import type { SystemRoleCode } from '../model/permissions.ts';
import type { User } from '../model/user.ts';

/*
 * What each role may do. A letter stands for a role that may: Master, Administrador, Gestor, Veterinário,
 * Recepção, Financeiro, Leitura. New screens and guarded operations add their line.
 */
const LETTERS: Readonly<Record<SystemRoleCode, string>> = {
  system_master: 'M',
  administrador: 'A',
  gestor: 'G',
  veterinario: 'V',
  recepcao: 'R',
  financeiro: 'F',
  leitura: 'L',
};

/**
 * The dash and the order of the columns serve the reader; the test just looks for the letter in
 * the text. For 'batch-closing' the text 'M A - - - F -' holds no V, so `canRoute` has to answer
 * false for a veterinario.
 */
const ROUTES: Readonly<Record<string, string>> = {
  dashboard: 'M A G V R F L',
  clientes: 'M A G V R - L',
  animais: 'M A G V R - L',
  agenda: 'M A G V R - L',
  atendimentos: 'M A G V R - L',
  internacao: 'M A G V R - L',
  vacinas: 'M A G V - - L',
  reproducao: 'M A G V - - L',
  catalogo: 'M A G - - - L',
  servicos: 'M A G V - - L',
  exames: 'M A G V - - L',
  financeiro: 'M A G - - F L',
  relatorios: 'M A G - - F L',
  'batch-closing': 'M A - - - F -',
  contaspagar: 'M A G - - F L',
  fiscal: 'M A G - - F L',
  fornecedores: 'M A G - - F L',
  compras: 'M A G - - F L',
  importacaoxml: 'M A G - - F L',
  usuarios: 'M A - - - - -',
  perfis: 'M A - - - - -',
  empresa: 'M A G V R F L',
  backup: 'M A G - - F L',
};

/**
 * Gets the device with its signed-in user and a second account to act on. The answer can be any
 * object, because it is judged by its JSON text.
 */
type Operation = (device: IdentityDevice, colleague: User) => Promise<object>;

/**
 * The functions read `CLIENT` and `NEW_USER`, which are declared further down; that works because
 * they run inside a test, after the module has loaded. `colleague` is the account as it was first
 * added, so a later entry doesn't see in it what an earlier one changed.
 */
const OPERATIONS: Readonly<Record<string, readonly [roles: string, run: Operation]>> = {
  'create a reader': [
    'M A - - - - -',
    ({ userAccounts }) => userAccounts.createManagedUser({ ...NEW_USER, login: 'leitor' }),
  ],
  'create an administrator': [
    'M A - - - - -',
    ({ userAccounts }) =>
      userAccounts.createManagedUser({ ...NEW_USER, legacyRole: 'admin', roleCodes: ['administrador'] }),
  ],
  'edit a user': [
    'M A - - - - -',
    ({ userAccounts }, colleague) => userAccounts.updateManagedUser(changeOf(colleague)),
  ],
  'change a profile': [
    'M A - - - - -',
    ({ userAccounts }, colleague) =>
      userAccounts.updateManagedUser({ ...changeOf(colleague), legacyRole: 'admin' }),
  ],
  'make somebody a master': [
    'M - - - - - -',
    ({ userAccounts }, colleague) =>
      userAccounts.updateManagedUser({ ...changeOf(colleague), legacyRole: 'master' }),
  ],
  'deactivate a user': ['M A - - - - -', ({ userAccounts }, { id }) => userAccounts.setUserActive(id, false)],
  'reset a second factor': [
    'M A - - - - -',
    ({ twoStepVerification }, { id }) => twoStepVerification.resetUserTotp(id, PASSWORD),
  ],
  'grant an exception': [
    'M A - - - - -',
    ({ permissionService }, { id: userId }) =>
      permissionService.setUserException({
        userId,
        permissionCode: 'backup.record.restore',
        effect: 'allow',
        reason: 'Plantão',
      }),
  ],
  'change the role matrix': [
    'M A - - - - -',
    ({ permissionService }) => permissionService.updateRolePermissions('leitura', []),
  ],
  'save a client': [
    'M A G V R - -',
    (device) => device.clientsUseCases.persistClient.execute({ client: CLIENT, ...rightsOf(device) }),
  ],
  'merge clients': [
    'M A G V R - -',
    async (device) => {
      // Both records go straight into the store, past the use case, so they also exist for a role
      // that may not save clients. `actorId` has to be the id under which the test below adds the
      // signed-in user.
      const kept = aClient();
      await device.stores.clients.saveMany([kept, CLIENT]);
      const merge = { targetClientId: kept.id, sourceClientId: CLIENT.id, actorId: 'user_self' };
      return device.clientsUseCases.mergeClients.execute({ ...merge, ...rightsOf(device) });
    },
  ],
  'delete a client': [
    'M A G V R - -',
    (device) => device.clientsUseCases.clientDeletion.softDeleteClient(clientOf(device)),
  ],
  'restore a client': [
    'M A G V R - -',
    (device) => device.clientsUseCases.clientDeletion.undoClientDeletion(clientOf(device)),
  ],
  'erase a client’s personal data': [
    'M A G V R - -',
    (device) => device.clientsUseCases.anonymizeClient.execute(clientOf(device)),
  ],
  'save an animal': [
    'M A G V R - -',
    (device) => {
      // The change ignores what is stored and gives back this animal, whose id is also the one
      // asked for.
      const animal = anAnimal();
      const change = { animalId: animal.id, change: () => animal };
      return device.animalsUseCases.persistAnimal.execute({ ...change, ...rightsOf(device) });
    },
  ],
};

/**
 * The same client is saved, merged away as the source, deleted, restored and anonymized, in that
 * order.
 */
const CLIENT = aClient();

/**
 * Creating a reader replaces the login with 'leitor', so that the two creations on one device
 * don't compete for 'davi'.
 */
const NEW_USER = {
  fullName: 'Davi',
  login: 'davi',
  password: PASSWORD,
  legacyRole: 'user',
  roleCodes: ['leitura'],
} satisfies ManagedUserCreation;

/**
 * Carries over the account's own values, so a caller spreads in just what it wants to alter.
 * `isActive` and `mustChangePassword` are fixed here and not taken from the account.
 */
function changeOf({ id, fullName, login, role }: User): ManagedUserChange {
  return { userId: id, fullName, login, legacyRole: role, isActive: true, mustChangePassword: false };
}

/** The screens hand these operations the rights of the signed-in user. */
function rightsOf({ authService }: IdentityDevice) {
  // Without a signed-in user the list is empty, which stands for no rights.
  return { userPermissions: authService.getCurrentUserSnapshot()?.permissionSnapshot ?? [] };
}

function clientOf(device: IdentityDevice) {
  return { clientId: CLIENT.id, ...rightsOf(device) };
}

/** Modules answer in forms of their own; each says that the right is missing. */
async function verdictOf(operation: Promise<object>): Promise<string> {
  // A rejection becomes its text here, so a refusal that is thrown is found by the same search as
  // one that is returned.
  const answer = JSON.stringify(await operation.catch(String));
  // Has to come before the next test, since a refusal for lack of rights may carry `"ok":false` as
  // well.
  if (/Permissão insuficiente|PERMISSION_DENIED/.test(answer)) return 'refused';
  // A failure for another reason comes back as its whole text. It equals neither 'done' nor
  // 'refused', so the comparison fails and shows the reason.
  return /"(ok|success)":false/.test(answer) ? answer : 'done';
}

it('knows every screen', () => {
  // A module added to `MODULE_KEYS` without a line in `ROUTES` fails here. Sets are compared, so
  // order plays no part.
  expect(new Set(Object.keys(ROUTES))).toEqual(new Set([...MODULE_KEYS, 'perfis']));
});

describe.each(Object.entries(LETTERS))('%s', (roleCode, letter) => {
  it('opens its screens', () => {
    const user = { permissionSnapshot: getRolePermissions(roleCode) };
    for (const [route, roles] of Object.entries(ROUTES)) {
      // The route stands in both pairs so that a failure names it.
      expect([route, canRoute(user, route)]).toEqual([route, roles.includes(letter)]);
    }
  });

  it('is refused by every other operation itself', async () => {
    const device = await openIdentityDevice();
    // The server would take anything.
    vi.stubGlobal('fetch', async () => Response.json({ success: true }));
    const user = await device.addUser({ id: 'user_self', login: 'eu', roleCodes: [roleCode] });
    const colleague = await device.addUser({ id: 'user_colleague' });
    // Resetting a second factor demands a device key that belongs to the signed-in user. Without
    // this line that operation would fail for a master too, and not for lack of rights.
    setDeviceKey('key', user.id);
    await device.authService.rotateSession(user);
    await device.authService.requireReauth(PASSWORD);
    for (const [name, [roles, run]] of Object.entries(OPERATIONS)) {
      // Awaited one by one, because the operations share the device and its session.
      const verdict = await verdictOf(run(device, colleague));
      expect([name, verdict]).toEqual([name, roles.includes(letter) ? 'done' : 'refused']);
    }
  });
});
