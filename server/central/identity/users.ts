import { isDeepStrictEqual } from 'node:util';
import { firstNonBlankText, type PlainObject, readStringField } from '@/lib/values.ts';
import { Refusal, type Routes, readJson } from '../http.ts';
import { type AccountFields, readAccountFields, toClinicUser } from './account-fields.ts';
import type { Device } from './devices.ts';
import type { Identity } from './identity.ts';
import { hashNewPassword } from './passwords.ts';

export function userRoutes(identity: Identity): Routes {
  const { accounts, devices } = identity;
  return {
    'GET /auth/users': (request) => {
      const { tenantId } = devices.identify(request);
      const since = new URL(request.url).searchParams.get('since') ?? '';
      const users = accounts.listOfClinic(tenantId).filter((account) => account.updatedAt > since);
      return { success: true, users: users.map(toClinicUser) };
    },
    'POST /auth/users': async (request) =>
      saveUser(identity, devices.identify(request), await readJson(request)),
    'POST /auth/profile': async (request) =>
      saveOwnProfile(identity, devices.identify(request), await readJson(request)),
  };
}

/** A new user or a changed one: devices edit offline and send whole accounts, under identifiers of theirs. */
async function saveUser({ accounts, devices }: Identity, device: Device, body: PlainObject) {
  const { tenantId } = device;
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
  // A name that they corrected before may still come; a way in would be their own, too.
  if (!isSameAccess && devices.isOfDismissed(device)) {
    throw new Refusal('Saia e entre de novo com internet para continuar.');
  }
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
