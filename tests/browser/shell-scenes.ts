/*
 * Holds named pieces of application state, each giving only what differs from a normal signed-in
 * session. The page that shows a scene spreads it last over its own state, so these values win
 * there. The empty "legal-documents" entry changes nothing here; that page reacts to the name
 * itself.
 */
import { type AppState, INITIAL_APP_STATE } from '@/app/app-state.tsx';
import type { SyncMonitorSnapshot } from '@/sync/model/monitor.ts';

/**
 * The initial values serve as a base, so that a scene can change one count and keep the rest of
 * the object whole.
 */
const { syncMonitor, syncSummary } = INITIAL_APP_STATE;

/**
 * The merge is one level deep: a new progress object replaces the old one entirely, which is why
 * "first-sync" spreads the initial progress itself.
 */
function withMonitor(changes: Partial<SyncMonitorSnapshot>): Partial<AppState> {
  return { syncMonitor: { ...syncMonitor, ...changes } };
}

/** States of the system that are hard to bring about, by name. */
export const SHELL_SCENES: Readonly<Record<string, Partial<AppState>>> = {
  'legal-documents': {},
  starting: { bootStatus: 'booting', authStatus: 'loading' },
  'failed-start': {
    bootStatus: 'error',
    syncStatus: 'error',
    healthError:
      'Os dados deste aparelho já estão em uma versão mais nova do sistema. Recarregue a página para atualizar.',
  },
  'first-sync': {
    authStatus: 'initial_sync',
    ...withMonitor({
      progress: {
        ...syncMonitor.progress,
        status: 'running',
        message: 'Recebendo atendimentos…',
        processedItems: 1840,
        totalItems: 5200,
        percent: 35,
      },
    }),
  },
  'first-sync-begins': { authStatus: 'initial_sync' },
  'first-sync-offline': { authStatus: 'initial_sync', online: false },
  offline: {
    online: false,
    syncStatus: 'offline',
    syncSummary: { ...syncSummary, pendingCount: 3 },
    health: null,
    healthError: 'Failed to fetch',
  },
  pending: { syncStatus: 'pending', syncSummary: { ...syncSummary, pendingCount: 3 } },
  syncing: { syncStatus: 'syncing' },
  conflicts: { syncStatus: 'conflict', ...withMonitor({ conflictCount: 11, deadLetterCount: 1 }) },
  'without-key': {
    syncStatus: 'degraded',
    healthError: 'Sincronização indisponível. Verifique a configuração do dispositivo.',
  },
};
