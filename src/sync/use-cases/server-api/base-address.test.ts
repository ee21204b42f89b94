/*
 * Checks which server address is chosen for a page address and a stored override. Each test sets
 * the global `window` before it calls the compute functions, because they look at the page at the
 * moment of the call; the stubbed globals are undone after every test.
 */
import { stubNativeShell } from '@tests/support/native-shell.ts';
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { afterEach, expect, it, vi } from 'vitest';
import {
  CANONICAL_AUTH_ORIGIN_KEY,
  computeAuthApiBaseUrl,
  computeSyncApiBaseUrl,
  DEFAULT_SYNC_SERVER_ORIGIN,
} from './base-address.ts';

function openPageAt(address: string) {
  vi.stubGlobal('window', { location: new URL(address) });
}

afterEach(() => {
  vi.unstubAllGlobals();
});

it.each([
  ['http://localhost:5173', '', '/__sync_api__'],
  ['http://clinica.localhost', '/api/', '/api'],
  ['https://app.exemplo.com.br', '', DEFAULT_SYNC_SERVER_ORIGIN],
  ['https://app.exemplo.com.br', '/api', DEFAULT_SYNC_SERVER_ORIGIN],
  ['https://app.exemplo.com.br', ' https://contas.exemplo.com.br// ', 'https://contas.exemplo.com.br'],
])('on %s with the override "%s" accounts live at %s', (page, override, expected) => {
  openPageAt(page);
  stubStringStorage().set(CANONICAL_AUTH_ORIGIN_KEY, override);
  expect(computeAuthApiBaseUrl()).toBe(expected);
});

it('never takes the native shell’s own page for a development server', () => {
  // By its hostname this page would count as a local host. With the shell stubbed, the page's
  // address isn't consulted, so the proxy path gives way to the default server.
  openPageAt('http://localhost');
  stubNativeShell();
  expect(computeSyncApiBaseUrl()).toBe(DEFAULT_SYNC_SERVER_ORIGIN);
});
