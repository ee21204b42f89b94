import { isDeepStrictEqual } from 'node:util';
import { firstNonBlankText, type PlainObject, readStringField } from '@/lib/values.ts';
import { Refusal, type Routes, readJson } from '../http.ts';
import { type AccountFields, readAccountFields, toClinicUser } from './account-fields.ts';
import { mayDecideOn } from './authority.ts';
import type { Device } from './devices.ts';
import type { Identity } from './identity.ts';
import { hashNewPassword } from './passwords.ts';

export function userRoutes(identity: Identity): Routes {
  const { accounts, devices } = identity;
  return {
    'GET /auth/users': (request) => {
      const device = devices.identify(request);
      const since = new URL(request.url).searchParams.get('since') ?? '';
      const changed = accounts.listOfClinic(device.tenantId).filter(({ updatedAt }) => updatedAt > since);
      // The phone of somebody dismissed learns that it has to close; the colleagues no longer concern them.
      const users = devices.isOfDismissed(device)
        ? changed.filter(({ status }) => status === 'inactive')
        : changed;
      return { success: true, users: users.map(toClinicUser) };
    },
    'POST /auth/users': async (request) =>
      saveUser(identity, devices.identify(request), await readJson(request)),
    'POST /auth/profile': async (request) =>
      saveOwnProfile(identity, devices.identify(request), await readJson(request)),
  };
}

/** A new user or a changed one: devices edit offline and send whole accounts, under identifiers of theirs. */
async function saveUser({ accounts }: Identity, { tenantId, userId }: Device, body: PlainObject) {
  const id = firstNonBlankText(body['id']);
  // Earlier versions of the program leave out a signature that they don't know.
  const fields = readAccountFields({ signature: accounts.get(id)?.signature, ...body });
  if (!id || !fields.login) throw new Refusal('Login obrigatório.');
  const password = readStringField(body, 'password');
  const newHash = password ? await hashNewPassword(password) : null;

  const stored = accounts.get(id);
  if (stored && stored.tenantId !== tenantId) throw new Refusal('Este usuário pertence a outra conta.');
  accounts.refuseTakenLogin(fields.login, id);
  const isSameAccess = newHash === null && stored && isDeepStrictEqual(accessOf(stored), accessOf(fields));
  // Names that were corrected on a device come with anybody's key. A way in, or more rights, could be for themselves.
  const actor = accounts.get(userId);
  const isInCharge = actor?.status === 'active' && mayDecideOn(actor, stored ? [stored, fields] : [fields]);
  if (!isSameAccess && !isInCharge) throw new Refusal('Saia e entre de novo com internet para continuar.');
  const user = accounts.saveEdit({
    twoStep: null,
    reset: null,
    lastLoginAt: null,
    ...stored,
    ...fields,
    id,
    tenantId,
    passwordHash: newHash ?? stored?.passwordHash ?? null,
  });
  return { success: true, user: toClinicUser(user) };
}

/** How somebody gets in, and what they may do. */
function accessOf({ login, role, roleCodes, status }: AccountFields) {
  return { login, role, roleCodes, status };
}

async function saveOwnProfile({ accounts }: Identity, { userId }: Device, body: PlainObject) {
  const stored = accounts.get(userId);
  if (!stored) throw new Refusal('Usuário não encontrado.');
  const { fullName, crmvUf, crmvNumber, signature } = readAccountFields({ ...stored, ...body });
  accounts.saveEdit({ ...stored, fullName, crmvUf, crmvNumber, signature });
  return { success: true };
}
