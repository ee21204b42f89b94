/*
 * Turns parts of the application state into a label, a short text and a tone for the status bar.
 * The functions only compute from their arguments, and where several conditions hold, the first
 * one tested wins, so the order of the tests is the order of importance.
 */
import type { AppState } from '@/app/app-state.tsx';
import { pluralize } from '@/lib/formats.ts';
import type { SyncStatus } from '@/sync/model/monitor.ts';
import { SYNC_UNAVAILABLE_MESSAGE } from '@/sync/model/monitor-status.ts';
import type { StatusTone } from '@/ui/index.ts';
import type { SyncCounts } from './sync-counts.ts';

export interface StatusBarItem {
  label: string;
  value: string;
  tone: StatusTone;
}

export function connectivityStatusItem(online: boolean): StatusBarItem {
  const label = 'Conectividade';
  return online ? { label, value: 'Online', tone: 'success' } : { label, value: 'Offline', tone: 'warning' };
}

export function syncStatusItem(status: SyncStatus, counts: SyncCounts): StatusBarItem {
  const { pending, conflicts, texts, failedAttachments } = counts;
  const item = (value: string, tone: StatusTone) => ({ label: 'Sincronização', value, tone });
  // A running sync hides all counts, even conflicts. After it, 2 conflicts with 3 pending changes
  // give only '2 conflitos'.
  if (status === 'syncing') return item('Em andamento', 'info');
  if (conflicts > 0) return item(pluralize(conflicts, 'conflito', 'conflitos'), 'danger');
  if (texts > 0) return item(pluralize(texts, 'texto a escolher', 'textos a escolher'), 'warning');
  if (failedAttachments > 0) {
    return item(`${pluralize(failedAttachments, 'anexo', 'anexos')} com falha`, 'warning');
  }
  if (pending > 0) return item(pluralize(pending, 'pendência', 'pendências'), 'warning');
  // Tested after the counts, so 3 pending changes while offline read '3 pendências'.
  if (status === 'offline') return item('Retomará ao reconectar', 'warning');
  return item('Operação estável', 'success');
}

export function apiStatusItem({
  online,
  health,
  healthError,
}: Pick<AppState, 'online' | 'health' | 'healthError'>): StatusBarItem {
  const item = (value: string, tone: StatusTone) => ({ label: 'API', value, tone });
  // What the server last said tells nothing about now.
  if (!online) return item('Sem conexão', 'neutral');
  // An error outranks the stored health, even one that says 'ok'.
  const error = sanitizeApiErrorText(healthError);
  if (error !== '') return item(error, 'danger');
  if (health === null) return item('Sem telemetria', 'neutral');
  return health.status === 'ok' ? item('Saudável', 'success') : item(health.status, 'warning');
}

/** Names of settings, stored keys and headers: words for whoever repairs the system, not for a clinic. */
const TECHNICAL_TEXT_PATTERN = /\b(VITE_[A-Z0-9_]+|frontend|build|storage local|erp:[\w:-]+|X-Device-Key)\b/i;

/** What browsers say, in English, when no server answers. */
const NO_ANSWER_PATTERN = /^(failed to fetch|load failed|networkerror\b.*)$/i;

/**
 * One technical word replaces the whole text, while a browser's message is replaced only if
 * nothing else surrounds it. 'HTTP 500 em /health' passes unchanged, and mere spaces become '',
 * which counts as no error.
 */
function sanitizeApiErrorText(text: string): string {
  if (TECHNICAL_TEXT_PATTERN.test(text)) return SYNC_UNAVAILABLE_MESSAGE;
  return text.trim().replace(NO_ANSWER_PATTERN, 'Sem resposta do servidor');
}
