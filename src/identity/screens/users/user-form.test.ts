import { expect, it } from 'vitest';
import { createUser } from '@/identity/model/new-user.ts';
import { EMPTY_USER_FORM, toUserChange, userToForm, validateUserForm } from './user-form.ts';

const bia = { ...EMPTY_USER_FORM, fullName: 'Bia Souza', login: 'bia@haras.com.br', password: 'cavalo-123' };

it.each([
  ['only the first problem', { fullName: ' ', login: '' }, { fullName: 'Nome obrigatório.' }],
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
  ['an old account that keeps its password', { id: 'user_1', password: '' }, null],
])('judges %s', (_case, changes, problem) => {
  expect(validateUserForm({ ...bia, ...changes })).toEqual(problem);
});

it('changes the rights only together with the profile, and sends the password as typed', () => {
  const noPassword = { passwordHash: '', passwordSalt: '', passwordIterations: 0, passwordHashAlgorithm: '' };
  const vet = createUser({ ...bia, role: 'user', roleCodes: ['veterinario'] }, noPassword);
  const form = { ...userToForm(vet), password: ' com espaços ' };
  expect(toUserChange(form, vet)).toMatchObject({ roleCodes: [], password: ' com espaços ' });
  expect(toUserChange({ ...form, role: 'admin' }, vet)).toMatchObject({ roleCodes: ['administrador'] });
});
