import { pluralize } from '@/lib/formats.ts';
import type { SyncStatus } from '@/sync/model/monitor.ts';
import type { SyncSummary } from '@/sync/model/sync-summary.ts';

export interface SyncIndicator {
  label: string;
  detail: string;
  tone: 'info' | 'success' | 'warning' | 'danger';
}

interface SyncSituation {
  isSaving: boolean;
  isOnline: boolean;
  status: SyncStatus;
  summary: SyncSummary;
  /** The visit's own change needs somebody's help. What troubles other records is told above all screens. */
  isGivenUp: boolean;
}

/** What has become of the visit's changes, for somebody who wonders whether the office has them. */
export function describeSyncIndicator({
  isSaving,
  isOnline,
  status,
  summary,
  isGivenUp,
}: SyncSituation): SyncIndicator {
  const pending = Math.max(0, summary.pendingCount);
  if (isSaving) {
    const detail = 'Persistindo no dispositivo antes do sync remoto.';
    return { label: 'Salvando local…', detail, tone: 'info' };
  }
  if (!isOnline || status === 'offline') {
    const waiting = pluralize(pending, 'alteração aguardando', 'alterações aguardando');
    const detail =
      pending > 0 ? `${waiting} sincronização.` : 'Dados operáveis localmente; sync retomará com rede.';
    return { label: 'Offline', detail, tone: 'warning' };
  }
  if (status === 'syncing') {
    const changes = pluralize(pending, 'alteração pendente', 'alterações pendentes');
    const detail = pending > 0 ? `Enviando ${changes}.` : 'Reconciliando estado local e remoto.';
    return { label: 'Sincronizando…', detail, tone: 'info' };
  }
  if (isGivenUp || status === 'error') {
    const detail = 'O servidor não recebeu a última alteração. A Central de sincronização diz o que fazer.';
    return { label: 'Não enviado', detail, tone: 'danger' };
  }
  // A clinic without an account on the server has nothing that failed; but a file may still be waiting.
  if (pending > 0 || status === 'pending' || status === 'degraded') {
    const detail = 'Operação salva localmente e aguardando confirmação remota.';
    return { label: pluralize(Math.max(1, pending), 'pendente', 'pendentes'), detail, tone: 'warning' };
  }
  const confirmedAt = Date.parse(summary.lastSyncAt) || Date.parse(summary.updatedAt);
  const detail =
    confirmedAt > 0
      ? `Última confirmação remota ${dayAndTime.format(confirmedAt).replace(',', '')}.`
      : 'Sem alterações pendentes.';
  return { label: 'Salvo local', detail, tone: 'success' };
}

const dayAndTime = new Intl.DateTimeFormat('pt-BR', {
  day: '2-digit',
  month: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
});
