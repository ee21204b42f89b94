import { formatDateTimeBR, MISSING_VALUE } from '@/lib/formats.ts';
import type { SyncStatus } from '@/sync/model/monitor.ts';
import type { OutboxFailureKind } from '@/sync/model/outbox.ts';
import type { AlertTone } from '@/ui/index.ts';

export const SYNC_STATUS_LABELS: Readonly<Record<SyncStatus, string>> = {
  offline: 'Offline',
  pending: 'Pendências locais',
  syncing: 'Sincronizando',
  synced: 'Sincronizado',
  degraded: 'Degradado',
  conflict: 'Conflitos',
  error: 'Erro',
};

export const FAILURE_KIND_LABELS: Readonly<Record<OutboxFailureKind, string>> = {
  transient: 'temporária',
  permanent: 'permanente',
  unavailable: 'sem conexão',
  conflict: 'conflito',
};

export function syncCenterTone(
  status: SyncStatus,
  conflictsAndQuarantine: number,
  failures: number,
): AlertTone {
  if (status === 'error' || conflictsAndQuarantine > 0 || failures > 0) return 'danger';
  if (status === 'syncing') return 'info';
  return status === 'offline' || status === 'degraded' || status === 'pending' ? 'warning' : 'success';
}

/** Servers count revisions; a device names its own by their time. */
export function revisionLabel(revision: string | null | undefined): string {
  return revision?.includes('T') ? formatDateTimeBR(revision) : revision || MISSING_VALUE;
}

/** The engine names the saved record or the signal that set a cycle off: words for its log. */
export function triggerLabel(trigger: string): string {
  return trigger.startsWith('manual') ? 'Manual' : 'Automática';
}
