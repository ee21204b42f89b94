/*
 * Checks which status, message and advice `explainSync` gives for combinations of sync status,
 * failure text and account link.
 */
import { expect, it } from 'vitest';
import { INITIAL_APP_STATE } from '@/app/app-state.tsx';
import type { SyncStatus } from '@/sync/model/monitor.ts';
import { explainSync } from './explanations.ts';

const KEY_MISSING = 'Sincronização indisponível. Verifique a configuração do dispositivo.';

// Each row holds the status and failure that go in, then the status and text expected back. Only
// "synced" is turned into "degraded" by a failure; the other statuses stay.
it.each<[SyncStatus, string, SyncStatus, RegExp]>([
  // The figures know of nothing left to send: only the failure tells that the device is cut off.
  ['synced', KEY_MISSING, 'degraded', /não está autorizado.*saia e entre de novo/],
  ['degraded', 'HTTP 401 em /sync/pull', 'degraded', /não está autorizado/],
  ['conflict', 'HTTP 503 em /sync/push', 'conflict', /servidor não respondeu.*sozinho/],
  ['offline', 'Failed to fetch', 'offline', /Continue trabalhando/],
  ['syncing', 'HTTP 503 em /sync/push', 'syncing', /^Sem ciclos/],
  ['synced', '', 'synced', /^Sem ciclos/],
])('explains "%s" with the failure "%s"', (syncStatus, healthError, status, text) => {
  const explained = explainSync({ ...INITIAL_APP_STATE, syncStatus, healthError }, true);
  expect(explained.status).toBe(status);
  // Message and advice are joined so that one pattern can span both, as "servidor não respondeu"
  // and "sozinho" do.
  expect(`${explained.message} ${explained.advice}`).toMatch(text);
});

it('never says that all is on the server when a change was discarded', () => {
  const syncMonitor = { ...INITIAL_APP_STATE.syncMonitor, discardedCount: 1 };
  const { advice } = explainSync({ syncStatus: 'synced', syncMonitor, healthError: '' }, true);
  expect(advice).toMatch(/menos a alteração descartada de 1 registro/);
});

it('leads a device without a clinic on the server to its account, or to a new one', () => {
  // The same failure on a linked device would speak of a missing authorization; the absent account
  // has to win over it.
  const state = { ...INITIAL_APP_STATE, syncStatus: 'synced', healthError: KEY_MISSING } as const;
  const { status, advice } = explainSync(state, false);
  expect(status).toBe('degraded');
  expect(advice).toMatch(/entre de novo com internet.*“Criar nova conta”/);
});
