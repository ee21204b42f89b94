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
}

/** What has become of the visit's changes, for somebody who wonders whether the office has them. */
export function describeSyncIndicator({ isSaving, isOnline, status, summary }: SyncSituation): SyncIndicator {
  const pending = Math.max(0, summary.pendingCount);
  const failed = Math.max(0, summary.failedCount);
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
  if (status === 'conflict') {
    const detail = 'Revisão humana necessária antes de sobrescrever dados.';
    return { label: 'Conflito de sync', detail, tone: 'danger' };
  }
  if (failed > 0 || status === 'error') {
    const label = failed > 0 ? pluralize(failed, 'falha', 'falhas') : 'Erro de sync';
    return { label, detail: 'Abrir centro de sincronização para reenfileirar ou auditar.', tone: 'danger' };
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
