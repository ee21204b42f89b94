import type { AppState } from '@/app/app-state.tsx';
import type { CatalogConflictReview } from '@/sync/model/catalog-review.ts';
import type { SyncStatus } from '@/sync/model/monitor.ts';
import { isAuthorizationExpired } from '@/sync/model/monitor-status.ts';
import type { QuarantinedRecord } from '@/sync/model/quarantine.ts';

export interface SyncExplanation {
  status: SyncStatus;
  message: string;
  /** What the user can do about it, or need not do. */
  advice: string;
}

/** Complaints about this device's key, in our own words or the server's. */
const KEY_PROBLEM = /configuração do dispositivo|chave de dispositivo/i;

/** Why this device is not in step with the clinic's server, and what to do. */
export function explainSync(
  state: Pick<AppState, 'syncStatus' | 'syncMonitor' | 'healthError'>,
): SyncExplanation {
  const { syncStatus, syncMonitor, healthError } = state;
  const { message } = syncMonitor.progress;
  if (syncStatus === 'syncing') return { status: syncStatus, message, advice: '' };
  if (syncStatus === 'offline') {
    return {
      status: syncStatus,
      message,
      advice: 'Continue trabalhando: o envio recomeça sozinho quando a internet voltar.',
    };
  }
  if (healthError === '') return { status: syncStatus, message, advice: ADVICE[syncStatus] };
  // With nothing to send, the figures alone would say that all is well.
  const status = syncStatus === 'synced' ? 'degraded' : syncStatus;
  return { status, ...explainFailure(healthError) };
}

const ADVICE: Readonly<Record<Exclude<SyncStatus, 'offline' | 'syncing'>, string>> = {
  synced: '',
  pending: '',
  conflict: 'Escolha abaixo o que fazer com cada registro. Até lá, sua versão continua salva neste aparelho.',
  degraded: 'O sistema tenta de novo sozinho. Veja abaixo se algo depende de você.',
  error: '',
};

function explainFailure(healthError: string): Pick<SyncExplanation, 'message' | 'advice'> {
  if (KEY_PROBLEM.test(healthError) || isAuthorizationExpired(healthError)) {
    return {
      message: 'Este aparelho não está autorizado a sincronizar.',
      advice:
        'Com internet, saia e entre de novo para autorizá-lo. Até lá, o que você salvar fica só neste aparelho.',
    };
  }
  return {
    message: 'O servidor não respondeu como devia na última sincronização.',
    advice: 'O sistema tenta de novo sozinho, e nada se perde. Se continuar assim, fale com o suporte.',
  };
}

/** Why a change was given up, and what brings it to the server all the same. */
export function explainRefusal(
  { syncStatus, failureKind }: Pick<QuarantinedRecord, 'syncStatus' | 'failureKind'>,
  isHeldForChoice: boolean,
): { reason: string; advice: string } {
  if (syncStatus === 'conflict' || failureKind === 'conflict') {
    return {
      reason: 'Outro aparelho alterou este registro antes de a sua alteração chegar ao servidor.',
      advice: isHeldForChoice
        ? 'Escolha entre as duas versões em “Conflitos de edição”, acima.'
        : 'Reenvie. Se for preciso escolher entre as duas versões, a escolha aparece em “Conflitos de edição”.',
    };
  }
  if (failureKind === 'permanent') {
    return {
      reason: 'O servidor não aceitou os dados desta alteração.',
      advice: 'Abra o registro, corrija o que a mensagem abaixo aponta e salve: ele será enviado de novo.',
    };
  }
  return {
    reason: 'O servidor não respondeu como devia em nenhuma das tentativas.',
    advice: 'Confira a internet e reenvie.',
  };
}

/** What to do with such a record stands above the list of them. */
export function explainCatalogReview({
  syncStatus,
  localExists,
}: Pick<CatalogConflictReview, 'syncStatus' | 'localExists'>): string {
  if (!localExists)
    return 'Este cadastro não está mais neste aparelho: não há o que reenviar. Descarte a alteração.';
  return syncStatus === 'dead_letter'
    ? 'O servidor não aceitou esta alteração em nenhuma das tentativas.'
    : 'Outro aparelho alterou este cadastro antes de a sua alteração chegar ao servidor.';
}
