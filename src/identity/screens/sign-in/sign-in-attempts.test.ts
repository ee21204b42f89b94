/*
 * Runs attemptSignIn against an auth object that refuses every call, and records which side was
 * asked. Since nothing succeeds, an attempt goes on to each party that its mode and login allow,
 * and the record shows the route. The second table checks that bad clinic data is refused before
 * the server hears of it.
 */
import { expect, it } from 'vitest';
import { refused } from '@/identity/model/outcome.ts';
import type { LoginUserOption } from '@/identity/model/sign-in.ts';
import { attemptSignIn } from './sign-in-attempts.ts';
import { EMPTY_SIGN_IN_FORM, type SignInForm, type SignInMode } from './sign-in-form.ts';

const bia: LoginUserOption = {
  id: 'bia',
  fullName: 'Bia Souza',
  login: 'bia@haras.com.br',
  role: 'user',
  roleCodes: [],
  isActive: true,
  crmv: '',
  isServerAskedFirst: false,
};

/** She turned on two steps on another device. */
const duda = { ...bia, id: 'duda', login: 'duda@haras.com.br', isServerAskedFirst: true };

/** What the screen answers on a device that knows both and has no network; `asked` tells who was asked. */
async function attemptOffline(mode: SignInMode, typed: Partial<SignInForm>) {
  const asked: string[] = [];
  // The entry is made when the attempt calls the function, not when the auth object is built, so
  // the order of the list is the order of the calls.
  const ask = (whom: string) => async () => {
    asked.push(whom);
    return refused('Falha de rede.');
  };
  const message = await attemptSignIn({
    auth: {
      availableUsers: [bia, duda],
      login: ask('device'),
      loginExistingAccount: ask('server'),
      registerRemoteTenantMaster: ask('server'),
      requestRemotePasswordReset: ask('server'),
      confirmRemotePasswordReset: ask('server'),
    },
    mode,
    form: { ...EMPTY_SIGN_IN_FORM, password: 'cavalo-no-pasto', ...typed },
    report: () => {},
    showCodeField: () => {},
    nameClinic: async () => {},
  });
  return { asked, message };
}

// Bia's exact login is listed, so the device comes first. "Bia@" misses that exact match and goes
// to the server, then is found here once both logins are normalized. Duda is listed but marked for
// the server first. Caio is unknown here, and the remote mode has no fallback to the device.
it.each([
  ['local', 'bia@haras.com.br', ['device', 'server']],
  ['local', 'Bia@haras.com.br', ['server', 'device']],
  ['local', 'duda@haras.com.br', ['server', 'device']],
  ['local', 'caio@haras.com.br', ['server']],
  ['existing_remote', 'bia@haras.com.br', ['server']],
] as const)('asks in the mode %s about %s, without a network, the %j', async (mode, login, expected) => {
  expect((await attemptOffline(mode, { login })).asked).toEqual(expected);
});

// Each mistake replaces one field of a valid clinic. The spaces inside "haras boa vista" survive
// trimming and fail the whitespace check.
it.each([
  [{ login: 'ana@' }, /^E-mail inválido/],
  [{ accountCode: 'haras boa vista' }, /^Código da conta inválido/],
  [{ crmvUf: 'Minas' }, /^UF do CRMV inválida/],
])('opens no account for a clinic with %j', async (mistake, refusal) => {
  const clinic = {
    accountCode: 'boa-vista',
    clinicName: 'Boa Vista',
    fullName: 'Ana',
    login: 'ana@haras.com.br',
  };
  const { asked, message } = await attemptOffline('new_remote', { ...clinic, ...mistake });
  expect(message).toMatch(refusal);
  expect(asked).toEqual([]);
});
