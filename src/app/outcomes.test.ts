/*
 * Checks that `attempt` turns the different ways in which an operation can fail into a single
 * message and null. The cases run from refusals and results with `ok` or `success` false to errors
 * of a device without space. A second test covers errors that belong to fields, and the result of
 * a success.
 */
import { expect, it, vi } from 'vitest';
import { answer, refuse } from '@/lib/refusal.ts';
import { subscribeToasts } from '@/ui/index.ts';
import { attempt } from './outcomes.ts';

const FULL = 'O aparelho está sem espaço. Libere espaço e salve de novo.';
const NAME_MISSING = { name: 'Informe o nome.' };

it.each<[string, () => Promise<object>, string]>([
  ['a refusal', () => answer(async () => refuse('Sem permissão.')), 'Sem permissão.'],
  ['one that nobody made an answer of', async () => refuse('Sem permissão.'), 'Sem permissão.'],
  ['a refusal of the accounts', async () => ({ ok: false, message: 'Login em uso.' }), 'Login em uso.'],
  [
    'a code with its reason',
    async () => ({ success: false, code: 'X', error: 'Disco cheio.' }),
    'Disco cheio.',
  ],
  ['a code alone', async () => ({ success: false, code: 'X' }), 'Não foi salvo.'],
  ['a failure', () => Promise.reject(new Error('TypeError')), 'Não foi salvo.'],
  ['a full device', () => Promise.reject(new DOMException('', 'QuotaExceededError')), FULL],
  [
    'a device that others have filled',
    () => Promise.reject(new DOMException('IO error: FILE_ERROR_NO_SPACE (3::8)', 'UnknownError')),
    FULL,
  ],
  [
    'one without room for a file',
    () => Promise.reject(new DOMException('Failed to write blobs (IOError)', 'DataError')),
    FULL,
  ],
])('tells %s in words for people', async (_case, operation, words) => {
  // Toasts travel as events on the window, so a bare event target is enough. It must be in place
  // before subscribing, and a new one for each case keeps earlier listeners from hearing this one.
  vi.stubGlobal('window', new EventTarget());
  const told: string[] = [];
  subscribeToasts(({ detail }) => told.push(detail.message));
  expect(await attempt(operation, 'Não foi salvo.')).toBeNull();
  expect(await attempt(operation, (reason) => `Erro ao salvar: ${reason}`)).toBeNull();
  // Also proves that each attempt tells exactly one message. "A code alone" has no reason to pass
  // on, so its second text ends in "operação recusada."
  expect(told).toEqual([words, expect.stringMatching(/^Erro ao salvar: ./)]);
  vi.unstubAllGlobals();
});

it('leaves what is wrong with a field to the form, and gives what was done', async () => {
  const showErrors = vi.fn();
  await attempt(async () => refuse('Informe o nome.', { errors: NAME_MISSING }), '', showErrors);
  expect(showErrors).toHaveBeenCalledExactlyOnceWith(NAME_MISSING);
  expect(await attempt(() => answer(async () => ({ record: 1 })), '')).toEqual({ success: true, record: 1 });
});
