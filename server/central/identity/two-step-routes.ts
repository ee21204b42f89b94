import { isNonBlankText, type PlainObject, readStringField } from '@/lib/values.ts';
import { Refusal, type Routes, readJson } from '../http.ts';
import type { Account } from './accounts.ts';
import type { Device } from './devices.ts';
import type { Identity } from './identity.ts';
import { isPasswordOf } from './passwords.ts';
import { matchingStep } from './two-step.ts';

export function twoStepRoutes(identity: Identity): Routes {
  const { devices } = identity;
  return {
    'POST /auth/totp/enroll': async (request) =>
      enroll(identity, devices.identify(request), await readJson(request)),
    'POST /auth/totp/disable': async (request) =>
      disable(identity, devices.identify(request), await readJson(request)),
  };
}

async function enroll(identity: Identity, device: Device, body: PlainObject) {
  const { accounts, central } = identity;
  const account = await findByPassword(identity, device, readStringField(body, 'password'));
  const secret = readStringField(body, 'secret');
  const now = central.now();
  const step = matchingStep(secret, readStringField(body, 'code'), now);
  if (step === null) throw new Refusal('Código inválido. Confira o horário do celular e tente de novo.');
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
  const actor = await findByPassword(identity, device, readStringField(body, 'password'));
  const targetId = readStringField(body, 'targetUserId', actor.id);
  const target = accounts.get(targetId);
  if (target?.tenantId !== device.tenantId) throw new Refusal('Usuário não encontrado.');
  if (target.id !== actor.id && !isAdministrator(actor)) throw new Refusal('Permissão insuficiente.');
  accounts.saveTraces({ ...target, twoStep: null });
  return { success: true };
}

/** The calls name no user, and somebody else may work on the device than the one it was bound by. */
async function findByPassword({ accounts }: Identity, device: Device, password: string): Promise<Account> {
  const active = accounts.listOfClinic(device.tenantId).filter(({ status }) => status === 'active');
  const fits = await Promise.all(active.map(({ passwordHash }) => isPasswordOf(passwordHash, password)));
  const fitting = active.filter((_, index) => fits[index]);
  const account = fitting.find(({ id }) => id === device.userId) ?? fitting[0];
  const isAmbiguous = account?.id !== device.userId && fitting.length > 1;
  if (!account || isAmbiguous) throw new Refusal('Senha incorreta.');
  // Read again: it may have been edited while the passwords were being checked.
  return accounts.get(account.id) ?? account;
}

function isAdministrator({ role, roleCodes }: Account): boolean {
  return (
    ['master', 'admin'].includes(role) ||
    roleCodes.some((code) => ['system_master', 'administrador'].includes(code))
  );
}
