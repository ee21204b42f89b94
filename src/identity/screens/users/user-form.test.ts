/*
 * Tests the rules of the user form: which problem is reported first, what counts as a valid login
 * or password, and what an edit sends to the server.
 */
import { expect, it } from 'vitest';
import { toUserChange, userToForm, validateUserForm } from './user-form.ts';

/**
 * A sound new account: `userToForm()` leaves the id empty, so each case changes only the fields it
 * is about.
 */
const bia = { ...userToForm(), fullName: 'Bia Souza', login: 'bia@haras.com.br', password: 'cavalo-123' };

it.each([
  ['only the first problem', { fullName: ' ', login: '' }, { fullName: 'Nome obrigatório.' }],
  [
    'an address typed after the one that stood there',
    { login: 'bia@haras.com.brbia.souza@haras.com.br' },
    { login: 'E-mail inválido: confira o endereço.' },
  ],
  ['a login that is a word', { login: 'recepcao' }, null],
  [
    'a new account without a password',
    { password: '  ' },
    { password: 'Senha obrigatória para novo usuário.' },
  ],
  [
    'blanks that stand in for letters',
    { password: '1234567 ' },
    { password: 'Senha deve ter ao menos 8 caracteres.' },
  ],
  ['a state that is none', { crmvUf: 'MI' }, { crmvUf: 'UF do CRMV inválida: use a sigla, como MG.' }],
  ['an old account that keeps its password', { id: 'user_1', password: '' }, null],
])('judges %s', (_case, changes, problem) => {
  // Without a second argument the whole form counts as typed, so login and state are judged in
  // each case.
  expect(validateUserForm({ ...bia, ...changes })).toEqual(problem);
});

it('changes the rights only together with the profile, and sends the password as typed', () => {
  const password = ' com espaços ';
  // `toEqual` passes over keys that are undefined, so the untouched fields of the change needn't
  // be listed.
  expect(toUserChange('user_1', { password })).toEqual({ userId: 'user_1', password });
  expect(toUserChange('user_1', { role: 'admin' })).toMatchObject({ roleCodes: ['administrador'] });
});
