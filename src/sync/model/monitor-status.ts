import type { SyncProgress, SyncStatus } from './monitor.ts';

/** For the user; what exactly is missing goes to the log. */
export const SYNC_UNAVAILABLE_MESSAGE =
  'Sincronização indisponível. Verifique a configuração do dispositivo.';

export interface SyncSituation {
  online: boolean;
  /** The server no longer accepts this device's key. */
  authExpired: boolean;
  isRunning: boolean;
  /** Changes that still wait to be sent. */
  pendingCount: number;
  failedCount: number;
  attachmentIssueCount: number;
  conflictCount: number;
  deadLetterCount: number;
}

type DerivedStatus = Exclude<SyncStatus, 'error'>;

/** One word for everything: what needs a person comes before what settles itself. */
export function deriveSyncStatus(situation: SyncSituation): DerivedStatus {
  if (!situation.online) return 'offline';
  if (situation.authExpired) return 'degraded';
  if (situation.isRunning) return 'syncing';
  if (situation.conflictCount + situation.deadLetterCount > 0) return 'conflict';
  if (situation.failedCount + situation.attachmentIssueCount > 0) return 'degraded';
  return situation.pendingCount > 0 ? 'pending' : 'synced';
}

/** The cycle's own message while it runs, else what the status means for the user. */
export function describeSituation(
  progress: SyncProgress,
  status: DerivedStatus,
  attachmentIssueCount: number,
): string {
  if (progress.status === 'running') return progress.message;
  switch (status) {
    case 'offline':
      return 'Sem conectividade confirmada. As alterações continuam preservadas localmente.';
    case 'conflict':
      return 'Há conflitos ou itens em quarentena aguardando revisão técnica.';
    case 'degraded':
      return attachmentIssueCount > 0
        ? 'Dados principais sincronizados; há anexos com falha aguardando revisão ou reanexo.'
        : 'Existem falhas transitórias pendentes para novo processamento.';
    case 'pending':
      return 'Há pendências locais aguardando envio automático.';
    case 'synced':
      return 'Base local conciliada com o backend.';
    case 'syncing':
      return progress.message;
  }
}

/** Whether a failed call says that the server refuses this device. */
export function isAuthorizationExpired(message: string): boolean {
  return /HTTP +401\b|unauthorized|não autorizado/i.test(message);
}
