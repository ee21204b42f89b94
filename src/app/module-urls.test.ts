/*
 * Checks how an address is read as a module and how `replaceModuleRoute` corrects an address in
 * place, with a plain object as the history.
 */
import { expect, it, vi } from 'vitest';
import { parseModuleFromHash, replaceModuleRoute } from './module-urls.ts';

it.each([
  ['#clientes', 'clientes'],
  ['#/clientes', 'clientes'],
  ['#clientes/abc', 'clientes'],
  ['#batch-closing', 'batch-closing'],
  ['', 'dashboard'],
  ['#', 'dashboard'],
  ['#Clientes', 'dashboard'],
  ['#perfis', 'dashboard'],
  ['#clientes?x=1', 'dashboard'],
])('the address "%s" opens %s', (hash, module) => {
  expect(parseModuleFromHash(hash)).toBe(module);
});

it.each([
  ['/?a=1#agenda', null],
  ['/index?a=1#agenda', '/?a=1#agenda'],
  ['/clientes/123', '/#agenda'],
])('names the module in %s and keeps the query', (address, corrected) => {
  const history = { state: { kept: true }, pushState: vi.fn(), replaceState: vi.fn() };
  replaceModuleRoute('agenda', history, new URL(address, 'http://localhost'));
  // A null expectation means that nothing may be replaced; otherwise exactly one call is expected,
  // with the old state handed on.
  expect(history.replaceState.mock.calls).toEqual(corrected ? [[{ kept: true }, '', corrected]] : []);
});
