/*
 * Checks in one table which status follows from a situation and which message the user then reads.
 * Each row goes through `deriveSyncStatus` first, and its result is handed on to
 * `describeSituation`.
 */
import { expect, it } from 'vitest';
import { createIdleSyncProgress } from './monitor.ts';
import { deriveSyncStatus, describeSituation, type SyncSituation } from './monitor-status.ts';

/**
 * Nothing waits and nothing failed, so this alone reads 'synced'. Rows name just the fields in
 * which they differ.
 */
const CALM: SyncSituation = {
  online: true,
  authExpired: false,
  isRunning: false,
  pendingCount: 0,
  failedCount: 0,
  attachmentIssueCount: 0,
  conflictCount: 0,
  deadLetterCount: 0,
};

// Rows with several troubles at once pin the order of precedence: offline, expired key, running
// cycle, conflict, failure, pending. The progress is idle throughout, so its own text
// "Aguardando." shows up only for 'syncing'; the other messages come from the status.
it.each<[Partial<SyncSituation>, string, string]>([
  [{}, 'synced', 'Base local conciliada com o backend.'],
  [{ pendingCount: 3 }, 'pending', 'Há pendências locais aguardando envio automático.'],
  [
    { pendingCount: 3, failedCount: 1 },
    'degraded',
    'Existem falhas transitórias pendentes para novo processamento.',
  ],
  [
    { attachmentIssueCount: 1 },
    'degraded',
    'Dados principais sincronizados; há anexos com falha aguardando revisão ou reanexo.',
  ],
  [
    { deadLetterCount: 1, failedCount: 1 },
    'conflict',
    'Há conflitos ou itens em quarentena aguardando revisão técnica.',
  ],
  [{ isRunning: true, conflictCount: 1 }, 'syncing', 'Aguardando.'],
  [
    { authExpired: true, isRunning: true },
    'degraded',
    'Existem falhas transitórias pendentes para novo processamento.',
  ],
  [
    { online: false, authExpired: true, pendingCount: 3, conflictCount: 1 },
    'offline',
    'Sem conectividade confirmada. As alterações continuam preservadas localmente.',
  ],
])('%o reads %s', (known, status, message) => {
  const situation = { ...CALM, ...known };
  const derived = deriveSyncStatus(situation);
  expect(derived).toBe(status);
  const progress = createIdleSyncProgress('automatic', 'Aguardando.');
  expect(describeSituation(progress, derived, situation.attachmentIssueCount)).toBe(message);
});
