/*
 * Opens a new clinic together with its first account, the master, and signs the device in at once.
 * The clinic is stored before the account, because openSession looks up its slug through the
 * account's tenantId.
 */
import { firstNonBlankText, type PlainObject, readStringField } from '@/lib/values.ts';
import { Refusal, type Routes, readJson } from '../http.ts';
import { readAccountFields } from './account-fields.ts';
import { type Identity, openSession } from './identity.ts';
import { hashNewPassword } from './passwords.ts';

export function registrationRoutes(identity: Identity): Routes {
  return {
    'POST /auth/register-master': async (request) => registerClinic(identity, await readJson(request)),
  };
}

async function registerClinic(identity: Identity, body: PlainObject) {
  const { accounts, clinics, central } = identity;
  const slug = firstNonBlankText(body['tenantSlug']);
  const name = firstNonBlankText(body['tenantName']);
  const fields = readAccountFields(body);
  if (!slug || !name || !fields.login) {
    throw new Refusal('Informe o código e o nome da conta e o login.');
  }
  // The slow hash comes before the checks for a taken slug and login. Nothing is awaited between
  // those checks and the saves, so two registrations at once can't both take the same slug.
  const passwordHash = await hashNewPassword(readStringField(body, 'password'));

  if ([...clinics.values()].some((clinic) => clinic.slug === slug)) {
    throw new Refusal('Este código de conta já existe. Se a conta é sua, entre com seu login e sua senha.');
  }
  accounts.refuseTakenLogin(fields.login);
  const tenantId = central.newId();
  clinics.put(tenantId, { id: tenantId, slug, name });
  // The roles follow the spread, so whatever roles the body names are overridden.
  const master = accounts.saveEdit({
    ...fields,
    id: central.newId(),
    tenantId,
    role: 'master',
    roleCodes: ['system_master'],
    primaryRoleCode: 'system_master',
    passwordHash,
    twoStep: null,
    reset: null,
    lastLoginAt: central.now().toISOString(),
  });
  return openSession(identity, master, readStringField(body, 'deviceId'));
}
