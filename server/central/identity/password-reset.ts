/*
 * Lets somebody who lost their password set a new one with a code sent through the central. A
 * request stores only the code's hash and its end on the account, so a newer request replaces the
 * older code. The confirmation finds the account by that hash, saves the password and opens a
 * session, unless the account has a second step.
 */
import { firstNonBlankText, type PlainObject, readStringField } from '@/lib/values.ts';
import { Refusal, type Routes, readJson } from '../http.ts';
import { hashSecret } from './devices.ts';
import { type Identity, openSession } from './identity.ts';
import { hashNewPassword } from './passwords.ts';

const VALID_FOR_MS = 60 * 60 * 1000;

export function passwordResetRoutes(identity: Identity): Routes {
  return {
    'POST /auth/password-reset/request': async (request) => requestReset(identity, await readJson(request)),
    'POST /auth/password-reset/confirm': async (request) => confirmReset(identity, await readJson(request)),
  };
}

function requestReset({ accounts, central }: Identity, body: PlainObject) {
  const account = accounts.findByLogin(readStringField(body, 'login'));
  if (account?.status === 'active') {
    const token = central.newId();
    const expiresAt = new Date(central.now().getTime() + VALID_FOR_MS).toISOString();
    accounts.saveTraces({ ...account, reset: { tokenHash: hashSecret(token), expiresAt } });
    central.sendResetToken(account.login, token);
  }
  // The reply is the same for an unknown or inactive login, so it doesn't tell which accounts
  // exist.
  return {
    success: true,
    message: 'Se a conta existir, o código de recuperação aparece no console do servidor.',
  };
}

async function confirmReset(identity: Identity, body: PlainObject) {
  const { accounts, central } = identity;
  // Hashed before the lookup: from there to the save nothing is awaited, so two confirmations with
  // the same code can't both find it.
  const passwordHash = await hashNewPassword(readStringField(body, 'newPassword'));

  const tokenHash = hashSecret(firstNonBlankText(body['token']));
  const account = accounts.find(({ reset }) => reset?.tokenHash === tokenHash);
  // ISO strings in UTC sort by time, so expiresAt can be compared as text.
  const now = central.now().toISOString();
  if (!account?.reset || account.reset.expiresAt < now || account.status === 'inactive') {
    throw new Refusal('Código de recuperação inválido ou vencido. Peça outro.');
  }
  const changed = accounts.saveEdit({ ...account, passwordHash, reset: null, mustChangePassword: false });
  if (!changed.twoStep) return openSession(identity, changed, readStringField(body, 'deviceId'));
  // Reading the person's mail is one step. Neither a key nor the secret of the other may go out for it.
  const error = 'Senha redefinida. Entre com a nova senha e o código do aplicativo autenticador.';
  return { success: false, requiresTotp: true, error };
}
