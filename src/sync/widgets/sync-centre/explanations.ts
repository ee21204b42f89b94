import type { AppState } from '@/app/app-state.tsx';
import type { CatalogConflictReview } from '@/catalog/model/catalog-review.ts';
import { pluralize } from '@/lib/formats.ts';
import type { SyncMonitorSnapshot, SyncStatus } from '@/sync/model/monitor.ts';
import { isAuthorizationExpired } from '@/sync/model/monitor-status.ts';
import type { RefusedRecord } from './refused-record.ts';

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
  isLinkedToServer: boolean,
): SyncExplanation {
  const { syncStatus, syncMonitor, healthError } = state;
  const { message } = syncMonitor.progress;
  // With nothing to send, the figures alone would say that all is well.
  const troubledStatus = syncStatus === 'synced' ? 'degraded' : syncStatus;
  if (!isLinkedToServer) return { status: troubledStatus, ...WITHOUT_ACCOUNT };
  if (syncStatus === 'syncing') return { status: syncStatus, message, advice: '' };
  if (syncStatus === 'offline') {
    return {
      status: syncStatus,
      message,
      advice: 'Continue trabalhando: o envio recomeça sozinho quando a internet voltar.',
    };
  }
  if (healthError === '') {
    const advice = syncStatus === 'synced' ? describeSynced(syncMonitor) : ADVICE[syncStatus];
    return { status: syncStatus, message, advice };
  }
  return { status: troubledStatus, ...explainFailure(healthError) };
}

/** A new clinic, or one whose backup was restored here without a network: the device can't tell. */
const WITHOUT_ACCOUNT = {
  message: 'Este aparelho ainda não está ligado à conta da clínica no servidor.',
  advice:
    'O que você salvar fica só neste aparelho. Se a clínica já tem conta, saia e entre de novo com internet. Se não tem, saia e escolha “Criar nova conta”, com o mesmo e-mail e a mesma senha do usuário master.',
};

function describeSynced({ undecidedTextCount, discardedCount }: SyncMonitorSnapshot): string {
  const all =
    undecidedTextCount > 0
      ? 'Escolha abaixo qual texto fica. Todo o resto'
      : 'Tudo o que foi salvo neste aparelho';
  const discarded = pluralize(discardedCount, 'registro', 'registros');
  const but =
    discardedCount > 0 ? `, menos a alteração descartada de ${discarded}: só este aparelho a tem` : '';
  return `${all} já está no servidor da clínica${but}.`;
}

const ADVICE: Readonly<Record<Exclude<SyncStatus, 'offline' | 'syncing' | 'synced'>, string>> = {
  pending: 'Não é preciso fazer nada: o que você salvou está neste aparelho e segue sozinho para o servidor.',
  conflict: 'Escolha abaixo o que fazer com cada registro. Até lá, sua versão continua salva neste aparelho.',
  degraded: 'O sistema tenta de novo sozinho. Veja abaixo se algo depende de você.',
  error: '',
};

function explainFailure(healthError: string): Pick<SyncExplanation, 'message' | 'advice'> {
  if (KEY_PROBLEM.test(healthError) || isAuthorizationExpired(healthError)) {
    // Only a start takes note that the server refuses the key, and only without one does a sign-in bring another.
    return {
      message: 'Este aparelho não está autorizado a sincronizar.',
      advice:
        'Com internet, feche e abra o sistema; depois, saia e entre de novo. Até lá, o que você salvar fica só neste aparelho.',
    };
  }
  return {
    message: 'O servidor não respondeu como devia na última sincronização.',
    advice: 'O sistema tenta de novo sozinho, e nada se perde. Se continuar assim, fale com o suporte.',
  };
}

/** Why a change was given up, and what brings it to the server all the same. */
export function explainRefusal({
  syncStatus,
  failureKind,
  isQueuedAgain,
}: Pick<RefusedRecord, 'syncStatus' | 'failureKind' | 'isQueuedAgain'>): { reason: string; advice: string } {
  if (isQueuedAgain) {
    return {
      reason: 'Sua versão deste registro está de novo na fila de envio.',
      advice: 'Nada: ela segue na próxima sincronização.',
    };
  }
  if (syncStatus === 'conflict' || failureKind === 'conflict') {
    return {
      reason: 'Outro aparelho alterou este registro antes de a sua alteração chegar ao servidor.',
      advice:
        'Reenvie. Se for preciso escolher entre as duas versões, a escolha aparece em “Conflitos de edição”.',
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
