/*
 * Checks login, password and, where it is turned on, the second step, then records the sign-in and
 * hands out a session with a new device key. The account is read twice, as the password check
 * takes time in which it may change.
 */
import { type PlainObject, readStringField } from '@/lib/values.ts';
import { Refusal, type Routes, readJson } from '../http.ts';
import { type Identity, openSession } from './identity.ts';
import { isPasswordOf } from './passwords.ts';
import { acceptSecondFactor } from './two-step.ts';

export function signInRoutes(identity: Identity): Routes {
  return {
    'POST /auth/login': async (request) => signIn(identity, await readJson(request)),
  };
}

async function signIn(identity: Identity, body: PlainObject) {
  const { accounts, clinics, central } = identity;
  // Blank means that no clinic was named, and the login alone decides; otherwise the account must
  // belong to that clinic.
  const slug = readStringField(body, 'tenantSlug').trim();
  const found = accounts.findByLogin(readStringField(body, 'login'));
  const isInClinic = found && (!slug || clinics.get(found.tenantId)?.slug === slug);
  // An unknown login, another clinic and a wrong password get the same answer.
  if (!isInClinic || !(await isPasswordOf(found.passwordHash, readStringField(body, 'password')))) {
    throw new Refusal('Login ou senha inválidos.', 401);
  }

  // Read again: another sign-in may have used a code while the password was being checked.
  const account = accounts.get(found.id) ?? found;
  if (account.status === 'inactive') {
    throw new Refusal('Usuário inativo. Fale com o administrador da clínica.', 401);
  }
  const now = central.now();
  let { twoStep } = account;
  if (twoStep) {
    const typed = readStringField(body, 'totpCode');
    const requiresTotp = true;
    if (!typed) throw new Refusal('Informe o código do aplicativo autenticador.', 401, { requiresTotp });
    twoStep = acceptSecondFactor(twoStep, typed, now);
    if (!twoStep) throw new Refusal('Código inválido ou já usado.', 401, { requiresTotp });
  }
  // Nothing is awaited since the account was read again, so a used code is recorded before another
  // sign-in can read the old state.
  const signedIn = { ...account, twoStep, lastLoginAt: now.toISOString() };
  accounts.saveTraces(signedIn);
  return openSession(identity, signedIn, readStringField(body, 'deviceId'));
}
