/*
 * Checks the words for sync in the top bar and the status bar, and those for the API. Each row of
 * the sync tables names a status and only the counts that differ from the initial state. The
 * counts pass through the real readSyncCounts, so its sums are tested along with the texts.
 */
import { expect, it } from 'vitest';
import { INITIAL_APP_STATE } from '@/app/app-state.tsx';
import type { SyncMonitorSnapshot, SyncStatus } from '@/sync/model/monitor.ts';
import { describeSync, describeSyncTrigger } from '../top-bar/sync-headline.ts';
import { apiStatusItem, syncStatusItem } from './status-items.ts';
import { readSyncCounts } from './sync-counts.ts';

/**
 * pending is kept apart because it belongs to the sync summary, while the other fields override
 * the monitor.
 */
type Open = Partial<SyncMonitorSnapshot> & { pending?: number };

function countsOf({ pending = 0, ...monitor }: Open) {
  const { syncSummary, syncMonitor } = INITIAL_APP_STATE;
  // A pendingCount of 0 makes readSyncCounts add up pendingByEntity instead, so rows without
  // pending rely on the initial monitor having none there.
  return readSyncCounts({
    syncSummary: { ...syncSummary, pendingCount: pending },
    syncMonitor: { ...syncMonitor, ...monitor },
  });
}

it.each<[SyncStatus, Open, string, string, string]>([
  ['synced', {}, 'Estável', 'Operação saudável', 'success Operação estável'],
  ['syncing', {}, 'Sincronizando', 'Sincronizando', 'info Em andamento'],
  ['pending', { pending: 1 }, 'Atenção', 'Pendências locais', 'warning 1 pendência'],
  ['offline', {}, 'Atenção', 'Offline', 'warning Retomará ao reconectar'],
  ['offline', { pending: 3 }, 'Atenção', 'Offline', 'warning 3 pendências'],
  ['degraded', {}, 'Atenção', 'Operação saudável', 'success Operação estável'],
  ['synced', { undecidedTextCount: 1 }, 'Atenção', 'Escolha um texto', 'warning 1 texto a escolher'],
  [
    'conflict',
    { conflictCount: 1, deadLetterCount: 1 },
    'Crítico',
    'Conflitos operacionais',
    'danger 2 conflitos',
  ],
  [
    'syncing',
    { conflictCount: 1, deadLetterCount: 1 },
    'Crítico',
    'Conflitos operacionais',
    'info Em andamento',
  ],
  // The irrecoverable one is among the two.
  [
    'degraded',
    { attachmentReuploadCount: 2, irrecoverableAttachmentCount: 1 },
    'Crítico',
    'Anexos em revisão',
    'warning 2 anexos com falha',
  ],
])('%s with %o: "%s", "%s", and in the status bar "%s"', (status, open, toneLabel, title, item) => {
  // Both texts come from the same counts, yet may differ on purpose: with one conflict and one
  // dead letter during a sync, the headline stays 'Crítico' while the status bar says 'Em
  // andamento'.
  const counts = countsOf(open);
  const { tone, value } = syncStatusItem(status, counts);
  expect(describeSync(status, counts)).toMatchObject({ toneLabel, title });
  expect(`${tone} ${value}`).toBe(item);
});

it.each<[SyncStatus, Open, string]>([
  ['synced', {}, 'Estável'],
  ['degraded', {}, 'Atenção'],
  ['offline', {}, 'Offline'],
  ['offline', { pending: 3 }, '3 pendências'],
])('has one word on a phone for %s with %o: "%s"', (status, open, brief) => {
  // The brief word can differ from the title: offline with 3 pending changes has the title
  // 'Offline' but the brief '3 pendências'.
  expect(describeSync(status, countsOf(open))).toMatchObject({ brief });
});

it('tells a screen reader all that the sync control shows', () => {
  // Compares the whole sentence, so a changed order or a lost part fails too.
  expect(describeSyncTrigger(describeSync('pending', countsOf({ pending: 3 })))).toBe(
    'Abrir central de sincronização. Status: Pendências locais. Condição: Atenção. ' +
      '3 alterações aguardam envio. Resumo: 3 pendências.',
  );
});

it.each([
  ['', 'Saudável'],
  ['HTTP 500 em /health', 'HTTP 500 em /health'],
  ['Failed to fetch', 'Sem resposta do servidor'],
  [
    'Chave ausente (erp:sync:device-key no storage local).',
    'Sincronização indisponível. Verifique a configuração do dispositivo.',
  ],
])('shows the server error "%s" as "%s"', (healthError, value) => {
  // Each row is online with health 'ok', so only the error text decides. The empty one falls
  // through to the health, and the one naming a stored key is replaced as a whole.
  expect(apiStatusItem({ online: true, health: { status: 'ok' }, healthError })).toMatchObject({ value });
});

it('calls no server healthy that nobody can reach', () => {
  // Health still says 'ok' and there is no error, so only the test for being online, which comes
  // first, can give 'neutral'.
  const { tone } = apiStatusItem({ online: false, health: { status: 'ok' }, healthError: '' });
  expect(tone).toBe('neutral');
});
