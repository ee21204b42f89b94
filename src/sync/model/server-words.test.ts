/*
 * Checks which technical parts of a failure message a person is spared, and that plain messages
 * stay as they are.
 */
import { expect, it } from 'vitest';
import { keepServerWords } from './server-words.ts';

const NO_ANSWER = 'O servidor não respondeu. Tente de novo em alguns minutos.';

// The colons in the second case have no space after them, so its time isn't mistaken for the start
// of the server's words.
it.each([
  ['HTTP 400 em /auth/users: Recusado.', 'Recusado.'],
  ['HTTP 502 em /auth/users?since=2026-03-10T13:00:00.000Z', NO_ANSWER],
  ['Não foi possível criar: HTTP 500 em /auth/users', `Não foi possível criar: ${NO_ANSWER}`],
  ['Timeout ao acessar /auth/login', NO_ANSWER],
  ['Resposta inválida de /auth/login: esperado JSON.', NO_ANSWER],
  ['Informe a senha.', 'Informe a senha.'],
])('of %j a person reads %j', (message, words) => {
  expect(keepServerWords(message)).toBe(words);
});
