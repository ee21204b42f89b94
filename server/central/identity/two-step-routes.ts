/*
 * Turns the second step on for the owner of a device key, and off for the owner or, by an
 * administrator, for somebody in the same clinic. Both ways pass through confirmOwner, which wants
 * the password of the very person the key was issued to, and an active account.
 */
import { isNonBlankText, type PlainObject, readStringField } from '@/lib/values.ts';
import { Refusal, type Routes, readJson } from '../http.ts';
import type { Account } from './accounts.ts';
import { isAdministrator } from './authority.ts';
import type { Device } from './devices.ts';
import type { Identity } from './identity.ts';
import { isPasswordOf } from './passwords.ts';
import { matchingStep } from './two-step.ts';

export function twoStepRoutes(identity: Identity): Routes {
  const { devices } = identity;
  // Arguments are evaluated from left to right: a request without a valid key is refused before
  // its body is read.
  return {
    'POST /auth/totp/enroll': async (request) =>
      enroll(identity, devices.identify(request), await readJson(request)),
    'POST /auth/totp/disable': async (request) =>
      disable(identity, devices.identify(request), await readJson(request)),
  };
}

async function enroll(identity: Identity, device: Device, body: PlainObject) {
  const { accounts, central } = identity;
  const account = await confirmOwner(identity, device, readStringField(body, 'password'));
  const secret = readStringField(body, 'secret');
  const now = central.now();
  // A matching code proves that the application holds the same secret; without this check a
  // mistake would lock the person out. The step is saved as used, so this code can't serve for a
  // sign-in afterwards.
  const step = matchingStep(secret, readStringField(body, 'code'), now);
  if (step === null) throw new Refusal('Código inválido. Confira o horário do celular e tente de novo.');
  // Anything but a list leaves the person without recovery codes.
  const hashes = body['recoveryHashes'];
  accounts.saveTraces({
    ...account,
    twoStep: {
      secret,
      enabledAt: now.toISOString(),
      lastUsedStep: step,
      recoveryHashes: Array.isArray(hashes) ? hashes.filter(isNonBlankText) : [],
      recoverySalt: readStringField(body, 'recoverySalt'),
    },
  });
  return { success: true };
}

async function disable(identity: Identity, device: Device, body: PlainObject) {
  const { accounts } = identity;
  const actor = await confirmOwner(identity, device, readStringField(body, 'password'));
  // Without a targetUserId the person turns off their own second step.
  const targetId = readStringField(body, 'targetUserId', actor.id);
  const target = accounts.get(targetId);
  // An unknown identifier gives undefined, which differs from the tenantId too, so it gets the
  // same answer as a user of another clinic.
  if (target?.tenantId !== device.tenantId) throw new Refusal('Usuário não encontrado.');
  if (target.id !== actor.id && !isAdministrator(actor)) throw new Refusal('Permissão insuficiente.');
  accounts.saveTraces({ ...target, twoStep: null });
  return { success: true };
}

/** A colleague with a key of their own who got hold of a password must not lift the step that it lacks. */
async function confirmOwner({ accounts }: Identity, { userId }: Device, password: string): Promise<Account> {
  const isOwner = await isPasswordOf(accounts.get(userId)?.passwordHash ?? null, password);
  // Read after the check: it may have been edited meanwhile.
  const owner = accounts.get(userId);
  if (!isOwner || owner?.status !== 'active') throw new Refusal('Senha incorreta.');
  return owner;
}
